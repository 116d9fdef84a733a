import type { RoomCommand } from '../../src/wire/room';

const KEPT_MESSAGES = 2000;
const PAGE = 100;

/**
 * The numbered messages of one room, from 1 without gaps. Kept as text: what was sent once never
 * changes with the state that it was made from.
 */
export class MessageLog {
  last = 0;
  private readonly texts: string[] = [];

  add(cmd: RoomCommand, data: object): string {
    const text = JSON.stringify({ sequence: ++this.last, cmd, version: 1, data });
    this.texts.push(text);
    if (this.texts.length > KEPT_MESSAGES) this.texts.shift();
    return text;
  }

  /** One page from number `from` on; null when that is no longer kept. */
  page(from: number): { list: unknown[]; nextId?: number } | null {
    const first = this.last - this.texts.length + 1;
    if (Math.max(from, 1) < first) return null;
    const start = Math.max(from, 1) - first;
    const list = this.texts.slice(start, start + PAGE).map((text) => JSON.parse(text) as unknown);
    const next = first + start + PAGE;
    return next <= this.last ? { list, nextId: next } : { list };
  }
}
