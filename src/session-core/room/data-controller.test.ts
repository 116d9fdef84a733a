/*
 * Checks how a room's data controller orders, fetches and mends numbered changes, against a
 * scripted service and a fake clock. `numbered(n)` stands for a change that sets the property `n`
 * plus its number, so the property names tell what was applied. Two delays recur in the waits: a
 * pushed message is applied after 500 ms, and what a sync brought after another 300. Tests use
 * `room.join(10)` to start from a snapshot at 10, or `room.enter()` to fetch the first one
 * themselves.
 */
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
  // Closed while the fake clock is still in place, because the timer to clear belongs to it.
  room.data.close();
  vi.useRealTimers();
});

const wait = (ms: number) => vi.advanceTimersByTimeAsync(ms);
/**
 * Names like 'n11' keep the order in which they were added, so comparing this list checks the
 * order as well.
 */
const applied = () => Object.keys(room.data.roomProperties);
/**
 * A plain error and not a `SceneRefusal`, so the controller goes on trying and doesn't give the
 * room up.
 */
const refuse = () => Promise.reject(new Error('refused'));
const ben = { userUuid: 'ben2', userName: 'ben', role: 'audience' } as UserRecord;
/**
 * Heard only while ben is in the user list, which is why the tests that count chats join with him
 * in it.
 */
const chat = (sequence: number) =>
  ({ sequence, cmd: 3, version: 1, data: { fromUser: ben, message: 'hi' } }) as const;
const chats = () => room.names().filter((name) => name === 'room-chat-message').length;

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
  // Asked from 10, the last number applied, and not from 11. The 12 that was pushed and fetched is
  // applied once.
  expect(room.syncSequence.mock.calls).toEqual([['math4', 10]]);
  expect(room.events.findLast(([name]) => name === 'seqIdChanged')?.[1]).toEqual({
    curSeqId: 12,
    latestSeqId: 12,
  });
});

test('a burst is applied in one run, doubles and old ones dropped', async () => {
  await room.join(10);
  // 9 lies before the snapshot at 10 and the second 12 is a double. The rest closes up without a
  // gap, so nothing has to be fetched.
  for (const n of [12, 11, 9, 12, 13]) room.push(numbered(n));
  await wait(500);
  expect(applied()).toEqual(['n11', 'n12', 'n13']);
  expect(room.syncSequence).not.toHaveBeenCalled();
});

test('the place in the sequence can be set from outside', async () => {
  await room.join(10);
  room.data.setLatestSeqId(20);
  expect(room.data.missingSeqId).toBe(true);
  // Moves the start of the next run to 13, so the 12 pushed below counts as old.
  room.data.setCurrentSeqId(12);
  expect(room.events).toEqual([['seqIdChanged', { curSeqId: 12, latestSeqId: 20 }]]);
  for (const n of [12, 13]) room.push(numbered(n));
  await wait(500);
  expect(applied()).toEqual(['n13']);
});

/** The next snapshot comes when the test says so. */
function holdSnapshot() {
  let answer: (snapshot: ReturnType<typeof snapshotAt>) => void = () => {};
  // Holds back just the next request; later ones get whatever the test has set for them. The
  // promise hands over its `resolve` at once, so `answer` is ready when this function returns.
  room.syncSnapShot.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
  return (snapshot: ReturnType<typeof snapshotAt>) => answer(snapshot);
}

test('what comes before the first snapshot waits for it', async () => {
  room.enter();
  const answer = holdSnapshot();
  const joining = room.data.syncFullSequence();
  for (const n of [11, 12]) room.push(numbered(n));
  // Runs do come due in this time, but without a current number and with a snapshot still awaited
  // they apply nothing.
  await wait(5000);
  expect(applied()).toEqual([]);
  answer(snapshotAt(10));
  await joining;
  room.data.BatchUpdateData();
  expect(applied()).toEqual(['n11', 'n12']);
  expect(room.syncSequence).not.toHaveBeenCalled();
});

test('a snapshot that newer messages have overtaken undoes nothing, and is asked for again', async () => {
  await room.join(10, { users: [ben] });
  const answer = holdSnapshot();
  const full = room.data.syncData(true, 300);
  // 11 is applied while the snapshot asked for at 10 is on its way. Applying that one afterwards
  // would take the room back, so it is passed over and a new one is owed.
  room.push(chat(11));
  await wait(500);
  answer(snapshotAt(10, { roomProperties: { old: true } }));
  await full;
  room.syncSnapShot.mockResolvedValue(snapshotAt(11, { users: [ben], roomProperties: { whole: true } }));
  // Two rounds of 300 ms: the first run finds the snapshot overtaken and asks again, the second
  // applies the new one.
  await wait(600);
  expect([chats(), applied()]).toEqual([1, ['whole']]);
});

test('a snapshot that came with the fourth attempt fills a quiet room', async () => {
  room.enter();
  for (let i = 0; i < 3; i++) room.syncSnapShot.mockImplementationOnce(refuse);
  room.syncSnapShot.mockResolvedValue(snapshotAt(10, { roomProperties: { filled: true } }));
  await room.data.syncFullSequence();
  // Nothing is ready after three refusals, and this must not throw: the join succeeds and the room
  // is filled later.
  room.data.BatchUpdateData();
  // Long enough for the pause before the fourth attempt and the 300 ms until its snapshot is
  // applied.
  await wait(2300);
  expect(applied()).toEqual(['filled']);
  expect(room.syncSnapShot).toHaveBeenCalledTimes(4);
});

test('a service in trouble is asked less and less often, and the room says that it is behind', async () => {
  await room.join(10);
  room.syncSequence.mockImplementation(refuse);
  room.syncSnapShot.mockImplementation(refuse);
  const asked: number[] = [];
  // 11 is never pushed, so the gap stays open through all 120 messages, a minute on the clock.
  for (let n = 12; n < 132; n++) {
    room.push(numbered(n));
    await wait(500);
    // True for 41, 71, 101 and 131: the count of questions is taken every 15 seconds.
    if (n % 30 === 11) asked.push(room.syncSequence.mock.calls.length);
  }
  // Turns the running totals into the number of questions in each quarter of a minute.
  const [first, ...later] = asked.map((count, i) => count - (asked[i - 1] ?? 0));
  expect(first).toBeLessThan(8);
  expect(Math.max(...later)).toBeLessThan(3);
  const behind = () => room.events.filter(([name]) => name === 'behind-changed').map(([, event]) => event);
  // One event for the whole time of trouble, not one for each failure.
  expect(behind()).toEqual([{ isBehind: true }]);

  // Numbers 10 to 131. 10 is already applied and is dropped, which leaves the 121 expected below.
  room.syncSequence.mockImplementation(async () => ({
    list: Array.from({ length: 122 }, (_, i) => numbered(10 + i)),
  }));
  await wait(16_000);
  expect([applied().length, behind().at(-1)]).toEqual([121, { isBehind: false }]);
});

test('one message that can not be applied costs a snapshot, not the room', async () => {
  await room.join(10);
  room.syncSnapShot.mockResolvedValue(snapshotAt(12, { roomProperties: { mended: true } }));
  // The users are a string where a list is expected, so applying 11 throws. 12 is still applied in
  // the same run.
  room.push({ sequence: 11, cmd: 20, version: 1, data: { onlineUsers: 'nobody' } });
  room.push(numbered(12));
  await wait(500);
  expect(applied()).toEqual(['n12']);
  await wait(300);
  expect(applied()).toEqual(['mended']);
  room.push(numbered(13));
  await wait(500);
  expect(applied()).toEqual(['mended', 'n13']);
  // One for the join and one for the mending.
  expect(room.syncSnapShot).toHaveBeenCalledTimes(2);
});

test('a snapshot that can not be applied fails the join, but later only waits for the next', async () => {
  // A null among the users makes the snapshot fail when it is applied, not when it is fetched.
  const broken = snapshotAt(10, { users: [null] as unknown as UserRecord[] });
  room.enter();
  room.syncSnapShot.mockResolvedValue(broken);
  await room.data.syncFullSequence();
  expect(() => room.data.BatchUpdateData()).toThrow();
  await room.data.syncData(true, 300);
  await wait(10_000);
  // One request from each call above. A failed snapshot doesn't ask for another by itself, or a
  // broken one would be fetched over and over.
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

test.each([
  ['the messages themselves', async () => ({ list: [numbered(10), chat(11)] }), 0, 1],
  ['a snapshot, and a word that something was said', refuse, 1, 0],
])('after a cut come %s', async (_what, sequences, snapshots, heard) => {
  await room.join(10, { users: [ben] });
  // Forgets the snapshot of the join, so that the count below starts at zero.
  room.syncSnapShot.mockClear();
  room.syncSnapShot.mockResolvedValue(snapshotAt(11, { users: [ben] }));
  room.syncSequence.mockImplementation(sequences);
  await room.data.resume();
  await wait(300);
  expect([room.syncSnapShot.mock.calls.length, chats()]).toEqual([snapshots, heard]);
  expect(room.names().includes('messages-skipped')).toBe(!heard);
});

test('a question that was asked before a cut holds up nothing after it', async () => {
  await room.join(10);
  // Never settles, like a request lost with the connection. The second `resume()` has to ask anew
  // and not wait for it.
  room.syncSequence.mockReturnValueOnce(new Promise(() => {}));
  void room.data.resume();
  room.syncSequence.mockResolvedValue({ list: [numbered(10), numbered(11)] });
  await room.data.resume();
  await wait(300);
  expect(applied()).toEqual(['n11']);
});

test('messages that the service lacks as well are stepped over, and what they did is mended', async () => {
  await room.join(10);
  // The answer is valid but doesn't close the gap, so 11 is stepped over, 12 is applied and a
  // snapshot is owed for what 11 did.
  room.syncSequence.mockResolvedValue({ list: [numbered(10)] });
  room.syncSnapShot.mockImplementation(refuse);
  room.push(numbered(12));
  await wait(1000);
  expect(applied()).toEqual(['n12']);
  room.syncSnapShot.mockResolvedValue(snapshotAt(12, { roomProperties: { n11: true, n12: true } }));
  await wait(2500);
  expect(applied()).toEqual(['n11', 'n12']);
});

test('what was said is heard even when the service was away while it was asked for', async () => {
  await room.join(10, { users: [ben] });
  // Uses up the three attempts at the messages and the three at a snapshot. The later try must
  // begin with the messages again, since a snapshot would lose the chat.
  for (let i = 0; i < 3; i++) {
    room.syncSequence.mockImplementationOnce(refuse);
    room.syncSnapShot.mockImplementationOnce(refuse);
  }
  room.syncSequence.mockResolvedValue({ list: [chat(11), numbered(12)] });
  room.syncSnapShot.mockResolvedValue(snapshotAt(12, { users: [ben] }));
  room.push(numbered(12));
  await wait(3000);
  expect(room.names()).toContain('room-chat-message');
  expect(applied()).toEqual(['n12']);
});

test('a snapshot does not wait for messages that nobody has', async () => {
  await room.join(10);
  room.syncSnapShot.mockResolvedValue(snapshotAt(12, { roomProperties: { whole: true } }));
  // The snapshot is at 12 and the client at 10, so 11 and 12 are asked for first. One answer
  // without them is enough to go on with the snapshot.
  room.syncSequence.mockResolvedValue({ list: [numbered(10)] });
  await room.data.syncData(true, 300);
  await wait(5000);
  expect(applied()).toEqual(['whole']);
  expect(room.syncSequence).toHaveBeenCalledTimes(1);
});

test('a snapshot asked for while an older one is on its way is fetched as well', async () => {
  await room.join(10);
  const answer = holdSnapshot();
  const first = room.data.syncData(true, 300);
  // Resolves although the first snapshot is still held back; if it waited for that, the test would
  // stop here.
  await room.data.syncData(true, 300);
  room.syncSnapShot.mockResolvedValue(snapshotAt(10, { roomProperties: { newer: true } }));
  answer(snapshotAt(10));
  await first;
  await wait(300);
  expect(applied()).toEqual(['newer']);
});

test('a further snapshot that was owed when the first one came late is applied as well', async () => {
  await room.join(10);
  for (let i = 0; i < 3; i++) room.syncSnapShot.mockImplementationOnce(refuse);
  await room.data.syncData(true, 300);
  // Set up before the clock moves, so that the late attempt gets the held snapshot.
  const answer = holdSnapshot();
  await wait(2500);
  void room.data.syncData(true, 300);
  const next = holdSnapshot();
  answer(snapshotAt(10));
  await wait(1000);
  next(snapshotAt(10, { roomProperties: { newer: true } }));
  await wait(300);
  expect(applied()).toEqual(['newer']);
});

test('a room that was left hears nothing of a snapshot that comes late', async () => {
  room.enter();
  room.syncSnapShot.mockImplementation(async () => {
    // The room is closed while the request is under way, so its answer is no longer wanted when it
    // comes.
    room.data.close();
    return snapshotAt(10, { roomProperties: { late: true } });
  });
  await room.data.syncFullSequence();
  room.data.BatchUpdateData();
  expect(applied()).toEqual([]);
});

test('a service that names the same page again does not hold the room up', async () => {
  await room.join(10);
  // The first page, asked from 10, points to 11, and the page at 11 points to 11 again. Reading
  // stops there, after two requests, and the doubled messages are applied once.
  room.syncSequence.mockResolvedValue({ list: [numbered(11), numbered(12)], nextId: 11 });
  room.push(numbered(12));
  await wait(800);
  expect(applied()).toEqual(['n11', 'n12']);
  expect(room.syncSequence).toHaveBeenCalledTimes(2);
});

test('a message without a number is refused and the others go on', async () => {
  await room.join(10);
  // The error reaches the caller here; in the channel's handler it is caught and logged. The
  // broken message leaves no trace in the buffer, so a proper 11 is still accepted.
  expect(() => room.push({ ...numbered(11), sequence: undefined as unknown as number })).toThrow(
    'seqId not exists',
  );
  room.push(numbered(11));
  await wait(500);
  expect(applied()).toEqual(['n11']);
});
