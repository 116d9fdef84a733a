/*
 * Builds the page into a temporary folder, lets the services serve it from there, and opens it in
 * a browser to time FRAMES frames at 640 by 480. The page hands back its times with the renderer's
 * name, and these become two rows: the whole frame, and the part of it spent in script.
 */
import { temporaryFolder } from '../local-services/testing/services';
import { closeBrowser, openPerson } from '../tests/support/browser';
import { writePage } from '../tests/support/page';
import { startServices } from '../tests/support/services';
import type { run } from './beauty/page';
import type { Row } from './row';

const FRAMES = 60;

const PAGE = `<!doctype html><title>beauty</title><script src="/beauty.iife.js"></script>`;

declare const beauty: { run: typeof run };

/**
 * Of 60 values it takes index 30, the upper of the two middle ones.
 */
const median = (values: number[]): string =>
  `${values.toSorted((a, b) => a - b)[values.length >> 1]!.toFixed(1)} ms`;

async function measure(origin: string): Promise<Row[]> {
  const { page } = await openPerson(origin);
  const { frames, renderer } = await page.evaluate((count) => beauty.run(640, 480, count), FRAMES);
  const drawer = /swiftshader|llvmpipe/i.test(renderer)
    ? 'drawn by the processor: there is no GPU here'
    : renderer;
  return [
    { name: 'a frame of 640 by 480, median', value: median(frames.map(({ whole }) => whole)), note: drawer },
    { name: "of that on the page's thread", value: median(frames.map(({ script }) => script)) },
  ];
}

export default async function beautyEffect(): Promise<Row[]> {
  const { folder, remove } = temporaryFolder();
  await writePage(folder, PAGE, {
    build: { lib: { entry: 'bench/beauty/page.ts', formats: ['iife'], name: 'beauty', fileName: 'beauty' } },
  });
  const services = await startServices({ env: { PAGE_DIR: folder } });
  try {
    return await measure(services.origin);
  } finally {
    // Runs after a failed measurement too. The folder goes last, after the services that were
    // given it.
    await closeBrowser();
    await services.close();
    remove();
  }
}
