/*
 * Feeds numbered commands to a room joined by three users and checks the resulting lists,
 * properties and events. Each test starts from a fresh room where amy is the local user, ben owns
 * one stream and cat has none. State is read from `room.data`, while the fired events are read
 * from `room.events` as pairs of name and payload.
 */
import { beforeEach, expect, test } from 'vitest';
import type { StreamRecord, UserRecord } from '../../wire/room';
import { EduLogger } from '../logging/logger';
import { ScriptedRoom } from '../testing/scripted-room';
import { applyEntry } from './commands';

const stream = (streamUuid: string, more: Partial<StreamRecord> = {}): StreamRecord => ({
  streamUuid,
  streamName: '',
  videoSourceType: 1,
  audioSourceType: 1,
  videoState: 1,
  audioState: 1,
  state: 1,
  updateTime: 1,
  ...more,
});

/**
 * The id is the name plus a 2, so `user('amy')` is found as 'amy2' in the expectations.
 */
const user = (name: string, more: Partial<UserRecord> = {}): UserRecord => ({
  userUuid: `${name}2`,
  userName: name,
  role: 'audience',
  userProperties: {},
  streamUuid: '',
  updateTime: 1,
  state: 1,
  type: 1,
  ...more,
});

let room: ScriptedRoom;
let seqId: number;
const apply = (cmd: number, data: object) => applyEntry(room.data, { seqId: ++seqId, cmd, data });
/**
 * Keeps the list's own order, so expectations on it check the order of people too.
 */
const listed = () => room.data.userList.map(({ user: { userUuid } }) => userUuid);
/**
 * An entry may be listed with state 0, such as a reserved stream that has not begun; those are
 * left out.
 */
const streams = () => room.data.streamList.filter(({ state }) => state).map((s) => s.stream.streamUuid);
/**
 * Takes the first event of that name, or undefined if none was fired.
 */
const payloadOf = (event: string) => room.events.find(([name]) => name === event)?.[1];

beforeEach(async () => {
  EduLogger.setLogLevel('None');
  room = new ScriptedRoom();
  seqId = 10;
  const ben = user('ben', { streams: [stream('100003')] });
  await room.join(10, { users: [user('amy'), ben, user('cat')], roomProperties: { old: 1 } });
});

test('who and what a snapshot lacks is gone, for the media service too', () => {
  const ended: string[] = [];
  // Set only after joining, so `ended` holds nothing but what the snapshot reports.
  room.data.streamCoordinator = {
    addEduStreams: () => {},
    removeEduStreams: (list) => ended.push(...list.map((s) => s.stream.streamUuid)),
  };
  apply(0, { users: [user('cat')], roomProperties: { fresh: 1 } });
  // The local user comes last although the snapshot lacks her: her own entry is appended to its
  // users, and the list is then put in that order.
  expect(listed()).toEqual(['cat2', 'amy2']);
  expect(streams()).toEqual([]);
  expect(room.data.roomProperties).toEqual({ fresh: 1 });
  expect(payloadOf('remote-user-removed')).toMatchObject({ user: { user: { userUuid: 'ben2' }, state: 0 } });
  expect(payloadOf('remote-stream-removed')).toMatchObject({ stream: { streamUuid: '100003' } });
  // Ben's stream already leaves the list along with him. It is still reported here because the
  // missing streams are collected before any user is dropped.
  expect(ended).toEqual(['100003']);
});

test('a removed user takes its own streams along, and the local one hears that it was the teacher', () => {
  apply(40, { ...stream('100002'), fromUser: user('amy') });
  // Drops the events of the stream's start, so that the lookups below see only the removal.
  room.events.length = 0;
  apply(20, { offlineUsers: [user('amy', { state: 0, type: 2 })], operator: user('tom') });
  // Last because the streams are dropped before the user's own event is fired.
  expect(room.names().at(-1)).toBe('local-user-removed');
  expect(payloadOf('local-user-removed')).toMatchObject({ type: 2, operator: { userUuid: 'tom2' } });
  expect(payloadOf('local-stream-removed')).toMatchObject({
    type: 'main',
    stream: { hasVideo: false, hasAudio: false },
  });
  expect(listed()).toEqual(['ben2', 'cat2']);
  expect(room.data.roomState.onlineUsersCount).toBe(2);
});

test('an own stream that is neither camera nor screen ends without closing the camera', () => {
  apply(40, { ...stream('100002'), fromUser: user('amy') });
  // Source 0 gives the stream no local type, so it is listed without becoming the main or the
  // screen stream.
  apply(40, { ...stream('100009', { videoSourceType: 0 }), fromUser: user('amy') });
  apply(40, { ...stream('100009', { state: 0 }), fromUser: user('amy') });
  expect(room.names()).not.toContain('local-stream-removed');
  expect(room.data.localStreamData?.state).toBe(1);
  expect(streams()).toEqual(['100002', '100003'].toSorted());
});

test("the own screen is known by the service's message, though its answer was lost", () => {
  apply(40, { ...stream('100009', { videoSourceType: 2 }), fromUser: user('amy') });
  expect(payloadOf('local-stream-updated')).toMatchObject({ type: 'screen', data: { state: 1 } });
  expect(room.data.localScreenShareStream?.stream.streamUuid).toBe('100009');
});

test('property changes make a new object and carry their cause where listeners look for it', () => {
  const before = room.data.roomProperties;
  const cause = { cmd: 501, data: { actionType: 1 } };
  apply(4, { changeProperties: { 'a.b': 1 }, cause, operator: user('tom') });
  // Command 4 takes 'a.b' as one flat key; command 5 below splits such a key at its dots.
  expect(payloadOf('classroom-property-updated')).toMatchObject({
    operator: cause,
    cause: { userUuid: 'tom2' },
    classroom: { roomProperties: { old: 1, 'a.b': 1 } },
  });
  expect(before).toEqual({ old: 1 });
});

test.each(['__proto__.hacked', 'constructor.prototype.hacked', 'old.__proto__.hacked'])(
  'the property path %s is refused, its neighbours are not',
  (key) => {
    // The good key comes after the refused one, which shows that paths are checked one by one:
    // 'deep.er' still becomes { deep: { er: 1 } }.
    apply(5, { changeProperties: { [key]: true, 'deep.er': 1 } });
    // A fresh object would show the key if the path had reached the prototype that plain objects
    // share.
    expect(({} as Record<string, unknown>).hacked).toBeUndefined();
    expect(room.data.roomProperties).toEqual({ old: 1, deep: { er: 1 } });
  },
);

test.each([
  ['a listed user', 3, 'ben', ['room-chat-message']],
  ['the local user', 3, 'amy', ['own-chat-message']],
  ['somebody unknown', 3, 'eve', []],
  ['the local user as a command', 99, 'amy', ['room-message']],
])('a text of %s', (_who, cmd, name, events) => {
  apply(cmd, { fromUser: user(name), message: 'hi', sendTime: 5 });
  const textMessage = { message: 'hi', timestamp: 5 };
  // Arrays must match in length as well, so the empty list for eve proves that nothing was fired.
  expect(room.events).toMatchObject(events.map((event) => [event, { textMessage }]));
});
