/*
 * Drives the whiteboard with mouse, keyboard, wheel and touch, and checks what the board takes,
 * what it leaves to the browser and what other people see of it. Each test asks for a board id of
 * its own, so the tests share the services but not their drawings. Touches go through the DevTools
 * protocol, which allows several fingers and exact steps. Many checks poll, because a change has
 * to reach another page or the browser acts later.
 */
import { expect, it } from 'vitest';
import { Role } from '../../src/wire/rest';
import { usePeople, useServices } from '../support/use';
import { Hand } from './hand';
import { newBoardId, paint, useBoardPage, type Painter } from './use';

const services = useServices({ env: useBoardPage() });
const people = usePeople();

/** Tom teaches and writes, Amy only looks until he lets her. */
async function lesson() {
  const boardId = newBoardId();
  // One test cuts the line.
  const enter = (name: string, role?: Role) =>
    paint(services(), people, name, { boardId, role, allow: /board|socket/i });
  // The awaits run one after the other, so Tom is in before Amy comes.
  const [tom, amy] = [await enter('tom', Role.teacher), await enter('amy')];
  return { boardId, tom, amy };
}

it('draws squares while Shift is held, and lets it go with the tool, the focus, the line and the right to write', async () => {
  const { boardId, tom, amy } = await lesson();
  const { keyboard } = amy.page;
  const may = async () => {
    await tom.grant('amy');
    await amy.canWrite();
  };
  // The drag is 100 wide and 50 high: with Shift it must give 100 by 100, without it 100 by 50.
  // The size is read on Tom's page, so the shape has to arrive there. Calls alternate between the
  // two heights, so the box before can't satisfy the poll.
  const expectBox = async (height: number) => {
    await amy.tool('square');
    await amy.drag([100, 100], [200, 150]);
    const latest = () =>
      tom.page.evaluate(() => {
        const { width, height } = board.room!.applianceManager.scene.components.at(-1)!;
        return [width, height].map(Math.round);
      });
    await expect.poll(latest).toEqual([100, height]);
  };
  await may();
  // A press gives the board the keys.
  await amy.page.mouse.click(700, 500);
  const meanwhile: (() => Promise<void>)[] = [
    () => amy.tool('pen'),
    () => amy.page.evaluate(() => void window.dispatchEvent(new Event('blur'))),
    async () => {
      await services().drop('board', { room: boardId, user: 'amy', hold: 300 });
      // Shift must go up after the board has noticed the cut, not before.
      await amy.page.waitForFunction(() => board.room!.phase === 'reconnecting');
    },
    async () => {
      await tom.page.evaluate(() => board.revokeBoardPermission('amy'));
      await amy.canWrite(false);
    },
  ];
  // Shift is released only after the interruption. A board that still counted it as held would
  // make the second box 100 high instead of 50.
  for (const happen of meanwhile) {
    await keyboard.down('Shift');
    await expectBox(100);
    await happen();
    await keyboard.up('Shift');
    // After the cut, writing has to wait for the line to be back; after the revocation, `may`
    // gives the right anew.
    await amy.page.waitForFunction(() => board.room!.phase === 'connected');
    await may();
    await expectBox(50);
  }
});

it('takes only the keys, wheels and fingers that it uses', async () => {
  const { tom, amy } = await lesson();
  // Adds a tall paragraph, so that the page has text to select and room to scroll, then tries both
  // from a click on the board. With Tom, who may write, the board keeps key and wheel to itself;
  // with Amy they reach the page.
  const useUp = async ({ page }: Painter) => {
    await page.evaluate(() => {
      const host = Object.assign(document.createElement('p'), { textContent: 'the host page' });
      host.style.height = '3000px';
      document.body.append(host);
    });
    await page.mouse.click(400, 300);
    await page.keyboard.press('Control+a');
    const marked = await page.evaluate(() => String(getSelection()));
    await page.mouse.wheel(0, 100);
    // The browser scrolls in its own time.
    await page.waitForTimeout(300);
    // Tom's page should stay at 0, which a poll would find true before any scrolling had begun;
    // hence the fixed wait.
    return { marked, scrolled: await page.evaluate(() => scrollY) };
  };
  expect(await useUp(tom)).toEqual({ marked: '', scrolled: 0 });
  expect(await useUp(amy)).toEqual({ marked: 'the host page', scrolled: 100 });
  const touches = ({ page }: Painter) =>
    page.evaluate(() => getComputedStyle(document.querySelector('.pennet-whiteboard')!).touchAction);
  expect([await touches(tom), await touches(amy)]).toEqual(['none', 'auto']);
  const hand = await Hand.on(amy.page);
  // The wheel has left Amy's page at 100. A stroke 200 pixels upwards should bring it to about
  // 300; the limit of 200 leaves room for the distance a browser waits before it scrolls.
  await hand.write(
    'finger',
    [500, 400, 300].map((y) => ({ x: 400, y })),
  );
  await expect.poll(() => amy.page.evaluate(() => scrollY)).toBeGreaterThan(200);
});

it('lets the tap after a fast stroke, or after a fast move of the board, reach its button', async () => {
  const { tom } = await lesson();
  await tom.tool('pen');
  await tom.page.evaluate(() => {
    const button = document.body.appendChild(document.createElement('button'));
    button.style.cssText = 'position: fixed; left: 900px; top: 0; width: 100px; height: 100px';
    button.onclick = () => (button.textContent += 'x');
  });
  const session = await tom.page.context().newCDPSession(tom.page);
  // Without `x` the list of points is empty, as a touchEnd requires. Otherwise there is a finger
  // at y 100, and with two fingers another at y 300.
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', x?: number, fingers = 1) => {
    const touchPoints = x === undefined ? [] : [100, 300].slice(0, fingers).map((y, id) => ({ x, y, id }));
    return session.send('Input.dispatchTouchEvent', { type, touchPoints });
  };
  // One finger draws, two move the board, each twice. Every round runs from x 100 to 300 and taps
  // the button straight afterwards, so four rounds must leave four marks on it.
  for (const fingers of [1, 2, 1, 2]) {
    await touch('touchStart', 100, fingers);
    for (let x = 140; x <= 300; x += 40) await touch('touchMove', x, fingers);
    await touch('touchEnd');
    await touch('touchStart', 950);
    await touch('touchEnd');
  }
  await expect.poll(() => tom.page.locator('button').last().textContent()).toBe('xxxx');
});

it('leaves two fingers to the browser while that has the page enlarged', async () => {
  const boardId = newBoardId();
  const amy = await paint(services(), people, 'amy', { boardId, role: Role.teacher, hasTouch: true });
  await amy.tool('pen');
  const session = await amy.page.context().newCDPSession(amy.page);
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...xs: number[]) =>
    session.send('Input.dispatchTouchEvent', { type, touchPoints: xs.map((x, id) => ({ x, y: 300, id })) });
  // Spreads or closes two fingers around x 400 in steps of 10. The gap `to` itself is never sent:
  // 50 to 110 ends at 100, which doubles the distance. The difference has to be a multiple of 10,
  // or the loop wouldn't end.
  const pinch = async (from: number, to: number) => {
    await touch('touchStart', 400 - from);
    for (let gap = from; gap !== to; gap += Math.sign(to - from) * 10)
      await touch(gap === from ? 'touchStart' : 'touchMove', 400 - gap, 400 + gap);
    await touch('touchEnd');
  };
  // The scale of the page, then that of the board, rounded because a pinch doesn't land on an
  // exact value.
  const scales = () =>
    amy.page.evaluate(() => [visualViewport!.scale, board.room!.state.cameraState.scale].map(Math.round));
  await session.send('Emulation.setPageScaleFactor', { pageScaleFactor: 2 });
  await expect.poll(scales).toEqual([2, 1]);
  // One finger still draws.
  await touch('touchStart', 300);
  await touch('touchMove', 340);
  await touch('touchEnd');
  await amy.see({ init: 1 });
  // The page is still enlarged, so this pinch must shrink the page and leave the board at 1. Only
  // the next one may reach the board.
  await pinch(200, 20);
  await expect.poll(scales).toEqual([1, 1]);
  await pinch(50, 110);
  await expect.poll(scales).toEqual([1, 2]);
  // The same count as before the pinches: they must not add a stroke.
  await amy.see({ init: 1 });
});

it('shows a text whole to its writer, past the edge, and to whoever has a wider font; no mark lies on it', async () => {
  const { tom, amy } = await lesson();
  // Only Amy's page gets the wider letters, so a width measured on Tom's page would be too small
  // for hers.
  await amy.page.addStyleTag({ content: '#board textarea { letter-spacing: 2px }' });
  await tom.tool('text');
  await tom.page.mouse.click(650, 300);
  await tom.page.locator('.textarea-container .my-textarea').waitFor();
  await tom.page.keyboard.type('past the edge', { delay: 50 });
  // Doesn't ask for `.my-textarea`, so it also finds the text on Amy's page, and on Tom's after he
  // has finished writing.
  const field = (painter: Painter) => painter.page.locator('.textarea-container textarea');
  await expect.poll(() => field(amy).inputValue()).toBe('past the edge');
  const endOf = async (painter: Painter) => {
    const { x, width } = (await field(painter).boundingBox())!;
    return x + width;
  };
  // The text starts at 650 and the board ends at 800, so the view has to shift for the whole of it
  // to fit.
  const expectWhole = (painter: Painter) => expect.poll(() => endOf(painter)).toBeLessThan(800);
  await expectWhole(tom);
  await expectWhole(amy);
  // Zero means that no part of the text is hidden inside the field.
  expect(await field(amy).evaluate(({ scrollWidth, clientWidth }) => scrollWidth - clientWidth)).toBe(0);
  // Tom's name on Amy's page. The text was begun at y 300, so the mark must lie lower than 300
  // plus the height of the field.
  const mark = amy.page.getByText('tom', { exact: true });
  await expect
    .poll(async () => (await mark.boundingBox())!.y)
    .toBeGreaterThan(300 + (await field(amy).boundingBox())!.height);
  // His view went along once, and no further.
  expect(await endOf(tom)).toBeGreaterThan(400);

  await tom.page.keyboard.press('Escape');
  await tom.page.locator('.my-textarea').waitFor({ state: 'detached' });
  // What has been written stays in sight, also on a board of another size.
  await tom.page.evaluate(() => (document.getElementById('board')!.style.height = '500px'));
  await expectWhole(tom);
  await expectWhole(amy);
  await tom.tool('pen');
  const hand = await Hand.on(tom.page);
  await hand.write('finger', [
    { x: 100, y: 100 },
    { x: 200, y: 100 },
  ]);
  // Once Tom has drawn with a finger, his name must be gone from Amy's page.
  await expect.poll(() => mark.count()).toBe(0);
});

it('lets an assistant type past the edge and go on following', async () => {
  const { boardId, tom } = await lesson();
  const bob = await paint(services(), people, 'bob', { boardId, role: Role.assistant });
  await bob.tool('text');
  await bob.page.mouse.click(700, 300);
  const field = bob.page.locator('.textarea-container .my-textarea');
  await field.waitFor();
  await bob.page.keyboard.type('past the edge', { delay: 50 });
  await expect
    .poll(async () => {
      const { x, width } = (await field.boundingBox())!;
      return x + width;
    })
    .toBeLessThan(800);
  const stateOf = ({ page }: typeof bob) =>
    page.evaluate(() => {
      const { broadcastState, cameraState } = board.room!.state;
      return [broadcastState.mode, cameraState.centerX];
    });
  // Bob must still be following, and neither view may have moved sideways, though his text began
  // at 700, close to the edge.
  expect([await stateOf(bob), await stateOf(tom)]).toEqual([
    ['follower', 0],
    ['broadcaster', 0],
  ]);
});
