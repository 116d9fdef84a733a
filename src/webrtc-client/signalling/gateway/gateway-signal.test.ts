/*
 * Drives a real GatewaySignal against scripted sockets: a test opens, drops or answers the newest
 * socket and lets time pass, then checks the urls, the requests and the events that follow. Two
 * helpers prepare the ground, one with a signal whose questions are answered, the other with a
 * signal that has already joined. Reconnections take time, so tests pass 500 ms after a drop or a
 * refusal before they look at the next socket.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { ErrorCode } from '../../foundation';
import { GatewaySignal } from './gateway-signal';
import { pass, ScriptedSocket, scriptSockets, unscriptSockets } from '../testing/scripted-socket';

beforeEach(scriptSockets);
afterEach(unscriptSockets);

/**
 * The rejoin_token given here is what a later REJOIN has to show as its token.
 */
const SEAT = { uid: 7, rejoin_token: 'seat' };

/**
 * By default the media still flows, which lets a signal that lost its socket try for its old seat.
 * With isMediaGone it sends a JOIN again.
 */
function createSignal({ isMediaGone = false, forceWaitGatewayResponse = true } = {}) {
  const signal = new GatewaySignal({ clientId: 'client-1', retryConfig: {}, forceWaitGatewayResponse });
  signal.on('request_join_info', (answer) => answer({ session_id: 'a' } as never));
  signal.on('req_rejoin_info', (answer) => answer({ session_id: 'a' } as never));
  // This url is in no list that the tests pass to init, so a socket opened to it proves that new
  // gateways were asked for.
  signal.on('request_recover', (_option, answer) => answer(['ws://new/']));
  signal.on('is_p2p_dis', (answer) => answer(isMediaGone));
  // Collects the events in the order they come, so one comparison checks both which were sent and
  // their order.
  const told: string[] = [];
  signal.on('ws_reconnecting', (reason) => told.push(`reconnecting ${reason}`));
  signal.on('ws_closed', (reason) => told.push(`closed ${reason}`));
  signal.on('ws_connected', () => told.push('connected'));
  signal.on('dis_p2p', () => told.push('negotiate anew'));
  return { signal, told };
}

async function seated(options = {}) {
  const staged = createSignal(options);
  const joined = staged.signal.init(['ws://one/', 'ws://two/']);
  ScriptedSocket.newest.open();
  await ScriptedSocket.newest.answer('JOIN', SEAT);
  expect(await joined).toEqual(SEAT);
  // Forgets the 'connected' of the first join, so tests see only what happens afterwards.
  staged.told.length = 0;
  return staged;
}

/**
 * Turns success into text and failure into its error code, so the result never rejects and can be
 * compared directly. A request that wrongly succeeds shows up as a mismatch.
 */
const codeOf = (promise: Promise<unknown>) => promise.then(String, (error) => error.code as string);

describe('GatewaySignal', () => {
  it('fails what waits for an answer as soon as the socket is gone', async () => {
    const { signal } = await seated();
    const publishing = codeOf(signal.request('PUBLISH'));
    ScriptedSocket.newest.drop();
    expect(await publishing).toBe(ErrorCode.WS_ABORT);
    // A request made while the socket is away fails with the same code; it isn't held back for the
    // next socket.
    expect(await codeOf(signal.request('SUBSCRIBE'))).toBe(ErrorCode.WS_ABORT);
  });

  // An unanswered PUBLISH or SUBSCRIBE_CHANGE gives up the whole connection and fails with
  // WS_ABORT. An unanswered SET_CLIENT_ROLE fails by itself, and the connection stays.
  it.each([
    ['PUBLISH', ErrorCode.WS_ABORT, ['reconnecting TIMEOUT']],
    ['SUBSCRIBE_CHANGE', ErrorCode.WS_ABORT, ['reconnecting TIMEOUT']],
    ['SET_CLIENT_ROLE', ErrorCode.TIMEOUT, []],
  ] as const)('settles a %s that is never answered with %s', async (type, code, events) => {
    const { signal, told } = await seated();
    const timeouts = vi.fn<(type: string, message?: object) => void>();
    signal.on('request_timeout', timeouts);
    const outcome = codeOf(signal.request(type, { stream_id: 3 }));
    // Something else is heard: the line as such lives.
    for (let i = 0; i < 4; i++) {
      // Four steps make 10 seconds in all, with a push every 2.5 seconds. The silence check needs
      // about 12 seconds without a sound, so what runs out here is the request's own time.
      await pass(2500);
      ScriptedSocket.newest.push('ON_UPLINK_STATS');
    }
    expect(await outcome).toBe(code);
    expect(timeouts).toHaveBeenCalledWith(type, { stream_id: 3 });
    expect(told).toEqual(events);
  });

  it('takes its old seat again while media flows, and tells what has changed', async () => {
    const { signal, told } = await seated();
    const pushes: string[] = [];
    for (const type of ['ON_USER_ONLINE', 'MUTE_AUDIO', 'UNMUTE_VIDEO', 'ON_ADD_VIDEO_STREAM'] as const)
      signal.on(type, ({ uid, ...more }) => pushes.push(`${type} ${uid}${'video' in more ? ' video' : ''}`));
    ScriptedSocket.newest.drop();
    await pass(500);
    ScriptedSocket.newest.open();
    const [{ _message: message } = { _message: {} }] = ScriptedSocket.newest.requests('REJOIN');
    expect(message).toMatchObject({ token: 'seat' });
    // The rejoin answer describes peers as a snapshot, and the signal turns it into the pushes
    // that would have told the same: audio_mute true becomes MUTE_AUDIO, video_mute false becomes
    // UNMUTE_VIDEO.
    const peer = { uid: 3, uint_id: 3, audio_mute: true, video_mute: false, audio: false, video: true };
    await ScriptedSocket.newest.answer('REJOIN', { peers: [peer] });
    // A dropped socket gives an empty reason, hence the blank at the end. No 'negotiate anew'
    // appears, because the media connections are kept.
    expect(told).toEqual(['reconnecting ', 'connected']);
    expect(pushes).toEqual([
      'ON_USER_ONLINE 3',
      'MUTE_AUDIO 3',
      'UNMUTE_VIDEO 3',
      'ON_ADD_VIDEO_STREAM 3 video',
    ]);
  });

  it('asks for a new seat when the old one is gone', async () => {
    const { told } = await seated();
    ScriptedSocket.newest.drop();
    await pass(500);
    ScriptedSocket.newest.open();
    // Refusing the REJOIN with this code sends the signal to the next url with a plain JOIN. The
    // media must then be negotiated anew, which is told before 'connected'.
    await ScriptedSocket.newest.answer('REJOIN', 2025);
    await pass(500);
    expect(ScriptedSocket.newest.url).toBe('ws://two/');
    ScriptedSocket.newest.open();
    await ScriptedSocket.newest.answer('JOIN', SEAT);
    expect(told).toEqual(['reconnecting ', 'negotiate anew', 'connected']);
  });

  it('keeps the seat on a new socket when the answer on the old one never came', async () => {
    const { signal } = createSignal({ isMediaGone: true });
    const joined = signal.init(['ws://one/', 'ws://two/']);
    ScriptedSocket.newest.open();
    // The drop comes after the JOIN could be sent and before any answer, so the promise of init
    // has to be fulfilled through the second socket.
    ScriptedSocket.newest.drop();
    await pass(500);
    ScriptedSocket.newest.open();
    await ScriptedSocket.newest.answer('JOIN', SEAT);
    expect(await joined).toEqual(SEAT);
    // Another second goes by to show that nothing left over from the first JOIN opens a third
    // socket.
    await pass(1000);
    expect(ScriptedSocket.all).toHaveLength(2);
  });

  // Code 110 makes the signal ask for new gateways, while 2001 only moves it to the next url of
  // the list it has.
  it.each([
    ['no right to join', 110, 'ws://new/'],
    ['any other refusal', 2001, 'ws://two/'],
  ])('goes to another gateway after %s', async (_case, code, url) => {
    void createSignal({ isMediaGone: true }).signal.init(['ws://one/', 'ws://two/']);
    ScriptedSocket.newest.open();
    await ScriptedSocket.newest.answer('JOIN', code);
    await pass(500);
    expect(ScriptedSocket.newest.url).toBe(url);
  });

  it('asks for new gateways with the addresses that a refusal offers', async () => {
    const { signal } = createSignal({ isMediaGone: true });
    // Both waits must be set up before the refusal arrives, since they catch only events that are
    // still to come.
    const asked = signal.waitMessage('request_recover');
    void signal.init(['ws://one/', 'ws://two/']);
    ScriptedSocket.newest.open();
    const option = { uni_lbs_ip: '192.0.2.1', gateway_ip: '192.0.2.2' };
    // The answer must carry the id of the JOIN that was really sent, otherwise the signal couldn't
    // match the two.
    const _id = ScriptedSocket.newest.requests('JOIN')[0]?._id;
    const result = signal.waitMessage(`res-@${_id}`);
    ScriptedSocket.newest.receive({ _id, _result: 'failed', _message: { code: 2004, option } });
    await pass(500);
    expect(ScriptedSocket.newest.url).toBe('ws://new/');
    expect([await result, await asked]).toEqual(['failed', option]);
  });

  it('waits for the push that passes the test, and for no more', async () => {
    const { signal } = await seated();
    const muted = signal.waitMessage('MUTE_AUDIO', ({ uid }) => uid === 4);
    // The push for user 3 fails the test and leaves the wait in place. The one for user 4 ends it,
    // and the listener is gone afterwards.
    for (const uid of [3, 4]) ScriptedSocket.newest.push('MUTE_AUDIO', { uid });
    expect(await muted).toEqual({ uid: 4 });
    expect(signal.getListeners('MUTE_AUDIO')).toEqual([]);
  });

  it('moves on from a gateway that never answers a JOIN', async () => {
    void createSignal({ isMediaGone: true }).signal.init(['ws://one/', 'ws://two/']);
    ScriptedSocket.newest.open();
    // The open socket stays silent. This span covers both giving up the JOIN and opening the next
    // url.
    await pass(10_500);
    expect(ScriptedSocket.newest.url).toBe('ws://two/');
  });

  // The default of these tests keeps trying after a refusal. Here init rejects with the refusal
  // itself and the signal closes, with LEAVE as the reason.
  it('ends the join with the first refusal when it is told not to wait', async () => {
    const { signal, told } = createSignal({ isMediaGone: true, forceWaitGatewayResponse: false });
    const outcome = codeOf(signal.init(['ws://one/']));
    ScriptedSocket.newest.open();
    await ScriptedSocket.newest.answer('JOIN', 2001);
    expect(await outcome).toBe(ErrorCode.UNEXPECTED_RESPONSE);
    expect(told).toEqual(['closed LEAVE']);
  });

  // Three outcomes are covered: codes that close the signal for good, one that makes it reconnect
  // and negotiate anew, and codes that change nothing.
  it.each([
    ['ON_USER_BANNED', { error_code: 14 }, ['closed UID_BANNED']],
    ['ON_USER_BANNED', { error_code: 15 }, ['closed IP_BANNED']],
    ['ON_USER_BANNED', { error_code: 17 }, []],
    ['ON_NOTIFICATION', { code: 2003 }, ['closed UID_BANNED']],
    ['ON_NOTIFICATION', { code: 109 }, ['closed SERVER_ERROR']],
    ['ON_NOTIFICATION', { code: 9001 }, ['reconnecting SERVER_ERROR', 'negotiate anew']],
    ['ON_NOTIFICATION', { code: 2020 }, []],
  ])('obeys the push %s %j', async (type, message, events) => {
    const { told } = await seated();
    ScriptedSocket.newest.push(type, message);
    expect(told).toEqual(events);
  });

  it('notices that nobody is at the other end any more', async () => {
    const { told } = await seated();
    // Still quiet at 11.9 seconds and given up by 12.1, which places the limit for silence between
    // the two.
    await pass(11_900);
    expect(told).toEqual([]);
    await pass(200);
    expect(told).toEqual(['reconnecting TIMEOUT']);
  });

  it('sends the newest uploads of an outage after it, oldest first', async () => {
    const { signal } = await seated();
    ScriptedSocket.newest.drop();
    // Of 60 uploads the first one sent is number 11, so the ten oldest were dropped and the newest
    // 50 kept. They go out slowly: 4 seconds after the rejoin only 11 and 12 have been sent.
    for (let n = 1; n <= 60; n++) signal.upload('publish_stats', { n });
    await pass(500);
    const socket = ScriptedSocket.newest;
    socket.open();
    await socket.answer('REJOIN', {});
    await pass(4000);
    const numbers = socket.sent.filter(({ _type }) => String(_type) === 'publish_stats');
    expect(numbers.map(({ _message }) => _message.n)).toEqual([11, 12]);
  });
});
