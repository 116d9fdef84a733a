/*
 * These tests put mouse, finger and pen input on the board and measure the outcome in pixels,
 * scene units or camera values. `teacher` prepares a board with the pen chosen, and `Hand` sends
 * contacts that Playwright's mouse cannot make, such as a palm beside a pen. The board is 800 by
 * 600 pixels with the scene's zero in its middle, so at scale 1 a pixel is the scene value plus
 * 400 across and plus 300 down.
 */
import { expect, it } from 'vitest';
import type { Point } from '../../src/whiteboard/primitives';
import { distanceTo, HANDWRITING, sampled } from '../../src/whiteboard/sync/room/pencil/testing/handwriting';
import { Role } from '../../src/wire/rest';
import type { PersonOptions } from '../support/browser';
import { usePeople, useServices } from '../support/use';
import { Hand, readInk, type Device } from './hand';
import { newBoardId, paint, useBoardPage, type Painter } from './use';

const services = useServices({ env: useBoardPage() });
const people = usePeople();

const PATIENCE = { timeout: 10_000 };

async function teacher(options: PersonOptions = {}) {
  const boardId = newBoardId();
  const tom = await paint(services(), people, 'tom', { boardId, role: Role.teacher, ...options });
  // The hand is made only once the whiteboard's element is in the page.
  await tom.page.locator('.pennet-whiteboard').waitFor();
  await tom.tool('pen');
  return { boardId, tom, hand: await Hand.on(tom.page) };
}

/** Points in a second. The pen comes last: for a moment after it, a touch is its hand. */
const DEVICES: [Device, number][] = [
  ['mouse', 60],
  ['finger', 60],
  ['pen', 120],
];
const LINE_WIDTH = 2;
const MOST_OFF = 1.5;

it.each([1, 2])('keeps handwriting on the way of the hand, at pixel ratio %d', async (pixelRatio) => {
  const { tom, hand } = await teacher({ pixelRatio });
  await tom.page.evaluate((width) => board.changeStroke(width), LINE_WIDTH);
  // Lays the strokes out as a table, a row for each device and a column for each motion, so that
  // ink can be told apart by its place alone. `flatMap` keeps the order of the devices, which
  // leaves the pen for last.
  const strokes = DEVICES.flatMap(([device, hertz], row) =>
    Object.entries(HANDWRITING).map(([name, motion], column) => {
      // In column 2 of row 1, the motion's zero goes to (166, 100). That cell takes pixels with x
      // from 156 up to 234 and y from 90 up to 170, which leaves 10 pixels before the motion's
      // zero on both axes.
      const place = ({ x, y }: Point) => ({ x: x + 10 + 78 * column, y: y + 20 + 80 * row });
      // The same motion is sampled twice: as coarsely as the device reports it, and 1000 times a
      // second as the way to measure against.
      const [points, way] = [sampled(motion, hertz).map(place), sampled(motion, 1000).map(place)];
      const isInCell = ({ x, y }: Point) =>
        Math.floor(x / 78) === column && Math.floor((y - 10) / 80) === row;
      return { name: `${name} by ${device}`, device, points, way, isInCell };
    }),
  );
  for (const { device, points } of strokes) await hand.write(device, points);
  await tom.see({ init: strokes.length });
  const ink = await tom.page.evaluate(readInk);
  for (const { name, way, isInCell } of strokes) {
    const own = ink.filter(isInCell);
    // Half the line width is ink that belongs there. A pixel 2.3 from the way is 1.3 too far and
    // passes, one at 2.6 fails.
    const stray = Math.max(...own.map((pixel) => distanceTo(way, pixel))) - LINE_WIDTH / 2;
    // The opposite question: how far each point of the way is from the nearest ink. It also
    // catches a stroke that is missing altogether, since the minimum of nothing is Infinity, while
    // `stray` would be -Infinity and pass.
    const gaps = way.map((point) => Math.min(...own.map(({ x, y }) => Math.hypot(x - point.x, y - point.y))));
    // A soft check lets the loop go on, so one run reports every stroke that is off.
    expect.soft(stray, `ink beside the ${name}`).toBeLessThan(MOST_OFF);
    expect.soft(Math.max(...gaps), `ink missing of the ${name}`).toBeLessThan(MOST_OFF);
  }
});

it('draws with one contact only, whatever else lies on the screen', async () => {
  const { tom, hand } = await teacher();
  // Draws from x 100 to 220. With `palm`, a second contact of that number comes down after the
  // stroke has begun.
  const line = async (device: Device, y: number, palm?: number) => {
    await hand.send(device, 'down', { x: 100, y });
    await hand.send(device, 'move', { x: 130, y });
    if (palm) await hand.send('finger', 'down', { x: 400, y: 400 }, palm);
    for (const x of [160, 190, 220]) {
      // Contact 1 moves in every line, even without `palm`, because it may still rest there from
      // before. It goes through 416 and 419 to 422, where it is lifted later.
      await hand.send('finger', 'move', { x: 400 + x / 10, y: 400 }, 1);
      await hand.send(device, 'move', { x, y });
    }
    await hand.send(device, 'up', { x: 220, y });
  };
  await line('finger', 100, 1);
  // The palm stays where it is.
  await line('finger', 120);
  await hand.send('finger', 'up', { x: 422, y: 400 }, 1);
  // It comes down before the pen does, and leaves no dot.
  await hand.send('finger', 'down', { x: 400, y: 400 }, 1);
  // Two lines and the stroke that the palm has just begun make 3. The wait makes sure that this
  // stroke exists before the pen arrives, so that the pen has something to take back.
  await tom.see({ init: 3 });
  await line('pen', 140);
  await hand.send('finger', 'up', { x: 422, y: 400 }, 1);
  await line('pen', 160, 1);
  await hand.send('finger', 'up', { x: 422, y: 400 }, 1);
  const boxes = await tom.page.evaluate(() =>
    board.room!.applianceManager.scene.components.map(({ originY, width, height }) => [
      originY + 300,
      width,
      height,
    ]),
  );
  // Four lines, each 120 wide and flat, in the order drawn. A dot left by the palm would be a
  // fifth box.
  expect(boxes).toEqual([100, 120, 140, 160].map((y) => [y, 120, 0]));
});

it('erases all ink that one quick sweep crosses, and no picture, and shows how far it reaches', async () => {
  const { tom, hand } = await teacher();
  // Covers x 300 to 500 and y 100 to 200 in pixels, right in the way of the sweep at y 150.
  await tom.page.evaluate(() =>
    board.room!.insertImage({
      uuid: 'map',
      centerX: 0,
      centerY: -150,
      width: 200,
      height: 100,
      locked: false,
    }),
  );
  for (let x = 100; x < 600; x += 50)
    await hand.write('mouse', [
      { x, y: 100 },
      { x, y: 200 },
    ]);
  // A single dot, 40 below the sweep and so outside the eraser's radius of 24. Ten lines, the
  // picture and this dot make 12, and the last two must remain.
  await hand.write('mouse', [{ x: 300, y: 190 }]);
  await tom.see({ init: 12 });
  await tom.tool('eraser');
  const ring = tom.page.locator('.eraser-radius');
  await hand.send('finger', 'down', { x: 60, y: 150 });
  // Just two moves cross all ten lines, so most of them lie between two reported points. Testing
  // those points alone would miss them.
  for (const x of [320, 640]) await hand.send('finger', 'move', { x, y: 150 });
  // The ring is 48 wide around (640, 150), so its corner is at (616, 126). It has to be read
  // before the finger is lifted, which removes it.
  await expect.poll(() => ring.boundingBox()).toEqual({ x: 616, y: 126, width: 48, height: 48 });
  await hand.send('finger', 'up', { x: 640, y: 150 });
  await tom.see({ init: 2 });
  expect(await ring.count()).toBe(0);
});

it('goes on with a text past the edge and through the float bar, and the board stays where it is', async () => {
  const { tom } = await teacher();
  const { page } = tom;
  await tom.tool('text');
  await page.mouse.click(740, 300);
  const field = page.locator('.textarea-container .my-textarea');
  await field.waitFor();
  await page.keyboard.type('far beyond the edge');
  await page.getByRole('button', { name: 'Bold' }).click();
  // Nothing clicks back into the text after the button, so this goes into the field only if the
  // float bar leaves the focus there or returns it. The same holds for both ways of setting the
  // size.
  await page.keyboard.type(' bold');
  await page.getByRole('textbox', { name: 'Font size' }).click();
  await page.getByRole('button', { name: '40', exact: true }).click();
  await page.keyboard.type(' large');
  await page.getByRole('textbox', { name: 'Font size' }).fill('20');
  await page.keyboard.press('Enter');
  await page.keyboard.type(' small');
  expect(await field.inputValue()).toBe('far beyond the edge bold large small');
  // A browser scrolls a box to keep the caret in sight. The canvas would then no longer start at
  // 0.
  expect(await page.evaluate(() => document.querySelector('#board canvas')!.getBoundingClientRect().x)).toBe(
    0,
  );
});

const cameraOf = ({ page }: Painter) => page.evaluate(() => board.room!.state.cameraState);

it('keeps in sight what was in sight when the board changes its size, for those who follow too', async () => {
  const { boardId, tom } = await teacher();
  const amy = await paint(services(), people, 'amy', { boardId });
  const resize = async (height: number, camera: object) => {
    await tom.page.evaluate((to) => (document.getElementById('board')!.style.height = `${to}px`), height);
    await expect.poll(() => cameraOf(tom), PATIENCE).toMatchObject(camera);
  };
  const near = (value: number) => expect.closeTo(value, 2) as number;
  await tom.page.mouse.move(400, 300);
  await tom.page.mouse.wheel(0, 500);
  const chosen = { centerX: near(0), centerY: near(500), scale: near(1) };
  await expect.poll(() => cameraOf(tom)).toMatchObject(chosen);
  await resize(300, { ...chosen, scale: near(0.5) });
  // Tom now sees 1600 by 600 units. Amy's board is still 600 high, but its width of 800 pixels
  // allows no more than 0.5.
  await expect.poll(() => cameraOf(amy), PATIENCE).toMatchObject({ ...chosen, scale: near(0.5) });
  await resize(600, chosen);
  await resize(300, { scale: near(0.5) });
  // Beside the view of before, up to 600 from the middle.
  await tom.drag([650, 150], [700, 150]);
  // The stroke runs from 500 to 600 units right of the middle, as half scale doubles the
  // distances. The earlier view reached from -400 to 400, so both together span 1000 units around
  // 100, and 800 / 1000 gives the scale 0.8. A precision of -1 accepts anything within 5.
  await resize(600, { centerX: expect.closeTo(100, -1), centerY: near(500), scale: near(0.8) });
});

it('gives a student her tools when she can use them, and the camera while she may write', async () => {
  const { boardId, tom } = await teacher();
  const amy = await paint(services(), people, 'amy', { boardId });
  const scroll = async () => {
    await amy.page.mouse.move(400, 300);
    await amy.page.mouse.wheel(0, 100);
  };
  await amy.page.evaluate(() => {
    board.installTools([{ value: 'pen', label: 'pen' }]);
    // Looks at every state change, since tools that appear a moment before the room is writable
    // would be missed by a check at the end.
    board.boardClient!.on('onRoomStateChanged', () => {
      if (board.tools.length && !board.room!.isWritable) toasts.push('tools too early');
    });
  });
  await scroll();
  await tom.grant('amy');
  await amy.page.waitForFunction(() => board.tools.length);
  expect(await amy.page.evaluate(() => toasts)).not.toContain('tools too early');
  await scroll();
  // One scroll counts and the one before the grant does not, otherwise this would be 200. The hand
  // then pulls the board up by 50, which moves the camera down to 150.
  await expect.poll(async () => (await cameraOf(amy)).centerY).toBe(100);
  await amy.draw('hand', [400, 300], [400, 250]);
  await expect.poll(async () => (await cameraOf(amy)).centerY).toBeCloseTo(150);
  await tom.page.evaluate(() => board.revokeBoardPermission('amy'));
  await amy.canWrite(false);
  await scroll();
  // Amy follows Tom again, whose camera never left 0, and her last scroll has no effect.
  await expect.poll(async () => (await cameraOf(amy)).centerY, PATIENCE).toBeCloseTo(0);
  expect(await amy.page.evaluate(() => board.room!.state.broadcastState.mode)).toBe('follower');
});

it('frames every shape of a large selection for all in the colour that its member has now', async () => {
  const { boardId, tom } = await teacher();
  await tom.page.evaluate(() => {
    const model = board.room!.applianceManager;
    for (let i = 0; i < 250; i++) {
      // Ten rows of 25 dots, 24 units apart: number 26 is at (-276, -76). On the screen they span
      // x 100 to 676 and y 200 to 416, all within the selection drawn below.
      const point = { x: (i % 25) * 24 - 300, y: Math.floor(i / 25) * 24 - 100 };
      model.createBezierCurve(point);
      model.completePencilPainting(point.x, point.y);
    }
  });
  await tom.draw('selection', [50, 150], [750, 500]);
  const frames = tom.page.locator('.highlight-boxes path');
  // All frames are one path in which each begins with an `M`, so splitting there gives one part
  // more than there are frames.
  await expect.poll(async () => (await frames.getAttribute('d'))!.split('M').length - 1, PATIENCE).toBe(250);
  expect(await frames.boundingBox()).toMatchObject({ x: expect.closeTo(98, -1) as number });
  await tom.page.evaluate(() => board.changeHexColor('#0000ff'));
  // Amy joins after the colour has changed, so she has to get the present one and not the one at
  // the time of selecting.
  const amy = await paint(services(), people, 'amy', { boardId });
  for (const { page } of [tom, amy])
    await expect
      .poll(() => page.locator('.highlight-boxes path').getAttribute('stroke'), PATIENCE)
      .toBe('rgb(0, 0, 255)');
});
