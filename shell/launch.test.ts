import { writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { temporaryFolder } from '../local-services/testing/services';
import { runDesktop } from './launch';

vi.mock('./main/built-files', () => ({ builtFile: (name: string) => name, readBridgeScript: () => '' }));

let temporary: ReturnType<typeof temporaryFolder>;
beforeEach(() => void (temporary = temporaryFolder()));
afterEach(() => {
  temporary.remove();
  vi.unstubAllEnvs();
});

/** With a package in place of Electron's, whose installer is `installer`. */
function launch(installer: string): Promise<void> {
  const electronFolder = temporary.folder;
  writeFileSync(path.join(electronFolder, 'install.js'), installer);
  const env = { DESKTOP_START_URL: 'http://localhost:1' };
  return runDesktop({ env, switches: [], electronFolder, signal: new AbortController().signal });
}

test.skipIf(process.platform === 'win32')('takes the program that the package has fetched', async () => {
  const installer = `const fs = require('fs');
    process.chdir(__dirname);
    fs.mkdirSync('dist');
    fs.writeFileSync('dist/program', '#!/bin/sh\\nexit 7', { mode: 0o755 });
    fs.writeFileSync('path.txt', 'program');`;
  await expect(launch(installer)).rejects.toThrow('Electron ended with 7');
});

test('falls back to the browser in one line, and says why that does not start', async () => {
  const log = vi.spyOn(console, 'log').mockImplementation(() => {});
  vi.stubEnv('CHROMIUM', path.join(temporary.folder, 'missing'));
  await expect(launch('process.exit(1)')).rejects.toThrow(/missing ENOENT/);
  expect(log.mock.calls).toEqual([[expect.stringMatching(/^Electron's program can't be had.*missing/)]]);
});
