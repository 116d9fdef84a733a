/*
 * Times a deck of 100 slides in a browser: the first slide, the page turns, the frames of the
 * effects and the growth of the heap. The deck is made here, uploaded through the page, opened
 * from the disk and clicked through to its end. The clicks have to stay in step with it: 99 turns
 * lead to the last slide, and there six more clicks play its six effects. The clocks run inside
 * the page, so the way between this process and the browser isn't counted.
 */
import type { Page } from 'playwright-core';
import { clickStep, makeDeck, picture, shape, table, text } from '../local-services/files/testing/deck';
import { smallPng } from '../local-services/files/testing/media';
import { closeDisk, diskOf } from '../tests/courseware/disk';
import { comeIn, uploadDeck } from '../tests/slides/slides';
import { closeBrowser, openPerson } from '../tests/support/browser';
import { startServices } from '../tests/support/services';
import type { Row } from './row';

/** A teacher alone in her class with a deck of 100 slides, on the built page. */

const SLIDES = 100;
/** Ms that she looks at a page. */
const LOOK_MS = 150;
const EFFECT_MS = 1000;
const PRESETS = ['roundRect', 'ellipse', 'star5', 'rightArrow', 'cloud', 'chevron'];
const SHAPE_IDS = Array.from({ length: 12 }, (_, i) => 10 + i);
const BULLETS = Array.from({ length: 6 }, (_, i) => `Point ${i + 1}: a line of text as long as they are`);

/**
 * The ids matter to the effects: 2 to 5 are the texts, the picture and the table, 10 to 21 the
 * small shapes, and deck() picks from both groups by number.
 */
const shapesOf = (page: number) => [
  text(2, [40, 20, 880, 60], `Slide ${page}`, 32),
  text(3, [40, 90, 560, 200], BULLETS, 16),
  picture(4, [620, 90, 300, 200], `${page}.png`),
  table(
    5,
    [40, 300, 880, 110],
    [0, 1, 2].map((line) => [0, 1, 2, 3].map((column) => `${line}.${column}`)),
  ),
  ...SHAPE_IDS.map((id, i) =>
    shape(id, [40 + i * 74, 440, 68, 68], { preset: PRESETS[i % 6], text: `${i}`, points: 12 }),
  ),
];

/** The last slide has the effects, so that every click before it turns a page. */
function deck(): Uint8Array {
  const pages = Array.from({ length: SLIDES }, (_, i) => i + 1);
  const steps = [3, 4, 5, 12, 14, 16].map((id, i) =>
    clickStep(id, { effect: i % 2 ? 'fade' : 'wipe', ms: EFFECT_MS }),
  );
  // Widths from 601 to 700 make each slide's picture a different one.
  const media = Object.fromEntries(
    pages.map((page) => [`${page}.png`, smallPng({ width: 600 + page, height: 400 })]),
  );
  return makeDeck(
    pages.map((page) => ({ shapes: shapesOf(page), steps: page === SLIDES ? steps : [] })),
    { media },
  );
}

/** Runs in the page: ms from a click on the element until that slide has been painted. */
function clickUntilPainted(element: HTMLElement, page: number): Promise<number> {
  const start = performance.now();
  element.click();
  return new Promise((resolve) => {
    // The timeout lets the browser finish the frame in which the slide was found, so that its
    // painting is in the time.
    const look = () => {
      if (document.querySelector(`.ppt-sheet[data-page="${page}"] .ppt-layers`))
        setTimeout(() => resolve(performance.now() - start));
      else requestAnimationFrame(look);
    };
    requestAnimationFrame(look);
  });
}

/** Runs in the page: how long each frame takes for `ms` after a click on the element. */
async function clickAndCountFrames(element: HTMLElement, ms: number): Promise<number[]> {
  element.click();
  const times = [await new Promise(requestAnimationFrame)];
  while (times.at(-1)! - times[0]! < ms) times.push(await new Promise(requestAnimationFrame));
  // Gaps between neighbours: frames at 0, 17 and 33 ms give 17 and 16.
  return times.slice(1).map((time, i) => time - times[i]!);
}

async function heapMegabytes(page: Page): Promise<number> {
  const session = await page.context().newCDPSession(page);
  // Without this, garbage that merely waits for its collection would look like growth.
  await session.send('HeapProfiler.collectGarbage');
  return (await session.send('Runtime.getHeapUsage')).usedSize / 1e6;
}

function spread(values: number[]): string {
  const sorted = values.toSorted((a, b) => a - b);
  // Nearest rank: of 99 sorted turns these are the indexes 49 and 94, so the 50th and the 95th
  // value. An empty list has no such value and throws.
  const [half, most] = [0.5, 0.95].map((part) => sorted[Math.ceil(sorted.length * part) - 1]!.toFixed(1));
  return `${half} / ${most} ms`;
}

async function measure(page: Page): Promise<Row[]> {
  await comeIn(page, { name: 'tom', room: 'bench', role: 'Teacher' });
  await uploadDeck(page, 'Deck', deck());
  const first = await diskOf(page)
    .getByRole('button', { name: 'Deck', exact: true })
    .evaluate(clickUntilPainted, 1);
  await closeDisk(page);

  const forward = page.getByRole('button', { name: 'forward', exact: true });
  const turns: number[] = [];
  let earlyHeap = 0;
  for (let next = 2; next <= SLIDES; next++) {
    await page.waitForTimeout(LOOK_MS);
    turns.push(await forward.evaluate(clickUntilPainted, next));
    // The tenth turn has led to page 11. The late reading is compared with this one, so what the
    // first slides load once isn't taken for growth.
    if (turns.length === 10) earlyHeap = await heapMegabytes(page);
  }
  const lateHeap = await heapMegabytes(page);
  const frames: number[] = [];
  // One click for each effect of the last slide, watched for as long as the effect lasts.
  for (let step = 0; step < 6; step++)
    frames.push(...(await forward.evaluate(clickAndCountFrames, EFFECT_MS)));

  return [
    {
      name: 'open to first picture',
      value: `${first.toFixed(0)} ms`,
      note: 'nothing cached; goal: under 500',
    },
    { name: 'page turn', value: spread(turns), note: '50th / 95th percentile; goal: under 100' },
    { name: 'animation frame', value: spread(frames), note: 'goal: 17' },
    {
      name: `heap after 10 and ${turns.length} turns`,
      value: `${earlyHeap.toFixed(1)} / ${lateHeap.toFixed(1)} MB`,
      note: 'goal: within 10',
    },
  ];
}

export default async function slides(): Promise<Row[]> {
  const services = await startServices({ env: { OFFICE_PROGRAM: 'off' } });
  try {
    return await measure((await openPerson(services.origin)).page);
  } finally {
    await closeBrowser();
    await services.close();
  }
}
