import { EduChannelMessageCmdType } from '../enums';
import { GenericError } from '../errors';
import { EduLogger } from '../logging/logger';
import type { RoomEntry } from './commands';

const { initState } = EduChannelMessageCmdType;

interface WaitingSnapshot extends RoomEntry {
  /** What is missing before it can't be had: it is taken without that. */
  final: boolean;
}

export interface Turn {
  /** Entries whose turn has come, in order. */
  ready: RoomEntry[];
  /** Something before or after them has to be fetched. */
  missing: boolean;
}

/** Live entries come before a snapshot of the same number: the snapshot holds their effect. */
const inOrder = (a: RoomEntry, b: RoomEntry): number =>
  a.seqId - b.seqId || Number(a.cmd === initState) - Number(b.cmd === initState);

/** Puts numbered entries in order. They count up by one; a snapshot may also set the count back. */
export class SequenceBuffer {
  /** Number of the last entry taken; unset and 0 both mean none. */
  current: number | null = null;
  /** Highest number seen. */
  latest = 0;
  private readonly entries = new Map<number, RoomEntry>();
  private snapshot?: WaitingSnapshot;

  constructor(private readonly changed: () => void) {}

  /** Entries wait, but the one whose turn it is isn't among them. */
  get blocked(): boolean {
    const { current } = this;
    if (!current || this.entries.has(current + 1)) return false;
    return this.waitingIds.some((seqId) => seqId > current);
  }

  get waitingIds(): number[] {
    return [...this.entries.keys()];
  }

  append(entry: RoomEntry, final = false): void {
    if (!Number.isInteger(entry.seqId)) {
      EduLogger.error('buffer', entry);
      throw new GenericError('seqId not exists');
    }
    if (entry.cmd === initState) this.snapshot = { ...entry, final };
    else this.entries.set(entry.seqId, entry);
    this.setLatest(Math.max(this.latest, entry.seqId));
    this.changed();
  }

  take(): Turn {
    const before = this.current ?? 0;
    const ready: RoomEntry[] = [];
    for (const entry of this.waiting()) {
      if (!this.follows(entry)) {
        EduLogger.info('[seqId] greaterThanSeqId, is consequence');
        EduLogger.warn('is consequence', this.current);
        return { ready, missing: true };
      }
      if (this.remove(entry)) ready.push(entry);
    }
    // A snapshot that came late undid changes whose entries are gone.
    return { ready, missing: (this.current ?? 0) < before };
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

  private waiting(): RoomEntry[] {
    const { snapshot } = this;
    const covering = snapshot && (snapshot.final || !this.current);
    if (covering)
      for (const seqId of this.entries.keys()) if (seqId <= snapshot.seqId) this.entries.delete(seqId);
    return [...this.entries.values(), ...(snapshot ? [snapshot] : [])].sort(inOrder);
  }

  private follows(entry: RoomEntry): boolean {
    if (!this.current || entry.seqId <= this.current + 1) return true;
    return entry === this.snapshot && this.snapshot.final;
  }

  /** False for an old entry: it is dropped. */
  private remove(entry: RoomEntry): boolean {
    const isOld = Boolean(this.current) && entry.seqId <= (this.current ?? 0);
    if (entry === this.snapshot) {
      this.snapshot = undefined;
      if (isOld) EduLogger.info('[seqId] snapshot overwrite', entry.seqId, this.current);
    } else {
      this.entries.delete(entry.seqId);
      if (isOld) return false;
    }
    this.setCurrent(entry.seqId);
    return true;
  }
}
