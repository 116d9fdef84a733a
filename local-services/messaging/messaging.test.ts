/*
 * Drives a running service through Person clients, bare WebSockets and HTTP calls, and checks what
 * clients receive and how their sockets close. The tests share one service, so those that join a
 * room use a room name of their own; the last starts a service for itself, because it checks that
 * the counters return to zero. The grace time is 0 seconds, so the seats of a lost client are
 * given up almost at once. Where an effect has no reply, a test waits for a later message or
 * polls.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { WebSocket } from 'ws';
import { Role, RoomType } from '../../src/wire/rest';
import { AccessCode, DropCode, encodePacket, type RtmPacket } from '../../src/wire/rtm';
import type { Running } from '../main';
import { Person } from '../testing/person';
import { startServices } from '../testing/services';

let services: Running;
beforeAll(async () => void (services = await startServices({ GRACE_SECONDS: '0' })));
afterAll(() => services.close());

const messagesOf = (person: Person) =>
  person.packets.flatMap((packet) => (packet.name === 'Message' ? [packet.body] : []));

test('the access point says what is wrong with a login', async () => {
  const { tokens, settings } = services.host;
  // A request that is accepted as it stands. Each case below spreads its change over it, so the
  // code that comes back is due to that change.
  const good = {
    appId: settings.appId,
    uid: 'amy',
    token: tokens.sign('rtm', { user: 'amy' }),
    instance: '7',
  };
  const cases: [object, number][] = [
    [{}, AccessCode.ok],
    [{ appId: 'x' }, AccessCode.unknownApp],
    [{ token: 'x' }, AccessCode.badToken],
    [{ uid: 'tom' }, AccessCode.tokenOfAnother],
    [{ token: tokens.sign('rtm', { user: 'amy' }, -1) }, AccessCode.tokenExpired],
    [{ instance: 'seven' }, AccessCode.refused],
    // Members take what comes from this sender for the service's own word.
    [{ uid: 'server', token: tokens.sign('rtm', { user: 'server' }) }, AccessCode.refused],
  ];
  for (const [change, code] of cases) {
    const body = JSON.stringify({ ...good, ...change });
    const reply = await fetch(`${services.address}/rtm/access`, { method: 'POST', body });
    // The change stands on both sides so that a failed comparison shows which case it was.
    expect([change, ((await reply.json()) as { code: number }).code]).toEqual([change, code]);
  }
});

test('a token that keeps a member out of his room renews nothing', async () => {
  const amy = await new Person(services, 'amy', 'renewal').join();
  const { tokens, settings } = services.host;
  // Amy sits in the channel of her room. A token for `other` would shut her out of it, one for her
  // own room fits, and one without a room fits every channel.
  for (const [room, code] of [
    ['other', AccessCode.tokenOfAnother],
    [amy.room, AccessCode.ok],
    [undefined, AccessCode.ok],
  ] as const) {
    const token = tokens.sign('rtm', { user: amy.uuid, room });
    const instance = String(amy.instance);
    const body = JSON.stringify({ appId: settings.appId, uid: amy.uuid, token, instance });
    const reply = await fetch(`${services.address}/rtm/access`, { method: 'POST', body });
    expect([room, ((await reply.json()) as { code: number }).code]).toEqual([room, code]);
  }
});

test('what is no packet, or comes before the login, closes its own socket only', async () => {
  const tom = await new Person(services, 'tom', 'frames', Role.teacher).join();
  const stranger = encodePacket('GroupEnter', { account: 'frames', seq: 1n });
  const badTicket = encodePacket('UserLogin', { account: 'tom1', ticket: 'x.y', instance: 1n });
  // The first three fail as frames: text instead of bytes, bytes that can't be decoded, and too
  // many of them. The last two are proper packets, but one comes before a login and the other has
  // a bad ticket, so both end with 1008.
  const frames: [string | Uint8Array, number][] = [
    ['{"a":1}', 1003],
    [new Uint8Array([255, 1, 2]), 1007],
    [new Uint8Array(20_000), 1009],
    [stranger, 1008],
    [badTicket, 1008],
  ];
  for (const [frame, code] of frames) {
    const socket = new WebSocket(`${services.address.replace('http', 'ws')}/rtm`);
    socket.on('open', () => socket.send(frame));
    expect(await new Promise((resolve) => socket.on('close', resolve))).toBe(code);
  }
  // Tom's socket was open all the while and must still be served.
  expect(await tom.enterChannel()).toBe(0);
});

test('a second login elsewhere ends the first for good, without ending the presence', async () => {
  const tom = await new Person(services, 'tom', 'twice', Role.teacher).join();
  const first = await new Person(services, 'amy', 'twice').join();
  const again = await new Person(services, 'amy', 'twice').join();
  await first.until(() => first.packets.some(isDrop));
  expect(first.packets.find(isDrop)?.body).toEqual({ code: DropCode.remoteLogin });
  // The replaced instance stays refused when it connects again; otherwise two open pages could
  // keep throwing each other out.
  expect(await first.connect()).toBe(2);
  // The chat is a marker. Once Tom has heard it, what was announced before has reached him too,
  // and the count below isn't taken too early.
  await again.edu('POST', 'from/amy2/chat', { message: 'still here' });
  await tom.until(() => tom.heard.at(-1)?.cmd === 3);
  const left = tom.heard.filter(({ cmd, data }) => cmd === 20 && (data.offlineUsers as unknown[]).length);
  // Once: when the new page entered.
  expect(left).toHaveLength(1);
});
const isDrop = (packet: RtmPacket) => packet.name === 'UserDrop';

test('messages between people arrive once, under their true name, and never as a classroom speaks', async () => {
  const tom = await new Person(services, 'tom', 'talk', Role.teacher).join();
  const amy = await new Person(services, 'amy', 'talk').join();
  // No class owns `corridor`, so members may speak there themselves. In `talk` they may not.
  for (const person of [tom, amy]) expect(await person.enterChannel('corridor')).toBe(0);
  let sequence = 0n;
  // Claims to come from `server`. The relay must put the sender's true name in its place.
  const say = (dst: string, toPeer: boolean) => {
    const message = {
      dialogue: 1n,
      sequence: ++sequence,
      instance: amy.instance,
      dst,
      toPeer,
      src: 'server',
    };
    return amy.ask('Message', { ...message, payload: Buffer.from('hi') }, 'Ack');
  };
  expect(await say('tom1', true)).toMatchObject({ sequence: 1n, code: 0 });
  // Makes the next message repeat sequence 1. It is acknowledged like the first but must not reach
  // Tom again; the three after it carry 2, 3 and 4.
  sequence = 0n;
  expect((await say('tom1', true)).code).toBe(0);
  expect((await say('corridor', false)).code).toBe(0);
  expect((await say('nobody', true)).code).toBe(1);
  expect((await say('talk', false)).code).toBe(1);
  // Makes the service itself speak, as a sign that everything from Amy has arrived. Its own
  // messages are filtered out by their sender.
  await tom.edu('PUT', 'states/1');
  await tom.until(() => tom.heard.at(-1)?.cmd === 1);
  const fromAmy = messagesOf(tom).filter(({ src }) => src !== 'server');
  expect(fromAmy.map(({ src, dst }) => [src, dst])).toEqual([
    ['amy2', 'tom1'],
    ['amy2', 'corridor'],
  ]);
});

test('whoever sat in a channel before a class of that name opened is put out', async () => {
  const spy = new Person(services, 'spy', 'secret');
  // Connects without joining a class. Nobody owns the channel yet, so entering it works.
  await spy.connect();
  expect(await spy.enterChannel()).toBe(0);
  const tom = await new Person(services, 'tom', 'secret', Role.teacher).join();
  await tom.edu('PUT', 'states/1');
  await tom.until(() => tom.heard.at(-1)?.cmd === 1);
  expect(await spy.enterChannel()).toBe(3);
  // The change of state went to the channel after the class had opened, so a seat that was kept
  // would show here.
  expect(spy.heard).toEqual([]);
});

test('a client that takes nothing is cut off before it fills the memory', async () => {
  const amy = await new Person(services, 'amy', 'slow').join();
  // Listens before the socket is paused, so that the close can't be missed.
  const closed = new Promise((resolve) => amy.socket!.once('close', resolve));
  amy.socket!.pause();
  const message = { raw: 'x'.repeat(900_000) };
  const body = JSON.stringify({ service: 'rtm', room: 'slow', user: amy.uuid, message });
  // 40 messages of 900,000 characters are about 36 MB, none of which the paused client reads.
  for (let i = 0; i < 40; i++) await fetch(`${services.address}/test/push`, { method: 'POST', body });
  // A paused socket doesn't notice its end, so it has to read again. 1006 means that the
  // connection ended without a close frame.
  amy.socket!.resume();
  expect(await closed).toBe(1006);
});

test('whose place was taken while the line was dead is told that it is out', async () => {
  const pupil = (name: string) => new Person(services, name, 'one', Role.student, RoomType.oneToOne);
  const tom = await new Person(services, 'tom', 'one', Role.teacher, RoomType.oneToOne).join();
  const amy = await pupil('amy').join();
  // Cuts the line without a closing handshake, as a lost network would.
  amy.socket!.terminate();
  const hasGone = () => tom.heard.some(({ data }) => (data.offlineUsers as unknown[] | undefined)?.length);
  // Ben may come only after Amy counts as gone, because until then her place is taken.
  await tom.until(() => Boolean(hasGone()));
  await pupil('ben').join();
  // The login itself still succeeds; it is the channel that refuses her. Her snapshot then shows
  // her as out.
  expect(await amy.connect()).toBe(0);
  expect(await amy.enterChannel()).toBe(3);
  const { data } = await amy.call('GET', amy.scenePath('snapshot'));
  expect(data).toMatchObject({ snapshot: { users: [{ userUuid: 'amy2', state: 0, type: 2 }] } });
});

test('nothing is left when everybody has gone', async () => {
  const own = await startServices({ GRACE_SECONDS: '0' });
  const tom = await new Person(own, 'tom', 'math4', Role.teacher).join();
  const amy = await new Person(own, 'amy').join();
  // One leaves by logging out and the other by a dead line, so both ways of cleaning up are tried.
  tom.socket!.send(encodePacket('UserQuit', {}));
  amy.socket!.terminate();
  const state = async () => (await (await fetch(`${own.address}/test/state?room=math4`)).json()) as unknown;
  const gone = { state: 0 };
  // Closing sockets and ending the grace time happen after these calls, hence the polling. Both
  // users stay in the snapshot, with state 0.
  await expect.poll(state).toMatchObject({
    data: {
      timers: 0,
      sockets: 0,
      rtm: { sockets: 0, timers: 0, members: [] },
      room: { snapshot: { users: [gone, gone] } },
    },
  });
  await own.close();
});
