import { randomBytes } from 'node:crypto';
import { readFileSync } from 'node:fs';
import path from 'node:path';
import { replaceFile, type Host } from '../host';

/** Which whiteboard belongs to which classroom, kept over a restart. */
export class BoardIds {
  private readonly file: string;
  private readonly ids: Map<string, string>;

  constructor(host: Host) {
    this.file = path.join(host.settings.dataDir, 'boards.json');
    this.ids = new Map(this.read());
  }

  find(roomUuid: string): string | undefined {
    return this.ids.get(roomUuid);
  }

  idOf(roomUuid: string): string {
    const known = this.find(roomUuid);
    if (known) return known;
    const id = randomBytes(16).toString('hex');
    this.ids.set(roomUuid, id);
    this.write();
    return id;
  }

  /** The next class of this name gets an empty board. */
  forget(roomUuid: string): void {
    if (this.ids.delete(roomUuid)) this.write();
  }

  private read(): [string, string][] {
    try {
      return JSON.parse(readFileSync(this.file, 'utf8')) as [string, string][];
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === 'ENOENT') return [];
      throw error;
    }
  }

  /** As pairs: a room may be called "__proto__". */
  private write(): void {
    replaceFile(this.file, JSON.stringify([...this.ids]));
  }
}
