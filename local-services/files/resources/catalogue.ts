import { mkdirSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import path from 'node:path';
import { digest } from '../../../src/wire/digest';
import type { ConversionOptions, TaskProgress } from '../../../src/wire/resources';
import { replaceFile } from '../../data-folder';
import type { Host } from '../../host';

/**
 * One upload, from its permission on:
 *
 *     permitted ── callback ─────────────────────────→ listed
 *                     └─ a document: converting ── record ─┘
 */
export interface Upload {
  state: 'permitted' | 'converting' | 'listed';
  /** Of the file in the storage. */
  key: string;
  room: string;
  user: string;
  resourceUuid: string;
  resourceName: string;
  ext: string;
  size: number;
  /** When it came into its state. */
  updateTime: number;
  conversion?: ConversionOptions;
  task?: { taskUuid: string; taskToken: string };
  taskProgress?: TaskProgress;
}

/** The uploads of all rooms, one file for each room. Half-made ones are kept too, to be found and deleted. */
export class Catalogue {
  private readonly folder: string;
  private readonly rooms = new Map<string, readonly Upload[]>();

  constructor(private readonly host: Host) {
    this.folder = path.join(host.settings.dataDir, 'resources');
    mkdirSync(this.folder, { recursive: true });
    for (const name of readdirSync(this.folder)) if (name.endsWith('.json')) this.load(name);
  }

  /** The oldest first. */
  of(room: string): readonly Upload[] {
    return this.rooms.get(room) ?? [];
  }

  all(): Upload[] {
    return [...this.rooms.values()].flat();
  }

  /** Adds it, or replaces the one with its key. */
  put(upload: Upload): Upload {
    this.write(upload.room, [...this.of(upload.room).filter(({ key }) => key !== upload.key), upload]);
    return upload;
  }

  delete({ room, key }: Upload): void {
    const others = this.of(room).filter((upload) => upload.key !== key);
    this.write(room, others);
  }

  /** On disk first: what a restart would lose is not confirmed. */
  private write(room: string, uploads: Upload[]): void {
    const file = path.join(this.folder, `${digest(room)}.json`);
    if (uploads.length) {
      replaceFile(file, JSON.stringify(uploads));
      this.rooms.set(room, uploads);
    } else {
      rmSync(file, { force: true });
      this.rooms.delete(room);
    }
  }

  private load(name: string): void {
    try {
      const uploads = JSON.parse(readFileSync(path.join(this.folder, name), 'utf8')) as Upload[];
      this.rooms.set(uploads[0]!.room, uploads);
    } catch (error) {
      this.host.log(`resources/${name} can't be read; that room's cloud disk is empty`, error);
    }
  }
}
