import type { Page } from 'playwright-core';
import { temporaryFolder } from '../local-services/testing/services';
import { settle, show, writeReplayPage, type Ticket } from '../tests/replay/replay-page';
import { closeBrowser, openPerson } from '../tests/support/browser';
import { startServices } from '../tests/support/services';
import type { Row } from './row';

const BOARD_ID = '0'.repeat(32);
/** Four actions each. */
const STROKES = 5000;
const STROKES_AT_ONCE = 50;
/** Shares of the strokes: far and near, forth and back, and just before and after the snapshots. */
const PLACES = [0.99, 0.01, 0.49, 0.97, 0.24, 0.74, 0.72, 0.26, 1, 0.51, 0.9, 0.1, 0.6, 0.95, 0.4, 0.8];

/** Runs in a page. */
function draw([from, count]: readonly [number, number]): void {
  const board = live.applianceManager;
  for (let stroke = from; stroke < from + count; stroke++) {
    const point = (n: number) => ({
      x: ((stroke * 37) % 760) - 390 + n * 2,
      y: ((stroke * 53) % 571) - 290 + (n % 4) * 3,
    });
    const curves = (first: number) =>
      [first, first + 3, first + 6].map((n) => ({
        point1: point(n),
        point2: point(n + 1),
        point3: point(n + 2),
        hiddenPoints: 5,
        cubic: [0.1, 0.2, 0.7, 0] as [number, number, number, number],
        distance: 10,
      }));
    board.createBezierCurve(point(0));
    board.splitBezierCurveTail(curves(1), 0);
    board.splitBezierCurveTail(curves(10), 0);
    board.completePencilPainting(0, 0);
  }
}

/** Runs in a page: ms from the call until the player stands at its new place. */
const seek = (ms: number): Promise<number> =>
  new Promise((resolve) => {
    const begin = performance.now();
    const look = () => {
      if (player.phase === tavla.PlayerPhase.Buffering) return;
      player.callbacks.off('onPhaseChanged', look);
      resolve(performance.now() - begin);
    };
    player.callbacks.on('onPhaseChanged', look);
    player.seekToProgressTime(ms);
  });

/** Runs in a page: resolves when it has painted what it had to. */
const rest = (): Promise<unknown> => new Promise((resolve) => requestIdleCallback(resolve));

/** Gives the time at which each share of the strokes was there. */
async function record(page: Page, ticket: Ticket): Promise<number[]> {
  await show(page, 'live', { ...ticket, useMultiViews: true });
  const times = [Date.now()];
  for (let stroke = 0; stroke < STROKES; stroke += STROKES_AT_ONCE) {
    await page.evaluate(draw, [stroke, STROKES_AT_ONCE] as const);
    await settle(page);
    times.push(Date.now());
  }
  await page.evaluate(() => live.disconnect());
  return times;
}

/** In a new page, which has nothing of the recording yet. Median and worst. */
async function seekAround(page: Page, ticket: Ticket, times: number[]): Promise<string> {
  await page.reload();
  await show(page, 'player', ticket);
  const begin = await page.evaluate(() => player.beginTimestamp);
  const seeks: number[] = [];
  for (const share of PLACES) {
    seeks.push(await page.evaluate(seek, times[Math.round(share * (times.length - 1))]! - begin));
    await page.evaluate(rest);
  }
  seeks.sort((a, b) => a - b);
  return `${seeks[seeks.length >> 1]!.toFixed(0)} / ${seeks.at(-1)!.toFixed(0)} ms`;
}

/** Seeks in a long recording, with the snapshots that the service has asked for by itself. */
export default async function measure(): Promise<Row[]> {
  const { folder, remove } = temporaryFolder();
  await writeReplayPage(folder);
  const services = await startServices({ env: { PAGE_DIR: folder } });
  const ticket = {
    room: BOARD_ID,
    roomToken: await services.token('board', { room: BOARD_ID, user: 'tom' }),
  };
  const { page } = await openPerson(services.origin);
  const times = await record(page, ticket);
  const model = await seekAround(page, { ...ticket, useMultiViews: true }, times);
  const shown = await seekAround(page, ticket, times);
  const frames = await page.evaluate(() => player.framesCount);
  await closeBrowser();
  await services.close();
  remove();
  return [
    {
      name: 'a seek in a replay, without a screen',
      value: model,
      note: `${frames} actions, fetching included, median / worst of ${PLACES.length}; goal: under 300 ms`,
    },
    {
      name: 'the same on a screen',
      value: shown,
      note: `all ${STROKES} strokes on one page, until the painting begins; goal: under 300 ms`,
    },
  ];
}
