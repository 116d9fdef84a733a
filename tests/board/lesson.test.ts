/*
 * Each test opens a fresh board through `lesson`, with one browser page for each person, and
 * drives the app by mouse, keyboard and the page's `board` object. What one person does reaches
 * the others with a delay, so the tests wait with `see` or `expect.poll` before they build on it.
 * Counts of things per page come first, and `seeTheSame` then compares the pictures where the look
 * matters as well.
 */
import { expect, it } from 'vitest';
import { Role } from '../../src/wire/rest';
import { usePeople, useServices } from '../support/use';
import { newBoardId, paint, seeTheSame, useBoardPage, type Painter } from './use';

const services = useServices({ env: useBoardPage() });
const people = usePeople();

/** Tom teaches; Amy may write, Ben follows. */
async function lesson() {
  const boardId = newBoardId();
  const enter = (name: string, role?: Role) => paint(services(), people, name, { boardId, role });
  const tom = await enter('tom', Role.teacher);
  const [amy, ben] = await Promise.all([enter('amy'), enter('ben')]);
  // The grant is given on Tom's page but takes effect on Amy's. Without the wait in `canWrite`,
  // her first stroke could come before her room is writable.
  await tom.grant('amy');
  await amy.canWrite();
  return { tom, amy, ben, enter };
}

const pageOf = ({ page }: Painter) =>
  page.evaluate(() => [board.room!.state.sceneState.sceneName, board.currentPage, board.totalPage]);

it('shows the same board to all, whatever a teacher and a student do on it', async () => {
  const { tom, amy, ben, enter } = await lesson();
  const all = [tom, amy, ben];
  await Promise.all([
    tom.draw('pen', [60, 100], [160, 60], [260, 120], [160, 160]),
    amy.draw('circle', [100, 300], [240, 420]),
  ]);
  await tom.draw('square', [400, 200], [600, 400]);
  await amy.draw('arrow', [300, 450], [500, 500]);
  // Pen, circle, square and arrow make 4. The wait makes sure that Tom has Amy's shapes before he
  // begins to edit.
  for (const painter of all) await painter.see({ init: 4 });

  await tom.tool('text');
  await tom.page.mouse.click(420, 100);
  await tom.page.keyboard.type('2 + 2 = 4');
  await tom.tool('selection');
  // By its middle, then by a corner.
  await tom.drag([500, 300], [440, 260]);
  // The square's middle went from (500, 300) to (440, 260), so its lower right corner went from
  // (600, 400) to (540, 360). The press lands just outside that corner, to resize the square
  // rather than move it.
  await tom.drag([542, 362], [640, 420]);
  await tom.page.mouse.click(700, 550);
  // The circle spans x 100 to 240 and starts at y 300, so this short sweep crosses its top at
  // (170, 300). The text added one thing and the eraser takes one away, which leaves 4.
  await amy.draw('eraser', [170, 290], [170, 310]);
  for (const painter of all) await painter.see({ init: 4 });
  // Whoever comes now sees it too.
  expect(await seeTheSame([...all, await enter('cat')])).toBe(true);
});

it('takes back and brings back what one member did, and nothing else', async () => {
  const { tom, amy, ben } = await lesson();
  await tom.page.evaluate(() => (board.room!.disableSerialization = false));
  await tom.draw('pen', [100, 100], [300, 200]);
  await amy.draw('square', [400, 100], [500, 200]);
  // Amy's square must have reached Tom, since he drags it by its left edge below.
  await tom.see({ init: 2 });
  await tom.draw('circle', [200, 300], [300, 400]);
  await tom.tool('selection');
  await tom.drag([400, 150], [450, 350]);
  const steps = () => tom.page.evaluate(() => [board.room!.canUndoSteps, board.room!.canRedoSteps]);
  // Pen, circle and the move of Amy's square are Tom's three steps. Her drawing of the square is
  // not among them, so undoing all three leaves one thing on the board.
  expect(await steps()).toEqual([3, 0]);
  for (let i = 0; i < 3; i++) await tom.page.keyboard.press('Control+z');
  await ben.see({ init: 1 });
  expect(await steps()).toEqual([0, 3]);
  for (let i = 0; i < 3; i++) await tom.page.keyboard.press('Control+y');
  await ben.see({ init: 3 });
  await tom.page.mouse.click(700, 550);
  expect(await seeTheSame([tom, amy, ben])).toBe(true);
});

it('turns the page for everybody, and has nothing before the first and behind the last', async () => {
  const { tom, amy, ben } = await lesson();
  await tom.tool('blank-page');
  await tom.tool('blank-page');
  await tom.draw('pen', [100, 100], [300, 200]);
  // `see` compares JSON text, yet the order written here does not matter: JavaScript puts keys
  // that look like whole numbers first, so both sides begin with 1 and 2 and end with `init`.
  for (const painter of [tom, amy, ben]) await painter.see({ init: 0, 1: 0, 2: 1 });
  expect(await Promise.all([tom, ben].map(pageOf))).toEqual([
    ['2', 3, 3],
    ['2', 3, 3],
  ]);
  const turn = (item: string) => tom.page.evaluate((name) => board.changeFooterMenu(name), item);
  await turn('next_page');
  expect(await pageOf(tom)).toEqual(['2', 3, 3]);
  await turn('first_page');
  await turn('prev_page');
  // The step back from the first page must change nothing. Ben is asked rather than Tom, so this
  // also shows that the turn reached a follower.
  await expect.poll(() => pageOf(ben)).toEqual(['init', 1, 3]);
  const beyond = tom.page.evaluate(() => board.room!.setSceneIndex(99));
  await expect(beyond).rejects.toThrow('index 99 is out of range');
});

it('shows everybody what the teacher looks at, on a screen of any size, until he looks around', async () => {
  const { tom, amy, ben } = await lesson();
  await amy.page.mouse.move(300, 300);
  await amy.page.mouse.wheel(0, 30);
  await tom.draw('square', [350, 250], [450, 350]);
  const zoom = () =>
    tom.page.evaluate(() => {
      board.setZoomScale('in');
      return board.zoomValue;
    });
  // Each step multiplies the scale by 1.26: 1.26 gives 126, and 1.26 * 1.26 = 1.5876 gives 159
  // after rounding.
  expect([await zoom(), await zoom()]).toEqual([126, 159]);
  expect(await seeTheSame([tom, ben])).toBe(true);
  await ben.page.evaluate(() => (document.getElementById('board')!.style.width = '400px'));
  const cameraOf = ({ page }: Painter) => page.evaluate(() => board.room!.state.cameraState.scale);
  // Ben's board is now half of its 800 pixels wide, so the same part of the scene fits at half the
  // scale, about 0.794. Amy scrolled by herself before the zoom, so hers stays at 1.
  await expect.poll(() => cameraOf(ben)).toBeCloseTo(1.5876 / 2, 2);
  expect(await cameraOf(amy)).toBe(1);

  // Under the pointer nothing moves.
  await tom.page.mouse.move(600, 300);
  const pointed = () =>
    tom.page.evaluate(() => Math.round(board.room!.convertToPointInWorld({ x: 600, y: 300 }).x));
  const before = await pointed();
  await tom.page.keyboard.down('Control');
  await tom.page.mouse.wheel(0, -100);
  await tom.page.keyboard.up('Control');
  await expect.poll(() => cameraOf(tom)).toBeCloseTo(1.5876 * 1.1, 3);
  // A zoom about the middle would fail here: the pointer is 200 pixels right of it, which is 126
  // units at scale 1.5876 but 115 at 1.746.
  expect(await pointed()).toBe(before);
});
