import { steadyNow } from '../../base/steady-now';
import type { ConversionProgress, ConversionStatus } from '../../wire/conversion';
import { scenesOf, type ConvertedFile } from '../../wire/resources';
import { hosts } from '../../wire/settings';

/** Ms between two questions. */
const ASK_EVERY_MS = 1000;
/** Ms for one answer. */
const ANSWER_MS = 10_000;
/** Ms without any answer: long enough for a restart of the service or a change of network. */
const UNREACHABLE_MS = 30_000;
/** Ms with the same answer. The service ends its own tasks much sooner, but one may wait behind others. */
const STANDSTILL_MS = 30 * 60_000;

export enum PPTKind {
  Dynamic = 'dynamic',
  Static = 'static',
}

export enum PPTTaskStatus {
  Waiting = 'waiting',
  Converting = 'converting',
  Finished = 'finished',
  Fail = 'failed',
}

export enum PPTTaskStep {
  /** The file is being opened; the number of pages isn't known yet. */
  Extracting = 'extracting',
  ConvertingPages = 'converting-pages',
  Packaging = 'packaging',
}

interface PPTTaskProgress {
  status: PPTTaskStatus;
  /** While it is converting. */
  currentStep?: PPTTaskStep;
  totalPageSize: number;
  convertedPageSize: number;
  /** From 0 to 1. */
  convertedPercentage: number;
}

export interface PPTTaskOptions {
  uuid: string;
  kind: PPTKind;
  taskToken: string;
  region?: string;
  /** Ends the waiting, not the conversion. */
  signal?: AbortSignal;
  callbacks?: {
    onProgressUpdated?(progress: PPTTaskProgress): void;
    onTaskFail?(error: Error): void;
    onTaskSuccess?(result: ConvertedDocument): void;
  };
}

export interface ConvertedDocument {
  uuid: string;
  kind: PPTKind;
  scenes: ConvertedFile[];
}

function stepOf({ totalPageSize, convertedPageSize }: ConversionProgress): PPTTaskStep {
  if (!totalPageSize) return PPTTaskStep.Extracting;
  return convertedPageSize < totalPageSize ? PPTTaskStep.ConvertingPages : PPTTaskStep.Packaging;
}

const progressOf = ({ status, progress }: ConversionStatus): PPTTaskProgress => ({
  status: status as PPTTaskStatus,
  ...(status === 'converting' && { currentStep: stepOf(progress) }),
  totalPageSize: progress.totalPageSize,
  convertedPageSize: progress.convertedPageSize,
  convertedPercentage: progress.convertedPercentage / 100,
});

const pause = (signal?: AbortSignal): Promise<void> =>
  new Promise((resolve) => {
    const end = () => {
      clearTimeout(timer);
      signal?.removeEventListener('abort', end);
      resolve();
    };
    const timer = setTimeout(end, ASK_EVERY_MS);
    signal?.addEventListener('abort', end);
  });

/** A conversion that the service has started. */
export class PPTTask {
  private result?: Promise<ConvertedDocument>;
  private answeredAt = 0;
  private changedAt = 0;
  private lastProgress = '';

  constructor(private readonly options: PPTTaskOptions) {}

  /** Asks until the task has ended. Rejects with a reason that the user can read. */
  checkUtilGet(): Promise<ConvertedDocument> {
    const { callbacks, signal } = this.options;
    return (this.result ??= this.follow().then(
      (document) => {
        callbacks?.onTaskSuccess?.(document);
        return document;
      },
      (error: Error) => {
        if (!signal?.aborted) callbacks?.onTaskFail?.(error);
        throw error;
      },
    ));
  }

  private async follow(): Promise<ConvertedDocument> {
    const { uuid, kind, signal } = this.options;
    this.answeredAt = this.changedAt = steadyNow();
    for (;;) {
      const status = await this.ask();
      signal?.throwIfAborted();
      if (status?.status === 'failed') throw new Error(status.reason || 'The conversion failed');
      if (status) this.take(status);
      if (status?.status === 'finished') return { uuid, kind, scenes: scenesOf(status.progress) };
      if (!status && steadyNow() - this.answeredAt > UNREACHABLE_MS)
        throw new Error('The connection was lost during the conversion');
      if (steadyNow() - this.changedAt > STANDSTILL_MS) throw new Error('The conversion stands still');
      await pause(signal);
    }
  }

  private take(status: ConversionStatus): void {
    this.answeredAt = steadyNow();
    const progress = progressOf(status);
    if (JSON.stringify(progress) === this.lastProgress) return;
    this.lastProgress = JSON.stringify(progress);
    this.changedAt = steadyNow();
    this.options.callbacks?.onProgressUpdated?.(progress);
  }

  /** Null when there is no answer now, and asking again may help. */
  private async ask(): Promise<ConversionStatus | null> {
    const { uuid, taskToken: token, region, signal } = this.options;
    const response = await fetch(`${hosts.whiteboard[0]}/v5/conversions/${encodeURIComponent(uuid)}`, {
      headers: { token, ...(region && { region }) },
      signal: AbortSignal.any([AbortSignal.timeout(ANSWER_MS), ...(signal ? [signal] : [])]),
    }).catch(() => null);
    if (response?.status === 404) throw new Error('The service no longer knows this conversion');
    if (response?.status === 401) throw new Error('The service does not let you see this conversion');
    const status = (await response?.json().catch(() => null)) as Partial<ConversionStatus> | null | undefined;
    return status?.status && status.progress ? (status as ConversionStatus) : null;
  }
}

export const createPPTTask = (options: PPTTaskOptions): PPTTask => new PPTTask(options);
