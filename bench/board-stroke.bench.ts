import { temporaryFolder } from '../local-services/testing/services';
import { Role } from '../src/wire/rest';
import { comeToBoard, writeBoardPage } from '../tests/board/board-page';
import { closeBrowser, openPerson, type Person } from '../tests/support/browser';
import { startServices } from '../tests/support/services';
import type { Row } from './row';

const BOARD_ID = '0'.repeat(32);
const STROKES = 40;
/** Pixels. */
const LENGTH = 30;

declare global {
  // eslint-disable-next-line no-var
  var penAt: number;
}

/** Runs in a page: notes when the pen was moved. */
function notePen(): void {
  const note = ({ timeStamp }: PointerEvent) => (globalThis.penAt = performance.timeOrigin + timeStamp);
  window.addEventListener('pointermove', note, { capture: true });
}

/** Runs in a page: resolves with the time at which there is ink on a point of the board. */
const seeInk = ([x, y]: readonly [number, number]): Promise<number> =>
  new Promise((resolve) => {
    const look = () => {
      const canvases = [...document.querySelectorAll<HTMLCanvasElement>('#board canvas')];
      const isInked = canvases.some(
        (canvas) =>
          canvas.style.visibility === 'visible' && canvas.getContext('2d')!.getImageData(x, y, 1, 1).data[3],
      );
      if (isInked) resolve(performance.timeOrigin + performance.now());
      else afterFrame();
    };
    const afterFrame = () => requestAnimationFrame(() => setTimeout(look));
    look();
  });

async function measureStroke(author: Person, follower: Person, stroke: number): Promise<number> {
  const { mouse } = author.page;
  const [x, y] = [40 + (stroke % 10) * 70, 60 + Math.floor(stroke / 10) * 100];
  await mouse.move(x, y);
  await mouse.down();
  // Two points make a line.
  await mouse.move(x + 1, y);
  const seen = follower.page.evaluate(seeInk, [x + LENGTH / 2, y] as const);
  // The follower is looking when its page answers again.
  await follower.page.evaluate(() => {});
  await mouse.move(x + LENGTH, y);
  const ms = (await seen) - (await author.page.evaluate(() => penAt));
  await mouse.up();
  return ms;
}

/** From the author's pointer to the pixels of somebody else's page, through the service. */
export default async function measure(): Promise<Row[]> {
  const { folder, remove } = temporaryFolder();
  await writeBoardPage(folder, 'production');
  const services = await startServices({ env: { PAGE_DIR: folder } });
  const [author, follower] = [await openPerson(services.origin), await openPerson(services.origin)];
  await comeToBoard(services, author, 'tom', BOARD_ID, Role.teacher);
  await comeToBoard(services, follower, 'amy', BOARD_ID);
  await author.page.evaluate(() => board.setTool('pen'));
  await author.page.evaluate(notePen);
  const times: number[] = [];
  for (let stroke = 0; stroke < STROKES; stroke++) times.push(await measureStroke(author, follower, stroke));
  await closeBrowser();
  await services.close();
  remove();
  const sorted = times.toSorted((a, b) => a - b);
  const at = (share: number) => sorted[Math.floor(STROKES * share)]!.toFixed(0);
  return [
    {
      name: 'a stroke seen by another member',
      value: `${at(0.5)} / ${at(0.95)} ms`,
      note: `${STROKES} strokes, median / 95 %; goal: under 50 ms`,
    },
  ];
}
