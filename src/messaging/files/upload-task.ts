/*
 * Carries one upload through its runs. Each run asks the service where the chunks go, has the
 * chunk manager send them, registers the servers that took them and resolves with unit and zone;
 * if the first answer names a zone, the file is stored already and nothing is sent. `transfer`
 * looks at its signal after each await, because a pause or a newer run may have ended it
 * meanwhile.
 */
import type { FileUploadIndexFin, FileUploadIndexRet } from '../../wire/rtm';
import { UploadMediaError } from '../foundation/error-codes';
import { RtmFailureError } from '../foundation/errors';
import type { ChunkUploadManager } from './chunk-upload-manager';
import { MediaTask, type TaskFailures } from './media-task';

/** While servers are lacking the service is asked for more, but no more often than this. */
const REFETCH_MS = 5000;

const FAILURES: TaskFailures = {
  direction: 'upload',
  canceledText: 'Uploading canceled',
  failure: UploadMediaError.UPLOAD_MEDIA_ERR_FAILURE,
  timeout: UploadMediaError.UPLOAD_MEDIA_ERR_TIMEOUT,
  interrupted: UploadMediaError.UPLOAD_MEDIA_ERR_INTERRUPTED,
};

export interface UploadIndex {
  /** Where the chunks shall go, or where the file is already. */
  fetcher(): Promise<FileUploadIndexRet | FileUploadIndexFin>;
  /** Tells where each chunk went. */
  setter(unit: number, servers: number[]): Promise<FileUploadIndexFin>;
}

export class UploadTask extends MediaTask<{ retUnit: number; zone: number }, ChunkUploadManager> {
  /**
   * Kept across runs: a later run awaits the same promise, so the chunks are set up once even if
   * the first run was cut off during it.
   */
  private preparation?: Promise<void>;

  constructor(
    manager: ChunkUploadManager,
    private readonly index: UploadIndex,
    cancelSignal?: AbortSignal,
  ) {
    super(manager, FAILURES, cancelSignal);
    manager.on('error', (error) => this.reject(error));
  }

  protected async transfer(signal: AbortSignal): Promise<void> {
    const { manager } = this;
    const answer = await this.index.fetcher();
    if (signal.aborted) return;
    if ('zone' in answer) return this.skip(answer);
    // A manager that holds a unit from an earlier run can't go on under another: 32 and then 33
    // fails the task.
    if (manager.unit && manager.unit !== answer.unit)
      throw new RtmFailureError('upload unit is different, reject to continue', FAILURES.failure);
    manager.addServers(answer.servers);
    await (this.preparation ??= manager.initChunks(answer.unit));
    if (signal.aborted) return;
    manager.log('chunks initialization promise resolved');
    // After the last check of the signal, as an aborted one would no longer remove these
    // listeners, and before the sending, so that no event is missed.
    this.listen(signal);
    manager.updateProgress(0);
    manager.uploadToServers();
  }

  private skip({ unit, zone }: FileUploadIndexFin): void {
    this.manager.log('file already exists, skipping upload');
    this.manager.updateProgress();
    this.resolve({ retUnit: unit, zone });
  }

  /** For one run. */
  private listen(signal: AbortSignal): void {
    const { manager } = this;
    const register = () => this.during(signal, () => this.register());
    const refetchLater = () =>
      manager.after(REFETCH_MS, () => {
        // Listens again only now, so events during the 5000 ms cause no further request. It comes
        // before the request, so that one raised meanwhile is heard. A failed request is logged
        // and doesn't end the task.
        manager.once('serverUsedUp', refetchLater);
        this.refetch().catch((error: unknown) => manager.warn('No further upload servers', error));
      });
    manager.once('finished', register).once('serverUsedUp', refetchLater);
    // Without this, listeners of an ended run would stay, and `finished` would register the file
    // once for each run.
    signal.addEventListener('abort', () =>
      manager.off('finished', register).off('serverUsedUp', refetchLater),
    );
  }

  private async refetch(): Promise<void> {
    const answer = await this.index.fetcher();
    // Only an answer that still wants chunks has `servers`.
    if ('servers' in answer) this.manager.addServers(answer.servers);
    // Somebody else has stored the same file in the meantime.
    else if (!this.hasEnded) this.skip(answer);
  }

  private async register(): Promise<void> {
    const { unit, zone } = await this.index.setter(this.manager.unit, this.manager.getUploadServerIPs());
    this.resolve({ retUnit: unit, zone });
  }
}
