import path from 'node:path';
import { monitorEventLoopDelay } from 'node:perf_hooks';
import { pathToFileURL } from 'node:url';
import { clickStep, makeDeck, picture, shape, table, text } from '../local-services/files/testing/deck';
import { smallPng } from '../local-services/files/testing/media';
import { makePdf } from '../local-services/files/testing/pdf';
import { publishDeck } from '../local-services/files/testing/publish';
import type { Running } from '../local-services/main';
import { readSettings } from '../local-services/settings';
import { FREE_PORTS, temporaryFolder } from '../local-services/testing/services';
import type { Row } from './row';

const SLIDES = 50;
const PDF_PAGES = 20;
const RUNS = 3;

/** About as much XML to a slide as a university lecture has, and a picture of its own on each. */
function lecture(): Uint8Array {
  const names = Array.from({ length: SLIDES }, (_, index) => `picture${index}.png`);
  const boxes = Array.from({ length: 30 }, (_, i) =>
    shape(10 + i, [30 * i, 400, 28, 28], { text: `Box ${i}` }),
  );
  const slides = names.map((name, index) => ({
    shapes: [
      text(2, [40, 20, 880, 60], `Slide ${index + 1}`),
      text(3, [40, 100, 440, 280], Array<string>(8).fill('A point that takes most of a line to make')),
      picture(4, [500, 100, 400, 150], name),
      table(5, [500, 260, 400, 120], Array<string[]>(4).fill(['one', 'two', 'three', 'four'])),
      ...boxes,
    ],
    steps: [10, 11, 12, 13].map((id) => clickStep(id, { effect: 'fade' })),
    notes: 'What to say here',
  }));
  const png = smallPng({ width: 800, height: 600 });
  return makeDeck(slides, { media: Object.fromEntries(names.map((name) => [name, png])) });
}

/** The median, in seconds, from the start of the task to its end. */
async function timeOf(running: Running, bytes: Uint8Array, ext: string): Promise<string> {
  const times: number[] = [];
  while (times.length < RUNS) {
    const begin = performance.now();
    const { status } = await publishDeck(running, bytes, ext, { scale: 1.2 });
    if (status.status !== 'finished') throw new Error(status.reason);
    times.push(performance.now() - begin);
  }
  return `${(times.sort((a, b) => a - b)[RUNS >> 1]! / 1000).toFixed(2)} s`;
}

/** How long a teacher waits for a file, with the built services. */
export default async function measure(): Promise<Row[]> {
  const built = pathToFileURL(path.resolve('dist/services/main.js')).href;
  const { start } = (await import(/* @vite-ignore */ built)) as typeof import('../local-services/main');
  const [deck, pdf] = [lecture(), makePdf(Array<string>(PDF_PAGES).fill('A page of a handout'))];
  const { folder, remove } = temporaryFolder();
  const running = await start(readSettings({ ...FREE_PORTS, DATA_DIR: folder }));
  const delays = monitorEventLoopDelay({ resolution: 1 });
  delays.enable();
  try {
    return [
      {
        name: `${SLIDES} slides without charts converted`,
        value: await timeOf(running, deck, 'pptx'),
        note: 'wanted: under 2 s',
      },
      { name: `${PDF_PAGES} PDF pages converted`, value: await timeOf(running, pdf, 'pdf') },
      {
        name: "the services' thread held up meanwhile, 99th percentile",
        value: `${(delays.percentile(99) / 1e6).toFixed(1)} ms`,
      },
    ];
  } finally {
    delays.disable();
    await running.close();
    remove();
  }
}
