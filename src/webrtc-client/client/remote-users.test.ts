/*
 * Checks what a client tells the application about other users when the gateway's notices arrive
 * over a scripted socket. Before each test a client joins as uid 7, and its events are written as
 * short strings into `told`. `push` starts a new list, delivers notices and returns the list, so
 * an expectation sees the events since its own push. The reconnection tests drop the socket,
 * answer the new request by hand and use `pass` to get beyond the timers.
 */
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { scriptHttp } from '../foundation/testing/scripted-http';
import { applyAreas } from '../signalling/access';
import { pass, ScriptedSocket, scriptSockets, unscriptSockets } from '../signalling/testing/scripted-socket';
import { OrvanaRTCClient } from './orvana-rtc-client';

const GATEWAY = { ip: 'localhost', port: 8300, ticket: 'ticket' };
const SEAT = { uid: 7, rejoin_token: 'seat' };

let client: OrvanaRTCClient;
let told: string[];

/** What the client makes of these pushes, each "KIND uid". */
function push(...pushes: string[]): string[] {
  // The listeners look up the variable at each event, so they write to the new array. The returned
  // list is the same one and still grows with later events.
  told = [];
  for (const text of pushes) {
    const [kind = '', uid] = text.split(' ');
    ScriptedSocket.newest.push(kind, { uid: Number(uid), uint_id: Number(uid), reason: 'LEAVE' });
  }
  return told;
}

beforeEach(async () => {
  scriptSockets();
  scriptHttp(() => ({ code: 0, uid: 7, cid: 1, addresses: [GATEWAY], detail: {} }));
  applyAreas(['GLOBAL']);
  client = new OrvanaRTCClient({ mode: 'live', codec: 'vp8', role: 'host' });
  client.on('user-joined', ({ uid }) => told.push(`joined ${uid}`));
  client.on('user-left', ({ uid }, reason) => told.push(`left ${uid} ${reason}`));
  client.on('user-published', ({ uid }, kind) => told.push(`published ${uid} ${kind}`));
  client.on('user-unpublished', ({ uid }, kind) => told.push(`unpublished ${uid} ${kind}`));
  client.on('user-info-updated', (uid, message) => told.push(`${message} ${uid}`));
  // Can't be awaited yet: the join only ends once the socket below has been opened and has
  // answered.
  const joining = client.join('app', 'room', 'token', 7);
  await pass(50);
  ScriptedSocket.newest.open();
  await ScriptedSocket.newest.answer('JOIN', SEAT);
  await joining;
});
afterEach(async () => {
  // Started, given time and only then awaited, as with the join; the sockets stay scripted until
  // it is over.
  const leaving = client.leave();
  await pass(3000);
  await leaving;
  unscriptSockets();
});

describe('remote users', () => {
  it('tells of a user from his coming to his going', () => {
    expect(
      push('ON_USER_ONLINE 3', 'ON_ADD_AUDIO_STREAM 3', 'ON_ADD_VIDEO_STREAM 3', 'ON_USER_ONLINE 3'),
    ).toEqual(['joined 3', 'published 3 audio', 'published 3 video']);
    // Going offline ends both kinds first, without a notice of their removal. The second notice
    // finds no user and tells nothing.
    expect(push('ON_USER_OFFLINE 3', 'ON_USER_OFFLINE 3')).toEqual([
      'unpublished 3 audio',
      'unpublished 3 video',
      'left 3 LEAVE',
    ]);
  });

  it('keeps apart what a user sends, mutes and has switched off', () => {
    push('ON_USER_ONLINE 3', 'ON_ADD_AUDIO_STREAM 3');
    expect(push('MUTE_AUDIO 3', 'MUTE_AUDIO 3')).toEqual(['mute-audio 3', 'unpublished 3 audio']);
    // The device is off before the pause ends, so audio is missing before and after both notices,
    // and only the info events appear.
    expect(push('DISABLE_LOCAL_AUDIO 3', 'UNMUTE_AUDIO 3')).toEqual([
      'disable-local-audio 3',
      'unmute-audio 3',
    ]);
    expect(push('ENABLE_LOCAL_AUDIO 3')).toEqual(['enable-local-audio 3', 'published 3 audio']);
  });

  it('ignores what it hears of strangers', () => {
    expect(
      push('ON_ADD_AUDIO_STREAM 9', 'MUTE_VIDEO 9', 'DISABLE_LOCAL_VIDEO 9', 'ON_REMOVE_STREAM 9'),
    ).toEqual([]);
  });

  it('goes on when the application fails to deal with an event', async () => {
    client.on('user-published', () => {
      throw new Error('a fault of the application');
    });
    expect(push('ON_USER_ONLINE 3', 'ON_ADD_AUDIO_STREAM 3', 'ON_USER_ONLINE 4')).toContain('joined 4');
    // With these listeners gone the client asks for its old seat by 'REJOIN'; the last test keeps
    // them and has to answer a 'JOIN'.
    client._gateway.signal.removeAllListeners('is_p2p_dis');
    ScriptedSocket.newest.drop();
    await pass(500);
    ScriptedSocket.newest.open();
    const peer = { uid: 5, uint_id: 5, audio_enable_local: true, video_enable_local: true, audio: true };
    await ScriptedSocket.newest.answer('REJOIN', { peers: [peer] });
    await pass(1000);
    expect(client.connectionState).toBe('CONNECTED');
    // The failing listener is still registered, yet user 5 from the `peers` list is told.
    expect(told).toContain('published 5 audio');
  });

  it('waits after a reconnection for what the gateway says of each user, and then draws its conclusions', async () => {
    push('ON_USER_ONLINE 3', 'ON_ADD_AUDIO_STREAM 3', 'ON_USER_ONLINE 4', 'ON_ADD_AUDIO_STREAM 4');
    push('ON_USER_ONLINE 5', 'ON_ADD_AUDIO_STREAM 5', 'MUTE_AUDIO 5');
    told = [];
    ScriptedSocket.newest.drop();
    // Nobody sends or receives: the client looks for a new gateway.
    await pass(500 + 750);
    ScriptedSocket.newest.open();
    await ScriptedSocket.newest.answer('JOIN', SEAT);
    push('ON_USER_ONLINE 3', 'UNMUTE_AUDIO 3', 'ON_ADD_AUDIO_STREAM 3');
    // No word about muting: user 5 was muted before the drop, so the added stream alone publishes
    // nothing yet.
    push('ON_USER_ONLINE 5', 'ON_ADD_AUDIO_STREAM 5');
    await pass(1100);
    // User 3 is confirmed in full and had audio all along, so nothing is told of him. User 4 got
    // no stream notice and loses his audio. User 5 counts as unmuted by default, which publishes
    // him.
    expect(told).toEqual(['unpublished 4 audio', 'unmute-audio 5', 'published 5 audio']);
    await pass(2000);
    // 1100 + 2000 ms is past the 3000 ms for users. The reason is undefined because no notice from
    // the gateway stands behind this leaving.
    expect(told.at(-1)).toBe('left 4 undefined');
    expect(client.remoteUsers.map(({ uid }) => uid)).toEqual([3, 5]);
  });
});
