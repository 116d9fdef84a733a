/*
 * Sends requests that the local services must turn down and checks the reply codes, and in places
 * that the room is unchanged. One set of services runs for all tests, while a hook gives each test
 * its own room with a teacher, tom, and a student, amy, whose uuids are tom1 and amy2. Person
 * sends the requests with its tokens; raw does so where the exact path or body matters.
 */
import { request } from 'node:http';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { ReplyCode, Role, RoomType } from '../../src/wire/rest';
import type { Running } from '../main';
import { Person } from '../testing/person';
import { startServices } from '../testing/services';

let services: Running;
let tom: Person;
let amy: Person;
/**
 * Counted up before each test, so that a mute, a ban or an ended class in one test can't reach the
 * next.
 */
let rooms = 0;

// With one place on the podium a single accepted student fills it, which the podium test needs.
beforeAll(async () => void (services = await startServices({ PODIUM_LIMIT: '1' })));
afterAll(() => services.close());
beforeEach(async () => {
  const room = `room${++rooms}`;
  tom = await new Person(services, 'tom', room, Role.teacher).join();
  amy = await new Person(services, 'amy', room).join();
});

const snapshot = async (person: Person) => (await person.call('GET', person.scenePath('snapshot'))).data;

test('a student can do nothing that is for teachers', async () => {
  const before = await snapshot(tom);
  // Method, path and optional body. Several aim at tom1, and the last would speak in his name.
  const attempts: [string, string, object?][] = [
    ['PUT', 'states/2'],
    ['PUT', 'records/states/1', { mode: 'web' }],
    ['PUT', 'mute', { muteChat: 1 }],
    ['PUT', 'users/tom1/device', { camera: 1 }],
    ['POST', 'users/tom1/exit', { dirty: { state: 0, duration: 0 } }],
    ['POST', 'rewards', { rewardDetails: [{ userUuid: 'amy2', changeReward: 1 }] }],
    ['POST', 'processes/handsUp/acceptance', { toUserUuid: 'amy2' }],
    ['DELETE', 'processes/handsUp/acceptance', { toUserUuid: 'amy2' }],
    ['DELETE', 'processes/handsUp/acceptance/all'],
    ['DELETE', 'processes/handsUp/progress', { toUserUuid: 'amy2' }],
    ['PUT', 'users/tom1/privateSpeech'],
    ['DELETE', 'users/tom1/privateSpeech'],
    ['POST', 'from/tom1/chat', { message: 'I am Tom', type: 1 }],
  ];
  for (const [method, path, body] of attempts)
    expect([path, (await amy.edu(method, path, body)).code]).toEqual([path, ReplyCode.notAllowed]);
  // Tom's stream fails in overUser, as Amy is no staff. Her own stream and "0", which asks for a
  // new one, get past that and fail in checkOwnStream, because she isn't on the podium.
  for (const [owner, stream] of [
    [tom, tom.streamUuid],
    [amy, amy.streamUuid],
    [amy, '0'],
  ] as const)
    expect((await amy.stream('PUT', owner, stream, {})).code).toBe(ReplyCode.notAllowed);
  expect((await amy.stream('DELETE', tom, tom.streamUuid)).code).toBe(ReplyCode.notAllowed);
  // Equal snapshots show that no refused request left a trace in the room.
  expect(await snapshot(tom)).toEqual(before);
});

test('a token is for one person, one purpose, one room and one day', async () => {
  const { tokens } = services.host;
  const elsewhere = await new Person(services, 'amy', 'elsewhere').join();
  const mine = amy.rtmToken;
  const [body, signature] = mine.split('.');
  // The forged token puts Amy's real signature under another body. Tom's is valid but doesn't
  // match the uid sent with it, and the board token names Amy but was signed for another purpose.
  const wrong = {
    none: '',
    forged: `${Buffer.from('{"user":"amy2","k":"rtm","e":9999999999}').toString('base64url')}.${signature}`,
    cut: body!,
    'of another person': tom.rtmToken,
    'for another purpose': tokens.sign('board', { room: 'x', user: 'amy2' }),
    expired: tokens.sign('rtm', { user: 'amy2' }, -1),
  };
  for (const [name, token] of Object.entries(wrong)) {
    amy.rtmToken = token;
    const { code } = await amy.call('GET', amy.scenePath('snapshot'));
    expect([name, code]).toEqual([name, ReplyCode.badToken]);
    expect([name, (await amy.checkIn()).code]).toEqual([name, ReplyCode.badToken]);
  }
  // Rights.open answers notAllowed if the main token names another room. Here badToken comes from
  // the entry token, whose room checkEntryToken compares with the one in the path.
  const otherRoom = await elsewhere.call('GET', amy.scenePath('snapshot'));
  expect(otherRoom.code).toBe(ReplyCode.badToken);
});

test('the door: another role, a second teacher, a full room, a ban, the end', async () => {
  const asTeacher = { userName: 'amy', role: Role.teacher, roomType: RoomType.smallClass };
  expect((await amy.edu('PUT', 'users/amy2', asTeacher)).code).toBe(ReplyCode.notAllowed);
  const second = new Person(services, 'ann', tom.room, Role.teacher);
  expect((await second.checkIn()).code).toBe(ReplyCode.roomFull);
  expect((await second.enter()).code).toBe(ReplyCode.roomFull);

  const tutor = await new Person(services, 'tutor', 'one', Role.teacher, RoomType.oneToOne).join();
  await new Person(services, 'pupil', 'one', Role.student, RoomType.oneToOne).join();
  const ben = new Person(services, 'ben', 'one', Role.student, RoomType.oneToOne);
  expect((await ben.checkIn()).code).toBe(ReplyCode.roomFull);
  // The tutor already has a place, so the full room is no obstacle.
  expect((await tutor.checkIn()).code).toBe(0);

  // With state 1 the exit is also a ban, as the next check-in shows.
  await tom.edu('POST', 'users/amy2/exit', { dirty: { state: 1, duration: 600 } });
  expect((await amy.checkIn()).code).toBe(ReplyCode.banned);
  expect((await amy.call('GET', amy.scenePath('sequences?nextId=1'))).code).toBe(ReplyCode.notAllowed);
  const removed = { userUuid: 'amy2', state: 0, type: 2 };
  // Somebody removed may still read a snapshot, but finds only the own entry in it: toMatchObject
  // compares the length of the array too.
  expect(await snapshot(amy)).toMatchObject({ snapshot: { users: [removed] } });
  expect(await snapshot(amy)).not.toHaveProperty('snapshot.room');
  expect(await amy.enterChannel()).toBe(3);

  await tom.edu('PUT', 'states/3');
  // Ben has never been in this room, so he is refused for the ended class and not for a ban.
  expect((await new Person(services, 'ben', tom.room).checkIn()).code).toBe(ReplyCode.classEnded);
});

test('a full podium is told to who asks, in two words', async () => {
  const ben = await new Person(services, 'ben', tom.room).join();
  // Amy raises her hand while there is still a place; once the podium is full, raising it is
  // refused, as below.
  await amy.edu('POST', 'processes/handsUp/progress', { toUserUuid: 'tom1' });
  await tom.edu('POST', 'processes/handsUp/acceptance', { toUserUuid: 'ben2' });
  const accepted = await tom.edu('POST', 'processes/handsUp/acceptance', { toUserUuid: 'amy2' });
  expect(accepted.code).toBe(ReplyCode.podiumFullForTeacher);
  await amy.edu('DELETE', 'processes/handsUp/progress');
  const raised = await amy.edu('POST', 'processes/handsUp/progress', { toUserUuid: 'tom1' });
  expect(raised.code).toBe(ReplyCode.podiumFullForStudent);
  expect((await ben.stream('PUT', ben, ben.streamUuid, { videoState: 0 })).code).toBe(0);
});

test('a muted student is silent, the teacher is not', async () => {
  await tom.edu('PUT', 'mute', { muteChat: 1 });
  expect((await amy.edu('POST', 'from/amy2/chat', { message: 'hi' })).code).toBe(ReplyCode.notAllowed);
  expect((await tom.edu('POST', 'from/tom1/chat', { message: 'hi' })).code).toBe(0);
});

test('ids may hold what a path gives a meaning to, and names that objects know', async () => {
  // Serves as name and as room, so it passes through both parts of a path. Unescaped, the slash
  // would split it and the question mark would begin a query.
  const odd = 'a/b?c#d%e f..[]';
  const teacher = await new Person(services, odd, odd, Role.teacher).join();
  // Assigning to this key on a plain object sets its prototype and stores no entry.
  const proto = await new Person(services, '__proto__', odd).join();
  await teacher.edu('POST', 'rewards', { rewardDetails: [{ userUuid: proto.uuid, changeReward: 1 }] });
  expect((await snapshot(teacher)).snapshot).toMatchObject({
    room: {
      roomInfo: { roomUuid: odd },
      roomProperties: { students: { [proto.uuid]: { reward: 1 } } },
    },
  });
});

/** As it stands: `fetch` would tidy the path. */
const raw = (method: string, path: string, body = '') =>
  new Promise<{ code: number }>((resolve, reject) => {
    const { port } = services.host.settings;
    const headers = { 'x-orvana-token': tom.rtmToken, 'x-orvana-uid': tom.uuid };
    const asked = request({ host: '127.0.0.1', port, method, path, headers }, (response) => {
      let text = '';
      response.on('data', (chunk: Buffer) => (text += chunk.toString()));
      response.on('end', () => resolve(JSON.parse(text) as { code: number }));
    });
    // A connection that breaks before the reply rejects, so even the oversized body must get an
    // answer and not just a closed socket.
    asked.on('error', reject).end(body);
  });

test('whatever is malformed gets an answer', async () => {
  const mute = `/cn/edu/apps/x/v2/rooms/${tom.room}/mute`;
  const apps = `/cn/edu/apps/x/v2/rooms/${tom.room}/extApps/a/properties`;
  // The first three fail on the path: two would climb out of the rooms segment, and %zz is no
  // valid escape.
  const cases: [string, string, string, number][] = [
    ['GET', '/cn/scene/apps/x/v1/rooms/../snapshot', '', ReplyCode.notFound],
    ['GET', '/cn/scene/apps/x/v1/rooms/%2e%2e/snapshot', '', ReplyCode.notFound],
    ['GET', '/cn/scene/apps/x/v1/rooms/%zz/snapshot', '', ReplyCode.notFound],
    ['GET', `/cn/scene/apps/x/v1/rooms/${tom.room}/sequences?nextId=-1`, '', ReplyCode.malformed],
    ['PUT', mute, '{"muteChat":', ReplyCode.malformed],
    ['PUT', mute, '[1]', ReplyCode.malformed],
    ['PUT', mute, '{"muteChat":2}', ReplyCode.malformed],
    ['PUT', mute, 'x'.repeat(10_000_000), ReplyCode.malformed],
    // Kept in the room, it could never be written again, and nobody would get a snapshot.
    ['PUT', apps, `{"properties":{"a":${'['.repeat(9000)}${']'.repeat(9000)}}}`, ReplyCode.malformed],
    ['PUT', apps, `{"properties":{"a":"${'x'.repeat(1_500_000)}"}}`, ReplyCode.malformed],
  ];
  for (const [method, path, body, code] of cases)
    expect([path, (await raw(method, path, body)).code]).toEqual([path, code]);
  // Only the joins of the hook count here; a stored case would have raised the sequence.
  expect((await snapshot(tom)).sequence).toBe(4);
});
