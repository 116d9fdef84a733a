import type { RoomCommand } from '../../src/wire/room';

const KEPT_MESSAGES = 2000;
/**
 * In characters. An extension app may share a lot, and each message holds all of it: who has missed ten of them is
 * better off with a snapshot.
 */
const KEPT_LENGTH = 10_000_000;
/** Of a page, which holds one message more at most. */
const PAGE = 100;
const PAGE_LENGTH = 2_000_000;

/**
 * The numbered messages of one room, from 1 without gaps. Kept as text: what was sent once never
 * changes with the state that it was made from.
 */
export class MessageLog {
  last = 0;
  private readonly texts: string[] = [];
  length = 0;

  add(cmd: RoomCommand, data: object): string {
    const text = JSON.stringify({ sequence: this.last + 1, cmd, version: 1, data });
    this.last++;
    this.texts.push(text);
    this.length += text.length;
    while (this.texts.length > KEPT_MESSAGES || this.length > KEPT_LENGTH)
      this.length -= this.texts.shift()!.length;
    return text;
  }

  /** One page from number `from` on, as JSON of `RoomSequences`; null when that is no longer kept. */
  page(from: number): string | null {
    const first = this.last - this.texts.length + 1;
    if (Math.max(from, 1) < first) return null;
    const start = Math.max(from, 1) - first;
    const list: string[] = [];
    for (let length = 0; list.length < PAGE && length < PAGE_LENGTH;) {
      const text = this.texts[start + list.length];
      if (text === undefined) break;
      list.push(text);
      length += text.length;
    }
    const next = first + start + list.length;
    return `{"list":[${list.join(',')}]${next <= this.last ? `,"nextId":${next}` : ''}}`;
  }
}
