import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import type { Browser, CDPSession, Page } from 'playwright-core';
import { build } from 'vite';
import { launchBrowser } from '../tests/support/browser';
import type { Gesture, Kind, open, run } from './board-display/page';
import type { Row } from './row';

/** Strokes of 60 points each, all in view. */
const COUNTS = [1000, 5000];
const KINDS: readonly Kind[] = ['board', 'repaint', 'move pixels'];
const GESTURES: readonly Gesture[] = ['pan', 'zoom', 'draw', 'drag'];
/** One for each frame. A page that repaints everything needs half a second for each. */
const EVENTS = { board: 180, repaint: 12, 'move pixels': 180 };
/** Ms in which the page gets sharp and paints ahead. */
const REST = 1500;
/** Ms; a frame that took longer was missed. */
const SMOOTH = 20;

declare const page: { open: typeof open; run: typeof run };

interface Measured {
  frames: number[];
  /** Ms of script for each event, with the painting that it led to. */
  script: number;
}

const at = (values: readonly number[], share: number): number =>
  values.toSorted((a, b) => a - b)[Math.floor(values.length * share)]!;

async function metric(session: CDPSession, name: string): Promise<number> {
  const { metrics } = await session.send('Performance.getMetrics');
  return metrics.find((entry) => entry.name === name)!.value;
}

async function measureGesture(
  tab: Page,
  session: CDPSession,
  gesture: Gesture,
  events: number,
): Promise<Measured> {
  await tab.waitForTimeout(REST);
  const before = await metric(session, 'ScriptDuration');
  const frames = await tab.evaluate(([name, count]) => page.run(name, count), [gesture, events] as const);
  const after = await metric(session, 'ScriptDuration');
  return { frames, script: ((after - before) * 1000) / events };
}

interface PageFigures {
  first: number;
  /** MB; canvases aren't in it. */
  heap: number;
  gestures: Record<Gesture, Measured>;
}

async function measurePage(
  browser: Browser,
  script: string,
  kind: Kind,
  count: number,
): Promise<PageFigures> {
  const tab = await browser.newPage({ viewport: { width: 1280, height: 800 } });
  await tab.addScriptTag({ path: script });
  const session = await tab.context().newCDPSession(tab);
  await session.send('Performance.enable');
  const first = await tab.evaluate(([name, strokes]) => page.open(name, strokes), [kind, count] as const);
  const gestures = {} as PageFigures['gestures'];
  for (const gesture of GESTURES)
    gestures[gesture] = await measureGesture(tab, session, gesture, EVENTS[kind]);
  await session.send('HeapProfiler.collectGarbage');
  const heap = (await metric(session, 'JSHeapUsedSize')) / 1e6;
  await tab.close();
  return { first, heap, gestures };
}

const timesOf = ({ frames }: Measured): string =>
  `${at(frames, 0.5).toFixed(1)} / ${at(frames, 0.95).toFixed(1)} ms`;

/** The board's figures, with those of the two plain pages beside them. */
function rowsOf(count: number, [board, repaint, pixels]: readonly PageFigures[]): Row[] {
  const beside = (figure: (page: PageFigures) => string) =>
    `repainting all: ${figure(repaint!)}, only moving pixels: ${figure(pixels!)}`;
  const first = ({ first: ms }: PageFigures) => `${ms.toFixed(0)} ms`;
  const heap = ({ heap: size }: PageFigures) => `${size.toFixed(0)} MB`;
  const rows = GESTURES.map((gesture): Row => {
    const { frames, script } = board!.gestures[gesture];
    const missed = (100 * frames.filter((ms) => ms > SMOOTH).length) / frames.length;
    return {
      name: `${count} strokes, ${gesture}: frame, median / 95 %`,
      value: timesOf(board!.gestures[gesture]),
      note: `${missed.toFixed(0)} % over ${SMOOTH} ms, ${script.toFixed(1)} ms of script an event; ${beside((page) => timesOf(page.gestures[gesture]))}`,
    };
  });
  return [
    { name: `${count} strokes: first full picture`, value: first(board!), note: beside(first) },
    ...rows,
    { name: `${count} strokes: heap without canvases`, value: heap(board!), note: beside(heap) },
  ];
}

async function buildPage(folder: string): Promise<string> {
  await build({
    configFile: false,
    logLevel: 'error',
    // The server that runs this file has set up the other mode, in which the model checks itself.
    define: { 'process.env.NODE_ENV': '"production"', 'import.meta.env.DEV': 'false' },
    oxc: { jsx: { runtime: 'automatic', development: false } },
    build: {
      outDir: folder,
      copyPublicDir: false,
      lib: {
        entry: 'bench/board-display/page.ts',
        formats: ['iife'],
        name: 'page',
        fileName: () => 'page.js',
      },
    },
  });
  return path.join(folder, 'page.js');
}

/** Without a graphics card: compare within one run only. */
export default async function measure(): Promise<Row[]> {
  const folder = await mkdtemp(path.join(tmpdir(), 'board-display-'));
  const browser = await launchBrowser();
  try {
    const script = await buildPage(folder);
    const rows: Row[] = [];
    for (const count of COUNTS) {
      const pages: PageFigures[] = [];
      for (const kind of KINDS) pages.push(await measurePage(browser, script, kind, count));
      rows.push(...rowsOf(count, pages));
    }
    return rows;
  } finally {
    await browser.close();
    await rm(folder, { recursive: true });
  }
}
