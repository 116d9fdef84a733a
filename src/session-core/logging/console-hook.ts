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

/**
 * Hands every console line to the thread, without its secrets, and then prints it as before. The function
 * that comes back ends that.
 */
export function hookConsole(thread: LogThread): () => void {
  let isHooked = true;
  let posting = false;
  const keep = (args: unknown[]): void => {
    // Whatever prints while a line is handed over must not start another one.
    if (posting || !isHooked) return;
    posting = true;
    try {
      thread.postMessage({ type: 'log', data: JSON.stringify([redact(lineOf(args))]) });
    } catch {
      // A log line that can't be kept is no reason to fail its writer.
    } finally {
      posting = false;
    }
  };
  const undos = METHODS.filter((method) => console[method]).map((method) => hookMethod(method, keep));
  return () => {
    isHooked = false;
    for (const undo of undos) undo();
  };
}

function hookMethod(method: (typeof METHODS)[number], keep: (args: unknown[]) => void): () => void {
  const print = console[method];
  const hook = (...args: unknown[]): void => {
    keep(args);
    print.apply(console, args);
  };
  console[method] = hook;
  return () => {
    // What the page has put around the hook meanwhile stays; the hook inside it only prints from now on.
    if (console[method] === hook) console[method] = print;
  };
}
