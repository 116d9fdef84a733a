/*
 * Uploads a file as numbered chunks, handing waiting chunks to free servers until none is left.
 * Each ended request leads to another round of handing out, at once after a success and after a
 * pause following a failure. Flags on chunks and servers show what is under way, and a stop resets
 * them so that the next run resends what was cut off. initChunks must have finished and servers
 * must have been added before uploadToServers can send anything. Afterwards getUploadServerIPs
 * tells where each chunk went.
 */
import { chunkBytes, chunkCountOf, ChunkPath } from '../../wire/rtm';
import { UploadMediaError } from '../foundation/error-codes';
import {
  RtmAssertionError,
  type RtmError,
  RtmFailureError,
  RtmInvalidArgumentError,
  RtmTimeoutError,
  RtmUnexpectedError,
} from '../foundation/errors';
import type { Logger } from '../foundation/logger';
import { type Bytes, intToIPv4, sha1Base64 } from './bytes';
import { ChunkManager, type EdgeAccess, type TransferHandler } from './chunk-manager';
import { postRequest, statusOf } from './post-request';

/** After a failed request, and before the next look for a usable server. */
const PAUSE_MS = 1000;

interface UploadInfo extends EdgeAccess {
  /** The file's SHA-256, in base64 without padding. */
  hashStr: string;
  file: Bytes;
}

interface Chunk {
  index: number;
  payload: Bytes;
  sha1: string;
  /** On its way, or there. */
  processed: boolean;
  /**
   * The server that took the chunk. Once set it survives a stop, so the chunk is not sent again.
   */
  uploadedTo?: number;
}

interface Server {
  ip: number;
  isUploading: boolean;
  successCount: number;
  failureCount: number;
}

/** Spreads the chunks of a file over the servers, one chunk at a time on each. */
export class ChunkUploadManager extends ChunkManager<UploadInfo> {
  /** 0 until the chunks are cut. */
  unit = 0;
  private chunks: Chunk[] = [];
  private readonly servers = new Map<number, Server>();
  /** Waits for a failing server in which no other one was at work. */
  private totalFailures = 0;
  private isWaiting = false;

  constructor(metaInfo: UploadInfo, transHandler: TransferHandler, logger: Logger) {
    super('ChunkUploadManager', metaInfo, metaInfo.file.length, transHandler, logger);
    if (!metaInfo.file.length)
      throw new RtmInvalidArgumentError(
        'file not found or is empty',
        UploadMediaError.UPLOAD_MEDIA_ERR_INVALID_ARGUMENT,
      );
  }

  override stop(): void {
    super.stop();
    // The stop also cancels the pending pause that would have cleared this flag. Left set, it
    // would keep the next run from ever waiting for a server.
    this.isWaiting = false;
    for (const chunk of this.chunks) chunk.processed = chunk.uploadedTo !== undefined;
    for (const server of this.servers.values()) server.isUploading = false;
  }

  async initChunks(unit: number): Promise<void> {
    if (this.unit) throw new RtmAssertionError('cannot re-initialize');
    if (unit < 1)
      throw new RtmFailureError('The service named no chunk unit', UploadMediaError.UPLOAD_MEDIA_ERR_FAILURE);
    // Set before the first wait, so a second call fails even while the digests are still being
    // computed. A refused unit leaves it at 0, and another call stays possible.
    this.unit = unit;
    const payloads = this.sliceFile(unit, this.metaInfo.file);
    this.chunks = await Promise.all(
      payloads.map(async (payload, index) => ({
        index,
        payload,
        sha1: await sha1Base64(payload),
        processed: false,
      })),
    );
    this.log('upload chunks initialized');
  }

  addServers(ips: number[]): void {
    for (const ip of ips) {
      const known = this.servers.get(ip);
      // A server named again gets a fresh start. Address 0 stands for none and is passed over
      // below.
      if (known) known.failureCount = 0;
      if (known || !ip) continue;
      this.log(`server ${intToIPv4(ip)} added`);
      this.servers.set(ip, { ip, isUploading: false, successCount: 0, failureCount: 0 });
    }
  }

  /** Gives waiting chunks to free servers. Runs again whenever a request has ended. */
  uploadToServers(): void {
    // A listener to the progress or error event may have ended the run just before this call.
    if (this.signal.aborted) return;
    const left = this.chunks.filter(({ uploadedTo }) => uploadedTo === undefined);
    if (!left.length) {
      this.log('chunks uploaded');
      return void this.emit('finished');
    }
    const waiting = left.filter(({ processed }) => !processed);
    if (!waiting.length) this.log(`${left.length} chunks left uploading`);
    for (const chunk of waiting) {
      // upload marks its chunk before its first wait, so the second turn of this loop already sees
      // a chunk under way and leaves.
      if (this.singleThread && left.some(({ processed }) => processed)) return;
      const server = this.bestServer();
      // The best free server has the fewest failures, so if it has two, the other free ones have
      // at least as many. No server at all means that none is free.
      if (!server || server.failureCount > 1) return this.waitForServer(server);
      void this.upload(chunk, server);
    }
  }

  /**
   * Gives one address per chunk, in chunk order, and throws if a chunk is still without one.
   */
  getUploadServerIPs(): number[] {
    return this.chunks.map(({ uploadedTo }) => {
      if (uploadedTo !== undefined) return uploadedTo;
      throw new RtmAssertionError('some chunks not uploaded, cannot get upload server ips');
    });
  }

  protected overflowError(): RtmError {
    return new RtmUnexpectedError('Invalid upload size', UploadMediaError.UPLOAD_MEDIA_ERR_FAILURE);
  }

  private sliceFile(unit: number, file: Bytes): Bytes[] {
    const size = chunkBytes(unit);
    const length = chunkCountOf(file.length, unit);
    this.log(`chunks split into ${length}`);
    // The payloads are views that share the file's memory, so the file must not change between the
    // digests and the last request. The last view may be shorter: 10 bytes in pieces of 4 give 4,
    // 4 and 2.
    return Array.from({ length }, (_, index) => file.subarray(index * size, (index + 1) * size));
  }

  /**
   * Free servers with fewer failures come first, and among equals the one with fewer successes,
   * which spreads the load.
   */
  private bestServer(): Server | undefined {
    return [...this.servers.values()]
      .filter(({ isUploading }) => !isUploading)
      .sort((a, b) => a.failureCount - b.failureCount || a.successCount - b.successCount)[0];
  }

  /** While a server is busy there is no reason to give up: it may be slow, and the watchdog sees to that. */
  private waitForServer(failing?: Server): void {
    // Several ended requests can come here during one pause, and one timer is enough for them.
    if (this.isWaiting) return;
    this.isWaiting = true;
    this.log('Upload server not available, waiting');
    this.emit('serverUsedUp');
    this.after(PAUSE_MS, () => {
      this.isWaiting = false;
      if (failing) {
        const isAnyBusy = [...this.servers.values()].some(({ isUploading }) => isUploading);
        // Counts only when no server is busy, and compares before it adds. With 6 chunks the limit
        // is 12, so 13 such waits pass and the 14th gives up.
        if (!isAnyBusy && this.totalFailures++ > 2 * this.chunks.length) return void this.emit('error');
        // Clears the count so that the server may be tried again after the pause.
        failing.failureCount = 0;
      }
      this.uploadToServers();
    });
  }

  private async upload(chunk: Chunk, server: Server): Promise<void> {
    const { signal } = this;
    // Must happen before the first wait, or the loop in uploadToServers would give out the same
    // chunk or server twice.
    chunk.processed = server.isUploading = true;
    this.log(`uploading chunk ${chunk.index} to server ${intToIPv4(server.ip)}`);
    try {
      await this.postChunk(chunk, this.getUploadUrl(server.ip));
    } catch (error) {
      // After a stop the flags have been reset and may already belong to the next run, so a late
      // outcome must not touch them.
      if (!signal.aborted) this.onFailure(chunk, server, error);
      return;
    }
    // Stands outside the try, so an exception thrown while handling success isn't taken for a
    // failed request.
    if (!signal.aborted) this.onSuccess(chunk, server);
  }

  private onSuccess(chunk: Chunk, server: Server): void {
    chunk.uploadedTo = server.ip;
    server.isUploading = false;
    server.successCount++;
    this.log(`upload chunk ${chunk.index} successfully`);
    // Progress comes before the next round, so the full size is reported before finished is
    // emitted.
    this.updateProgress(chunk.payload.length);
    this.uploadToServers();
  }

  private onFailure(chunk: Chunk, server: Server, error: unknown): void {
    chunk.processed = server.isUploading = false;
    // A timeout is not held against the server: it ends the run, and the first one switches to
    // single-thread mode. Unlike in a download, a 504 counts as one straight away.
    if (error instanceof RtmTimeoutError || statusOf(error) === 504)
      return this.onRequestTimeout('upload', chunk.index);
    this.metaInfo.isAreaCN = false;
    server.failureCount++;
    this.after(PAUSE_MS, () => this.uploadToServers());
  }

  private getUploadUrl(ip: number): string {
    return this.urlOf(ip, ChunkPath.upload);
  }

  private async postChunk({ index, payload, sha1 }: Chunk, url: string): Promise<void> {
    const { hashStr: hash, ticket, instance, loginOpt } = this.metaInfo;
    const body = new FormData();
    body.set('parameter', JSON.stringify({ index, hash, sha1, unit: this.unit, ticket, instance, loginOpt }));
    body.set('payload', new Blob([payload]));
    const { status } = await postRequest(url, {
      body,
      headers: { Accept: 'application/json' },
      ...this.requestLimits,
    });
    // Other statuses, even 200, count as a failed try.
    if (status !== 201) throw new RtmFailureError(`uploading chunk ${index} failed`);
  }
}
