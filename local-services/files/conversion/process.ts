import { spawn, type ChildProcess } from 'node:child_process';
import { setPriority } from 'node:os';
import { fileURLToPath } from 'node:url';
import { REASONS, type Job, type Outcome, type Report, type Reporter } from './job';

/** Lower than a class, but not so low that a busy machine never gets to it. */
const NICENESS = 5;

/** Enough of the process's error output to tell why it ended. */
const KEPT_OUTPUT = 4000;

const beside = (name: string) => fileURLToPath(new URL(name, import.meta.url));

/** The built services have the converter beside them; run from the sources, vite has to translate it. */
function entry(): string[] {
  if (!import.meta.url.endsWith('.ts')) return [beside('converter.js')];
  const script = `const { runnerImport } = await import('vite');
    await runnerImport(${JSON.stringify(beside('child.ts'))}, { configFile: false, logLevel: 'error' });`;
  return ['--input-type=module', '--eval', script];
}

/** Neither it nor the office program has any business with our secret or keys. */
function environment(): NodeJS.ProcessEnv {
  const needed = /^(PATH|HOME|LANG|LC_\w+|FONTCONFIG_\w+|XDG_\w+|SYSTEMROOT|WINDIR|TE?MP(DIR)?)$/i;
  return Object.fromEntries(Object.entries(process.env).filter(([name]) => needed.test(name)));
}

function launch({ limits }: Job): ChildProcess {
  const heap = `--max-old-space-size=${Math.ceil(limits.memoryBytes / 2 ** 20)}`;
  const child = spawn(process.execPath, [heap, ...entry()], {
    cwd: beside('.'),
    env: environment(),
    stdio: ['ignore', 'ignore', 'pipe', 'ipc'],
    // A process group of its own, which the office program joins.
    detached: true,
    windowsHide: true,
  });
  try {
    if (child.pid) setPriority(child.pid, NICENESS);
  } catch {
    // We run lower than that ourselves.
  }
  return child;
}

function endGroup(child: ChildProcess): void {
  try {
    if (child.pid) process.kill(-child.pid, 'SIGKILL');
  } catch {
    // It is gone already, or this system has no groups.
    child.kill('SIGKILL');
  }
}

const unexpectedEnd = (output: string): Outcome =>
  /out of memory/i.test(output) ? { reason: REASONS.tooLarge } : { reason: REASONS.unknown, fault: output };

/** Converts in a process of its own. Settles once that process, and all that it started, is ended. */
export function convertApart(job: Job, reporter: Reporter, stop: AbortSignal): Promise<Outcome> {
  return new Promise((resolve) => {
    const child = launch(job);
    let outcome: Outcome | undefined;
    let output = '';
    const end = (result: Outcome) => {
      outcome ??= result;
      endGroup(child);
    };
    const interrupt = () => end({ reason: REASONS.interrupted });
    const timer = setTimeout(() => end({ reason: REASONS.tooSlow }), job.limits.timeMs);
    stop.addEventListener('abort', interrupt);
    child.stderr?.on('data', (text: Buffer) => (output = (output + text.toString()).slice(-KEPT_OUTPUT)));
    child.on('message', (report: Report | 'ready') => {
      if (report === 'ready') child.send(job);
      else if ('done' in report) reporter.progress(report.done, report.total);
      else if ('advice' in report) reporter.advise(report.advice);
      else end(report);
    });
    child.on('error', (error) => end({ reason: REASONS.unknown, fault: error.message }));
    child.on('exit', () => endGroup(child));
    child.on('close', () => {
      clearTimeout(timer);
      stop.removeEventListener('abort', interrupt);
      resolve(outcome ?? unexpectedEnd(output));
    });
    if (stop.aborted) interrupt();
  });
}
