import type { Page } from 'playwright-core';
import type { AppStore } from '../src/stores/root/app-store';
import { enter } from '../tests/class/entering';
import { closeBrowser, openPerson } from '../tests/support/browser';
import { startServices } from '../tests/support/services';
import { roundedPoint } from '../src/whiteboard/sync/room/pencil/stroke';
import { makeStrokes, type Stroke } from './board-display/strokes';
import type { Row } from './row';

const STROKES = 5000;
const RUNS = 5;
const ROOM = { room: 'late', kind: 'Interactive Small Classroom' } as const;
/** Ms without painting after which the board has nothing more to do. */
const REST_MS = 2000;
const PATIENCE = { timeout: 120_000 };

/** Ms from the click that enters the class. */
interface Arrival {
  socket: number;
  welcome: number;
  firstInk: number;
  finished: number;
  /** What is painted ahead, out of sight, is in it. */
  lastTile: number;
}

declare const globalStore: AppStore;
declare global {
  // eslint-disable-next-line no-var
  var arrival: Promise<Arrival>;
}

/** With as many digits as the pen gives them. */
const asPenned = ({ head, curves }: Stroke): Stroke => ({
  head,
  curves: curves.map((curve) => ({
    ...curve,
    point1: roundedPoint(curve.point1),
    point2: roundedPoint(curve.point2),
    point3: roundedPoint(curve.point3),
    cubic: [0.1234, -0.2345, 1.1111, 0.0012],
  })),
});

/** Runs in the teacher's page. */
async function write(strokes: Stroke[]): Promise<void> {
  const board = globalStore.boardStore.room!.applianceManager;
  globalStore.boardStore.setTool('pen');
  for (const [i, { head, curves }] of strokes.entries()) {
    board.createBezierCurve(head);
    board.splitBezierCurveTail(curves, 0);
    board.completePencilPainting(head.x, head.y);
    if (i % 250 === 0) await new Promise((resolve) => setTimeout(resolve));
  }
}

/** Runs in a student's page. The picture is finished with the first one that looks like the last. */
function watchArrival(restMs: number): void {
  const times = { click: 0, socket: 0, welcome: 0 };
  const shown: { at: number; context: OffscreenCanvasRenderingContext2D }[] = [];
  addEventListener('click', () => (times.click = performance.now()), { capture: true });
  globalThis.WebSocket = class extends WebSocket {
    constructor(...args: ConstructorParameters<typeof WebSocket>) {
      super(...args);
      if (times.socket || !this.url.includes('/v5/rooms/')) return;
      times.socket = performance.now();
      this.addEventListener('message', () => (times.welcome = performance.now()), { once: true });
    }
  };
  const keep = (canvas: HTMLCanvasElement) => {
    const context = new OffscreenCanvas(canvas.width, canvas.height).getContext('2d')!;
    context.drawImage(canvas, 0, 0);
    // A canvas only takes notes until somebody wants its pixels.
    context.getImageData(0, 0, 1, 1);
    shown.push({ at: performance.now(), context });
  };
  const inkOf = ({ context }: (typeof shown)[number]) =>
    context
      .getImageData(0, 0, context.canvas.width, context.canvas.height)
      .data.filter((_, i) => i % 4 === 3);
  const judge = (): Arrival => {
    const last = inkOf(shown.at(-1)!);
    // The soft edges of a line depend a little on the canvas that it was painted on.
    const isLikeLast = (ink: Uint8ClampedArray) =>
      ink.length === last.length &&
      ink.filter((shade, i) => Math.abs(shade - last[i]!) > 32).length < last.length / 1000;
    return {
      socket: times.socket - times.click,
      welcome: times.welcome - times.click,
      firstInk: shown.find((picture) => inkOf(picture).some(Boolean))!.at - times.click,
      finished: shown.find((picture) => isLikeLast(inkOf(picture)))!.at - times.click,
      lastTile: shown.at(-1)!.at - times.click,
    };
  };
  globalThis.arrival = new Promise((resolve) => {
    let rest: ReturnType<typeof setTimeout> | undefined;
    // Each new picture comes to the front by its style.
    new MutationObserver((changes) => {
      const isFront = (node: Node): node is HTMLCanvasElement =>
        node instanceof HTMLCanvasElement && node.style.visibility === 'visible' && node.width > 0;
      const canvas = changes.map(({ target }) => target).find(isFront);
      if (!canvas) return;
      keep(canvas);
      clearTimeout(rest);
      rest = setTimeout(() => resolve(judge()), restMs);
    }).observe(document.body, { subtree: true, attributeFilter: ['style'] });
  });
}

/**
 * Playwright has every socket message copied to itself before the page gets it, and reads it on the
 * thread that the services run on here. No class has such a listener, and there is no setting for it.
 */
async function stopListeningIn(page: Page): Promise<void> {
  type Session = { send(command: string): Promise<unknown> };
  const { _connection } = page as unknown as {
    _connection: { toImpl(page: Page): { delegate: { _mainFrameSession: { _client: Session } } } };
  };
  await _connection.toImpl(page).delegate._mainFrameSession._client.send('Network.disable');
}

async function comeLate(origin: string, name: string): Promise<Arrival> {
  const student = await openPerson(origin);
  await stopListeningIn(student.page);
  await student.page.evaluate(watchArrival, REST_MS);
  await enter(student.page, { name, role: 'Student', ...ROOM });
  const times = await student.page.evaluate(() => arrival);
  await student.close();
  return times;
}

/** A student enters the built classroom, in which the teacher is on camera and has written a lot. */
export default async function measure(): Promise<Row[]> {
  const services = await startServices();
  const arrivals: Arrival[] = [];
  try {
    const { page } = await openPerson(services.origin);
    await enter(page, { name: 'tom', role: 'Teacher', ...ROOM });
    const board = page.locator('.pennet-whiteboard');
    await board.waitFor(PATIENCE);
    await page.getByRole('group', { name: 'tom' }).locator('video').waitFor(PATIENCE);
    const { width, height } = (await board.boundingBox())!;
    await page.evaluate(write, makeStrokes(STROKES, width, height).map(asPenned));
    // The first one finds the teacher's page still busy with its own picture.
    await comeLate(services.origin, 'early');
    for (let run = 0; run < RUNS; run++) arrivals.push(await comeLate(services.origin, `amy${run}`));
  } finally {
    await closeBrowser();
    await services.close();
  }
  const median = (key: keyof Arrival) =>
    `${arrivals
      .map((times) => times[key])
      .toSorted((a, b) => a - b)
      [RUNS >> 1]!.toFixed(0)} ms`;
  return [
    {
      name: `late into a class with ${STROKES} strokes: finished picture`,
      value: median('finished'),
      note: `from the click, median of ${RUNS}; goal: under 1 s`,
    },
    { name: '  socket opened', value: median('socket') },
    { name: '  snapshot received', value: median('welcome') },
    { name: '  first ink', value: median('firstInk') },
    { name: '  last tile', value: median('lastTile'), note: 'with those out of sight' },
  ];
}
