/*
 * Prints log lines whose level the filter lets through, with the source's name in front and the
 * values redacted.
 */
import { redact } from '../../base/redact';

/** The filter names the finest lines that are written. */
export const LogFilter = { OFF: 0, ERROR: 1, WARNING: 2, INFO: 3, DEBUG: 4 } as const;
export type LogFilter = (typeof LogFilter)[keyof typeof LogFilter];

type Method = 'error' | 'warn' | 'info' | 'debug';

export class Logger {
  constructor(public filter: LogFilter) {}

  write(method: Method, source: string, values: unknown[]): void {
    // At filter WARNING (2), `error` (1) passes and `info` (3) doesn't; at OFF (0) nothing does.
    if (LEVEL[method] <= this.filter) console[method](`[${source}]`, ...values.map(redact));
  }
}

const LEVEL: Record<Method, LogFilter> = {
  error: LogFilter.ERROR,
  warn: LogFilter.WARNING,
  info: LogFilter.INFO,
  debug: LogFilter.DEBUG,
};
