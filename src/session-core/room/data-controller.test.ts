import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { UserRecord } from '../../wire/room';
import { EduLogger } from '../logging/logger';
import { numbered, ScriptedRoom, snapshotAt } from '../testing/scripted-room';

let room: ScriptedRoom;
beforeEach(() => {
  EduLogger.setLogLevel('None');
  vi.useFakeTimers();
  room = new ScriptedRoom();
});
afterEach(() => {
  room.data.close();
  vi.useRealTimers();
});

const wait = (ms: number) => vi.advanceTimersByTimeAsync(ms);
const applied = () => Object.keys(room.data.roomProperties);
const refuse = () => Promise.reject(new Error('refused'));

test('a gap is fetched once, half a second after it showed, and closed in order', async () => {
  await room.join(10);
  room.syncSequence.mockResolvedValue({ list: [numbered(11), numbered(12)] });
  room.push(numbered(12));
  await wait(499);
  expect(room.syncSequence).not.toHaveBeenCalled();
  await wait(1);
  expect(applied()).toEqual([]);
  await wait(300);
  expect(applied()).toEqual(['n11', 'n12']);
  expect(room.syncSequence.mock.calls).toEqual([['math4', 10]]);
  expect(room.events.findLast(([name]) => name === 'seqIdChanged')?.[1]).toEqual({
    curSeqId: 12,
    latestSeqId: 12,
  });
});

test('a burst is applied in one run, doubles and old ones dropped', async () => {
  await room.join(10);
  for (const n of [12, 11, 9, 12, 13]) room.push(numbered(n));
  await wait(500);
  expect(applied()).toEqual(['n11', 'n12', 'n13']);
  expect(room.syncSequence).not.toHaveBeenCalled();
});

test('the place in the sequence can be set from outside', async () => {
  await room.join(10);
  room.data.setLatestSeqId(20);
  expect(room.data.missingSeqId).toBe(true);
  room.data.setCurrentSeqId(12);
  expect(room.events).toEqual([['seqIdChanged', { curSeqId: 12, latestSeqId: 20 }]]);
  for (const n of [12, 13]) room.push(numbered(n));
  await wait(500);
  expect(applied()).toEqual(['n13']);
});

test('what a late snapshot undid is fetched again', async () => {
  room.enter();
  let answer: (snapshot: ReturnType<typeof snapshotAt>) => void = () => {};
  room.syncSnapShot.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
  const joining = room.data.syncFullSequence();
  room.push(numbered(11));
  room.push(numbered(12));
  await wait(500);
  answer(snapshotAt(10));
  await joining;
  room.syncSequence.mockResolvedValue({ list: [numbered(10), numbered(11), numbered(12)] });
  room.data.BatchUpdateData();
  expect(applied()).toEqual([]);
  await wait(300);
  expect(applied()).toEqual(['n11', 'n12']);
  await wait(5000);
  expect(room.syncSequence).toHaveBeenCalledTimes(1);
});

test('a snapshot that came with the fourth attempt fills a quiet room', async () => {
  room.enter();
  for (let i = 0; i < 3; i++) room.syncSnapShot.mockImplementationOnce(refuse);
  room.syncSnapShot.mockResolvedValue(snapshotAt(10, { roomProperties: { filled: true } }));
  await room.data.syncFullSequence();
  room.data.BatchUpdateData();
  await wait(2300);
  expect(applied()).toEqual(['filled']);
  expect(room.syncSnapShot).toHaveBeenCalledTimes(4);
});

test('after a snapshot that never came, the next message asks for it again', async () => {
  room.enter();
  room.syncSnapShot.mockImplementation(refuse);
  await room.data.syncFullSequence();
  await wait(10_000);
  expect(room.syncSnapShot).toHaveBeenCalledTimes(6);
  room.syncSnapShot.mockResolvedValue(snapshotAt(11, { roomProperties: { filled: true } }));
  room.push(numbered(11));
  await wait(800);
  expect(applied()).toEqual(['filled']);
});

test('one message that can not be applied costs a snapshot, not the room', async () => {
  await room.join(10);
  room.syncSnapShot.mockResolvedValue(snapshotAt(12, { roomProperties: { mended: true } }));
  room.push({ sequence: 11, cmd: 20, version: 1, data: { onlineUsers: 'nobody' } });
  room.push(numbered(12));
  await wait(500);
  expect(applied()).toEqual(['n12']);
  await wait(300);
  expect(applied()).toEqual(['mended']);
  room.push(numbered(13));
  await wait(500);
  expect(applied()).toEqual(['mended', 'n13']);
  expect(room.syncSnapShot).toHaveBeenCalledTimes(2);
});

test('a snapshot that can not be applied fails the join, but later only waits for the next', async () => {
  const broken = snapshotAt(10, { users: [null] as unknown as UserRecord[] });
  room.enter();
  room.syncSnapShot.mockResolvedValue(broken);
  await room.data.syncFullSequence();
  expect(() => room.data.BatchUpdateData()).toThrow();
  await room.data.syncData(true, 300);
  await wait(10_000);
  expect(room.syncSnapShot).toHaveBeenCalledTimes(2);
});

test.each([
  ['is too wide to fetch', 1200, 0],
  ['can not be fetched', 20, 3],
])('a gap that %s is stepped over by a snapshot', async (_what, latest, attempts) => {
  await room.join(10);
  room.syncSequence.mockImplementation(refuse);
  room.syncSnapShot.mockResolvedValue(snapshotAt(latest, { roomProperties: { whole: true } }));
  room.push(numbered(latest));
  await wait(800);
  expect(applied()).toEqual(['whole']);
  expect(room.syncSequence).toHaveBeenCalledTimes(attempts);
});

test('what was said while the connection was away is heard before the snapshot has its turn', async () => {
  const ben = { userUuid: 'ben2', userName: 'ben', role: 'audience' } as UserRecord;
  await room.join(10, { users: [ben], roomProperties: { old: true } });
  const chat = { cmd: 3, version: 1, data: { fromUser: ben, message: 'hi' } } as const;
  room.syncSnapShot.mockResolvedValue(snapshotAt(12, { users: [ben] }));
  room.syncSequence.mockResolvedValue({ list: [{ sequence: 11, ...chat }, numbered(12)] });
  await room.data.syncData(true, 300);
  await wait(600);
  expect(room.names()).toContain('room-chat-message');
  expect(applied()).toEqual([]);
});

test('what was said is heard even when the service was away while it was asked for', async () => {
  const ben = { userUuid: 'ben2', userName: 'ben', role: 'audience' } as UserRecord;
  await room.join(10, { users: [ben] });
  for (let i = 0; i < 3; i++) {
    room.syncSequence.mockImplementationOnce(refuse);
    room.syncSnapShot.mockImplementationOnce(refuse);
  }
  const chat = { cmd: 3, version: 1, data: { fromUser: ben, message: 'hi' } } as const;
  room.syncSequence.mockResolvedValue({ list: [{ sequence: 11, ...chat }, numbered(12)] });
  room.syncSnapShot.mockResolvedValue(snapshotAt(12, { users: [ben] }));
  room.push(numbered(12));
  await wait(3000);
  expect(room.names()).toContain('room-chat-message');
  expect(applied()).toEqual(['n12']);
});

test('a snapshot asked for while an older one is on its way is fetched as well', async () => {
  await room.join(10);
  let answer: (snapshot: ReturnType<typeof snapshotAt>) => void = () => {};
  room.syncSnapShot.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
  const first = room.data.syncData(true, 300);
  // The connection broke once more: message 11 reached nobody here.
  await room.data.syncData(true, 300);
  room.syncSnapShot.mockResolvedValue(snapshotAt(11, { roomProperties: { n11: true } }));
  answer(snapshotAt(10));
  await first;
  await wait(300);
  expect(applied()).toEqual(['n11']);
});

test('a room that was left hears nothing of a snapshot that comes late', async () => {
  room.enter();
  room.syncSnapShot.mockImplementation(async () => {
    room.data.close();
    return snapshotAt(10, { roomProperties: { late: true } });
  });
  await room.data.syncFullSequence();
  room.data.BatchUpdateData();
  expect(applied()).toEqual([]);
});

test('a service that names the same page again does not hold the room up', async () => {
  await room.join(10);
  room.syncSequence.mockResolvedValue({ list: [numbered(11), numbered(12)], nextId: 11 });
  room.push(numbered(12));
  await wait(800);
  expect(applied()).toEqual(['n11', 'n12']);
  expect(room.syncSequence).toHaveBeenCalledTimes(2);
});

test('a message without a number is refused and the others go on', async () => {
  await room.join(10);
  expect(() => room.push({ ...numbered(11), sequence: undefined as unknown as number })).toThrow(
    'seqId not exists',
  );
  room.push(numbered(11));
  await wait(500);
  expect(applied()).toEqual(['n11']);
});
