import { fromEvent, type Subscription, takeUntil, timer } from 'rxjs';
import { hosts } from '../../wire/settings';
import { RtmComponent } from '../foundation/component';
import type { RtmError } from '../foundation/errors';
import type { Logger } from '../foundation/logger';
import type { AuthInfo } from '../session/session';
import { intToIPv4 } from './bytes';

/** For one request among several. */
const REQUEST_MS = 30_000;
/** For a request that has a slow line to itself. */
const SINGLE_REQUEST_MS = 120_000;
/** A transfer that gains no byte for so long has failed, whatever it waits for. */
const WATCHDOG_MS = 120_000;

export interface TransferHandler {
  cancelSignal?: AbortSignal;
  /** In bytes. */
  onOperationProgress?(progress: { totalSize: number; currentSize: number }): void;
}

/** What every request to a chunk server says about its sender. */
export interface EdgeAccess extends Pick<AuthInfo, 'ticket' | 'isAreaCN'> {
  instance: string;
  loginOpt: string;
}

interface TransferEvents {
  finished: [];
  /** An upload that gives up on its servers names no error. */
  error: [error?: unknown, chunkIndex?: number];
  timedOut: [];
  /** Several requests at once were too much for the line: stopped, to go on with one at a time. */
  multiTimeOut: [];
  notExist: [];
  serverUsedUp: [];
}

/**
 * What upload and download have in common. A transfer is made of runs: `stop` ends all requests and
 * waits of one, and the next goes on with the chunks that are left.
 */
export abstract class ChunkManager<M extends EdgeAccess = EdgeAccess> extends RtmComponent<TransferEvents> {
  protected singleThread = false;
  private abortController = new AbortController();
  private transferredSize = 0;
  private hasReported = false;
  private watchdog?: Subscription;

  constructor(
    name: string,
    protected readonly metaInfo: M,
    private readonly totalSize: number,
    private readonly transHandler: TransferHandler,
    logger: Logger,
  ) {
    super(logger, name);
  }

  /** The signal fires when this run is over. */
  beginRun(): AbortSignal {
    this.stop();
    this.abortController = new AbortController();
    return this.signal;
  }

  stop(): void {
    this.abortController.abort();
  }

  close(): void {
    this.removeAllListeners();
    this.stop();
    this.watchdog?.unsubscribe();
  }

  /** Starts the watchdog anew. It runs on between two runs. */
  watch(): void {
    this.watchdog?.unsubscribe();
    this.watchdog = timer(WATCHDOG_MS).subscribe(() => this.emit('timedOut'));
  }

  /** Without `bytes` the whole file is done. */
  updateProgress(bytes = this.totalSize - this.transferredSize): void {
    const { totalSize } = this;
    const currentSize = this.transferredSize + bytes;
    if (currentSize > totalSize) return this.onOverflow();
    if (!bytes && this.hasReported) return;
    this.transferredSize = currentSize;
    this.hasReported = true;
    this.watch();
    try {
      this.transHandler.onOperationProgress?.({ totalSize, currentSize });
    } catch (error) {
      this.logError('onOperationProgress failed', error);
    }
  }

  /** Calls back after a time, unless the run is over by then. */
  after(ms: number, callback: () => void): void {
    if (!this.signal.aborted)
      timer(ms)
        .pipe(takeUntil(fromEvent(this.signal, 'abort')))
        .subscribe(callback);
  }

  protected abstract overflowError(): RtmError;

  /** Of the present run. Take it before a wait: afterwards it may be another run's. */
  protected get signal(): AbortSignal {
    return this.abortController.signal;
  }

  protected get requestLimits(): { timeout: number; signal: AbortSignal } {
    return { timeout: this.singleThread ? SINGLE_REQUEST_MS : REQUEST_MS, signal: this.signal };
  }

  protected urlOf(ip: number, path: string): string {
    return hosts.chunkServer(intToIPv4(ip), this.metaInfo.isAreaCN) + path;
  }

  protected onRequestTimeout(direction: 'upload' | 'download', index: number): void {
    this.stop();
    if (this.singleThread) return void this.emit('timedOut');
    this.warn(`${index} ${direction} timed out after ${REQUEST_MS}, retrying use single thread`);
    this.singleThread = true;
    this.emit('multiTimeOut');
  }

  private onOverflow(): void {
    const error = this.overflowError();
    this.warn(`${error.message}, overflowed`);
    this.emit('error', error);
  }
}
