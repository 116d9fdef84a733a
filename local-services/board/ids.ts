import { randomBytes } from 'node:crypto';
import path from 'node:path';
import { readIfThere, replaceFile } from '../data-folder';
import type { Host } from '../host';

/** Which whiteboard belongs to which classroom, kept over a restart. */
export class BoardIds {
  private readonly file: string;
  private readonly ids: Map<string, string>;
  private readonly closedFile: string;

  constructor(host: Host) {
    this.file = path.join(host.settings.dataDir, 'boards.json');
    this.closedFile = path.join(host.settings.dataDir, 'closed-boards.json');
    this.ids = new Map(JSON.parse(String(readIfThere(this.file) ?? '[]')) as [string, string][]);
  }

  find(roomUuid: string): string | undefined {
    return this.ids.get(roomUuid);
  }

  /** The classroom that a whiteboard belongs to. */
  roomOf(boardId: string): string | undefined {
    return [...this.ids].find(([, id]) => id === boardId)?.[0];
  }

  /** The whiteboards of all classes of this name, the closed ones first. */
  allOf(roomUuid: string): string[] {
    const pairs = [...this.readClosed(), ...this.ids];
    return [...new Set(pairs.filter(([room]) => room === roomUuid).map(([, id]) => id))];
  }

  /** Its class is over: it is only a recording now. */
  isClosed(boardId: string): boolean {
    return this.readClosed().some(([, id]) => id === boardId);
  }

  idOf(roomUuid: string): string {
    const known = this.find(roomUuid);
    if (known) return known;
    const id = randomBytes(16).toString('hex');
    // On disk first: a board that nobody finds again after a restart must not be handed out.
    this.write([...this.ids, [roomUuid, id]]);
    this.ids.set(roomUuid, id);
    return id;
  }

  /** The next class of this name gets an empty board. */
  forget(roomUuid: string): void {
    const id = this.find(roomUuid);
    if (!id) return;
    replaceFile(this.closedFile, JSON.stringify([...this.readClosed(), [roomUuid, id]]));
    this.ids.delete(roomUuid);
    this.write([...this.ids]);
  }

  private readClosed(): [room: string, id: string][] {
    return JSON.parse(String(readIfThere(this.closedFile) ?? '[]')) as [string, string][];
  }

  /** As pairs: a room may be called "__proto__". */
  private write(ids: [room: string, id: string][]): void {
    replaceFile(this.file, JSON.stringify(ids));
  }
}
