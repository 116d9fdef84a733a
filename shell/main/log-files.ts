import { appendFileSync, existsSync, mkdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { zipSync } from 'fflate';
import type { LogPaths } from '../log-paths';
import type { LogName } from '../messages';

const LOGS: LogName[] = ['engine', 'videoSource'];

/** A log that has grown beyond this keeps its newer half: no page can fill the disk. */
export const MAX_LOG_BYTES = 2_000_000;

/** The only files that a page has any say in. */
export class LogFiles {
  constructor(private readonly paths: LogPaths) {}

  append(log: LogName, text: string): void {
    if (!LOGS.includes(log) || typeof text !== 'string') throw new Error('no such log');
    const file = this.paths[log];
    mkdirSync(path.dirname(file), { recursive: true });
    appendFileSync(file, text);
    if (statSync(file).size > MAX_LOG_BYTES)
      writeFileSync(file, readFileSync(file).subarray(-MAX_LOG_BYTES / 2));
  }

  /** Of the logs that exist. It replaces the archive from before. */
  zip(): Buffer {
    const files = LOGS.map((log) => this.paths[log]).filter((file) => existsSync(file));
    const archive = zipSync(
      Object.fromEntries(files.map((file) => [path.basename(file), readFileSync(file)])),
    );
    mkdirSync(path.dirname(this.paths.archive), { recursive: true });
    writeFileSync(this.paths.archive, archive);
    return Buffer.from(archive);
  }
}
