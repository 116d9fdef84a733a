/*
 * Runs the RTC service behind a real HTTP and WebSocket server on this machine and talks to it as
 * a page would. `choose` trades a token for a ticket at the access point; `Page` carries that
 * ticket into a JOIN, gathers the frames that come back and waits for the wanted one. Host, server
 * and settings are shared by all tests, so the gateway tests keep to channel names of their own,
 * and a test that changes a setting sets it again before its checks.
 */
import { publicEncrypt } from 'node:crypto';
import { createSocket } from 'node:dgram';
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, describe, expect, it, onTestFinished, vi } from 'vitest';
import { WebSocket, WebSocketServer } from 'ws';
import { ServerErrorCode, type ChooseServerReply } from '../../src/wire/rtc';
import { createHost } from '../host';
import { Router } from '../http';
import { Strangers } from '../limits/sockets';
import { readSettings } from '../settings';
import { temporaryFolder } from '../testing/services';
import { createRtc } from './index';
import { browserOffer } from './testing/offer';

/** The RTC service alone, on a port of its own. */
const { folder, remove } = temporaryFolder();
/**
 * With a grace of 0 seconds a seat is left as soon as its socket is lost, so tests that wait for
 * ON_USER_OFFLINE after a cut need no long patience.
 */
const host = createHost(readSettings({ DATA_DIR: folder, GRACE_SECONDS: '0' }, ['--test']));
const rtc = createRtc(host);
const router = new Router(host);
rtc.routes!(router);
const server = createServer((request, response) => void router.handle(request, response));
const sockets = new WebSocketServer({ server });
const strangers = new Strangers(host.costs);
sockets.on('connection', (socket, request) => {
  strangers.add(socket, request.socket);
  rtc.socket!('/', socket, new URLSearchParams());
});
let address: string;

// Port 0 lets the system pick a free port, so the address is known only once the server listens.
beforeAll(async () => {
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  address = `127.0.0.1:${(server.address() as AddressInfo).port}`;
});
// The service is reset first, which drops the lines of its seats; the data folder goes last, when
// nothing is being served from it.
afterAll(async () => {
  await rtc.close!();
  server.closeAllConnections();
  server.close();
  remove();
});

/**
 * Signed by the service's own host, so it is genuine. A negative `seconds` gives a token that has
 * already expired.
 */
const token = (channel: string, uid: number, seconds?: number) =>
  host.tokens.sign('rtc', { channel, uid }, seconds);

/**
 * A refusal does not throw here: it comes back as an object with nothing but its `code`.
 */
async function choose(body: object): Promise<ChooseServerReply> {
  const url = `http://${address}/api/v1?action=wrtc_gateway`;
  const reply = await fetch(url, { method: 'POST', body: JSON.stringify(body) });
  return (await reply.json()) as ChooseServerReply;
}

/**
 * How long one wait for a frame may take. It is below vitest's default limit of 5 seconds for a
 * test, so a single missing frame fails with the list of those that came.
 */
const PATIENCE_MS = 3000;

/**
 * An answer is found by its `_id`, a push by its `_type`. Frames for a relay socket, with a bare
 * `code` or `reason`, land in the same list although they lack this form.
 */
interface Frame {
  _id?: string;
  _type?: string;
  _result?: string;
  _message: Record<string, unknown>;
}

/** A page's socket, with all frames that came. */
class Page {
  readonly frames: Frame[] = [];

  /**
   * The listener is set before the socket opens, so no frame can slip by.
   */
  private constructor(readonly socket: WebSocket) {
    socket.on('message', (data) => this.frames.push(JSON.parse(String(data as Buffer)) as Frame));
  }

  static async open(): Promise<Page> {
    const page = new Page(new WebSocket(`ws://${address}`));
    await new Promise((resolve) => page.socket.once('open', resolve));
    return page;
  }

  /**
   * Goes the whole way: token, ticket from the access point, socket, JOIN with the first address
   * as `ap_response`. A refused JOIN is not noticed here and shows only at the next request.
   * `more` is spread last, so it can also replace a default field.
   */
  static async join(channel: string, uid: number, processId = 'page', more: object = {}): Promise<Page> {
    const { addresses } = await choose({ key: token(channel, uid), cname: channel, uid });
    const page = await Page.open();
    const [address] = addresses;
    await page.ask('JOIN', { channel_name: channel, process_id: processId, ap_response: address, ...more });
    return page;
  }

  /**
   * The random part of the id keeps a second request of one type from being matched with the
   * answer to the first. Failed answers are returned like good ones.
   */
  async ask(type: string, message: object = {}): Promise<Frame> {
    const id = `${type} ${Math.random()}`;
    this.socket.send(JSON.stringify({ _id: id, _type: type, _message: message }));
    return this.next(({ _id }) => _id === id);
  }

  /**
   * Looks through the frames from the oldest on, so one that came before the call counts too.
   * Throwing makes `waitFor` try again, and the last error tells what did arrive.
   */
  next(isWanted: (frame: Frame) => boolean): Promise<Frame> {
    return vi.waitFor(() => {
      const frame = this.frames.find(isWanted);
      if (!frame) throw new Error(`only ${JSON.stringify(this.frames)}`);
      return frame;
    }, PATIENCE_MS);
  }

  push(type: string): Promise<Frame> {
    return this.next(({ _type }) => _type === type);
  }
}

/**
 * Meant for `toMatchObject`: the text of a refusal and its id are left out of the comparison.
 */
const refusal = (code: ServerErrorCode) => ({ _result: 'failed', _message: { code } });
const wrapped = (sdp: string) => JSON.stringify({ messageType: 'OFFER', sdp });
const publish = { state: 'offer', stream_type: 'high', p2p_id: 1, sdp: wrapped(browserOffer) };

describe('the access point', () => {
  it('lets in with the right token only', async () => {
    const asked = { cname: 'math', uid: 7 };
    const right = token('math', 7);
    expect(await choose({ ...asked, key: right })).toMatchObject({ code: 0, uid: 7, detail: { 8: '1' } });
    // With uid 0 the token alone decides, so the answer names its uid, 7.
    expect(await choose({ ...asked, uid: 0, key: right })).toMatchObject({ code: 0, uid: 7 });
    // Only the expired token gets a code of its own. A wrong channel, a wrong uid and a genuine
    // token of another kind all count as not authorized.
    const wrong = [
      ['nonsense', ServerErrorCode.ERR_NO_AUTHORIZED],
      [undefined, ServerErrorCode.ERR_NO_AUTHORIZED],
      [token('math', 8), ServerErrorCode.ERR_NO_AUTHORIZED],
      [token('physics', 7), ServerErrorCode.ERR_NO_AUTHORIZED],
      [host.tokens.sign('rtm', { user: 'anna' }), ServerErrorCode.ERR_NO_AUTHORIZED],
      [token('math', 7, -1), ServerErrorCode.ERR_DYNAMIC_KEY_TIMEOUT],
    ] as const;
    for (const [key, code] of wrong) expect(await choose({ ...asked, key })).toEqual({ code });
  });

  it('names a numeric host so that it passes for a name and still leads there', async () => {
    host.settings.publicHost = '192.168.1.5';
    const { addresses } = await choose({ cname: 'math', uid: 7, key: token('math', 7) });
    host.settings.publicHost = 'localhost';
    expect(addresses[0]!.ip).not.toMatch(/^[\d.]+$/);
    expect(new URL(`wss://${addresses[0]!.ip}`).hostname).toBe('192.168.1.5');
  });
});

describe('the gateway', () => {
  it('refuses with the code that makes a page do the right thing, and goes on', async () => {
    const channel_name = 'refusals';
    const page = await Page.join(channel_name, 1);
    // All cases run on one seated page. A refused JOIN or REJOIN throws before the gateway changes
    // the seat, so uid 1 still sits there for the requests that follow.
    const cases: [string, object, ServerErrorCode][] = [
      ['JOIN', { channel_name }, ServerErrorCode.ERR_NO_AUTHORIZED],
      [
        'JOIN',
        { channel_name, ap_response: { ticket: token(channel_name, 1) } },
        ServerErrorCode.ERR_NO_AUTHORIZED,
      ],
      ['REJOIN', { channel_name, uid: 1, token: 'wrong' }, ServerErrorCode.ERR_REJOIN_USER_NOT_JOINED],
      ['PUBLISH', { stream_type: 'high', sdp: 'no JSON' }, ServerErrorCode.ERR_PUBLISH_REQUEST_INVALID],
      ['PUBLISH', { stream_type: 'high', sdp: wrapped('v=0') }, ServerErrorCode.ERR_PUBLISH_REQUEST_INVALID],
      ['PUBLISH', { stream_type: '__proto__' }, ServerErrorCode.ERR_PUBLISH_REQUEST_INVALID],
      [
        'SUBSCRIBE',
        { stream_id: 99, sdp: wrapped(browserOffer) },
        ServerErrorCode.ERR_SUBSCRIBE_REQUEST_INVALID,
      ],
      ['DATA_STREAM', { payload: 'aGk=' }, ServerErrorCode.ERR_NOT_SUPPORTED_MESSAGE],
      ['SEND_METADATA', { metadata: 'aGk=' }, ServerErrorCode.ERR_NOT_SUPPORTED_MESSAGE],
      ['SET_FALLBACK_OPTION', { fallback_type: 1 }, ServerErrorCode.ERR_NOT_SUPPORTED_MESSAGE],
      ['PICK_SVC_LAYER', { spatial_layer: 1 }, ServerErrorCode.ERR_NOT_SUPPORTED_MESSAGE],
      ['RENEW_TOKEN', { token: token(channel_name, 2) }, ServerErrorCode.ERR_NO_AUTHORIZED],
    ];
    // The type stands on both sides so that a failure names its case.
    for (const [type, message, code] of cases)
      expect([type, await page.ask(type, message)]).toMatchObject([type, refusal(code)]);

    // These have no usable id to wait for, so the list is emptied and the next frame of any kind
    // is taken. `{"_id":1}` gets an answer because it has an id at all; the last text is over the
    // gateway's 200,000 bytes and is refused unparsed.
    for (const text of ['not JSON', '[]', 'null', '{"_id":1}', 'x'.repeat(500_000)]) {
      page.frames.length = 0;
      page.socket.send(text);
      expect(await page.next(() => true)).toMatchObject(refusal(ServerErrorCode.ERR_NOT_SUPPORTED_MESSAGE));
    }
    expect(await page.ask('UNSUBSCRIBE', { stream_id: 99 })).toMatchObject({ _result: 'success' });
    const stranger = await Page.open();
    expect(await stranger.ask('PUBLISH')).toMatchObject(refusal(ServerErrorCode.ERR_NOT_JOINED));
  });

  it('says so when no port is left for media', async () => {
    // The system hands out a free port, which from then on is certainly taken.
    const taken = createSocket('udp4').bind(0);
    await once(taken, 'listening');
    const { port } = taken.address();
    // This one port alone, though a range must have an extent.
    host.settings.rtcUdpPorts = [port, port + 0.5];
    const answer = await (await Page.join('ports', 1)).ask('PUBLISH', publish);
    // Set back before the check, so that a failed one leaves later tests their ports.
    host.settings.rtcUdpPorts = null;
    taken.close();
    expect(answer).toMatchObject(refusal(ServerErrorCode.ERR_PUBLISH_REQUEST_INVALID));
  });

  it('gives the seat to the newer page, and tells only the older one of another person', async () => {
    const watcher = await Page.join('twice', 9);
    const first = await Page.join('twice', 1, 'page A');
    const again = await Page.join('twice', 1, 'page A');
    // Only uid 9 is listed: the seat that was replaced does not show up as a peer of its
    // successor.
    expect(await again.ask('TRAFFIC_STATS')).toMatchObject({ _message: { peer_delay: [{ peer_uid: 9 }] } });
    expect(first.frames.some(({ _type }) => _type === 'ON_NOTIFICATION')).toBe(false);
    await Page.join('twice', 1, 'page B');
    expect(await again.push('ON_NOTIFICATION')).toMatchObject({ _message: { code: 2003 } });
    // Both closed sockets belong to seats that were replaced. Losing them must not make uid 1 look
    // gone while page B sits there.
    again.socket.close();
    first.socket.close();
    await watcher.ask('PING');
    expect(watcher.frames.some(({ _type }) => _type === 'ON_USER_OFFLINE')).toBe(false);
  });

  it('tells a page that stood still of the connections that it has stopped waiting for', async () => {
    await Page.join('still', 1);
    const page = await Page.join('still', 2);
    // Only `setTimeout` is faked, so the wait for a connection can be skipped. With
    // `shouldAdvanceTime` the fake clock also runs along with the real one, and other timeouts
    // still fire.
    vi.useFakeTimers({ toFake: ['setTimeout'], shouldAdvanceTime: true });
    onTestFinished(() => void vi.useRealTimers());
    await page.ask('PUBLISH', publish);
    await page.ask('SUBSCRIBE', { stream_id: 1, p2p_id: 2, video: true, sdp: publish.sdp });
    vi.advanceTimersByTime(15_000);
    // Frames on one socket keep their order, so whatever was pushed before this answer is in the
    // list by now.
    await page.ask('PING');
    const lost = page.frames.filter(({ _type }) => _type === 'ON_P2P_LOST');
    expect(lost.map(({ _message }) => _message.p2pid)).toEqual([1, 2]);
  });

  it('throws a removed user out and never lets him in again', async () => {
    const [watcher, page] = [await Page.join('removal', 1), await Page.join('removal', 2)];
    const asked = { key: token('removal', 2), cname: 'removal', uid: 2 };
    // Fetched before the removal: this ticket is still valid afterwards, and JOIN itself has to
    // turn the user away.
    const { addresses } = await choose(asked);
    rtc.remove('removal', [2]);
    expect(await page.push('ON_USER_BANNED')).toMatchObject({ _message: { error_code: 14 } });
    expect(await watcher.push('ON_USER_OFFLINE')).toMatchObject({ _message: { uid: 2 } });
    expect(await page.ask('PUBLISH', publish)).toMatchObject(refusal(ServerErrorCode.ERR_NOT_JOINED));
    expect(await choose(asked)).toEqual({ code: ServerErrorCode.K_UID_BANNED });
    const back = await Page.open();
    const join = { channel_name: 'removal', ap_response: addresses[0] };
    // Sent by hand because `ask` would wait in vain: `join` pushes the ban and returns no reply,
    // so the ban is the only frame.
    back.socket.send(JSON.stringify({ _id: '1', _type: 'JOIN', _message: join }));
    await back.push('ON_USER_BANNED');
    expect(back.frames).toHaveLength(1);
  });

  it('compares mode, secret and salt, and lets nobody receive who differs', async () => {
    // OAEP padding is random, so wrapping one secret twice gives two different texts. The first
    // case passes only if the unwrapped secrets are compared.
    const wrap = (secret: string) =>
      publicEncrypt({ key: host.rsa.privateKey, oaepHash: 'sha256' }, Buffer.from(secret)).toString('base64');
    const right = () => ({ aes_mode: 'aes-128-gcm2', aes_secret: wrap('secret'), aes_salt: 'salt' });
    await Page.join('keys', 1, 'page', right());
    const cases: [object, boolean][] = [
      [right(), false],
      [{ ...right(), aes_mode: 'aes-256-gcm2' }, true],
      [{ ...right(), aes_secret: wrap('guess') }, true],
      [{ ...right(), aes_secret: 'not wrapped' }, true],
      [{ ...right(), aes_salt: 'pepper' }, true],
      [{}, true],
    ];
    for (const [at, [settings, differs]] of cases.entries()) {
      const page = await Page.join('keys', at + 2, 'page', settings);
      // Uid 1 publishes nothing, so success is not asked for, only whether the refusal is the one
      // about ciphers.
      const { _message } = await page.ask('SUBSCRIBE', { stream_id: 1, sdp: wrapped(browserOffer) });
      const isTold = page.frames.some(({ _type }) => _type === 'ON_CRYPT_ERROR');
      expect([at, isTold, _message.code === ServerErrorCode.ILLEGAL_AES_PASSWORD]).toEqual([
        at,
        differs,
        differs,
      ]);
    }
  });

  it('refuses a seat that asks too much, serves it again later, and cuts off a flood', async () => {
    const page = await Page.join('hurry', 1);
    const flood = (count: number) => {
      for (let n = 0; n < count; n++) page.socket.send('{"_id":"n","_type":"SUBSCRIBE"}');
    };
    flood(1000);
    await page.next(({ _message }) => _message.code === ServerErrorCode.K_SERVICE_TOO_HEAVY);
    // While there is debt even a PING is refused, so its success shows that the debt has worn off.
    await expect.poll(async () => (await page.ask('PING'))._result, { timeout: PATIENCE_MS }).toBe('success');
    flood(20_000);
    await once(page.socket, 'close');
  });

  it('cuts off a page that does not read', async () => {
    const watcher = await Page.join('deaf', 1);
    const deaf = await Page.join('deaf', 2);
    // The page stops reading, so what the service sends piles up on the service's side.
    deaf.socket.pause();
    const message = { _type: 'NEWS', _message: { text: 'x'.repeat(1_000_000) } };
    // More than the system's own buffers take.
    for (let n = 0; n < 30; n++) rtc.control!.push!({ room: 'deaf', user: '2', message });
    expect(await watcher.push('ON_USER_OFFLINE')).toMatchObject({ _message: { uid: 2 } });
  });

  it.each([
    ['removes the user who showed the token', 'seated', (source: string) => rtc.remove(source, [1])],
    ['removes him after he has left his seat', 'absent', (source: string) => rtc.remove(source, [1])],
    ['ends after he has left his seat', 'over', (source: string) => rtc.end(source)],
  ])('ends a relay whose source %s', async (_what, source, act) => {
    const annex = `annex of ${source}`;
    const [watcher, page] = [await Page.join(annex, 1), await Page.open()];
    const send = (frame: object) => page.socket.send(JSON.stringify(frame));
    send({ command: 'authorize', cname: source, workerToken: token(source, 1) });
    const workerToken = host.tokens.sign('worker', { channel: source, relayFor: 1 });
    send({ command: 'authorize', cname: source, workerToken });
    // The relay belongs to uid 1, whose token it shows, but carries the media of uid 2, who
    // appears in the annex as uid 50.
    for (const clientRequest of [
      { command: 'SetSourceChannel', channelName: source, token: token(source, 1) },
      { command: 'SetSourceUserId', uid: '2' },
      { command: 'SetDestChannel', channelName: [annex], uid: ['50'], token: [token(annex, 50)] },
      { command: 'StartPacketTransfer' },
    ])
      send({ clientRequest });
    await Page.join(source, 2);
    // In the other two cases uid 1 has no seat, so `remove` and `end` must reach the relay by
    // telling the watchers directly.
    if (source === 'seated') await Page.join(source, 1);
    // The relay must be up before its source is lost, or nobody would go offline.
    await watcher.push('ON_USER_ONLINE');
    act(source);
    expect(await watcher.push('ON_USER_OFFLINE')).toMatchObject({ _message: { uid: 50 } });
    await page.next((frame) => 'reason' in frame && frame.reason === 'SRC_CHANNEL_LOST');
    // The plain user token is refused with 401, the worker token accepted with 200, in the order
    // they were sent.
    expect(page.frames.slice(0, 2)).toMatchObject([{ code: 401 }, { code: 200 }]);
  });

  it('tells a user before and when his token ends', async () => {
    // Two seconds leave time to fetch the ticket and join, and still end within the patience of
    // one wait.
    const key = token('short', 1, 2);
    const { addresses } = await choose({ key, cname: 'short', uid: 1 });
    const page = await Page.open();
    await page.ask('JOIN', { channel_name: 'short', ap_response: addresses[0] });
    await page.push('ON_TOKEN_PRIVILEGE_WILL_EXPIRE');
    await page.push('ON_TOKEN_PRIVILEGE_DID_EXPIRE');
    expect(await page.ask('PING')).toMatchObject(refusal(ServerErrorCode.ERR_NOT_JOINED));
  });
});
