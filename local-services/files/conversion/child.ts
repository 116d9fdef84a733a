import { once } from 'node:events';
import { Worker } from 'node:worker_threads';
import { convert } from './convert';
import { REASONS, Unconvertible, type Job, type Outcome, type Report } from './job';

// The converter's process: takes one job, reports, and is ended by whoever started it.

const WATCH_EVERY_MS = 100;

/**
 * In a thread of its own, since ours may be stuck in a file. The limit on the heap doesn't count
 * pictures and buffers, and services that were killed can't end us.
 */
const WATCHDOG = `
  const { writeSync } = process.getBuiltinModule('fs');
  const { memoryBytes, parent } = process.getBuiltinModule('worker_threads').workerData;
  setInterval(() => {
    if (process.ppid === parent) {
      if (process.memoryUsage.rss() <= memoryBytes) return;
      writeSync(2, 'out of memory');
    }
    process.kill(process.platform === 'win32' ? process.pid : -process.pid, 'SIGKILL');
  }, ${WATCH_EVERY_MS});`;

const tell = (report: Report | 'ready') => void process.send?.(report);

function failure(error: unknown): Outcome {
  if (error instanceof Unconvertible) return { reason: error.message };
  if ((error as NodeJS.ErrnoException).code === 'ENOSPC') return { reason: REASONS.diskFull };
  return { reason: REASONS.unknown, fault: error instanceof Error ? error.stack : String(error) };
}

const parent = process.ppid;

process.once('message', (job: Job) => {
  new Worker(WATCHDOG, { eval: true, workerData: { memoryBytes: job.limits.memoryBytes, parent } });
  convert(job, {
    progress: (done, total) => tell({ done, total }),
    advise: (advice) => tell({ advice }),
  }).then(
    (pages) => tell({ pages }),
    (error: unknown) => tell(failure(error)),
  );
});
tell('ready');
// Run from the sources, nothing more can be imported once this module has come to its end.
await once(process, 'disconnect');
