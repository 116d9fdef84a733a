import { redact } from '../../base/redact';
import type { LogThread } from './log-thread';

const METHODS = ['info', 'error', 'warn', 'log', 'debug'] as const;

/** Some values refuse to become text: records without a prototype, for one. */
function textOf(value: unknown): string {
  try {
    return String(value);
  } catch {
    return Object.prototype.toString.call(value);
  }
}

const lineOf = (args: unknown[]): string => args.flat().map(textOf).join('');

/** Hands every console line to the thread, without its secrets, and then prints it as before. */
export function hookConsole(thread: LogThread): void {
  let posting = false;
  const keep = (args: unknown[]): void => {
    // Whatever prints while a line is handed over must not start another one.
    if (posting) return;
    posting = true;
    try {
      thread.postMessage({ type: 'log', data: JSON.stringify([redact(lineOf(args))]) });
    } catch {
      // A log line that can't be kept is no reason to fail its writer.
    } finally {
      posting = false;
    }
  };
  for (const method of METHODS) {
    const print = console[method]?.bind(console);
    if (!print) continue;
    console[method] = (...args: unknown[]) => {
      keep(args);
      print(...args);
    };
  }
}
