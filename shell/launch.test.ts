/*
 * Runs runDesktop against a temporary folder whose install.js is written by each test, to see what
 * a slow, failing, silent or interrupted download leads to. Time limits are faked and moved by
 * hand, while the files are real.
 */
import { writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { temporaryFolder } from '../local-services/testing/services';
import { FIRST_BYTES_PATIENCE } from './electron/program';
import { runDesktop } from './launch';

// Built files aren't needed this way: a name stands for its own path, and the bridge script is
// empty.
vi.mock('./main/built-files', () => ({ builtFile: (name: string) => name, readBridgeScript: () => '' }));

let temporary: ReturnType<typeof temporaryFolder>;
beforeEach(() => void (temporary = temporaryFolder()));
afterEach(() => {
  temporary.remove();
  vi.unstubAllEnvs();
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/** With a package in place of Electron's, whose installer is `installer`. */
function launch(installer: string, signal = new AbortController().signal): Promise<void> {
  const electronFolder = temporary.folder;
  writeFileSync(path.join(electronFolder, 'install.js'), installer);
  const env = { DESKTOP_START_URL: 'http://localhost:1' };
  return runDesktop({ env, switches: [], electronFolder, signal });
}

/**
 * The interval keeps the Node process alive until somebody ends it.
 */
const WAITS_FOR_EVER = 'setInterval(() => {}, 1000)';

/** Spies on what is printed, and takes over the time limits. */
function watch() {
  // Only the timeouts are faked; intervals and immediates keep running by the real clock.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  return vi.spyOn(console, 'log').mockImplementation(() => {});
}

// Skipped on Windows, which can't start the shell script that serves as the program.
test.skipIf(process.platform === 'win32')('waits for a download that is under way, and says so', async () => {
  // Writes some first bytes, then looks every 20 ms for a file named "complete". Only then does it
  // lay down the program and path.txt, as a finished installation.
  const installer = `const fs = require('fs');
    fs.writeFileSync(require('os').tmpdir() + '/program.zip', 'first bytes');
    process.chdir(__dirname);
    while (!fs.existsSync('complete')) Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 20);
    fs.mkdirSync('dist');
    fs.writeFileSync('dist/program', '#!/bin/sh\\nexit 7', { mode: 0o755 });
    fs.writeFileSync('path.txt', 'program');`;
  const log = watch();
  const said = new Promise((resolve) => log.mockImplementation(resolve));
  const running = launch(installer);
  // The limit may pass only after this message, when the download is known to be under way.
  expect(await said).toMatch(/^Fetching/);
  vi.advanceTimersByTime(FIRST_BYTES_PATIENCE);
  writeFileSync(path.join(temporary.folder, 'complete'), '');
  // Exit code 7 comes from the script that was "downloaded", so the wait did end in starting it.
  await expect(running).rejects.toThrow('Electron ended with 7');
});

// The last column is the time to let pass: none for an installer that fails by itself, the whole
// patience for one that hangs.
test.each([
  ['fails', 'process.exit(1)', 0],
  ['gets no answer', WAITS_FOR_EVER, FIRST_BYTES_PATIENCE],
])('falls back to the browser in one line when the download %s', async (_, installer, wait) => {
  const log = watch();
  // Points to a program that doesn't exist. The ENOENT below then proves that the browser was
  // tried, and no real one opens.
  vi.stubEnv('CHROMIUM', path.join(temporary.folder, 'missing'));
  const running = launch(installer);
  vi.advanceTimersByTime(wait);
  await expect(running).rejects.toThrow(/missing ENOENT/);
  expect(log.mock.calls).toEqual([[expect.stringMatching(/^Electron's program can't be had.*missing/)]]);
});

test('an interruption ends the download, and opens nothing', async () => {
  const log = watch();
  const interruption = new AbortController();
  const running = launch(WAITS_FOR_EVER, interruption.signal);
  interruption.abort();
  // An interruption is no failure: the promise resolves, and the fallback's line isn't printed.
  await running;
  expect(log).not.toHaveBeenCalled();
});
