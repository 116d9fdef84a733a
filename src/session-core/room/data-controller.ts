import { v4 as uuid } from 'uuid';
import { ReplyCode } from '../../wire/rest';
import type { EduChannelMessage } from '../../wire/room';
import { EduChannelMessageCmdType } from '../enums';
import { GenericError, GenericErrorWrapper } from '../errors';
import { EduLogger } from '../logging/logger';
import { applyEntry, type RoomEntry } from './commands';
import { type PageId, readPages } from './paging';
import { RoomModel } from './room-model';
import type { EventSink } from './room-record';
import type { EduApiService, EduEntryResult } from './scene-api';
import { SceneRefusal } from './scene-transport';
import { SequenceBuffer } from './sequence-buffer';

/** After a sync its entries are applied soon, yet in one run with what arrives meanwhile. */
const AFTER_SYNC_MS = 300;
/** A service that refused three times in a row gets a moment before the last attempt. */
const SNAPSHOT_RETRY_MS = 2000;
const SYNC_ATTEMPTS = 3;
/** So many missed messages cost more than a snapshot. */
const MAX_GAP = 1000;

const { initState } = EduChannelMessageCmdType;

/** Refusals that waiting doesn't mend, as after a restart of the service. */
const FINAL_CODES: unknown[] = [ReplyCode.notFound, ReplyCode.notAllowed, ReplyCode.badToken];

const isFinal = (error: unknown): error is SceneRefusal =>
  error instanceof SceneRefusal && FINAL_CODES.includes(error.replyCode);

/** What a room's data needs of its classroom. */
export interface RoomHost extends EventSink {
  readonly rawRoomUuid: string;
  readonly apiService: Pick<EduApiService, 'syncSnapShot' | 'syncSequence'>;
}

/**
 * Keeps one room's model in step with the service. Every change is numbered and waits in a buffer
 * until its turn. What is missing is fetched; when too much is missing or fetching fails, a
 * snapshot takes its place.
 */
export class EduDataController extends RoomModel {
  syncingData = false;
  private readonly buffer = new SequenceBuffer(() => this.fire('seqIdChanged', this.seqIds));
  /** Asked for while a sync was running, or refused even by the last attempt. */
  private snapshotOwed = false;
  private syncTimer?: ReturnType<typeof setTimeout>;
  private retryTimer?: ReturnType<typeof setTimeout>;
  /** Until the room is entered, and again after it was left, nothing is fetched or applied. */
  private closed = true;

  constructor(private readonly roomManager: RoomHost) {
    super(roomManager, `roomUuid:${roomManager.rawRoomUuid}#ins:${uuid()}`);
    EduLogger.info(`EDU-STATE EduDataController: [${this.tag}]`);
  }

  get curSeqId(): number | null {
    return this.buffer.current;
  }

  get missingSeqId(): boolean {
    return this.buffer.latest !== 0 && this.buffer.current !== this.buffer.latest;
  }

  override setLocalData(entry: EduEntryResult): void {
    this.closed = false;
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
    if (this.closed || this.syncTimer) return;
    this.syncTimer = setTimeout(() => {
      this.syncTimer = undefined;
      const failed = this.applyReady();
      // A snapshot mends what a bad message spoiled. After a bad snapshot the next one will do.
      if (this.snapshotOwed || failed.some(({ cmd }) => cmd !== initState)) this.startSync(true);
    }, delay);
  }

  /** Applies what can be applied now, and throws what went wrong: entering a room fails by it. */
  BatchUpdateData(): void {
    const [failed] = this.applyReady();
    if (failed) throw failed.error;
  }

  /** Never rejects. One sync runs at a time. */
  async syncData(full: boolean, delay: number): Promise<void> {
    if (this.syncingData) {
      EduLogger.warn('already syncing data');
      // The running one may have been answered before the reason for this one.
      if (full) this.snapshotOwed = true;
      return;
    }
    await this.runSync(full);
    if (this.snapshotOwed) await this.runSync(true);
    this.asyncBatchUpdateData(delay);
  }

  /** The snapshot waits in the buffer for the next run. */
  async syncFullSequence(): Promise<void> {
    await this.fetchSnapshot(false);
  }

  async syncFromCurrentSequenceId(): Promise<void> {
    if (!(await this.catchUp())) await this.fetchSnapshot(true);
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
    this.closed = true;
    clearTimeout(this.syncTimer);
    this.syncTimer = undefined;
    this.dropRetry();
  }

  /** Forgets the room but not the place in its sequence. */
  reset(): void {
    EduLogger.info('reset data controller ', this.tag);
    this.forgetLocalUser();
    this.forgetUsers();
    this.forgetRoom();
    this.buffer.latest = 0;
    this.dropRetry();
  }

  private get seqIds() {
    return { curSeqId: this.buffer.current, latestSeqId: this.buffer.latest };
  }

  private applyReady(): { cmd: number; error: unknown }[] {
    if (this.closed) return [];
    const { ready, missing } = this.buffer.take();
    const { waitingIds } = this.buffer;
    EduLogger.info(`[${this.tag}] [seqId] fetch bufferMap `, waitingIds, ' taskBuffer ', ready.length);
    if (missing) this.startSync(false);
    return ready.flatMap((entry) => {
      EduLogger.info('[seqId] data ', EduLogger.textOf(entry));
      try {
        applyEntry(this, entry);
        return [];
      } catch (error) {
        EduLogger.error(`[${this.tag}] [seqId] data failed `, entry.seqId, String(error));
        return [{ cmd: entry.cmd, error }];
      }
    });
  }

  private startSync(full: boolean): void {
    const done = () => EduLogger.warn('[seqId] syncData success', this.buffer.current, this.buffer.latest);
    const failed = () =>
      EduLogger.warn('[seqId] syncData missingSeqId failure', this.buffer.current, this.buffer.latest);
    this.syncData(full, AFTER_SYNC_MS).then(done, failed);
  }

  private async runSync(full: boolean): Promise<void> {
    this.syncingData = true;
    if (full) this.snapshotOwed = false;
    await (full ? this.syncFullSequence() : this.syncFromCurrentSequenceId());
    this.syncingData = false;
  }

  /** The messages themselves: a snapshot doesn't hold what was said meanwhile. */
  private async catchUp(): Promise<boolean> {
    for (let attempt = 0; attempt < SYNC_ATTEMPTS && !this.closed; attempt++) {
      try {
        await this.fetchMissed();
        EduLogger.warn(`[EDU-STATE] [${this.tag}] [seqId] res syncSequence done`);
        return true;
      } catch (error) {
        EduLogger.warn('syncSequence ', String(error));
      }
    }
    return false;
  }

  private async fetchMissed(): Promise<void> {
    const { current, latest } = this.buffer;
    if (latest - (current ?? 0) > MAX_GAP) throw new GenericError('too many messages are missing');
    const { list } = await this.syncSequence(this.roomManager.rawRoomUuid, current);
    for (const { sequence: seqId, cmd, data } of list) this.appendBuffer({ seqId, cmd, data });
    if (this.buffer.blocked) throw new GenericError('the service lacks the missing messages as well');
  }

  /** Up to three attempts at once and, if they fail, one more round later. True = it came. */
  private async fetchSnapshot(final: boolean): Promise<boolean> {
    for (let attempt = 0; attempt < SYNC_ATTEMPTS && !this.closed; attempt++) {
      try {
        const { seq, ...data } = await this.roomManager.apiService.syncSnapShot(this.roomManager.rawRoomUuid);
        this.buffer.append({ seqId: seq, cmd: initState, data }, final);
        EduLogger.info(`[${this.tag}] [seqId] : ${seq} syncFullSequences data succeed`);
        return true;
      } catch (error) {
        EduLogger.warn('syncFullSequences ', GenericErrorWrapper(error).message, error);
        if (attempt === SYNC_ATTEMPTS - 1 && isFinal(error)) this.giveUp(error);
      }
    }
    if (!this.closed) this.retryTimer ??= setTimeout(() => void this.retrySnapshot(final), SNAPSHOT_RETRY_MS);
    return false;
  }

  private giveUp({ message, replyCode }: SceneRefusal): void {
    if (this.closed) return;
    this.close();
    this.fire('room-lost', { error: new GenericError({ message }, { errCode: String(replyCode) }) });
  }

  /** The timer's handle stays until the end, so that a retry makes no further one. */
  private async retrySnapshot(final: boolean): Promise<void> {
    const came = (final && (await this.catchUp())) || (await this.fetchSnapshot(final));
    this.retryTimer = undefined;
    EduLogger.info(`[${this.tag}] [seqId] retryTimer ${came ? 'success' : 'failure'}`);
    // In a quiet class no message would come to apply it. A failure waits for one: then it pays again.
    if (came) this.asyncBatchUpdateData(AFTER_SYNC_MS);
    else this.snapshotOwed = true;
  }

  private dropRetry(): void {
    clearTimeout(this.retryTimer);
    this.retryTimer = undefined;
  }
}
