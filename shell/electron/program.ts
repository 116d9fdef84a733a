import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';

/** Ms. A network that swallows requests says nothing for minutes, and would do so at every start. */
export const FIRST_BYTES_PATIENCE = 8000;
/** Ms. The program has about 100 MB. */
const DOWNLOAD_PATIENCE = 600_000;
/** Ms between two looks at the download. */
const LOOK_INTERVAL = 250;

function installed(folder: string): string | undefined {
  const note = path.join(folder, 'path.txt');
  const program = existsSync(note) && path.join(folder, 'dist', readFileSync(note, 'utf8'));
  return program && existsSync(program) ? program : undefined;
}

function holdsBytes(folder: string): boolean {
  try {
    const names = readdirSync(folder, { recursive: true, encoding: 'utf8' });
    return names.map((name) => statSync(path.join(folder, name))).some((it) => it.isFile() && it.size > 0);
  } catch {
    // Not there yet, or the installer has just moved it.
    return false;
  }
}

/** Calls `giveUp` unless one of the folders gets something in time. The result ends the watch. */
function watchArrival(folders: string[], giveUp: () => void): () => void {
  const limit = setTimeout(giveUp, FIRST_BYTES_PATIENCE);
  const looks = setInterval(() => {
    if (!folders.some(holdsBytes)) return;
    stop();
    console.log("Fetching Electron's program, about 100 MB; DESKTOP_RUNTIME=chromium starts without it …");
  }, LOOK_INTERVAL);
  function stop(): void {
    clearTimeout(limit);
    clearInterval(looks);
  }
  return stop;
}

/** The installer tells nothing of its progress, so it gets a temporary folder in which that can be seen. */
async function install(folder: string, signal: AbortSignal): Promise<void> {
  const temporary = mkdtempSync(path.join(tmpdir(), 'classroom-download-'));
  const env = { ...process.env, TMPDIR: temporary, TEMP: temporary };
  const options = { env, signal, stdio: 'ignore', timeout: DOWNLOAD_PATIENCE } as const;
  const installer = spawn(process.execPath, [path.join(folder, 'install.js')], options);
  const stopWatching = watchArrival([temporary, path.join(folder, 'dist')], () => installer.kill());
  // However it ends, the program is there or it isn't.
  await once(installer, 'exit').catch(() => {});
  stopWatching();
  rmSync(temporary, { recursive: true, force: true, maxRetries: 5 });
}

/**
 * The program of the Electron package in `folder`, which the package's own installer fetches at the first
 * start. None where that fails. (Importing the package would do the same, without an end to the wait.)
 */
export async function electronProgram(folder: string, signal: AbortSignal): Promise<string | undefined> {
  if (!installed(folder)) await install(folder, signal);
  return installed(folder);
}
