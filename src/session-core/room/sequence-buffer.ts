import { EduChannelMessageCmdType } from '../enums';
import { GenericError } from '../errors';
import { EduLogger } from '../logging/logger';
import type { RoomEntry } from './commands';

const { initState } = EduChannelMessageCmdType;

interface WaitingSnapshot extends RoomEntry {
  /** The number that was current when it was asked for. */
  askedAt: number;
  /** What is missing before it can't be had: it is taken without that. */
  bridges: boolean;
}

/** The messages after one number, up to another, that nobody told here. */
export interface Skipped {
  after: number;
  upTo: number;
}

export interface Turn {
  /** Entries whose turn has come, in order. */
  ready: RoomEntry[];
  /** What comes next has to be fetched. */
  isBlocked: boolean;
  /** Messages went unheard: a snapshot stands in their place, or nothing. */
  skipped: Skipped[];
  /** A snapshot came when newer messages had been taken: it would undo them, and was dropped. */
  wasOvertaken: boolean;
}

/**
 * Puts numbered entries in order. They count up by one. A snapshot holds the effect of the messages up to
 * its number but not what was said in them, so it lets them go first.
 */
export class SequenceBuffer {
  /** Number of the last entry taken; unset and 0 both mean none. */
  current: number | null = null;
  /** Highest number seen. */
  latest = 0;
  private readonly entries = new Map<number, RoomEntry>();
  private snapshot?: WaitingSnapshot;
  private skipped: Skipped[] = [];
  /** No message follows this number, the service says. */
  private gapAfter?: number;

  constructor(private readonly changed: () => void) {}

  get waitingIds(): number[] {
    return [...this.entries.keys()];
  }

  /** Something waits, but not the entry whose turn it is. */
  get isBlocked(): boolean {
    const { current, snapshot } = this;
    if (!current || this.entries.has(current + 1)) return false;
    return Boolean(snapshot && !this.isDue(snapshot)) || this.waitingIds.some((seqId) => seqId > current);
  }

  append(entry: RoomEntry): void {
    this.check(entry);
    if (entry.cmd === initState) this.putSnapshot(entry, this.current ?? 0, false);
    else {
      this.entries.set(entry.seqId, entry);
      this.note(entry);
    }
  }

  putSnapshot(entry: RoomEntry, askedAt: number, bridges: boolean): void {
    this.check(entry);
    this.snapshot = { ...entry, askedAt, bridges };
    this.note(entry);
  }

  take(): Turn {
    const before = this.current ?? 0;
    const ready: RoomEntry[] = [];
    let wasOvertaken = false;
    for (let entry = this.next(); entry; entry = this.next()) {
      if (entry === this.snapshot) this.takeSnapshot(this.snapshot);
      this.entries.delete(entry.seqId);
      this.setCurrent(entry.seqId);
      ready.push(entry);
    }
    if (this.snapshot && this.snapshot.seqId < (this.current ?? 0)) {
      this.snapshot = undefined;
      wasOvertaken = true;
    }
    this.dropUpTo(this.current ?? 0);
    const { skipped } = this;
    this.skipped = [];
    // Messages of a new count were taken for old ones, and dropped.
    const isBlocked = this.isBlocked || (this.current ?? 0) < before;
    if (isBlocked) EduLogger.warn('is consequence', this.current);
    return { ready, isBlocked, skipped, wasOvertaken };
  }

  /** What is missing doesn't exist any more, if it ever did: what waits comes next. */
  stepOver(): void {
    const current = this.current ?? 0;
    this.gapAfter = current;
    const next = Math.min(...this.waitingIds.filter((seqId) => seqId > current));
    if (!current || next === Infinity) return;
    this.skipTo(next - 1);
    this.setCurrent(next - 1);
  }

  setCurrent(seqId: number): void {
    this.current = seqId;
    this.latest = Math.max(this.latest, seqId);
    EduLogger.info('[seqId] setCurrentSeqId, curSeqId: ', seqId, ' latestSeqId: ', this.latest);
    this.changed();
  }

  setLatest(seqId: number): void {
    this.latest = seqId;
    EduLogger.info('[seqId] setLatestSeqId ', seqId);
  }

  private check(entry: RoomEntry): void {
    if (Number.isInteger(entry.seqId)) return;
    EduLogger.error('buffer', entry);
    throw new GenericError('seqId not exists');
  }

  private note({ seqId }: RoomEntry): void {
    this.setLatest(Math.max(this.latest, seqId));
    this.changed();
  }

  private next(): RoomEntry | undefined {
    const { snapshot, entries } = this;
    const current = this.current ?? 0;
    const message = entries.get(current ? current + 1 : Math.min(...entries.keys()));
    const isFirst = !message || !current || (snapshot?.seqId ?? Infinity) <= current;
    return snapshot && isFirst && this.isDue(snapshot) ? snapshot : message;
  }

  private isDue({ seqId, askedAt, bridges }: WaitingSnapshot): boolean {
    const { current } = this;
    if (!current || seqId === current) return true;
    // Numbers never fall, unless the service has begun to count anew.
    if (seqId < current) return seqId < askedAt;
    return bridges || this.gapAfter === current;
  }

  private takeSnapshot({ seqId }: WaitingSnapshot): void {
    if (seqId !== this.current) {
      EduLogger.info('[seqId] snapshot overwrite', seqId, this.current);
      this.skipTo(seqId);
    }
    this.snapshot = undefined;
    this.dropUpTo(seqId);
  }

  private skipTo(upTo: number): void {
    const current = this.current ?? 0;
    // In a new count all is unheard.
    const after = current < upTo ? current : 0;
    this.skipped.push({ after, upTo });
  }

  private dropUpTo(seqId: number): void {
    for (const id of this.entries.keys()) if (id <= seqId) this.entries.delete(id);
  }
}
