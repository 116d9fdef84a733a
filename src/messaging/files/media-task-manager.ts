/*
 * Queues uploads and downloads together and runs one at a time. A new transfer is admitted,
 * wrapped in a task and put in the waiting set; once the running slot is free the oldest moves
 * into it, and a settled result frees the slot for the next. Connection states run or pause the
 * task in the slot, or cancel everything. Credentials must be set before a transfer is added, and
 * later ones don't reach tasks already built.
 */
import { RtmComponent } from '../foundation/component';
import { DownloadMediaError, UploadMediaError } from '../foundation/error-codes';
import { RtmAssertionError, RtmLimitExceededError } from '../foundation/errors';
import type { Logger } from '../foundation/logger';
import type { ConnectionState } from '../foundation/states';
import type { AuthInfo } from '../session/session';
import { base64NoPadding, type Bytes } from './bytes';
import { ChunkDownloadManager } from './chunk-download-manager';
import type { EdgeAccess, TransferHandler } from './chunk-manager';
import { ChunkUploadManager } from './chunk-upload-manager';
import { DownloadTask } from './download-task';
import type { DownloadIndex } from './file-index';
import type { StoredFile } from './media-id';
import type { MediaTask } from './media-task';
import { type UploadIndex, UploadTask } from './upload-task';

/** Runs the transfers of one client one after the other, and only while it is connected. */
export class MediaTaskManager extends RtmComponent<{ connectionStateChanged: [state: ConnectionState] }> {
  /** The running one included. Each upload holds its file in memory. */
  static readonly MAX_PENDING_TASK_COUNT = 10;

  private authInfo?: AuthInfo;
  /** Those that wait, the oldest first. */
  private readonly mediaTasks = new Set<MediaTask>();
  private ongoingTask?: MediaTask;
  /**
   * False from the beginning, so a task queued before any state was reported runs at once.
   */
  private isPaused = false;

  constructor(logger: Logger) {
    super(logger, 'MediaTaskManager');
    this.on('connectionStateChanged', (state) => this.onStateChanged(state));
  }

  setAuthInfo(authInfo: AuthInfo): void {
    this.authInfo = authInfo;
  }

  addUploadTask(
    { file, hash }: { file: Bytes; hash: Bytes },
    index: UploadIndex,
    handler: TransferHandler,
  ): UploadTask['result'] {
    const access = this.admit('Upload', UploadMediaError.UPLOAD_MEDIA_ERR_CONCURRENCY_LIMIT_EXCEEDED);
    const manager = new ChunkUploadManager(
      { ...access, hashStr: base64NoPadding(hash), file },
      handler,
      this.logger,
    );
    return this.waitMediaTask(new UploadTask(manager, index, handler.cancelSignal));
  }

  addDownloadTask(
    file: StoredFile,
    fetcher: () => Promise<DownloadIndex>,
    handler: TransferHandler,
  ): Promise<Blob> {
    const access = this.admit('Download', DownloadMediaError.DOWNLOAD_MEDIA_ERR_CONCURRENCY_LIMIT_EXCEEDED);
    const manager = new ChunkDownloadManager({ ...access, ...file }, handler, this.logger);
    return this.waitMediaTask(new DownloadTask(manager, fetcher, handler.cancelSignal));
  }

  cancelTasks(): void {
    for (const task of [this.ongoingTask, ...this.mediaTasks])
      task?.cancel('User logged out or kicked off, media task canceled');
  }

  private admit(direction: 'Upload' | 'Download', code: number): EdgeAccess {
    if (!this.authInfo) throw new RtmAssertionError('session not found');
    // The running task has left the set, so the limit of 10 is reached with 9 waiting. Uploads and
    // downloads count together.
    if (this.mediaTasks.size >= MediaTaskManager.MAX_PENDING_TASK_COUNT - 1)
      throw new RtmLimitExceededError(`${direction} media failed, exceed max pending jobs`, code);
    const { ticket, instance, loginOpt, isAreaCN } = this.authInfo;
    return { ticket, instance: String(instance), loginOpt: String(loginOpt), isAreaCN };
  }

  private async waitMediaTask<R>(task: MediaTask<R>): Promise<R> {
    this.mediaTasks.add(task);
    this.processMediaTask();
    try {
      return await task.result;
    } finally {
      // A task cancelled while it waits is still in the set; one that ran has left it. The slot is
      // cleared by its holder alone, or else cancelling a waiting task would let two transfers run
      // at once.
      this.mediaTasks.delete(task);
      if (this.ongoingTask === task) this.ongoingTask = undefined;
      this.processMediaTask();
    }
  }

  private processMediaTask(): void {
    // A Set iterates in the order of insertion, so this is the oldest.
    const [next] = this.mediaTasks;
    if (this.ongoingTask || !next) return;
    this.mediaTasks.delete(next);
    // A task that ended before its turn takes the slot too: its `start` does nothing, and the
    // `finally` above frees the slot again.
    this.ongoingTask = next;
    next.start(!this.isPaused);
  }

  private onStateChanged(state: ConnectionState): void {
    this.isPaused = state !== 'CONNECTED';
    // For a task that got the slot during a pause this is its first run.
    if (state === 'CONNECTED') this.ongoingTask?.run();
    else if (state === 'RECONNECTING') this.ongoingTask?.pause();
    else this.cancelTasks();
  }
}
