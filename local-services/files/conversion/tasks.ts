/*
 * Queues conversions, runs them a few at a time and keeps their status. A task lives in memory
 * from its start until it ends, and its status object is changed in place as the work goes on. The
 * shelf holds a record from the first moment, at first one of failure, which the real end
 * replaces. Status is therefore looked up in memory first and on the shelf second. Stopping goes
 * through an abort signal, which reaches tasks that wait as well as those that run.
 */
import { randomBytes } from 'node:crypto';
import type { ConversionStatus, ConvertedFile } from '../../../src/wire/conversion';
import { httpBase } from '../../../src/wire/scheme';
import type { Host } from '../../host';
import { REASONS, type ConversionRequest, type Limits, type Outcome, type Reporter } from './job';
import { convertApart } from './process';
import type { Shelf } from './shelf';

/** Two, so that one long file doesn't hold everybody up and the class keeps most of the machine. */
const AT_ONCE = 2;
/**
 * One more fails at once as busy.
 */
const MAX_WAITING = 50;

/**
 * `status` is the live object that progress is written into. `ended` also resolves, with a failed
 * status, when the conversion fails.
 */
interface Task {
  status: ConversionStatus;
  stop: AbortController;
  ended: Promise<ConversionStatus>;
}

/**
 * Three pages of a finished task give 3, 3 and 100. Without pages the counts are 0 until progress
 * comes in.
 */
function statusOf(uuid: string, status: ConversionStatus['status'], pages: ConvertedFile[] = []) {
  const progress = {
    totalPageSize: pages.length,
    convertedPageSize: pages.length,
    convertedPercentage: status === 'finished' ? 100 : 0,
    convertedFileList: pages,
  };
  return { uuid, status, reason: '', progress };
}

const failed = (uuid: string, reason: string): ConversionStatus => ({ ...statusOf(uuid, 'failed'), reason });

/** The tasks that wait or run. Those that have ended are on the shelf. */
export class Tasks {
  private readonly open = new Map<string, Task>();
  /** Each lets a waiting task go on. */
  private readonly waiting: (() => void)[] = [];
  /**
   * Turns taken, including one that is just being handed on.
   */
  private running = 0;
  private readonly advised = new Set<string>();

  constructor(
    private readonly host: Host,
    private readonly shelf: Shelf,
    private readonly limits: Limits,
  ) {}

  /**
   * Returns without waiting for the conversion.
   */
  start(request: ConversionRequest): string {
    // Sixteen bytes make the 32 hex digits that the shelf insists on.
    const uuid = randomBytes(16).toString('hex');
    const busy = this.waiting.length >= MAX_WAITING;
    // What is found if this process doesn't live to write the real end.
    this.shelf.write(failed(uuid, busy ? REASONS.busy : REASONS.interrupted));
    if (busy) return uuid;
    const status = statusOf(uuid, 'waiting');
    const stop = new AbortController();
    // `run` takes its turn or its place in the queue before this line is done, so the next start
    // counts it. The clean-up comes later, after the entry below has been set.
    const ended = this.run(request, status, stop.signal).finally(() => this.open.delete(uuid));
    this.open.set(uuid, { status, stop, ended });
    return uuid;
  }

  status(uuid: string): ConversionStatus | undefined {
    const task = this.open.get(uuid);
    // A copy, because the live object goes on changing.
    return task ? structuredClone(task.status) : this.shelf.read(uuid);
  }

  /**
   * A task nobody knows gives a failed status, not an error.
   */
  async finished(uuid: string): Promise<ConversionStatus> {
    return this.open.get(uuid)?.ended ?? this.shelf.read(uuid) ?? failed(uuid, REASONS.unknown);
  }

  async remove(uuid: string): Promise<void> {
    if (!this.shelf.has(uuid)) return;
    const task = this.open.get(uuid);
    task?.stop.abort();
    // Must come before the task ends: `run` writes its end only for a task that is still open, and
    // would otherwise bring the record back.
    this.open.delete(uuid);
    this.shelf.forget(uuid);
    // Until then the task may still be moving files into the packages.
    await task?.ended;
    await this.shelf.unpublish(uuid);
  }

  async close(): Promise<void> {
    const tasks = [...this.open.values()];
    // All are stopped in one go, so that waiting tasks leave the queue before a running one can
    // pass its turn to them.
    for (const { stop } of tasks) stop.abort();
    await Promise.all(tasks.map(({ ended }) => ended));
  }

  private async run(request: ConversionRequest, status: ConversionStatus, stop: AbortSignal) {
    const { uuid } = status;
    // Outside the `try`, since a task without a turn has none to pass on.
    if (!(await this.takeTurn(stop))) return failed(uuid, REASONS.interrupted);
    try {
      status.status = 'converting';
      const outcome = await this.convert(request, status, stop);
      if ('fault' in outcome) this.host.log(`conversion ${uuid} failed: ${outcome.fault}`);
      const end =
        'pages' in outcome ? statusOf(uuid, 'finished', outcome.pages) : failed(uuid, outcome.reason);
      if (this.open.has(uuid)) this.shelf.write(end);
      return end;
    } catch (error) {
      this.host.log(`conversion ${uuid} can't be kept`, error);
      return failed(uuid, REASONS.unknown);
    } finally {
      this.passTurn();
    }
  }

  /** False when the task was stopped while it waited. */
  private async takeTurn(stop: AbortSignal): Promise<boolean> {
    if (this.running < AT_ONCE) {
      this.running++;
      return true;
    }
    return new Promise((resolve) => {
      const leave = () => {
        this.waiting.splice(this.waiting.indexOf(go), 1);
        resolve(false);
      };
      const go = () => {
        // Once the task has left the queue, `leave` would not find it, and splicing at -1 would
        // drop the last one waiting.
        stop.removeEventListener('abort', leave);
        resolve(true);
      };
      stop.addEventListener('abort', leave);
      this.waiting.push(go);
    });
  }

  private passTurn(): void {
    const next = this.waiting.shift();
    // The turn is handed over without lowering the count, so a newcomer can't slip in between.
    if (next) next();
    else this.running--;
  }

  private convert(request: ConversionRequest, status: ConversionStatus, stop: AbortSignal): Promise<Outcome> {
    const { uuid } = status;
    const { publicHost, cdnPort, officeProgram: office } = this.host.settings;
    const address = `${httpBase(`${publicHost}:${cdnPort}`)}/dynamicConvert/${uuid}`;
    return this.shelf.withWorkFolder(uuid, async (folder) => {
      const job = { ...request, uuid, folder, address, office, limits: this.limits };
      const outcome = await convertApart(job, this.reporterFor(status), stop);
      // Has to happen in here: the folder is deleted as soon as this function ends.
      if ('pages' in outcome) await this.shelf.publish(uuid, folder);
      return outcome;
    });
  }

  private reporterFor({ progress }: ConversionStatus): Reporter {
    return {
      // Page 1 of 3 shows as 33, and 3 of 3 as 99.
      progress(done, total) {
        progress.convertedPageSize = done;
        progress.totalPageSize = total;
        // 100 says that it can be opened.
        progress.convertedPercentage = Math.min(99, Math.floor((100 * done) / total));
      },
      // The same advice is logged once, whichever task gives it.
      advise: (line) => {
        if (!this.advised.has(line)) this.host.log(line);
        this.advised.add(line);
      },
    };
  }
}
