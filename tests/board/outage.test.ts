/*
 * These tests break the line between a board and its service, for one person with `drop` or for
 * everybody with `kill`, and check what is left once it is back. The service process is shared by
 * all tests here, so each one takes a new board id to keep clear of the others. The usual order is
 * to break the line, wait for `cutOff`, act while it is down, and wait for `connected` before
 * looking at the result.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { Role } from '../../src/wire/rest';
import { spawnServices, type ServicesProcess } from '../support/services';
import { usePeople } from '../support/use';
import { newBoardId, paint, seeTheSame, useBoardPage, type Painter } from './use';

const page = useBoardPage();
let services: ServicesProcess;
beforeAll(async () => {
  services = await spawnServices(page);
});
afterAll(() => services.close());
const people = usePeople();

/** The line breaks on purpose. */
const allow = /board|socket|ERR_CONNECTION/i;

const connected = ({ page }: Painter) => page.waitForFunction(() => board.room!.phase === 'connected');
/**
 * Needed before anything that is meant to happen offline. Right after a break the client may still
 * be in the phase `connected`, so what follows could run too early, and a wait for `connected`
 * could end at once.
 */
const cutOff = ({ page }: Painter) => page.waitForFunction(() => board.room!.phase === 'reconnecting');

it('ends a stroke where the line broke, and begins the next one anew', async () => {
  const boardId = newBoardId();
  const tom = await paint(services, people, 'tom', { boardId, role: Role.teacher, allow });
  const amy = await paint(services, people, 'amy', { boardId });
  await tom.tool('pen');
  await tom.page.mouse.move(100, 100);
  await tom.page.mouse.down();
  await tom.page.mouse.move(200, 200, { steps: 5 });
  // The button is still down here, so the line breaks in the middle of the stroke. The rest of the
  // movement and the release both happen while Tom is cut off.
  await services.drop('board', { room: boardId, user: 'tom', hold: 300 });
  await cutOff(tom);
  await tom.page.mouse.move(300, 100, { steps: 5 });
  await tom.page.mouse.up();
  await connected(tom);
  // The button is up by now, so this movement must not carry on the old stroke. If it did, the
  // first shape would reach further right than 200.
  await tom.page.mouse.move(400, 400, { steps: 5 });
  await tom.drag([500, 100], [600, 200]);
  await amy.see({ init: 2 });
  // The right edge of the first stroke shows where it ended, and the left edge of the second where
  // it began.
  const rightOf = await amy.page.evaluate(() => {
    const [first, second] = board.room!.applianceManager.scene.components;
    return [first!.originX + first!.width, second!.originX].map(Math.round);
  });
  // In scene units, from the middle of the board.
  expect(rightOf).toEqual([200 - 400, 500 - 400]);
  expect(await seeTheSame([tom, amy])).toBe(true);
});

it('shows the others what was typed while the line was broken', async () => {
  const boardId = newBoardId();
  const tom = await paint(services, people, 'tom', { boardId, role: Role.teacher, allow });
  const amy = await paint(services, people, 'amy', { boardId });
  await tom.tool('text');
  await tom.page.mouse.click(300, 200);
  await tom.page.keyboard.type('before');
  await services.drop('board', { room: boardId, user: 'tom', hold: 300 });
  await cutOff(tom);
  await tom.page.keyboard.type(' and after');
  await connected(tom);
  // Gives undefined while Amy's board has no text field, so the poll simply tries again. Tom being
  // connected does not mean that his text has arrived at her page yet.
  const text = () =>
    amy.page.evaluate(() => document.querySelector<HTMLTextAreaElement>('#board textarea')?.value);
  await expect.poll(text, { timeout: 5000 }).toBe('before and after');
});

it('turns to the page that the others turned to while the line was broken', async () => {
  const boardId = newBoardId();
  const tom = await paint(services, people, 'tom', { boardId, role: Role.teacher, allow });
  const amy = await paint(services, people, 'amy', { boardId, role: Role.assistant });
  await tom.tool('blank-page');
  // Amy must know both pages before the break, since she is the one to turn back while Tom is
  // away.
  await amy.see({ init: 0, 1: 0 });
  await services.drop('board', { room: boardId, user: 'tom', hold: 300 });
  await cutOff(tom);
  // `changePage` counts from zero and `currentPage` from one, so page 0 here is the page 1 that
  // Tom must end on.
  await amy.page.evaluate(() => board.changePage(0));
  // Nothing happens for now, least of all an error.
  await tom.tool('pen');
  await connected(tom);
  await expect.poll(() => tom.page.evaluate(() => board.currentPage)).toBe(1);
});

it('survives a restart of the service, and everybody goes on as before', async () => {
  const boardId = newBoardId();
  const enter = (name: string, role?: Role) => paint(services, people, name, { boardId, role, allow });
  const [tom, amy] = [await enter('tom', Role.teacher), await enter('amy')];
  await tom.draw('pen', [100, 100], [300, 200]);
  await tom.page.evaluate(() => board.changeHexColor('#0000ff'));
  await services.kill();
  await cutOff(tom);
  await services.restart();
  await Promise.all([connected(tom), connected(amy)]);
  // No tool or colour is chosen again after the restart. The stroke and the state read below show
  // that Tom's client kept its own.
  await tom.drag([100, 300], [300, 400]);
  const state = await tom.page.evaluate(() => {
    const { memberState, broadcastState } = board.room!.state;
    return [memberState.currentApplianceName, memberState.strokeColor, broadcastState.mode];
  });
  expect(state).toEqual(['pencil', [0, 0, 255], 'broadcaster']);
  // The zoom changes Tom's camera after the restart, so the pictures agree at the end only if the
  // others still follow him. Cat joins later still and must get the stroke from before the restart
  // too.
  await tom.page.evaluate(() => board.setZoomScale('in'));
  const cat = await enter('cat');
  for (const painter of [tom, amy, cat]) await painter.see({ init: 2 });
  expect(await seeTheSame([tom, amy, cat])).toBe(true);
});

it('is there for who opens the class in a tab behind others', async () => {
  const boardId = newBoardId();
  const tom = await paint(services, people, 'tom', { boardId, role: Role.teacher });
  // Runs inside the page, so it can use nothing from the test around it. It imitates a background
  // tab: the document says that it is hidden, and callbacks for animation frames are kept instead
  // of run.
  const hide = () => {
    const waiting: FrameRequestCallback[] = [];
    Object.defineProperty(document, 'hidden', { get: () => true });
    const { requestAnimationFrame } = globalThis;
    // `push` returns the new length, which serves as the number that `requestAnimationFrame` has
    // to return.
    globalThis.requestAnimationFrame = (callback) => waiting.push(callback);
    Object.assign(globalThis, {
      show: () => {
        // The real function goes back first, so a callback that asks for another frame gets a real
        // one. `splice(0)` empties the queue while handing it over.
        globalThis.requestAnimationFrame = requestAnimationFrame;
        for (const callback of waiting.splice(0)) requestAnimationFrame(callback);
      },
    });
  };
  const amy = await paint(services, people, 'amy', { boardId, script: hide });
  // No animation frame has run so far, so joining must not wait for one.
  expect(await amy.page.evaluate(() => board.ready)).toBe(true);
  await tom.draw('pen', [100, 100], [300, 200]);
  await amy.see({ init: 1 });
  await amy.page.evaluate(() => (globalThis as unknown as { show(): void }).show());
  expect(await seeTheSame([tom, amy])).toBe(true);
});
