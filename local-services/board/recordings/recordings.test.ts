/*
 * Tests the replay of boards over HTTP, against services started anew for each test. The first
 * tests write a log, slices and snapshots by hand into the data folder, so that frame numbers and
 * times are known, and sign their own tokens. The later ones hold a class through check-in,
 * sockets and closing, then shift the clock or restart the services to see who still gets at the
 * board. Tables of queries put the query into both sides of the comparison, so a failure shows
 * which one it was.
 */
import { once } from 'node:events';
import { appendFileSync, mkdirSync } from 'node:fs';
import { request, type IncomingMessage } from 'node:http';
import { Socket } from 'node:net';
import path from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { BoardClose } from '../../../src/wire/board';
import type { ClassBoardsReply, FramesReply, SlicesReply } from '../../../src/wire/recordings';
import { ClassPhase, Role, type CheckIn } from '../../../src/wire/rest';
import { BoardClient } from '../../testing/board-client';
import { Person } from '../../testing/person';
import { startRestartable, type Restartable } from '../../testing/restartable';
import { keepForReplay } from './kept-snapshots';
import { beginSlice, endSlice } from './slices';

const ID = 'a'.repeat(32);
const HOUR_MS = 3_600_000;
const DAYS_MS = 72 * HOUR_MS;

let services: Restartable;
beforeEach(async () => void (services = await startRestartable()));
afterEach(() => services.close());

/**
 * Refusals are parsed as JSON too: one without such a body would throw here instead of giving its
 * status.
 */
async function get<T>(address: string, headers: Record<string, string>) {
  const reply = await fetch(`${services.running.address}/v5/${address}`, { headers });
  return { status: reply.status, body: (await reply.json()) as T };
}

/** Frame n is of the time n × 100. The process died in the second slice, while it wrote frame 7. */
function writeBoard() {
  const { settings, tokens } = services.running.host;
  const folder = path.join(settings.dataDir, 'boards', ID);
  mkdirSync(folder, { recursive: true });
  const write = (text: string) => appendFileSync(path.join(folder, 'frames.ndjson'), text);
  // Longer than one piece of the file, and not all of one byte a letter.
  const p = ['é'.repeat(300_000)];
  // An é takes two bytes, so a line has some 600,000 bytes and all six some 3.6 million: lines
  // cross the index's pieces of 1,000,000, while a reply stays below `MAX_BYTES`.
  for (let f = 1; f <= 6; f++) write(`${JSON.stringify({ t: 'f', f, ts: f * 100, p })}\n`);
  write('{"t":"f","f":7,');
  const first = beginSlice(folder, ID, 1, 50);
  // Later than its last frame at 300, so the noted end gives the duration: 320 − 50 = 270.
  endSlice(folder, first, 320);
  // Nothing happened in it: the next slice begins at frame 4 too, so this one would end with frame
  // 3 and is left out.
  beginSlice(folder, ID, 4, 330);
  // Never ended, so the time of frame 6 serves: 600 − 350 = 250.
  const second = beginSlice(folder, ID, 4, 350);
  keepForReplay(folder, { f: 2, ts: 200 }, '"two"');
  keepForReplay(folder, { f: 5, ts: 500 }, '"five"');
  const token = tokens.sign('board', { room: ID, user: 'amy' });
  return { first, second, read: <T>(what: string) => get<T>(`rooms/${ID}/${what}`, { token }) };
}

it('finds the slices of a time, and what they hold of it', async () => {
  const { first, second, read } = writeBoard();
  expect((await read<SlicesReply>('slices')).body.slices).toEqual([
    { ...first, duration: 270, beginFrame: 1, framesCount: 3 },
    { ...second, duration: 250, beginFrame: 4, framesCount: 3 },
  ]);
  // The range is begin, duration, first frame and number of frames, in the order `rangeOf` writes
  // them. An empty parameter counts as absent. No frame falls between 410 and 460, hence the count
  // of 0; 325 to 345 lies between the slices and gives no range at all.
  const cases: [query: string, slices: number, range: number[] | null][] = [
    ['begin=&duration=&slice=', 2, [50, 550, 1, 6]],
    ['begin=200&duration=200', 2, [200, 200, 2, 3]],
    ['duration=100', 1, [50, 100, 1, 1]],
    ['begin=410&duration=50', 1, [410, 50, 5, 0]],
    [`slice=${second.uuid}&begin=0`, 1, [350, 250, 4, 3]],
    ['begin=325&duration=20', 0, null],
  ];
  for (const [query, ...wanted] of cases) {
    const { slices, range } = (await read<SlicesReply>(`slices?${query}`)).body;
    expect([query, slices.length, range && Object.values(range)]).toEqual([query, ...wanted]);
  }
});

it('gives frames by range, after the snapshot that they follow', async () => {
  const { first, second, read } = writeBoard();
  // The second slice begins at frame 4, but the nearest snapshot before it is of frame 2, so frame
  // 3 comes along to bridge them. With `from` no snapshot is sent.
  const cases: [
    slice: string,
    query: string,
    snap: string | undefined,
    frames: number[],
    next: number | null,
  ][] = [
    [first.uuid, '', undefined, [1, 2, 3], null],
    [second.uuid, '', 'two', [3, 4, 5, 6], null],
    [second.uuid, 'snap=5', 'five', [6], null],
    [second.uuid, 'from=4&limit=2', undefined, [4, 5], 6],
    [second.uuid, 'from=1&until=200', undefined, [1, 2, 3], 4],
    [second.uuid, 'from=7', undefined, [], null],
  ];
  for (const [slice, query, ...wanted] of cases) {
    const { snap, frames, next } = (await read<FramesReply>(`slices/${slice}/frames?${query}`)).body;
    expect([query, snap?.d, frames.map(({ f }) => f), next]).toEqual([query, ...wanted]);
  }
  // 404 is for a number that reads well but leads nowhere, such as 8 when 7 is the furthest start;
  // 400 is for one that can't be taken at all.
  const refused = { 'from=0': 404, 'from=8': 404, 'snap=3': 404, 'from=-1': 400, 'limit=x': 400 };
  for (const [query, status] of Object.entries(refused))
    expect([query, (await read(`slices/${second.uuid}/frames?${query}`)).status]).toEqual([query, status]);
  expect((await get(`rooms/${ID}/slices/${second.uuid}/frames`, {})).status).toBe(401);
  // The token names the same room as the address, and the path leads to a folder that exists, so
  // neither a mismatch nor a missing board accounts for the 401.
  const token = services.running.host.tokens.sign('board', { room: `../boards/${ID}`, user: 'amy' });
  expect((await get(`rooms/..%2Fboards%2F${ID}/slices`, { token })).status).toBe(401);
});

it('gives a viewer a few whole boards at once, and does not refuse the others with him', async () => {
  const { read } = writeBoard();
  const replies = await Promise.all(Array.from({ length: 40 }, () => read('slices')));
  expect(replies.filter(({ status }) => status !== 429).length).toBeLessThan(20);
  const token = services.running.host.tokens.sign('board', { room: ID, user: 'ben' });
  expect((await get(`rooms/${ID}/slices`, { token })).status).toBe(200);
});

it('gives up a reply that nobody takes, or the memory would be full of them', async () => {
  writeBoard();
  const { address, host } = services.running;
  // The service's patience of ten seconds is half a second here.
  const { setTimeout: wait } = Socket.prototype;
  // `wait` was taken before the spy, or the mock would call itself without end. It must be a
  // `function`, since `this` is the socket.
  vi.spyOn(Socket.prototype, 'setTimeout').mockImplementation(function (this: Socket, ms, callback) {
    return wait.call(this, ms / 20, callback);
  });
  onTestFinished(() => void vi.restoreAllMocks());
  // More than the system itself takes.
  keepForReplay(
    path.join(host.settings.dataDir, 'boards', ID),
    { f: 3, ts: 300 },
    `"${'x'.repeat(60_000_000)}"`,
  );
  const headers = { token: host.tokens.sign('board', { room: ID, user: 'amy' }) };
  const { slices } = (await get<SlicesReply>(`rooms/${ID}/slices`, headers)).body;
  const asked = request(`${address}/v5/rooms/${ID}/slices/${slices[1]!.uuid}/frames?snap=3`, {
    headers,
  }).end();
  // Only the head has been taken: the body stays paused until `toArray` below, so the service
  // can't get rid of its bytes.
  const [reply] = (await once(asked, 'response')) as [IncomingMessage];
  // Node looks twice whether anything has moved.
  await sleep(2000);
  await expect(reply.toArray()).rejects.toThrow('aborted');
});

/** Checks in and becomes a member of the class's board. */
async function attend(name: string, role?: Role) {
  const person = await new Person(services.running, name, 'math4', role).join();
  const { boardId, boardToken: token } = ((await person.checkIn()).data as unknown as CheckIn).board;
  const client = new BoardClient(services.running.address, boardId);
  await client.hello(token);
  // No test below draws, so what joining leaves in the log is what gives the recording its slice:
  // an empty one would be left out.
  await client.write();
  return { person, boardId, token, client };
}

const shiftClock = (offset: number) =>
  fetch(`${services.running.address}/test/clock`, { method: 'POST', body: JSON.stringify({ offset }) });

/** Ben is put out of it. */
async function holdAndCloseClass() {
  const tom = await attend('tom', Role.teacher);
  const [amy, ben] = [await attend('amy'), await attend('ben')];
  await tom.person.edu('POST', 'users/ben2/exit', { dirty: { state: 0, duration: 0 } });
  expect((await tom.person.edu('PUT', `states/${ClassPhase.closed}`)).code).toBe(0);
  return { tom, amy, ben, boardId: tom.boardId };
}

it('lets nobody stay at the board of a closed class or come back to it, although his token is good', async () => {
  const { tom, ben, boardId } = await holdAndCloseClass();
  await shiftClock(HOUR_MS);
  expect(await tom.client.next('bye')).toMatchObject({ code: BoardClose.badToken });
  const again = new BoardClient(services.running.address, boardId);
  await again.greet(tom.token);
  expect(await again.next('bye')).toMatchObject({ reason: 'the class is over' });
  const removed = new BoardClient(services.running.address, boardId);
  await removed.greet(ben.token);
  // Ben gets another code than tom: having been put out counts before the class being over.
  expect(await removed.closed).toBe(BoardClose.kicked);
  expect((await get(`rooms/${boardId}/slices`, { token: ben.token })).status).toBe(403);
  // The token that the board refused still opens the recording, so it was the end of the class and
  // not the token that shut tom out.
  const { body } = await get<SlicesReply>(`rooms/${boardId}/slices`, { token: tom.token });
  expect(body.slices).toHaveLength(1);
});

it('keeps the board of a closed class for those who were in it, and not for one who was put out', async () => {
  const { amy, ben, boardId } = await holdAndCloseClass();
  // Nobody asks for the class any more.
  services.running.host.shiftClock(DAYS_MS);
  await services.restart();
  const next = await attend('cat', Role.teacher);
  expect(next.boardId).not.toBe(boardId);
  // After this restart just the disk can remember that ben was put out.
  await services.restart();
  expect((await get(`rooms/${boardId}/slices`, { token: ben.token })).status).toBe(403);

  await shiftClock(DAYS_MS);
  const boardsOf = async (user: string) => {
    const token = services.running.host.tokens.sign('rtm', { user });
    return (await get<ClassBoardsReply>('classes/math4/boards', { 'x-orvana-token': token })).body.boards;
  };
  expect(await boardsOf('ben2')).toEqual([]);
  // `toMatchObject` compares the length of lists too, so the earlier class's board must not show
  // up for cat.
  expect(await boardsOf('cat1')).toMatchObject([{ boardId: next.boardId }]);
  expect((await get('classes/math4/boards', {})).status).toBe(401);
  expect((await get(`rooms/${boardId}/slices`, { token: amy.token })).status).toBe(401);
  // Amy's old token is refused above; the list hands out a new one for the closed board.
  const [closed] = await boardsOf('amy2');
  const { body } = await get<SlicesReply>(`rooms/${boardId}/slices`, { token: closed!.replayToken });
  expect(body).toMatchObject({ schema: 'a', slices: [{ roomUUID: boardId, beginFrame: 1 }] });
});
