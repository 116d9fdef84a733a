/*
 * Ties a chunk download to a task that settles with the file's Blob or an error. Each transfer
 * fetches a new index, passes it to the manager and starts the queues. The manager's events then
 * settle the task: finished joins the chunks, while error and notExist reject.
 */
import { DownloadMediaError } from '../foundation/error-codes';
import { RtmFailureError } from '../foundation/errors';
import type { ChunkDownloadManager } from './chunk-download-manager';
import type { DownloadIndex } from './file-index';
import { MediaTask, type TaskFailures } from './media-task';

const FAILURES: TaskFailures = {
  direction: 'download',
  canceledText: 'Downloading canceled',
  failure: DownloadMediaError.DOWNLOAD_MEDIA_ERR_FAILURE,
  timeout: DownloadMediaError.DOWNLOAD_MEDIA_ERR_TIMEOUT,
  interrupted: DownloadMediaError.DOWNLOAD_MEDIA_ERR_INTERRUPTED,
};

export class DownloadTask extends MediaTask<Blob, ChunkDownloadManager> {
  constructor(
    manager: ChunkDownloadManager,
    private readonly fetcher: () => Promise<DownloadIndex>,
    cancelSignal?: AbortSignal,
  ) {
    super(manager, FAILURES, cancelSignal);
    manager
      .on('finished', () => this.finish())
      .on('error', (error, index) => this.reject(index === undefined ? error : chunkFailure(index, error)))
      .on('notExist', () =>
        this.reject(
          new RtmFailureError('download file not found', DownloadMediaError.DOWNLOAD_MEDIA_ERR_NOT_EXIST),
        ),
      );
  }

  protected async transfer(signal: AbortSignal): Promise<void> {
    const { manager } = this;
    const answer = await this.fetcher();
    // The run may have ended during the fetch, and its answer must not replace the lists of a
    // later one.
    if (signal.aborted) return;
    // Chunks kept from an earlier run were cut by the earlier unit, so their numbers would not fit
    // another one.
    if (manager.retUnit !== undefined && manager.retUnit !== answer.unit)
      throw new RtmFailureError('download unit is different, reject to continue', FAILURES.failure);
    manager.setInfoByResponse(answer);
    manager.downloadChunks();
  }

  private finish(): void {
    // getPayload throws when the sizes don't add up, and here that becomes a rejection of the
    // task.
    try {
      this.resolve(this.manager.getPayload());
    } catch (error) {
      this.reject(error);
    }
  }
}

const chunkFailure = (index: number, originalError: unknown) =>
  new RtmFailureError(['download file file, index %d', index], { code: FAILURES.failure, originalError });
