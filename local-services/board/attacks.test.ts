/*
 * Plays people who try to do more on a whiteboard than they may, against services that the tests
 * share. `arrive` checks a person in and opens the board, `enter` also joins the class, and
 * `lesson` puts a student and a teacher into a fresh room. What became of an action is read from
 * the log: its frame comes back with `k` as `act` if it counts and as `void` if not. A test that
 * does not call `lesson` has to raise `rooms` itself, or it would land in the room of the test
 * before.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import { BoardClose, type Json } from '../../src/wire/board';
import { Role, type CheckIn } from '../../src/wire/rest';
import type { Running } from '../main';
import { BoardClient } from '../testing/board-client';
import { Person } from '../testing/person';
import { startServices } from '../testing/services';

let services: Running;
let rooms = 0;
beforeAll(async () => void (services = await startServices()));
afterAll(() => services.close());

/** Checks in and opens the board, as a page does before it enters. */
async function arrive(name: string, role: Role, hello: object = {}) {
  // The room is the current one, so a later `arrive` in the same test meets the people who are
  // there already.
  const person = new Person(services, name, `room${rooms}`, role);
  const { boardId, boardToken } = ((await person.checkIn()).data as unknown as CheckIn).board;
  const client = new BoardClient(services.address, boardId);
  const welcome = await client.hello(boardToken, hello);
  await client.write();
  let count = 0;
  // The service expects a client's actions to be numbered from 1 without a gap, so everything sent
  // through here shares one counter. Mixing in `client.send` with other numbers would break the
  // row.
  const send = (m: string, ...p: Json[]) => client.send({ t: 'act', c: ++count, m, p });
  /** How the next of its own actions was logged. */
  const outcome = async () => {
    // Frames of other sessions are passed over, and so are the person's own frames without a `c`,
    // such as the one for beginning to write. Each call uses up one frame, so outcomes come in the
    // order of sending.
    for (;;) {
      const frame = await client.next('f');
      if (frame.s === welcome.session && 'c' in frame) return frame.k;
    }
  };
  const act = (m: string, ...p: Json[]) => send(m, ...p).then(outcome);
  return { person, boardId, boardToken, client, welcome, send, outcome, act };
}

async function enter(...who: Parameters<typeof arrive>) {
  const painter = await arrive(...who);
  await painter.person.join();
  return painter;
}

async function lesson() {
  rooms++;
  // The student enters first and the teacher second, since the properties are awaited in this
  // order.
  return { amy: await enter('amy', Role.student), tom: await enter('tom', Role.teacher) };
}

/**
 * `amy2` is the id under which the services know the student amy; the removal further down uses it
 * too.
 */
const GRANT = { grantUsers: ['amy2'] };

/** The action, and how it is logged without permission and with it. */
const ACTIONS: [m: string, p: Json[], without: string, granted: string][] = [
  ['setMemberStateWithCommitter', [{ strokeColor: [1, 2, 3] }], 'act', 'act'],
  ['setViewState', [{ mode: 'follower' }], 'act', 'act'],
  ['setViewState', [{ page: '1.1.0' }], 'act', 'act'],
  ['cleanCurrentScene', [false], 'void', 'act'],
  ['insertImage', [{ uuid: 'a' }], 'void', 'act'],
  ['releaseAllTextarea', [], 'void', 'act'],
  ['setGlobalState', [{ isFullScreen: true }], 'void', 'act'],
  ['setMemberState', [{ ballast: 'x'.repeat(5000) }], 'void', 'act'],
  ['setGlobalState', [GRANT], 'void', 'void'],
  ['setGlobalState', [{ $: 1, v: GRANT }], 'void', 'void'],
  ['setGlobalState', [{ grantUsers: { $: 0 } }], 'void', 'void'],
  ['setGlobalState', [{ 'grantUsers/amy2': 'tom' }], 'void', 'void'],
  ['setViewState', [{ mode: 'broadcaster' }], 'void', 'void'],
];

test('a student changes the board while the staff let him, and never the permissions', async () => {
  const { tom, amy } = await lesson();
  // The column is an index into the row: 2 holds the outcome without permission, 3 the one with
  // it. For `cleanCurrentScene` the three rounds expect `void`, `act` and `void` again.
  const tryAll = async (column: 2 | 3) => {
    for (const row of ACTIONS)
      expect([row[0], row[1], await amy.act(row[0], ...row[1])]).toEqual([row[0], row[1], row[column]]);
  };
  await tryAll(2);
  // `act` waits until the grant itself is logged, so the next round surely comes after it.
  await tom.act('setGlobalState', GRANT);
  await tryAll(3);
  // The teacher withdraws the grant with the same message that is void when the student sends it.
  await tom.act('setGlobalState', { grantUsers: { $: 0 } });
  await tryAll(2);
});

test('a stroke is taken back by who has lost the permission; who never had it shows no pointer that way', async () => {
  const { tom, amy } = await lesson();
  expect(await amy.act('cancelPencilPainting', 1, 2)).toBe('void');
  await tom.act('setGlobalState', GRANT);
  // An empty list withdraws the permission as well. What differs from the first attempt is only
  // that amy once had it.
  await tom.act('setGlobalState', { grantUsers: [] });
  expect(await amy.act('cancelPencilPainting', 1, 2)).toBe('act');
});

// The payloads are kept as text because `JSON.parse` makes `__proto__` an ordinary property, while
// an object literal would take it for the prototype and lose it.
test.each([
  ['that would spoil every snapshot', '{"a": [{"__proto__": 1}]}'],
  ['that is deeper than a snapshot', `${'{"$":'.repeat(100)}1${'}'.repeat(100)}`],
  ['that fills the log with each of his entries', `"${'x'.repeat(10_000)}"`],
])('a payload is refused %s', async (_why, payload) => {
  // Amy's token is good, so the refusal can only be due to the payload.
  const { amy } = await lesson();
  const client = new BoardClient(services.address, amy.boardId);
  await client.greet(amy.boardToken, { payload: JSON.parse(payload) as Json });
  expect(await client.closed).toBe(BoardClose.malformed);
});

test("at a student's pointer stands his name, and not the one that his page gives", async () => {
  rooms++;
  const { client } = await arrive('eve', Role.student, { payload: { cursorName: 'Ms Miller' } });
  expect(await client.next('f')).toMatchObject({ user: { payload: { cursorName: 'eve' } } });
});

test('a student who is alone can fill the log with his tools, but not past the end', async () => {
  rooms++;
  const eve = new Person(services, 'eve', `room${rooms}`);
  const { boardId } = ((await eve.checkIn()).data as unknown as CheckIn).board;
  const folder = path.join(services.host.settings.dataDir, 'boards', boardId);
  mkdirSync(folder, { recursive: true });
  // One void frame as a line of the log. With 99,999 of them on the disk before anybody opens the
  // board, eve's beginning to write becomes frame 100,000.
  const frame = `${JSON.stringify({ t: 'f', ts: 1, a: 1, s: 'x', k: 'void', c: 1 })}\n`;
  writeFileSync(path.join(folder, 'frames.ndjson'), frame.repeat(99_999));

  const { client, welcome } = await arrive('eve', Role.student);
  // Numbered by hand, so that the fourth action below can follow on these three.
  for (let c = 1; c <= 3; c++) await client.send({ t: 'act', c, m: 'setMemberState', p: [{}] });
  await client.write();
  // The one frame is her own beginning to write. The three actions left none.
  expect(client.heard.filter(({ t }) => t === 'f')).toHaveLength(1);
  // Each time that somebody begins to write stands in the log, too.
  const late = await arrive('ann', Role.student);
  // A second student gets no member number, and the log still ends at 100,000.
  expect(await late.client.write()).toMatchObject({ member: null, f: 100_000 });

  const tom = await enter('tom', Role.teacher);
  // The teacher's action is logged even now, and the service then asks him for a snapshot.
  await tom.act('draw');
  const { f } = await tom.client.next('snap?');
  await tom.client.send({ t: 'snap', f, d: ['model'] });
  await tom.client.write();
  // Its page hears in the next welcome that nothing of its own is still awaited.
  await client.send({ t: 'act', c: 4, m: 'setMemberState', p: [{}] });
  expect(await client.closed).toBe(1012);
  const again = new BoardClient(services.address, boardId);
  const token = ((await eve.checkIn()).data as unknown as CheckIn).board.boardToken;
  // All three actions are acknowledged although none was logged, so the page need not send them
  // again.
  expect(await again.hello(token, { session: welcome.session })).toMatchObject({ ack: 3 });
}, 30_000);

test('when the class is forgotten, who was removed stays out and nobody draws', async () => {
  const { tom, amy } = await lesson();
  await tom.person.edu('POST', 'users/amy2/exit', { dirty: { state: 0 } });
  await amy.client.closed;
  await tom.person.edu('PUT', 'states/3');
  // Moves the services' clock 700 s ahead instead of waiting.
  services.host.shiftClock(700_000);
  // The host is shared, so a clock left ahead would reach into the tests that follow.
  onTestFinished(() => services.host.shiftClock(0));
  await tom.person.checkIn();

  const [banned, late] = [amy, tom].map(({ boardId }) => new BoardClient(services.address, boardId));
  await banned!.greet(amy.boardToken);
  // Amy's old token still gets the answer for somebody removed, while the teacher's equally old
  // one is merely no longer good.
  expect(await banned!.closed).toBe(BoardClose.kicked);
  await late!.greet(tom.boardToken);
  expect(await late!.closed).toBe(BoardClose.badToken);
});

test('a permission is still there when the board is read from the disk', async () => {
  const { tom, amy } = await lesson();
  await tom.act('setGlobalState', GRANT);
  // With both gone on purpose nobody holds the board any more, and the next arrival has it read
  // from the disk.
  for (const { client } of [tom, amy]) await client.close(1000);
  expect(await (await arrive('amy', Role.student)).act('cleanCurrentScene')).toBe('act');
});

test('what is done before the entry counts after it, and never without it', async () => {
  const { tom } = await lesson();
  // Both only arrive and do not join the class, so what they send has to wait.
  const [ann, eve] = [await arrive('ann', Role.assistant), await arrive('eve', Role.assistant)];
  // As much as a page brings along that was cut off in the middle of a sentence.
  for (let i = 0; i < 1000; i++) await ann.send('onMouseMove', { x: i, y: 0 });
  // Five images of 900,000 letters make 4.5 million, more than is kept waiting. Ann's thousand
  // small movements are within what is kept.
  for (let i = 0; i < 5; i++) await eve.send('insertImage', 'x'.repeat(900_000));
  expect(await eve.outcome()).toBe('void');
  await tom.client.write();
  // The teacher has heard of no action that counts, so ann's are still held back. They come
  // through after her join below.
  expect(tom.client.heard).not.toContainEqual(expect.objectContaining({ k: 'act' }));
  await ann.person.join();
  expect(await ann.outcome()).toBe('act');
});

test('a student who comes first does not choose the model', async () => {
  rooms++;
  const eve = await arrive('eve', Role.student, { schema: 'his own' });
  // Arrives with the client's usual schema, which differs from the one eve brought.
  await arrive('tom', Role.teacher);
  expect(await eve.client.closed).toBe(BoardClose.otherSchema);
  // The log is not empty for the next student, so the board goes on with the teacher's model.
  expect((await arrive('amy', Role.student)).welcome.frames).not.toEqual([]);
});

test('only the staff are asked for a snapshot, and only their answer counts', async () => {
  const { tom, amy } = await lesson();
  // Sent without waiting for each one; a log of this length makes the service ask for a snapshot.
  for (let i = 0; i < 5000; i++) void tom.send('draw');
  const { f } = await tom.client.next('snap?');
  await amy.client.send({ t: 'snap', f, d: ['forged'] });
  // An answer to this shows that the forged snapshot was passed over without ending amy's
  // connection.
  await amy.client.write();
  await tom.client.send({ t: 'snap', f, d: [] });
  // What lies in it may be as deep as an action, and then some.
  const model: Json = JSON.parse(`${'['.repeat(200)}${']'.repeat(200)}`) as Json;
  // A second answer for the same `f` replaces the first, as ben's welcome shows.
  await tom.client.send({ t: 'snap', f, d: model });
  await tom.client.write();
  expect(amy.client.heard).not.toContainEqual(expect.objectContaining({ t: 'snap?' }));
  expect((await arrive('ben', Role.student)).welcome.snap?.d).toEqual(model);
});

test("a user's oldest session gives way to his ninth", async () => {
  const { amy } = await lesson();
  // With the session from `lesson` these eight make nine, and the first one has to go.
  for (let i = 0; i < 8; i++) await arrive('amy', Role.student);
  expect(await amy.client.closed).toBe(BoardClose.kicked);
});
