/*
 * Runs the local services with a host's secret and tries what a user's token, role or presence
 * does not entitle him to. One instance serves nearly all tests, while a teacher, tom, and a
 * student, amy, join a new numbered room before each. The table `attacks` holds short cases that
 * must end in `notAllowed`; the longer tests below follow tokens, media seats, schedules and seat
 * limits through several steps. Many of them first show that a request succeeds and then that it
 * fails once the right is gone, so the order of their steps matters.
 */
import { createHmac } from 'node:crypto';
import { on, once } from 'node:events';
import { request, type IncomingMessage } from 'node:http';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { WebSocket } from 'ws';
import { ClassPhase, ReplyCode, Role, RoomType, type CheckIn, type Envelope } from '../../src/wire/rest';
import { RoomCommand, type RoomSnapshot } from '../../src/wire/room';
import { AckCode, EnterCode, encodePacket } from '../../src/wire/rtm';
import { ServerErrorCode } from '../../src/wire/rtc';
import { WorkerCode } from '../../src/wire/rtc-workers';
import { CloudDisk } from '../files/testing/cloud-disk';
import type { Running } from '../main';
import { Person } from '../testing/person';
import { startServices } from '../testing/services';

const SECRET = 'known to the host alone';

let services: Running;
let tom: Person;
let amy: Person;
let rooms = 0;

/** As docs/local-services.md tells a host's server to. */
function hostToken(user: string, room: string, role: Role, seconds = 3600, name?: string): string {
  // `e` is the end of the token in whole seconds since 1970, so `seconds` of 60 makes one that
  // lasts a minute. Without a name, `JSON.stringify` leaves that claim out altogether.
  const claims = { k: 'rtm', user, room, role, name, e: Math.floor(Date.now() / 1000) + seconds };
  const body = Buffer.from(JSON.stringify(claims)).toString('base64url');
  // The signature covers the encoded text, not the JSON, so the body must be encoded once and used
  // unchanged in both places.
  return `${body}.${createHmac('sha256', SECRET).update(body).digest('base64url')}`;
}

/**
 * The default room is worked out at each call, so it is the room of the running test. The token
 * must name the same user, room and role as the person; tests that want a mismatch replace it
 * afterwards.
 */
function invited(name: string, role: Role = Role.student, room = `room${rooms}`, type?: RoomType): Person {
  const person = new Person(services, name, room, role, type);
  person.rtmToken = hostToken(person.uuid, room, role);
  return person;
}

/** The same user with the token that it holds now, asking in another room or role. */
const posing = (person: Person, room: string, role: Role): Person =>
  Object.assign(new Person(services, person.name, room, role), {
    uuid: person.uuid,
    rtmToken: person.rtmToken,
  });

/**
 * Checked in but not entered: the state between the two steps, which several tests need by itself.
 */
async function checkedIn(name: string, role?: Role): Promise<Person> {
  const person = invited(name, role);
  await person.checkIn();
  return person;
}

const say = (person: Person) => person.edu('POST', `from/${person.uuid}/chat`, { message: 'hi' });
const ban = (by: Person, whom: Person) =>
  by.edu('POST', `users/${whom.uuid}/exit`, { dirty: { state: 1, duration: 600 } });
/**
 * Reads `tom` and `amy` when called, so it works on the pair that `beforeEach` has made last.
 */
const accept = () => tom.edu('POST', 'processes/handsUp/acceptance', { toUserUuid: amy.uuid });
/**
 * Searches the whole reply as text, since the token need not sit at the same depth in a login and
 * an entry. A reply without one makes this throw, and the test fails there.
 */
const tokenIn = ({ data }: Envelope<unknown>) => /"rtmToken":"([^"]+)"/.exec(JSON.stringify(data))![1]!;
const SCREEN = { videoSourceType: 2, audioState: 1 };

beforeAll(async () => void (services = await startServices({ SECRET, OPEN_TOKENS: 'off' })));
afterAll(() => services.close());
beforeEach(async () => {
  // Counted up before anybody is invited, because `invited` reads it for the room. Without this,
  // bans and seats of one test would reach into the next. Tom joins before amy, and the test of
  // names relies on that order.
  rooms++;
  tom = await invited('tom', Role.teacher).join();
  amy = await invited('amy').join();
});

/**
 * Each entry returns the reply to its last, forbidden request. The steps before it have to
 * succeed, or the refusal would have another cause than the one in the title.
 */
const attacks: Record<string, () => Promise<Envelope<unknown>>> = {
  'a token from the open request': async () =>
    (await fetch(`${services.address}/edu/v2/users/tom1/token`)).json() as Promise<Envelope>,
  'checking in to another room': () => posing(amy, 'other', Role.student).checkIn(),
  'entering another room': () => posing(amy, 'other', Role.student).enter(),
  'checking in as assistant': () => posing(invited('eve'), tom.room, Role.assistant).checkIn(),
  'entering as observer': () => posing(invited('eve'), tom.room, Role.observer).enter(),
  'another room with the token of the login': async () => {
    // The token is swapped for the one that the login gives out, to show that the limit to one
    // room is carried over into a renewed token.
    amy.rtmToken = tokenIn(await amy.call('POST', `scene/v1/users/${amy.uuid}/login`));
    return posing(amy, 'other', Role.student).checkIn();
  },
  'another room with the token of the entry': async () => {
    amy.rtmToken = tokenIn(await amy.enter());
    return posing(amy, 'other', Role.student).checkIn();
  },
  'the chat of a room where the same user is known': async () => {
    // This puts the user on record in the second room with a proper token. The request that
    // follows shows the token of the first room, so being known there must not be enough.
    await invited('amy', Role.student, 'known').checkIn();
    return posing(amy, 'known', Role.student).edu('GET', 'chat/messages');
  },
  "an upload with the teacher's token for another room": () => {
    // Tom still sits in his own room; just the token in his hand changes. `beforeEach` makes a new
    // tom, so the next test is not affected.
    tom.rtmToken = hostToken(tom.uuid, 'other', Role.teacher);
    return new CloudDisk(tom).ask('a.png', 1);
  },
  "an upload with the teacher's name and a student's role": () => {
    tom.rtmToken = hostToken(tom.uuid, tom.room, Role.student);
    return new CloudDisk(tom).ask('a.png', 1);
  },
  'an assistant who bans the teacher': async () => {
    const reply = await ban(await invited('ann', Role.assistant).join(), tom);
    // The refusal alone would not show that the ban had no effect, so the teacher checks in once
    // more before the reply is handed back.
    expect((await tom.checkIn()).code).toBe(ReplyCode.ok);
    return reply;
  },
  'chat without having entered': async () => say(await checkedIn('eve')),
  'closing the class without having entered': async () =>
    (await checkedIn('ann', Role.assistant)).edu('PUT', 'states/3'),
  'chat after leaving': async () => {
    amy.socket!.send(encodePacket('UserQuit', {}));
    // Waits until the connection has closed. Chat sent right after the quit packet could overtake
    // it on the other connection and be accepted.
    await once(amy.socket!, 'close');
    return say(amy);
  },
  'sound that is called a screen': () => amy.stream('PUT', amy, '0', SCREEN),
  'a screen from the podium': () => accept().then(() => amy.stream('PUT', amy, amy.streamUuid, SCREEN)),
  'a second stream, to keep after the podium': () => accept().then(() => amy.stream('PUT', amy, '0', {})),
  'a second stream in a class of two': async () => {
    // A class of two has no need of the podium, so this pupil is tried without `accept`, in a room
    // of another type.
    const pupil = await invited('pupil', Role.student, 'pair', RoomType.oneToOne).join();
    return pupil.stream('PUT', pupil, '0', {});
  },
  'a screen in a class of two': async () => {
    const pupil = await invited('pupil', Role.student, 'two', RoomType.oneToOne).join();
    return pupil.stream('PUT', pupil, '0', SCREEN);
  },
};

test.each(Object.entries(attacks))('refused: %s', async (_name, attack) => {
  expect((await attack()).code).toBe(ReplyCode.notAllowed);
});

test('a token that is given for another does not outlive it', async () => {
  amy.rtmToken = hostToken(amy.uuid, amy.room, Role.student, 60);
  const again = tokenIn(await amy.call('POST', `scene/v1/users/${amy.uuid}/login`));
  // Both tokens are opened and compared claim by claim. The first ends 60 seconds after it was
  // made, so a login that started a new span of its own would give another end and fail here.
  const [first, second] = [amy.rtmToken, again].map((token) => services.host.tokens.open('rtm', token));
  expect(second).toEqual(first);
});

test('a token with a name gives it to its user, whatever his page says and whichever token it shows', async () => {
  // The page says `Ms Miller` and the host's token says `Eve`. The token is then replaced by the
  // one from the login, so the name has to survive the renewal as well as win over the page.
  const eve = new Person(services, 'Ms Miller', tom.room);
  eve.rtmToken = hostToken(eve.uuid, eve.room, eve.role, 3600, 'Eve');
  eve.rtmToken = tokenIn(await eve.call('POST', `scene/v1/users/${encodeURIComponent(eve.uuid)}/login`));
  await eve.join();
  await say(eve);
  await tom.until(() => tom.heard.at(-1)?.cmd === RoomCommand.chat);
  const { users } = (await tom.call<RoomSnapshot>('GET', tom.scenePath('snapshot'))).data.snapshot;
  expect(tom.heard.at(-1)!.data.fromUser).toMatchObject({ userName: 'Eve' });
  expect(users.map(({ userName }) => userName)).toEqual(['tom', 'amy', 'Eve']);
});

test('in messaging a token for a room opens its channel and reaches its people, no others', async () => {
  const ben = await invited('ben', Role.student, 'next door').join();
  const send = async (dst: string, sequence: bigint) =>
    (await amy.ask('Message', { dst, toPeer: true, sequence }, 'Ack')).code;
  expect(await amy.enterChannel('lobby')).toBe(EnterCode.notAMember);
  // Ben is online next door, yet the answer is the one for somebody offline, so it does not give
  // him away. Tom, in amy's own room, shows that the sending itself works.
  expect([await send(ben.uuid, 1n), await send(tom.uuid, 2n)]).toEqual([
    AckCode.peerOffline,
    AckCode.delivered,
  ]);
});

test('who has only checked in can be banned', async () => {
  const eve = await checkedIn('eve');
  expect((await ban(tom, eve)).code).toBe(ReplyCode.ok);
  expect((await eve.edu('GET', 'chat/messages')).code).toBe(ReplyCode.notAllowed);
  // The ban has to hold for entering too, not just for the chat, although eve had no seat to be
  // removed from.
  expect((await eve.enter()).code).toBe(ReplyCode.banned);
});

async function joinMedia({ room, streamUuid }: Person) {
  // The ticket is signed here with the services' own key instead of being asked for. It is
  // therefore genuine, and a refusal must come from the state of the class.
  const ticket = services.host.tokens.sign('ticket', { channel: room, uid: Number(streamUuid) });
  const socket = new WebSocket(services.address.replace('http', 'ws'));
  await once(socket, 'open');
  const _message = { channel_name: room, ap_response: { ticket } };
  socket.send(JSON.stringify({ _id: '1', _type: 'JOIN', _message }));
  // Takes the first message on the socket as the answer to `JOIN`. The listener is attached in the
  // same turn as the sending, so the answer cannot slip by.
  return { socket, answer: JSON.parse(String((await once(socket, 'message'))[0])) as object };
}

test('who has left the class, or was in an earlier one, loses his media seat and gets no new one', async () => {
  // With this schedule the room is forgotten at once, and so is he. His token lives on.
  const eve = invited('eve', Role.student, 'overheard');
  await eve.enter();
  await eve.checkIn({ startTime: 1, duration: 0 });
  const seated = await Promise.all([amy, eve].map(joinMedia));
  for (const { answer } of seated) expect(answer).toMatchObject({ _result: 'success' });
  // The listeners are in place before anything below can close a socket; `once` would wait in vain
  // for an event that has already passed.
  const closed = seated.map(({ socket }) => once(socket, 'close'));
  amy.socket!.send(encodePacket('UserQuit', {}));
  await invited('tom', Role.teacher, eve.room).join();
  await Promise.all(closed);
  // New tickets for the same stream ids, signed after both have lost their seats: a valid
  // signature does not bring the seat back.
  for (const { answer } of await Promise.all([amy, eve].map(joinMedia)))
    expect(answer).toMatchObject({ _message: { code: ServerErrorCode.ERR_NO_AUTHORIZED } });
});

test('who enters again and again sits in the media channel once', async () => {
  const eve = await checkedIn('eve');
  const closed: Promise<unknown>[] = [];
  const uids: string[] = [];
  for (let i = 0; i < 3; i++) {
    await eve.enter();
    uids.push(eve.streamUuid);
    const { socket, answer } = await joinMedia(eve);
    expect(answer).toMatchObject({ _result: 'success' });
    closed.push(once(socket, 'close'));
  }
  // Three entries make three media sockets. The first two must be closed by the later entries,
  // while the last is left out because it may stay open.
  await Promise.all(closed.slice(0, -1));
  // Takes the first of the three ids back. A new ticket for it must fail, since a later entry has
  // replaced it.
  [eve.streamUuid] = uids as [string];
  expect((await joinMedia(eve)).answer).toMatchObject({ _result: 'failed' });
});

test('a student who calls the room a class of two sends only until the teacher comes', async () => {
  const eve = await invited('eve', Role.student, 'not two', RoomType.oneToOne).join();
  expect((await eve.stream('PUT', eve, eve.streamUuid, { audioState: 1 })).code).toBe(ReplyCode.ok);
  await invited('tom', Role.teacher, eve.room).join();
  // The stream that was accepted a moment ago must be gone: the list is asked for after the
  // teacher has joined, when the student's word on the kind of room no longer counts.
  expect((await eve.call('GET', eve.scenePath('users/streams'))).data.list).toEqual([]);
});

test("a student's schedule does not close the room of a teacher who has entered without a check-in", async () => {
  await invited('tom', Role.teacher, 'entered').enter();
  const reply = await invited('eve', Role.student, 'entered').checkIn({ startTime: 1, duration: 0 });
  expect(reply.data).toMatchObject({ state: ClassPhase.running, duration: 1800 });
});

test('who has left the class relays nothing out of it', async () => {
  const { tokens } = services.host;
  const [channel, uid] = [amy.room, Number(amy.streamUuid)];
  const socket = new WebSocket(services.address.replace('http', 'ws'));
  await once(socket, 'open');
  // `on` collects frames from here on, so none is lost between two calls of `ask`, as could happen
  // with a new `once` for each.
  const frames = on(socket, 'message');
  const ask = async (frame: object): Promise<unknown> => {
    socket.send(JSON.stringify(frame));
    for (;;) {
      const answer = JSON.parse(String(((await frames.next()).value as Buffer[])[0])) as Record<
        string,
        unknown
      >;
      // Frames with a `serverStatus` are not answers to a request; the loop passes over them and
      // gives back the code of the next other frame.
      if (!answer.serverStatus) return answer.code;
    }
  };
  const workerToken = tokens.sign('worker', { channel, relayFor: uid });
  await ask({ command: 'authorize', cname: channel, workerToken });
  const token = tokens.sign('rtc', { channel, uid });
  // Larger than a stranger's frame: the socket is trusted by now.
  const clientRequest = { command: 'SetSourceChannel', channelName: channel, token, pad: 'x'.repeat(20_000) };
  expect(await ask({ clientRequest })).toBe(WorkerCode.ok);
  amy.socket!.send(encodePacket('UserQuit', {}));
  await once(amy.socket!, 'close');
  // The same frame on the same socket, with the same tokens, now fails. The right to relay must be
  // looked up at each request and not just when the worker is authorized.
  expect(await ask({ clientRequest })).toBe(WorkerCode.notAuthorized);
  socket.close();
});

test.each<[string, number, boolean]>([
  ['closed just now', 601, true],
  ['closed long ago', 86_400, true],
  ['closed just now, after a teacher without a schedule', 601, false],
])("a student's schedule leaves the class and its board alone: %s", async (room, secondsAgo, isFirst) => {
  const teacher = invited('tom', Role.teacher, room);
  const eve = invited('eve', Role.student, room);
  if (!isFirst) await teacher.checkIn();
  const { boardId } = ((await eve.checkIn()).data as unknown as CheckIn).board;
  // The start lies 601 or 86,400 seconds back and the duration is zero, so by this schedule the
  // class is over. Eve's check-in above has already made the board whose id must survive.
  await eve.checkIn({ startTime: Date.now() - secondsAgo * 1000, duration: 0 });
  const reply = await teacher.checkIn();
  expect(reply.data).toMatchObject({ state: ClassPhase.running, duration: 1800, board: { boardId } });
});

test.each<[string, Role, boolean, number]>([
  ['a student', Role.student, true, ReplyCode.ok],
  ['a student whose token names no role', Role.student, false, ReplyCode.ok],
  ['an assistant', Role.assistant, true, ReplyCode.roomFull],
])('once the teacher has come, a limit of one seat by %s', async (room, role, namesRole, code) => {
  const maker = invited('eve', role, room);
  // Signed by the services with a user and nothing else, so neither role nor room can be read from
  // the token.
  if (!namesRole) maker.rtmToken = services.host.tokens.sign('rtm', { user: maker.uuid });
  const roleConfig = { broadcaster: { limit: 1 }, audience: { limit: 1 } };
  expect((await maker.call('POST', maker.scenePath('config'), { roleConfig })).code).toBe(ReplyCode.ok);
  if (!namesRole) await maker.checkIn();
  await invited('tom', Role.teacher, room).join();
  await invited('amy', Role.student, room).join();
  // Amy has taken the one student seat. If the limit still holds, ben finds the room full, as with
  // the assistant's; a student's limit has lapsed with the teacher's coming, and ben gets in.
  expect((await invited('ben', Role.student, room).checkIn()).code).toBe(code);
});

test('a student off the podium sends nothing, also when an assistant mutes him or shares his screen too late', async () => {
  const ann = await invited('ann', Role.assistant).join();
  await accept();
  // Asked twice, on and off the podium. The first round must succeed, so that `notFound` in the
  // second can be put down to the lost podium and not to a faulty request.
  const codes = async () => [
    (await ann.stream('PUT', amy, amy.streamUuid, { audioState: 0 })).code,
    (await ann.edu('POST', `users/${amy.uuid}/screen/1`)).code,
  ];
  expect(await codes()).toEqual([ReplyCode.ok, ReplyCode.ok]);
  await tom.edu('DELETE', 'processes/handsUp/acceptance', { toUserUuid: amy.uuid });
  expect(await codes()).toEqual([ReplyCode.notFound, ReplyCode.notFound]);
  const { list } = (await tom.call<{ list: object[] }>('GET', tom.scenePath('users/streams?count=9'))).data;
  // Neither late request may have made a stream, and the screen from the first round must be gone
  // as well.
  expect(list).toEqual([]);
});

test('who was removed writes to nobody in the class, and nobody hears what he may not', async () => {
  const ben = await invited('ben').join();
  const write = async (sequence: bigint) =>
    (await amy.ask('Message', { dst: tom.uuid, toPeer: true, sequence }, 'Ack')).code;
  expect(await write(11n)).toBe(AckCode.delivered);
  await tom.edu('PUT', `users/${ben.uuid}/privateSpeech`);
  // His page is loaded anew, and the conversation goes on.
  tom = await invited('tom', Role.teacher).join();
  // Tom has entered anew and amy asks for the stream he has now, so the private conversation must
  // follow the user and not his former connection. This comes before the ban, which would cost amy
  // her media seat.
  const [teacher, listener] = await Promise.all([tom, amy].map(joinMedia));
  const subscribe = { stream_id: tom.streamUuid, sdp: '{"sdp": "v=0"}' };
  listener!.socket.send(JSON.stringify({ _id: '2', _type: 'SUBSCRIBE', _message: subscribe }));
  expect(JSON.parse(String((await once(listener!.socket, 'message'))[0]))).toMatchObject({
    _message: { reason: 'that user is in a private conversation' },
  });
  for (const { socket } of [teacher!, listener!]) socket.close();
  await ban(tom, amy);
  // Delivered before, `peerOffline` now: only the ban of amy lies between the two as far as her
  // own standing goes.
  expect(await write(12n)).toBe(AckCode.peerOffline);
});

test('a token for one class tells nothing of who is online in another', async () => {
  const eve = await invited('eve', Role.student, 'elsewhere').join();
  const accounts = [tom.uuid, eve.uuid];
  const { userInfos } = await eve.ask('UserStatusGet', { accounts }, 'UserStatusRet');
  // Tom is online, but eve gets no time above zero for him. Her own entry is answered, since a
  // user may always ask about himself.
  expect(userInfos.map(({ ts }) => ts > 0n)).toEqual([false, true]);
  const { errors } = await eve.ask('UserSubscribe', { accounts }, 'UserSubscribeRet');
  expect(errors.map(({ account }) => account)).toEqual([tom.uuid]);
});

test.each([
  ['another site', { origin: 'https://elsewhere.example' }],
  ['a name that leads here', { host: 'elsewhere.example' }],
])('nothing for %s in the same browser', async (_who, headers) => {
  // Started without the settings of the shared instance, which has open tokens switched off and
  // would refuse the second path for that reason alone.
  const open = await startServices();
  const code = async (method: string, path: string) => {
    // `request` sends the `host` given here in place of the one from the address. One row has a
    // foreign origin and the other a foreign host, so both halves of `isOwnPage` are tried.
    const asked = request(open.address + path, { method, headers }).end();
    const [reply] = (await once(asked, 'response')) as [IncomingMessage];
    return (JSON.parse(String(Buffer.concat(await reply.toArray()))) as Envelope).code;
  };
  try {
    expect(await code('POST', '/test/clock')).toBe(ReplyCode.notAllowed);
    expect(await code('GET', '/edu/v2/users/tom1/token')).toBe(ReplyCode.notAllowed);
  } finally {
    await open.close();
  }
});
