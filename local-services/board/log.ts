import { closeSync, fstatSync, ftruncateSync, mkdirSync, openSync, readSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import type { BoardFrame } from '../../src/wire/board';
import { readIfThere, replaceFile } from '../data-folder';
import { keepForReplay } from './recordings/kept-snapshots';

/** Frames after the snapshot. A newcomer needs some ten seconds to run so many. */
const MOST_FRAMES = 100_000;
/** Of the snapshot and the frames after it: the next snapshot has hardly more, and the service takes no larger one. */
const MOST_BYTES = 60_000_000;

/** One frame as it was sent, with what the service needs of it. */
export interface Entry extends Pick<BoardFrame, 'ts' | 'a' | 's' | 'k'> {
  text: string;
}

/** Who is a member, and the last member number given. */
export interface Roster {
  last: number;
  /** Member number and session. */
  entered: [member: number, session: string][];
}

export interface Snapshot {
  f: number;
  ts: number;
  /** The model as JSON, ready for the wire: it is sent often and never read here. */
  bytes: Buffer;
}

/** Head of the snapshot's file; the model stands in the second line. */
interface SnapshotHead {
  f: number;
  ts: number;
  /** Where the frames after `f` begin in the log. */
  offset: number;
  roster: Roster;
}

const follow = (roster: Roster, { k, a, s }: Entry): Roster => {
  if (k === 'enter') return { last: Math.max(roster.last, a), entered: [...roster.entered, [a, s]] };
  if (k === 'leave') return { ...roster, entered: roster.entered.filter(([member]) => member !== a) };
  return roster;
};

const toEntry = (text: string): Entry => {
  const { ts, a, s, k } = JSON.parse(text) as BoardFrame;
  return { ts, a, s, k, text };
};

/**
 * The actions of one whiteboard. A frame is in the file before anybody gets it, so the end of the
 * process, however sudden, loses nothing that somebody has seen confirmed.
 */
export class BoardLog {
  snapshot: Snapshot | null = null;
  /** The frames after the snapshot. */
  entries: Entry[] = [];
  roster: Roster = { last: 0, entered: [] };
  private readonly file: number;
  private size: number;
  /** Where the frames after the snapshot begin in the file. */
  private offset: number;
  private rosterAtSnapshot: Roster = this.roster;

  constructor(private readonly folder: string) {
    mkdirSync(folder, { recursive: true });
    this.offset = this.readSnapshot();
    this.file = openSync(path.join(folder, 'frames.ndjson'), 'a+');
    try {
      this.size = this.readFrames(this.offset);
    } catch (error) {
      closeSync(this.file);
      throw error;
    }
  }

  /** Number of the newest frame. */
  get head(): number {
    return (this.snapshot?.f ?? 0) + this.entries.length;
  }

  /** Of the frames after the snapshot. */
  get bytes(): number {
    return this.size - this.offset;
  }

  /**
   * Nobody could open the board any more with more in it. A student who is alone can do that, when nobody is there
   * who may give a snapshot; so the last of the frames are for drawing.
   */
  isFullFor(draws: boolean): boolean {
    const bytes = this.bytes + (this.snapshot?.bytes.length ?? 0);
    return bytes >= MOST_BYTES || (!draws && this.entries.length >= MOST_FRAMES);
  }

  /** Ms of the newest frame. */
  get timestamp(): number {
    return this.entries.at(-1)?.ts ?? this.snapshot?.ts ?? 0;
  }

  /** The first client that `decides` says which version of the model the board is for. */
  schemaFor(first: string, decides: boolean): string {
    const file = path.join(this.folder, 'schema');
    const known = readIfThere(file);
    if (!known && decides) replaceFile(file, first);
    return known ? String(known) : first;
  }

  /** The texts of all frames from the first on, with commas between them. */
  readAll(): string {
    return String(readIfThere(path.join(this.folder, 'frames.ndjson')) ?? '')
      .trimEnd()
      .replaceAll('\n', ',');
  }

  append(entry: Entry): void {
    const line = Buffer.from(`${entry.text}\n`);
    try {
      writeFileSync(this.file, line);
    } catch (error) {
      // Half a line would spoil the next one.
      ftruncateSync(this.file, this.size);
      throw error;
    }
    this.size += line.length;
    this.take(entry);
  }

  /** The model exactly after frame `f`; what came before needn't be sent any more. */
  keepSnapshot(f: number, text: string): void {
    const covered = this.entries.slice(0, f - (this.snapshot?.f ?? 0));
    const rest = this.entries.slice(covered.length);
    const roster = covered.reduce(follow, this.rosterAtSnapshot);
    const { ts } = covered.at(-1)!;
    const offset = this.size - rest.reduce((sum, entry) => sum + Buffer.byteLength(entry.text) + 1, 0);
    const head: SnapshotHead = { f, ts, offset, roster };
    keepForReplay(this.folder, head, text);
    replaceFile(path.join(this.folder, 'snapshot.ndjson'), `${JSON.stringify(head)}\n${text}`);
    this.snapshot = { f, ts, bytes: Buffer.from(text) };
    this.rosterAtSnapshot = roster;
    this.entries = rest;
    this.offset = offset;
  }

  close(): void {
    closeSync(this.file);
  }

  private readSnapshot(): number {
    const content = readIfThere(path.join(this.folder, 'snapshot.ndjson'));
    if (!content) return 0;
    const end = content.indexOf('\n');
    const { f, ts, offset, roster } = JSON.parse(content.toString('utf8', 0, end)) as SnapshotHead;
    this.snapshot = { f, ts, bytes: content.subarray(end + 1) };
    this.roster = this.rosterAtSnapshot = roster;
    return offset;
  }

  /** A last line without its end was cut off while it was written: nobody has seen it. */
  private readFrames(offset: number): number {
    const { size } = fstatSync(this.file);
    const from = Math.min(offset, size);
    const content = Buffer.alloc(size - from);
    readSync(this.file, content, 0, content.length, from);
    const length = content.lastIndexOf('\n') + 1;
    if (length < content.length) ftruncateSync(this.file, from + length);
    const lines = content.toString('utf8', 0, length).split('\n');
    for (const line of lines) if (line) this.take(toEntry(line));
    return from + length;
  }

  private take(entry: Entry): void {
    this.entries.push(entry);
    this.roster = follow(this.roster, entry);
  }
}
