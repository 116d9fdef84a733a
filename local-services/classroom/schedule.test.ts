/*
 * Takes one class through its whole life against running services, moving their clock instead of
 * waiting. One person checks in, joins and hears the state go from 0 to 3, after which the same
 * name is used again. The steps build on each other: every shift counts from the real time, not
 * from the shift before, so the offsets have to grow.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { WebSocket } from 'ws';
import { ReplyCode, Role, type CheckIn } from '../../src/wire/rest';
import type { Running } from '../main';
import { Person } from '../testing/person';
import { startServices } from '../testing/services';

let services: Running;
beforeAll(async () => void (services = await startServices({ CLOSE_DELAY_SECONDS: '60' })));
afterAll(() => services.close());

const shiftClock = (offset: number) =>
  fetch(`${services.address}/test/clock`, { method: 'POST', body: JSON.stringify({ offset }) });

/** Joins the class's media; gives what has come on that socket. */
async function openMedia(channel: string, uid: number): Promise<() => unknown[]> {
  const { address, host } = services;
  // The ticket is signed here directly, so this socket can join even after check-in has begun to
  // refuse.
  const ticket = host.tokens.sign('ticket', { channel, uid, cid: 1 });
  const socket = new WebSocket(address.replace('http', 'ws'));
  const frames: unknown[] = [];
  // Listening starts before the socket opens, so no frame is missed. The array goes on filling
  // after the return, which is why callers get a function to poll.
  socket.on('message', (data: Buffer) => frames.push(JSON.parse(data.toString())));
  await new Promise((resolve) => socket.once('open', resolve));
  const join = { channel_name: channel, ap_response: { ticket } };
  socket.send(JSON.stringify({ _id: '1', _type: 'JOIN', _message: join }));
  await expect.poll(() => frames).toContainEqual(expect.objectContaining({ _result: 'success' }));
  return () => frames;
}

test('a class starts, ends and closes by its schedule; later its name opens a new one', async () => {
  const tom = new Person(services, 'tom', 'math', Role.teacher);
  const startTime = Date.now() + 60_000;
  const schedule = { startTime: String(startTime), duration: '600' };
  const first = (await tom.checkIn(schedule)).data as unknown as CheckIn;
  expect(first).toMatchObject({
    startTime,
    duration: 600,
    closeDelay: 60,
    state: 0,
    muteChat: 0,
    isRecording: 0,
  });
  // The first schedule stays.
  expect((await tom.checkIn({ startTime: 5, duration: 5 })).data).toMatchObject({ startTime, duration: 600 });
  await tom.join();

  // Just before its start: the rest comes without anybody's doing.
  await shiftClock(startTime - Date.now() - 300);
  await tom.until(() => tom.heard.at(-1)?.data.state === 1);
  // The class ends 660 s after the test began (60 s until its start, 600 s of duration) and closes
  // 60 s later, at 720 s. Both shifts land one second past their mark.
  await shiftClock(661_000);
  await tom.until(() => tom.heard.at(-1)?.data.state === 2);
  await shiftClock(721_000);
  await tom.until(() => tom.heard.at(-1)?.data.state === 3);
  expect((await tom.checkIn()).code).toBe(ReplyCode.classEnded);

  const media = await openMedia('math', Number(tom.streamUuid));
  await shiftClock(721_000 + 600_000);
  // The next class gives the same uids to other people.
  await expect.poll(media).toContainEqual(expect.objectContaining({ _type: 'ON_USER_BANNED' }));
  const next = (await tom.checkIn()).data as unknown as CheckIn;
  // Checked in without a schedule, the class has started at once: state 1, not 0.
  expect(next.state).toBe(1);
  expect(next.board.boardId).toMatch(/^[0-9a-f]{32}$/);
  expect(next.board.boardId).not.toBe(first.board.boardId);
});
