import { randomBytes } from 'node:crypto';
import { mkdirSync, readdirSync, renameSync, rmSync, statSync } from 'node:fs';
import path from 'node:path';
import type { Host } from '../../host';

export interface LogLabel {
  room: string;
  ext: string;
}

const MAX_BYTES = 500_000_000;
const MAX_FILES = 1000;

/** Enough to find a room's logs by. */
const ROOM_IN_NAME = 40;

/** The logs that clients have sent, for whoever runs the process: no address leads here. The oldest give way. */
export class LogShelf {
  private readonly folder: string;

  constructor(private readonly host: Host) {
    this.folder = path.join(host.settings.dataDir, 'logs');
  }

  /** Moves the file here. Its new name begins with the id that comes back. */
  add(file: string, { room, ext }: LogLabel): string {
    const id = `${this.host.now()}-${randomBytes(4).toString('hex')}`;
    const harmless = room.replace(/[^\w-]/g, '_').slice(0, ROOM_IN_NAME);
    mkdirSync(this.folder, { recursive: true });
    renameSync(file, path.join(this.folder, `${id}-${harmless}.${ext}`));
    this.trim();
    return id;
  }

  private trim(): void {
    let bytes = 0;
    const newestFirst = readdirSync(this.folder).toSorted().toReversed();
    for (const [place, name] of newestFirst.entries()) {
      const file = path.join(this.folder, name);
      bytes += statSync(file).size;
      if (bytes > MAX_BYTES || place >= MAX_FILES) rmSync(file, { force: true });
    }
  }
}
