/*
 * Downloads a file as numbered chunks and joins them into a Blob. The index answer is turned from
 * servers by chunk into chunks by server, and one queue per server then works at the same time as
 * the others, or one after another in single-thread mode. A chunk that fails on its own server
 * moves on to its backups. Chunks already fetched outlive a stopped run, so the next run asks for
 * the rest. setInfoByResponse must come before downloadChunks, and getPayload after the finished
 * event.
 */
import { chunkCountOf, ChunkPath } from '../../wire/rtm';
import { DownloadMediaError } from '../foundation/error-codes';
import {
  RtmAssertionError,
  type RtmError,
  RtmFailureError,
  RtmTimeoutError,
  RtmUnexpectedError,
} from '../foundation/errors';
import type { Logger } from '../foundation/logger';
import { base64NoPadding, type Bytes, bytesToHex, hexToBytes, intToIPv4, mimeTypeFromMagic } from './bytes';
import { ChunkManager, type EdgeAccess, type TransferHandler } from './chunk-manager';
import type { DownloadIndex } from './file-index';
import type { StoredFile } from './media-id';
import { postRequest, statusOf } from './post-request';

/** Tries for one chunk on its own server, and on its second backup. The first backup gets one. */
const TRIES = 3;

const FAILURE = DownloadMediaError.DOWNLOAD_MEDIA_ERR_FAILURE;

/** The chunks that each server has, in rising order. */
type Holdings = Map<number, number[]>;

/** Fetches the chunks of a file, one at a time from each server, and joins them. */
export class ChunkDownloadManager extends ChunkManager<EdgeAccess & StoredFile> {
  /** The unit of the service's answer, once there is one. */
  retUnit?: number;
  private readonly chunkCount: number;
  private readonly chunks = new Map<number, Bytes>();
  private serverToIndices: Holdings = new Map();
  private backupToIndices: Holdings = new Map();
  private indexToBackupServers: number[][] = [];
  /** The last request in each backup's queue. */
  private readonly busyBackupServers = new Map<number, Promise<unknown>>();
  /**
   * Keeps two queues from fetching the same chunk when several servers hold it.
   */
  private readonly downloadingChunks = new Set<number>();

  constructor(metaInfo: EdgeAccess & StoredFile, transHandler: TransferHandler, logger: Logger) {
    super('ChunkDownloadManager', metaInfo, metaInfo.size, transHandler, logger);
    if (!metaInfo.size) throw new RtmAssertionError('size cannot be 0');
    this.chunkCount = chunkCountOf(metaInfo.size, metaInfo.unit);
  }

  /**
   * Chunks cut off by the stop must leave this set, or the next run would skip them as still
   * downloading. Finished chunks stay in their own map.
   */
  override stop(): void {
    super.stop();
    this.downloadingChunks.clear();
  }

  setInfoByResponse({ serverList, backupList, unit }: DownloadIndex): void {
    const { chunkCount: length } = this;
    if (serverList.length < length && backupList.length < length)
      throw new RtmAssertionError('servers is not enough');
    // The first call reports 0 bytes and starts the watchdog. In a later run it does nothing, so
    // progress doesn't fall back.
    this.updateProgress(0);
    // A chunk without a server stands under 0, and so comes to its backups.
    const servers = Array.from({ length }, (_, index) =>
      serverList[index]?.length ? serverList[index] : [0],
    );
    // Drops repeats and zeros but keeps the order, which decides the first and second backup: [0,
    // 5, 5, 6] becomes [5, 6].
    const backups = servers.map((_, index) => [...new Set(backupList[index])].filter(Boolean));
    if (servers.some((ips, index) => !ips.some(Boolean) && !backups[index]!.length))
      throw new RtmFailureError('Not enough servers to download', FAILURE);
    this.serverToIndices = holdingsOf(servers);
    this.backupToIndices = holdingsOf(backups);
    this.indexToBackupServers = backups;
    this.retUnit = unit;
  }

  /**
   * If no chunk has a server of its own, the backups become the main queues and there is nothing
   * further to fall back on. Otherwise chunks under server 0 fail there without a request and go
   * on to their backups.
   */
  downloadChunks(): void {
    const hasServer = [...this.serverToIndices.keys()].some(Boolean);
    void this.serversDownload(hasServer ? this.serverToIndices : this.backupToIndices, hasServer);
  }

  /**
   * A missing chunk counts as empty, so the size check catches it before a Blob with a gap is
   * made.
   */
  getPayload(): Blob {
    const chunks = Array.from(
      { length: this.chunkCount },
      (_, index) => this.chunks.get(index) ?? new Uint8Array(),
    );
    if (chunks.reduce((sum, { length }) => sum + length, 0) !== this.metaInfo.size)
      throw new RtmAssertionError('invalid chunks total size');
    // A file that begins with the bytes 50 4B 03 04 gets the key "504B0304" and so
    // application/zip.
    return new Blob(chunks, { type: mimeTypeFromMagic(bytesToHex(chunks[0]!.subarray(0, 4)).toUpperCase()) });
  }

  protected overflowError(): RtmError {
    return new RtmUnexpectedError('Invalid download size', FAILURE);
  }

  private async serversDownload(servers: Holdings, useBackups: boolean): Promise<void> {
    const { signal } = this;
    const queues: Promise<void>[] = [];
    for (const [server, queue] of servers) {
      queues.push(this.postDownloadRequest(server, queue, useBackups, signal));
      // In single-thread mode a queue must end before the next one starts, which leaves the line
      // to one request.
      if (this.singleThread) await queues.at(-1);
    }
    // A queue may have skipped a chunk that another is still fetching, so the file is complete
    // only when all queues have ended. Failures are handled inside the queues and don't reject
    // here.
    await Promise.all(queues);
    if (signal.aborted) return;
    this.log('chunks all download');
    this.emit('finished');
  }

  /** Works through the chunks of one server. A chunk that can't be had ends the run. */
  private async postDownloadRequest(
    server: number,
    queue: number[],
    useBackups: boolean,
    signal: AbortSignal,
  ): Promise<void> {
    for (const index of queue) {
      if (signal.aborted) return;
      if (this.chunks.has(index) || this.downloadingChunks.has(index)) {
        this.log(
          `${index} already ${this.chunks.has(index) ? 'downloaded, do next' : 'downloading, return'}`,
        );
        continue;
      }
      this.downloadingChunks.add(index);
      try {
        const bytes = await this.fetchChunk(index, server, useBackups, signal);
        // A result that arrives after the stop is dropped, since a later run may be fetching the
        // same chunk by now.
        if (!signal.aborted) this.store(index, bytes);
      } catch (error) {
        if (!signal.aborted) this.onFailure(index, error);
      }
    }
    this.log(`${intToIPv4(server)} download finished`);
  }

  /**
   * Goes through a fixed list of tries until one succeeds. With server 1 and backups 2 and 3 the
   * list is 1, 1, 1, 2, 3, 3, 3. A missing backup leaves undefined in the list, which ends the
   * tries with the last error.
   */
  private async fetchChunk(
    index: number,
    server: number,
    useBackups: boolean,
    signal: AbortSignal,
  ): Promise<Bytes> {
    const [first, second] = useBackups ? this.indexToBackupServers[index]! : [];
    const tries = [
      ...Array<number>(TRIES).fill(server),
      first,
      ...Array<number | undefined>(TRIES).fill(second),
    ];
    for (let failures = 0; ; failures++) {
      const request = () => this.requestChunk(tries[failures]!, index, signal);
      try {
        // The await keeps a rejection inside this try. The chunk's own server needs no turn, as
        // its queue asks for one chunk at a time, but queues of different servers can meet at the
        // same backup.
        return await (failures < TRIES ? request() : this.inTurn(tries[failures]!, request));
      } catch (error) {
        // A timeout goes up at once instead of on to the next server, because it makes onFailure
        // end the run and switch to single-thread mode.
        if (signal.aborted || error instanceof RtmTimeoutError) throw error;
        this.metaInfo.isAreaCN = false;
        // From the third failure on, status 504 counts as a timeout. The first two are retried
        // like other errors.
        if (failures + 1 >= TRIES && statusOf(error) === 504)
          throw new RtmTimeoutError('download server timed out', { serverCode: 504 });
        const next = tries[failures + 1];
        if (next === undefined) throw error;
        const backup = `using backup${next === first ? '' : ' 1'}: ${next}`;
        // Server 0 stands for no server, so its repeats are not logged.
        if (next) this.warn(`${index} download failed, ${next === server ? 'retrying' : backup}`, error);
      }
    }
  }

  /** A backup serves one chunk at a time. */
  private inTurn(backup: number, request: () => Promise<Bytes>): Promise<Bytes> {
    // Passing the request for both outcomes lets the queue go on after a failed turn.
    const turn = (this.busyBackupServers.get(backup) ?? Promise.resolve()).then(request, request);
    this.busyBackupServers.set(backup, turn);
    return turn;
  }

  private async requestChunk(ip: number, index: number, signal: AbortSignal): Promise<Bytes> {
    // As the method is async, this becomes a rejection, which fetchChunk counts as a failed try.
    if (!ip) throw new RtmAssertionError('Invalid serverIp');
    const { hashHexStr, instance, loginOpt, ticket } = this.metaInfo;
    const hash = base64NoPadding(hexToBytes(hashHexStr));
    const body = new FormData();
    body.set('parameter', JSON.stringify({ hash, unit: this.retUnit, instance, loginOpt, ticket, index }));
    // The run's own signal comes last and replaces the one in requestLimits. A request that waited
    // for its turn may start when another run is already the present one.
    const options = { body, ...this.requestLimits, signal };
    return (await postRequest(this.getDownloadUrl(ip), options, { useBinaryResponse: true })).responseData!;
  }

  private getDownloadUrl(ip: number): string {
    return this.urlOf(ip, ChunkPath.download);
  }

  private store(index: number, bytes: Bytes): void {
    this.downloadingChunks.delete(index);
    this.chunks.set(index, bytes);
    this.log(`chunk ${index} downloaded`);
    this.updateProgress(bytes.length);
  }

  /**
   * Stops the run before it emits, so that the other queues neither store nor report anything
   * afterwards.
   */
  private onFailure(index: number, error: unknown): void {
    if (error instanceof RtmTimeoutError) return this.onRequestTimeout('download', index);
    this.stop();
    if (statusOf(error) === 404) this.emit('notExist');
    else this.emit('error', error, index);
  }
}

/**
 * Turns the lists around: [[1], [1, 2]] becomes 1 → [0, 1] and 2 → [1]. The set keeps a server
 * named twice for a chunk from getting it twice.
 */
function holdingsOf(serversByChunk: number[][]): Holdings {
  const holdings: Holdings = new Map();
  serversByChunk.forEach((ips, index) => {
    for (const ip of new Set(ips)) holdings.set(ip, [...(holdings.get(ip) ?? []), index]);
  });
  return holdings;
}
