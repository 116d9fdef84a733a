import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { type AddressInfo, createServer } from 'node:net';
import { chromium } from 'playwright-core';
import { afterEach, expect, vi } from 'vitest';
import { temporaryFolder } from '../../local-services/testing/services';
import { FAKE_MEDIA } from '../../tools/chromium.js';
import { Person } from '../support/browser';
import { keepMedia } from '../support/page-media';
import type { Environment } from '../support/services';

/** Ms. The machine may be busy with other tests. */
export const PATIENCE = { timeout: 30_000 };

/** Answers the browser's own dialog of screens, but also allows every page every device. */
export const NO_QUESTIONS = '--use-fake-ui-for-media-stream';

const SWITCHES = [
  ...FAKE_MEDIA.filter((name) => name !== NO_QUESTIONS),
  // The second of these is a depth camera, whose pictures nobody can show.
  '--use-fake-device-for-media-stream=device-count=3',
  '--headless',
  '--screen-info={1920x1080}',
];

export interface Desktop {
  /** Who sits at the window. */
  person: Person;
  program: ChildProcess;
  dataDir: string;
  /** Resolves with the exit code. */
  ended: Promise<number | null>;
}

export async function freePort(): Promise<number> {
  const server = createServer().listen(0);
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  await once(server.close(), 'close');
  return port;
}

/**
 * The built desktop program on the installed Chromium, as `npm run desktop` starts it. The test looks into
 * the window through a debugging port, which the program doesn't open by itself.
 */
export function useDesktop() {
  const undo: (() => Promise<void> | void)[] = [];
  afterEach(async () => {
    for (const step of undo.splice(0).reverse()) await step();
  });

  return async function open(settings: Environment, ...switches: string[]): Promise<Desktop> {
    const { folder: dataDir, remove } = temporaryFolder();
    const port = await freePort();
    const env = { ...process.env, DESKTOP_RUNTIME: 'chromium', DATA_DIR: dataDir, ...settings };
    const args = ['scripts/open-window.js', ...SWITCHES, ...switches, `--remote-debugging-port=${port}`];
    const program = spawn(process.execPath, args, { env, stdio: ['ignore', 'ignore', 'inherit'] });
    const ended = once(program, 'exit').then(([code]) => code as number | null);
    const faults: string[][] = [];
    undo.push(async () => {
      program.kill();
      await ended;
      remove();
      expect(faults.flat()).toEqual([]);
    });
    const browser = await vi.waitFor(() => chromium.connectOverCDP(`http://127.0.0.1:${port}`), PATIENCE);
    const context = browser.contexts()[0]!;
    const page = await vi.waitUntil(() => context.pages()[0], PATIENCE);
    await page.waitForFunction(() => globalThis.logPath, undefined, PATIENCE);
    await page.addInitScript(keepMedia);
    await page.evaluate(keepMedia);
    const person = new Person(context, page);
    faults.push(person.faults);
    return { person, program, dataDir, ended };
  };
}
