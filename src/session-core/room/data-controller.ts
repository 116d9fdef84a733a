import { v4 as uuid } from 'uuid';
import { ReplyCode } from '../../wire/rest';
import type { EduChannelMessage } from '../../wire/room';
import { EduChannelMessageCmdType } from '../enums';
import { GenericError, GenericErrorWrapper } from '../errors';
import { EduLogger } from '../logging/logger';
import { CatchingUp, type Owed } from './catching-up';
import { applyEntry, type RoomEntry } from './commands';
import { type PageId, readPages } from './paging';
import { RoomModel } from './room-model';
import type { EventSink } from './room-record';
import type { EduApiService, EduEntryResult } from './scene-api';
import { SceneRefusal } from './scene-transport';
import { SequenceBuffer } from './sequence-buffer';

/** After a sync its entries are applied soon, yet in one run with what arrives meanwhile. */
const AFTER_SYNC_MS = 300;
/** So many missed messages cost more than a snapshot. */
const MAX_GAP = 1000;

const { initState } = EduChannelMessageCmdType;

/** Refusals that waiting doesn't mend, as after a restart of the service. */
const FINAL_CODES: unknown[] = [ReplyCode.notFound, ReplyCode.notAllowed, ReplyCode.badToken];

const isFinal = (error: unknown): error is SceneRefusal =>
  error instanceof SceneRefusal && FINAL_CODES.includes(error.replyCode);

/** Takes a step up to so many times at once. Nothing after a success, else the last failure. */
async function failureOf(
  step: () => Promise<void>,
  attempts: number,
  isWanted: () => boolean,
): Promise<unknown> {
  let failure: unknown;
  for (let attempt = 0; attempt < attempts && isWanted(); attempt++)
    try {
      await step();
      return undefined;
    } catch (error) {
      failure = error ?? 'failed';
      EduLogger.warn('syncing failed ', GenericErrorWrapper(failure).message, failure);
    }
  return failure;
}

/** What a room's data needs of its classroom. */
export interface RoomHost extends EventSink {
  readonly rawRoomUuid: string;
  readonly apiService: Pick<EduApiService, 'syncSnapShot' | 'syncSequence'>;
}

/**
 * Keeps one room's model in step with the service. Every change is numbered and waits in a buffer
 * until its turn. What is missing is fetched; where the messages can't be had, a snapshot takes
 * their place (`CatchingUp` has the states of that).
 */
export class EduDataController extends RoomModel {
  private readonly buffer = new SequenceBuffer(() => this.fire('seqIdChanged', this.seqIds));
  private readonly catchingUp = new CatchingUp({
    ask: (owed, attempts, isWanted) => this.fetch(owed, attempts, isWanted),
    endedLate: () => this.applySoon(),
    setBehind: (isBehind) => this.setBehind(isBehind),
  });
  /** Fetching has failed, and will be tried again. */
  private isBehind = false;
  private syncTimer?: ReturnType<typeof setTimeout>;

  constructor(private readonly roomManager: RoomHost) {
    super(roomManager, `roomUuid:${roomManager.rawRoomUuid}#ins:${uuid()}`);
    EduLogger.info(`EDU-STATE EduDataController: [${this.tag}]`);
  }

  get curSeqId(): number | null {
    return this.buffer.current;
  }

  get syncingData(): boolean {
    return this.catchingUp.isAsking;
  }

  get missingSeqId(): boolean {
    return this.buffer.latest !== 0 && this.buffer.current !== this.buffer.latest;
  }

  override setLocalData(entry: EduEntryResult): void {
    this.catchingUp.open();
    super.setLocalData(entry);
  }

  /** The next run goes on after this number; waiting entries up to it are dropped. */
  setCurrentSeqId(seqId: number): void {
    this.buffer.setCurrent(seqId);
  }

  setLatestSeqId(seqId: number): void {
    this.buffer.setLatest(seqId);
  }

  appendBuffer(entry: RoomEntry): void {
    EduLogger.info('Raw ChannelMessage, buffer ### ', EduLogger.textOf(entry));
    this.buffer.append(entry);
  }

  /** The first message of a burst sets the time of the run; later ones don't move it. */
  asyncBatchUpdateData(delay: number): void {
    if (this.catchingUp.isClosed || this.syncTimer) return;
    this.syncTimer = setTimeout(() => {
      this.syncTimer = undefined;
      const failed = this.applyReady();
      // A snapshot mends what a bad message spoiled. After a bad snapshot the next one will do.
      if (failed.some(({ cmd }) => cmd !== initState)) this.oweSnapshot();
    }, delay);
  }

  /** Applies what can be applied now, and throws what went wrong: entering a room fails by it. */
  BatchUpdateData(): void {
    const [failed] = this.applyReady();
    if (failed) throw failed.error;
  }

  /** Never rejects. One sync runs at a time. */
  async syncData(full: boolean, delay: number): Promise<void> {
    if (this.syncingData) EduLogger.warn('already syncing data');
    await this.catchingUp.askNow(full ? 'snapshot' : this.missing);
    this.asyncBatchUpdateData(delay);
  }

  /** The line was away, and nobody knows what was missed. Resolves when that has come, or failed at first. */
  async resume(): Promise<void> {
    await this.catchingUp.askAnew(this.missing);
    this.applySoon();
  }

  /** The snapshot waits in the buffer for the next run. */
  syncFullSequence(): Promise<void> {
    return this.catchingUp.askNow('snapshot');
  }

  syncFromCurrentSequenceId(): Promise<void> {
    return this.catchingUp.askNow(this.missing);
  }

  async syncSequence(
    roomUuid: string,
    nextId: PageId,
    count?: number,
  ): Promise<{ list: EduChannelMessage[] }> {
    const head = `[EDU-STATE] [syncSequence] [${this.tag}], `;
    const asked = `acquire, roomUuid: ${roomUuid}, nextId: ${nextId}, count: ${count}`;
    EduLogger.info(`${head}start: [${nextId}] ${asked}`);
    const pages = await readPages(async (id) => {
      const page = await this.roomManager.apiService.syncSequence(roomUuid, id);
      EduLogger.info(`${head}cur_nextId: [${id}], nex_nextId: [${page.nextId}]  ${asked}`);
      return page;
    }, nextId);
    return { list: pages.flatMap(({ list }) => list) };
  }

  close(): void {
    this.catchingUp.close();
    clearTimeout(this.syncTimer);
    this.syncTimer = undefined;
    this.setBehind(false);
  }

  /** Forgets the room but not the place in its sequence. */
  reset(): void {
    EduLogger.info('reset data controller ', this.tag);
    this.forgetLocalUser();
    this.forgetUsers();
    this.forgetRoom();
    this.buffer.latest = 0;
    this.catchingUp.dropPause();
  }

  private get seqIds() {
    return { curSeqId: this.buffer.current, latestSeqId: this.buffer.latest };
  }

  /** Messages follow something: who has nothing yet needs a snapshot. */
  private get missing(): Owed {
    return this.buffer.current ? 'messages' : 'snapshot';
  }

  private readonly applySoon = (): void => this.asyncBatchUpdateData(AFTER_SYNC_MS);

  private oweSnapshot(): void {
    void this.catchingUp.owe('snapshot')?.then(this.applySoon);
  }

  private applyReady(): { cmd: number; error: unknown }[] {
    if (this.catchingUp.isClosed) return [];
    // Alone, the messages that came during the entry mean nothing.
    if (!this.buffer.current && this.catchingUp.awaitsSnapshot) return [];
    const { ready, isBlocked, skipped, wasOvertaken } = this.buffer.take();
    const { waitingIds } = this.buffer;
    EduLogger.info(`[${this.tag}] [seqId] fetch bufferMap `, waitingIds, ' taskBuffer ', ready.length);
    if (isBlocked) void this.catchingUp.noticeGap()?.then(this.applySoon);
    if (wasOvertaken) this.oweSnapshot();
    const failed = ready.flatMap((entry) => this.apply(entry));
    for (const range of skipped) this.fire('messages-skipped', range);
    return failed;
  }

  private apply(entry: RoomEntry): { cmd: number; error: unknown }[] {
    EduLogger.info('[seqId] data ', EduLogger.textOf(entry));
    try {
      applyEntry(this, entry);
      return [];
    } catch (error) {
      EduLogger.error(`[${this.tag}] [seqId] data failed `, entry.seqId, String(error));
      return [{ cmd: entry.cmd, error }];
    }
  }

  /** The messages themselves where they can be had: a snapshot doesn't hold what was said. */
  private async fetch(owed: Owed, attempts: number, isWanted: () => boolean): Promise<boolean> {
    const wantsMessages = owed === 'messages';
    const missed = () => this.fetchMissed(isWanted);
    if (wantsMessages && !(await failureOf(missed, attempts, isWanted))) return true;
    const snapshot = () => this.fetchSnapshot(wantsMessages, isWanted);
    const failure = await failureOf(snapshot, attempts, isWanted);
    if (isWanted() && isFinal(failure)) this.giveUp(failure);
    return !failure;
  }

  private async fetchMissed(isWanted: () => boolean): Promise<void> {
    const { latest, isBlocked: hadGap } = this.buffer;
    const current = this.buffer.current ?? 0;
    if (latest - current > MAX_GAP) throw new GenericError('too many messages are missing');
    const { list } = await this.syncSequence(this.roomManager.rawRoomUuid, current);
    if (!isWanted()) return;
    for (const { sequence: seqId, cmd, data } of list) this.appendBuffer({ seqId, cmd, data });
    EduLogger.warn(`[EDU-STATE] [${this.tag}] [seqId] res syncSequence done`);
    const hasCurrent = list.some(({ sequence }) => sequence >= current);
    // A gap that has opened since is news to this answer.
    if (hasCurrent && !(hadGap && this.buffer.isBlocked)) return;
    // The service lacks them as well, or has begun to count anew. The class goes on, and is mended.
    if (hadGap) this.buffer.stepOver();
    this.oweSnapshot();
  }

  private async fetchSnapshot(bridges: boolean, isWanted: () => boolean): Promise<void> {
    const askedAt = this.buffer.current ?? 0;
    const { seq, ...data } = await this.roomManager.apiService.syncSnapShot(this.roomManager.rawRoomUuid);
    if (!isWanted()) return;
    this.buffer.putSnapshot({ seqId: seq, cmd: initState, data }, askedAt, bridges);
    EduLogger.info(`[${this.tag}] [seqId] : ${seq} syncFullSequences data succeed`);
  }

  private giveUp({ message, replyCode }: SceneRefusal): void {
    this.close();
    this.fire('room-lost', { error: new GenericError({ message }, { errCode: String(replyCode) }) });
  }

  private setBehind(isBehind: boolean): void {
    if (isBehind === this.isBehind) return;
    this.isBehind = isBehind;
    this.fire('behind-changed', { isBehind });
  }
}
