/** Where lines of log go: a room's `Logger`, or the console where there is no room. */
export interface LogWriter {
  debug(...values: unknown[]): void;
  info(...values: unknown[]): void;
  warn(...values: unknown[]): void;
  error(...values: unknown[]): void;
}
