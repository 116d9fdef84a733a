import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, readFileSync } from 'node:fs';
import path from 'node:path';

/** Ms. The program has about 100 MB. */
const DOWNLOAD_PATIENCE = 300_000;

function installed(folder: string): string | undefined {
  const note = path.join(folder, 'path.txt');
  const program = existsSync(note) && path.join(folder, 'dist', readFileSync(note, 'utf8'));
  return program && existsSync(program) ? program : undefined;
}

/**
 * The program of the Electron package in `folder`, which the package's own installer fetches at the first
 * start. None where that fails. (Importing the package would do the same, without an end to the wait.)
 */
export async function electronProgram(folder: string): Promise<string | undefined> {
  if (!installed(folder)) {
    const installer = path.join(folder, 'install.js');
    await once(spawn(process.execPath, [installer], { stdio: 'ignore', timeout: DOWNLOAD_PATIENCE }), 'exit');
  }
  return installed(folder);
}
