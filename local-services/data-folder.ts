import { mkdirSync, readFileSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { uptime } from 'node:os';
import path from 'node:path';
import { SettingError } from './settings';

/** A file is replaced whole or not at all. */
export function replaceFile(file: string, content: string | Uint8Array, mode?: number): void {
  const next = `${file}.new`;
  writeFileSync(next, content, { flush: true, mode });
  renameSync(next, file);
}

export const isDiskFull = (error: unknown): boolean => (error as NodeJS.ErrnoException).code === 'ENOSPC';

export function readIfThere(file: string): Buffer | null {
  try {
    return readFileSync(file);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return null;
    throw error;
  }
}

export function makeFolder(folder: string): void {
  try {
    mkdirSync(folder, { recursive: true });
  } catch (error) {
    throw new SettingError(`DATA_DIR can't be used: ${(error as Error).message}`);
  }
}

function isRunning(pid: number): boolean {
  try {
    return process.kill(pid, 0);
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'EPERM';
  }
}

/** Another process whose number stands in the file. One that was killed leaves its number behind. */
function ownerIn(file: string): number | null {
  const pid = Number(readIfThere(file));
  if (!pid || pid === process.pid || !isRunning(pid)) return null;
  // Since the machine was started anew, the number may belong to anything.
  const startedAt = Date.now() - uptime() * 1000;
  return statSync(file).mtimeMs > startedAt ? pid : null;
}

/**
 * Two processes on one folder would spoil each other's whiteboards. The function that comes back gives
 * the folder free.
 */
export function claimFolder(folder: string): () => void {
  const file = path.join(folder, 'pid');
  const owner = ownerIn(file);
  if (owner !== null)
    throw new SettingError(
      `Process ${owner} runs a classroom on ${folder}. Stop it, or start this one with another DATA_DIR and PORT.\n` +
        `If that process is something else, delete ${file}`,
    );
  replaceFile(file, String(process.pid));
  return () => rmSync(file, { force: true });
}
