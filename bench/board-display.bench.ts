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
const GESTURES: readonly Gesture[] = ['pan', 'zoom', 'draw'];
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

function rowOf(name: string, { frames, script }: Measured): Row {
  const missed = frames.filter((ms) => ms > SMOOTH).length / frames.length;
  const value = `${at(frames, 0.5).toFixed(1)} ms a frame, ${at(frames, 0.95).toFixed(1)} at the 95th percentile`;
  return {
    name,
    value,
    note: `${(missed * 100).toFixed(0)} % over ${SMOOTH} ms; ${script.toFixed(1)} ms of script for each event`,
  };
}

async function measurePage(browser: Browser, script: string, kind: Kind, count: number): Promise<Row[]> {
  const tab = await browser.newPage({ viewport: { width: 1280, height: 800 } });
  await tab.addScriptTag({ path: script });
  const session = await tab.context().newCDPSession(tab);
  await session.send('Performance.enable');
  const first = await tab.evaluate(([name, strokes]) => page.open(name, strokes), [kind, count] as const);
  const title = `${count} strokes, ${kind}`;
  const rows: Row[] = [{ name: `${title}: first full picture`, value: `${first.toFixed(0)} ms` }];
  for (const gesture of GESTURES)
    rows.push(rowOf(`${title}: ${gesture}`, await measureGesture(tab, session, gesture, EVENTS[kind])));
  await session.send('HeapProfiler.collectGarbage');
  const heap = await metric(session, 'JSHeapUsedSize');
  rows.push({
    name: `${title}: memory`,
    value: `${(heap / 1e6).toFixed(0)} MB`,
    note: 'heap, without canvases',
  });
  await tab.close();
  return rows;
}

async function buildPage(folder: string): Promise<string> {
  await build({
    configFile: false,
    logLevel: 'error',
    define: { 'process.env.NODE_ENV': '"production"' },
    // The server that runs this file has set up the other one.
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
    for (const count of COUNTS)
      for (const kind of KINDS) rows.push(...(await measurePage(browser, script, kind, count)));
    return rows;
  } finally {
    await browser.close();
    await rm(folder, { recursive: true });
  }
}
