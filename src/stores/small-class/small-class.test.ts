/*
 * Checks the hands-up states, roster and podium that a small-class store derives from a room. The
 * simpler tests write properties and users straight into an offline member's room and read the
 * getters. The roster test instead feeds messages through a classroom that the room listens to,
 * and counts how many rows are made anew after each. Names stand for people throughout, and their
 * uuids are derived from the names.
 */
import { autorun, runInAction } from 'mobx';
import { expect, test, vi } from 'vitest';
import { EduLogger } from '../../session-core';
import { applyEntry } from '../../session-core/room/commands';
import type { EduUser } from '../../session-core/room/records';
import type { EduEntryResult } from '../../session-core/room/scene-api';
import { Role, RoomType } from '../../wire/rest';
import { listenToClass } from '../room/class-events';
import { Visit } from '../room/visit';
import { Member } from '../testing/member';

/**
 * The uuid is the name plus "2", so 'amy' becomes 'amy2' and a mix-up of name and uuid fails a
 * test. The default role, 'audience', is the one rosterUserList shows.
 */
const user = (name: string, role: EduUser['role'] = 'audience'): EduUser => ({
  userUuid: `${name}2`,
  userName: name,
  role,
  userProperties: {},
});

function memberIn(name: string, role: Role, properties: object, users: EduUser[]): Member {
  const member = Member.offline(name, { role });
  // One action, so that observers never see the new properties together with the old users.
  runInAction(() => {
    member.room.roomProperties = { ...properties };
    member.room.record.userList = users;
  });
  return member;
}

/**
 * Takes names, not uuids, and builds the records by the same rule as `user`.
 */
const handsUp = (progress: string[], accepted: string[]) => {
  const records = (names: string[]) => names.map((name) => ({ userUuid: `${name}2` }));
  return { processes: { handsUp: { progress: records(progress), accepted: records(accepted) } } };
};

test.each([
  ['nobody asked', {}, 'default', 'default', []],
  ['a hand is up', handsUp(['amy'], []), 'actived', 'actived', [['amy', false]]],
  ['on the podium', handsUp([], ['amy']), 'forbidden', 'default', [['amy', true]]],
  [
    'both at once',
    handsUp(['amy'], ['amy']),
    'forbidden',
    'actived',
    [
      ['amy', false],
      ['amy', true],
    ],
  ],
  ['somebody who left', handsUp(['eve'], ['eve']), 'default', 'default', []],
])('hands-up: %s', (_name, properties, own, teacher, list) => {
  // In the last case 'eve2' is in both lists but not among these users, so it is filtered out: no
  // entry, no count for the teacher.
  const { small } = memberIn('amy', Role.student, properties, [user('amy'), user('ben')]);
  expect([small.handsUpState, small.teacherHandsUpState]).toEqual([own, teacher]);
  expect(small.handsUpStudentList.map(({ userName, coVideo }) => [userName, coVideo])).toEqual(list);
});

/** Names in the order of the roster, "-" before those whose controls are disabled. */
test.each([
  ['the teacher may use every row', 'tom', Role.teacher, [], ['amy', 'ben']],
  ['a student sees itself first and uses nothing', 'ben', Role.student, [], ['-ben', '-amy']],
  ['a student on the podium uses its own row', 'ben', Role.student, ['ben'], ['ben', '-amy']],
  ['somebody not listed yet heads the list', 'cat', Role.student, [], ['cat', '-amy', '-ben']],
])('roster: %s', (_name, name, role, accepted, rows) => {
  const { small } = memberIn(name, role, handsUp([], accepted), [
    user('tom', 'host'),
    user('amy'),
    user('ben'),
  ]);
  expect(small.rosterUserList.map((row) => `${row.disabled ? '-' : ''}${row.name}`)).toEqual(rows);
});

test.each([
  ['a member', { amy23: { users: [{ userUuid: 'amy2' }] } }, true, true],
  ['somebody whose name is part of the key', { amy23: { users: [{ userUuid: 'amy23' }] } }, true, false],
  ['after its end', { amy2: 'deleted' }, false, false],
])('private conversation: %s', (_name, streamGroups, somebody, own) => {
  // In the second case the key 'amy23' contains the local uuid 'amy2', yet the member list decides
  // and the answer is false. A group marked 'deleted' does not count as live.
  const { small } = memberIn('amy', Role.student, { streamGroups }, []);
  expect([small.hasPrivateConversation, small.inPrivateConversation]).toEqual([somebody, own]);
});

/** A teacher with an open roster, in a class that hears what the test says. */
async function openRoster(names: string[]) {
  EduLogger.setLogLevel('None');
  const { room, small, store, uuid } = Member.offline('tom', { role: Role.teacher });
  const classroom = store.eduManager.createClassroom({ roomUuid: 'math4', roomName: 'math' });
  listenToClass(room, new Visit(), classroom);
  const data = classroom.data!;
  const own = { uuid, name: 'tom', role: 'host', streamUuid: '1', streams: [], properties: {} };
  data.setLocalData({ user: own } as unknown as EduEntryResult);
  // The roster calls this method only for a row it cannot reuse, so the calls count the rows made.
  // The spy has to be in place before the first message.
  const made = vi.spyOn(small, 'transformRosterUserInfo');
  // Keeps the roster observed. MobX does not cache a computed value that nobody observes, and a
  // plain read would then work it out afresh.
  autorun(() => small.rosterUserList);
  let seqId = 0;
  const hear = async (cmd: number, message: object) => {
    // Forgets earlier calls, so that the result holds only the rows this message caused.
    made.mockClear();
    applyEntry(data, { seqId: ++seqId, cmd, data: message });
    // Lets work that was put off until after the message finish before the rows are collected.
    await new Promise(setImmediate);
    return made.mock.results.map(({ value }) => value as object);
  };
  // Fills the roster first; otherwise the rows of the first listing would be counted with a later
  // change.
  await hear(0, { users: names.map((name) => ({ ...user(name), state: 1 })), roomProperties: {} });
  return { small, hear };
}

const camera = { streamUuid: '7', videoSourceType: 1, videoState: 1, state: 1, fromUser: user('n150') };
const properties = (changeProperties: object) => ({ changeProperties });

test('a message makes one row again, however many people are in the class', async () => {
  const { small, hear } = await openRoster(Array.from({ length: 300 }, (_, i) => `n${i}`));
  // The changes build on each other in one room: the last one switches off the camera that the
  // second switched on. In the stars message 'n12' gets 0, which it had already, so its row must
  // survive.
  const changes: [cmd: number, message: object, row: object][] = [
    [20, { onlineUsers: [{ ...user('n150'), userProperties: { camera: 1 } }] }, { cameraDevice: true }],
    [40, camera, { cameraEnabled: true }],
    [4, properties(handsUp([], ['n150'])), { onPodium: true }],
    [4, properties({ students: { n1502: { reward: 2 }, n12: { reward: 0 } } }), { stars: 2 }],
    [40, { ...camera, state: 0 }, { cameraEnabled: false }],
  ];
  for (const [cmd, message, row] of changes) {
    // The list must have exactly one element: a second row made again fails the test even if its
    // content is right.
    expect(await hear(cmd, message)).toEqual([expect.objectContaining({ uid: 'n1502', ...row })]);
    expect(small.rosterUserList[150]).toMatchObject(row);
  }
  // Rows are kept by user record, not by position, so those behind 'n3' move up without being made
  // again, and 300 become 299.
  expect(await hear(20, { offlineUsers: [{ ...user('n3'), state: 0 }] })).toEqual([]);
  expect(small.rosterUserList).toHaveLength(299);
});

test("a big class's students follow from the user list alone", () => {
  const { small, room } = Member.offline('tom', { role: Role.teacher, roomType: RoomType.bigClass });
  runInAction(() => {
    // No `students` property is given: the name has to come from the user list, and the tile's
    // stars are 0 because a big class has none.
    room.roomProperties = handsUp([], ['amy']);
    room.record.userList = [user('amy')];
  });
  expect(small.studentsMap).toEqual({
    amy2: { uid: 'amy2', name: 'amy', role: 'audience', userProperties: {} },
  });
  expect(small.studentStreams).toMatchObject([{ account: 'amy', stars: 0 }]);
});
