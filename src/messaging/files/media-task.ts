import { RtmCanceledError, RtmError, RtmFailureError, RtmTimeoutError } from '../foundation/errors';
import type { ChunkManager } from './chunk-manager';

/** How the failures of one direction are called. */
export interface TaskFailures {
  direction: 'upload' | 'download';
  canceledText: string;
  failure: number;
  timeout: number;
  interrupted: number;
}

/** One transfer, from its place in the queue to its result, through every lost connection. */
export abstract class MediaTask<R = unknown, M extends ChunkManager = ChunkManager> {
  readonly result: Promise<R>;
  private settle!: { resolve(result: R): void; reject(error: RtmError): void };
  private readonly ended = new AbortController();

  constructor(
    protected readonly manager: M,
    private readonly failures: TaskFailures,
    cancelSignal?: AbortSignal,
  ) {
    this.result = new Promise((resolve, reject) => (this.settle = { resolve, reject }));
    const { direction, canceledText, timeout } = failures;
    manager
      .on('multiTimeOut', () => this.run())
      .on('timedOut', () => this.reject(new RtmTimeoutError(`${direction} timed out`, timeout)));
    const cancel = () => this.cancel(canceledText);
    if (cancelSignal?.aborted) cancel();
    else cancelSignal?.addEventListener('abort', cancel, { signal: this.ended.signal });
  }

  /** Its turn has come. Without a connection it waits for `run`, as long as the watchdog lets it. */
  start(isConnected: boolean): void {
    if (this.hasEnded) return;
    this.manager.watch();
    if (isConnected) this.run();
  }

  /** Asks anew where the chunks are, and moves those that are left. */
  run(): void {
    if (this.hasEnded) return;
    const signal = this.manager.beginRun();
    this.during(signal, () => this.transfer(signal));
  }

  pause(): void {
    this.manager.stop();
  }

  cancel(text: string): void {
    this.reject(new RtmCanceledError(text, this.failures.interrupted));
  }

  protected get hasEnded(): boolean {
    return this.ended.signal.aborted;
  }

  protected abstract transfer(signal: AbortSignal): Promise<void>;

  /** A failing step fails the task, unless its run is over: then the next run takes the step again. */
  protected during(signal: AbortSignal, step: () => Promise<void>): void {
    step().catch((error: unknown) => {
      if (!signal.aborted) this.reject(error);
    });
  }

  protected resolve(result: R): void {
    this.end();
    this.settle.resolve(result);
  }

  protected reject(error: unknown): void {
    const { direction, failure: code } = this.failures;
    this.end();
    this.settle.reject(
      error instanceof RtmError
        ? error
        : new RtmFailureError(`${direction} error`, { code, originalError: error }),
    );
  }

  private end(): void {
    this.ended.abort();
    this.manager.close();
  }
}
