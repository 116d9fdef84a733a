/*
 * Drives the REST clients against running local services, with a fresh room and cast for each test
 * that calls `openRoom`. The tables imported from `testing` describe each operation: who may send
 * it, who may not, what has to come first and what is seen afterwards. One generic test walks
 * through them, and another finds client methods that have no entry. The tests below it cover
 * rules that span several calls, such as limits, paging and credentials. The services, the
 * settings and `present` are shared, so a test that changes a setting has to put it back.
 */
import { afterAll, afterEach, beforeAll, describe, expect, test, vi } from 'vitest';
import type { Running } from '../../local-services/main';
import { startServices } from '../../local-services/testing/services';
import { EduLogger } from '../session-core';
import { SceneLists } from '../session-core/room/scene-lists';
import { EduApiService } from '../session-core/room/scene-api';
import { ReplyCode, Role } from '../wire/rest';
import { BoardApi } from './board-api';
import { EduSDKApi } from './edu-sdk-api';
import { RecordApi } from './record-api';
import { RoomApi } from './room-api';
import type { Cast, Name } from './testing/cast';
import { EDUCATION } from './testing/education-operations';
import { BOARD, RECORDS, ROOMS } from './testing/other-operations';
import { RestClient } from './testing/rest-client';
import { SCENE } from './testing/scene-operations';
import { STREAMS } from './testing/stream-operations';

/** The reasons of the rights. A path that the services don't know is refused too, but not like this. */
const NOT_ALLOWED = /^Only for|not in this room|not on the podium|token is wrong/;

const PATIENCE = { timeout: 10_000, interval: 5 };

let services: Running;
/**
 * Those who have entered the room of the running test and still have to leave it.
 */
let present: RestClient[] = [];
/**
 * Goes into room and user names, so that no test meets the leftovers of another.
 */
let cases = 0;

beforeAll(async () => {
  EduLogger.setLogLevel('None');
  for (const method of ['log', 'info', 'debug'] as const)
    vi.spyOn(console, method).mockImplementation(() => {});
  services = await startServices({ RECORDING: 'mark', REST_TOKEN: 'c2Nob29s' });
  // The clients find the services through this global, and the port is known only after the start.
  globalThis.LOCAL_SERVICES = { port: services.host.settings.port };
});
// `splice(0)` empties the list while handing it over, so nobody is asked to leave again after a
// test that opens no room.
afterEach(() => Promise.all(present.splice(0).map((client) => client.leave())));
afterAll(() => services.close());

/** A room of the test's own. Its uuid holds what must not break a path. */
async function openRoom(): Promise<Cast> {
  // The slash would split a path and the question mark would begin a query if they were not
  // encoded.
  const roomUuid = `a/b?${++cases}`;
  // A user is the name plus the room's number, such as `amy3`. Mal's token is made up, while the
  // others get signed ones.
  const client = (name: Name, role: Role = Role.student) => {
    const user = `${name}${cases}`;
    const token = name === 'mal' ? 'made.up' : services.host.tokens.sign('rtm', { user });
    return new RestClient(user, roomUuid, role, token);
  };
  const cast = { tom: client('tom', Role.teacher), amy: client('amy'), ben: client('ben') };
  present = Object.values(cast);
  // They enter one after the other, which fixes the order of the member list: Tom, Amy, Ben. Eve
  // and Mal are created but stay outside.
  for (const member of present) await member.enter();
  return { ...cast, eve: client('eve'), mal: client('mal'), roomUuid };
}

/** The number of the room's last message, once Ben has applied it. */
async function settled({ ben, roomUuid }: Cast): Promise<number> {
  // The snapshot names the latest number first; then Ben's copy of the room is awaited until it
  // has caught up with exactly that number.
  const { seq } = await ben.scene.syncSnapShot(roomUuid);
  await expect.poll(() => ben.room.data!['seqIds'].curSeqId, PATIENCE).toBe(seq);
  return seq;
}

/** They send nothing by themselves. */
const NO_OPERATIONS = [
  'constructor',
  'updateConfig',
  'updateRtmInfo',
  'grantOf',
  'changeApp',
  'kickOut',
  'inRoom',
  'ask',
  'readPage',
];

describe.each([
  ['scene', { ...SCENE, ...STREAMS }, [EduApiService, SceneLists]],
  ['education', EDUCATION, [EduSDKApi]],
  ['board', BOARD, [BoardApi]],
  ['records', RECORDS, [RecordApi]],
  ['rooms', ROOMS, [RoomApi]],
])('%s', (_client, operations, classes) => {
  test('no operation is missing from the table', () => {
    // Names come from the prototypes, so private methods and the constructor turn up as well and
    // need an entry in `NO_OPERATIONS`. Inherited methods don't appear.
    const names = classes.flatMap(({ prototype }) => Object.getOwnPropertyNames(prototype));
    expect(names.filter((name) => !NO_OPERATIONS.includes(name) && !(name in operations))).toEqual([]);
  });

  test.each(Object.entries(operations))('%s', async (_name, { by, not, first, send, see, is }) => {
    const cast = await openRoom();
    // What the preparation returns, such as an id, is passed to both attempts. It is undefined if
    // the entry has no `first`.
    const given: unknown = await first?.(cast);
    // Messages of the preparation have to be through before counting, or they would look like
    // effects of the refused attempt.
    const before = await settled(cast);

    // Runs once or not at all, as not every entry names somebody who is refused.
    for (const refused of not ? [cast[not]] : [])
      await expect(send(refused, cast, given)).rejects.toThrow(NOT_ALLOWED);
    // An unchanged number shows that the refused attempt sent no message to the room.
    expect(await settled(cast)).toBe(before);
    // The expected state must not be there yet, or the final check would pass without the
    // operation having done anything.
    expect(await see(cast, undefined)).not.toEqual(is);

    const result = await send(cast[by], cast, given);
    // Polled, because the effect may reach the observer later than the reply reaches the sender.
    await expect.poll(() => see(cast, result), PATIENCE).toEqual(is);
  });
});

test('what was switched off stays refused, on every way to it', async () => {
  const { tom, amy, ben, roomUuid } = await openRoom();
  // Counts on how many of the two ways a chat message gets through. `allSettled` turns refusals
  // into results, so 0 means both were refused and 2 that both worked.
  const says = ({ edu, scene, userUuid }: RestClient) =>
    Promise.allSettled([
      edu.sendChat({ roomUuid, userUuid, data: { message: 'hi', type: 1 } }),
      scene.sendRoomChatMessage({ roomUuid, message: 'hi' }),
    ]).then((tries) => tries.filter(({ status }) => status === 'fulfilled').length);

  await tom.scene.allowRemoteStudentChat({ roomUuid, userUuid: amy.userUuid, muteChat: 1 });
  // The ban on Amy alone leaves Ben his two ways.
  expect([await says(amy), await says(ben)]).toEqual([0, 2]);
  // The ban by role now stops Ben, and the teacher can still write.
  await tom.scene.allowStudentChatByRole({ roomUuid, enable: true, roles: ['broadcaster'] });
  expect([await says(ben), await says(tom)]).toEqual([0, 2]);

  const raise = () => ben.edu.startHandsUp({ roomUuid, toUserUuid: tom.userUuid });
  await tom.edu.allowHandsUp({ roomUuid, state: 0 });
  await expect(raise()).rejects.toThrow('No hands');
  await tom.edu.allowHandsUp({ roomUuid, state: 1 });
  // The same call now has to succeed, which shows that the switch was the cause of the refusal
  // before.
  await raise();
});

test('a room keeps the limits that it was made with', async () => {
  const { eve, amy } = await openRoom();
  const roleConfig = { audience: { limit: 1 } };
  const room = { roomUuid: 'tiny', roomName: 'tiny' };
  await eve.rooms.createRoom({ ...room, roleConfig });
  // The answer repeats what the room was made with; the `roomType` sent along doesn't show up in
  // it.
  expect(await eve.rooms.fetchRoom({ ...room, roomType: 2 })).toEqual({ ...room, roleConfig });
  const enter = ({ scene, userUuid }: RestClient) =>
    scene.entryRoom({ ...room, userUuid, userName: 'x', role: 'audience', streamUuid: '0', token: '' });
  // Eve takes the only place for an audience, so Amy's attempt with the same role is one too many.
  await enter(eve);
  await expect(enter(amy)).rejects.toThrow('full');
});

// Each row is sent together with a harmless `good: 1`. The dotted `__proto__.isAdmin` is an
// ordinary key here; a bare `__proto__` in a literal would set the prototype instead.
test.each([
  ['of the class', { 'processes.handsUp.accepted': [] }, 'belongs to the class'],
  ['behind all records', { '__proto__.isAdmin': true }, 'Not the key'],
  ['in a list', { list: [], 'list.999999999': 1 }, 'replaced whole'],
  ['without end', { ['a.'.repeat(20_000)]: 1 }, 'Not the key'],
  ['too large', { text: 'x'.repeat(1_000_001) }, 'too much'],
])('a property %s is refused, and so is all that came with it', async (_name, bad, reason) => {
  const { tom, roomUuid } = await openRoom();
  await expect(tom.scene.batchUpdateRoomAttributes(roomUuid, { good: 1, ...bad })).rejects.toThrow(reason);
  // The harmless property is missing too: a batch is taken whole or not at all.
  expect((await tom.scene.syncSnapShot(roomUuid)).roomProperties).not.toHaveProperty('good');
});

test("a list is whole although the reader's offset moves with each page, and then holds only news", async () => {
  const { tom, amy, roomUuid } = await openRoom();
  const { scene } = tom;
  // Reads with a page size of 1. While a page names a successor, its single entry is collected;
  // the last page is added whole, which also works if it is empty. `latestTime` is read anew for
  // each call and may have moved since the page before.
  const read = async () => {
    const found: string[] = [];
    let page = await scene.fetchUsersStreams('', 1, scene.latestTime, 1);
    for (; page.nextId; page = await scene.fetchUsersStreams(page.nextId, 1, scene.latestTime, 1))
      found.push(page.list[0]!.userUuid);
    return [...found, ...page.list.map(({ userUuid }) => userUuid)];
  };
  services.host.shiftClock(1000);
  expect(await read()).toEqual(present.map(({ userUuid }) => userUuid));
  await amy.scene.exitRoom(roomUuid);
  // The second read starts from the time reached by the first, so only Amy, whose state has
  // changed since, is listed.
  expect(await read()).toEqual([amy.userUuid]);
});

test("all pages of the recordings are read, with the installation's credential and no other", async () => {
  const { tom, mal, roomUuid } = await openRoom();
  const ids: string[] = [];
  for (let i = 0; i < 51; i++) {
    // The ids are kept in starting order, and the joined pages must give back all 51 in that
    // order.
    ids.push((await tom.records.startRecording(roomUuid)).recordId);
    await tom.records.stopRecording(roomUuid, ids[i]!);
  }
  // Mal's own token is worthless, so a list that he gets can be due only to the credential.
  // `Object.assign` copies undefined too, so a call without an argument takes the credential away.
  const listWith = (restToken?: string) => {
    Object.assign(globalThis.LOCAL_SERVICES!, { restToken });
    return mal.records.queryRoomRecordBy(roomUuid);
  };
  expect((await listWith('c2Nob29s')).list.map(({ recordId }) => recordId)).toEqual(ids);
  await expect(listWith('guess')).rejects.toThrow('credential is wrong');
  await expect(listWith()).rejects.toThrow(NOT_ALLOWED);
});

test("what can't be done here is never confirmed", async () => {
  const { tom, roomUuid } = await openRoom();
  // The running services look at this setting with each request, so no restart is needed.
  services.host.settings.recording = 'off';
  const errCode = String(ReplyCode.notOfferedHere);
  await expect(tom.records.startRecording(roomUuid)).rejects.toMatchObject({ errCode });
  await expect(tom.records.stopRecording(roomUuid, 'x')).rejects.toMatchObject({ errCode });
  // Listing still works with recording switched off and gives an empty list, not an error.
  expect(await tom.records.queryRoomRecordBy(roomUuid)).toEqual({ list: [] });
  const allDark = { state: 2, muteVideo: { audience: 1 } };
  await expect(tom.scene.updateClassroomState(roomUuid, allDark)).rejects.toThrow('not offered');
  // The services serve the whole file, so the setting goes back to what `beforeAll` chose.
  services.host.settings.recording = 'mark';
});
