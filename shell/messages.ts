/**
 * What the main process and the bridge script say to each other, as JSON text. The page is not trusted:
 * it names no path and no command, only what it wants done.
 */

/** The logs that the page's engine writes. */
export type LogName = 'engine' | 'videoSource';

/** A screen or window that can be shared. */
export interface CaptureSource {
  /** The shell's own id, or one of `ASKED_SOURCES`. */
  id: string;
  name: string;
  kind: 'screen' | 'window';
  /** A PNG picture in base64; empty where the system keeps screens from being captured. */
  image: string;
}

/** Sources of a shell that can't list the windows: the browser asks the user which one he means. */
export const ASKED_SOURCES = { screen: 'ask:screen', window: 'ask:window' } as const;

/** What the page may ask for. */
export interface Requests {
  close(): void;
  appendLog(log: LogName, text: string): void;
  /** Resolves with the archive in base64. */
  zipLogs(): Promise<string>;
  listSources(): Promise<CaptureSource[]>;
  /** In per cent, since it was asked last. */
  cpuUsage(): number;
  openPrivacySettings(): void;
}

export interface Request {
  id: number;
  name: keyof Requests;
  args: unknown[];
}

export interface Answer {
  id: number;
  result?: unknown;
  failure?: string;
}

/** What the main process tells unasked. Each payload is a list of paths. */
export interface Notice {
  channel: 'appPath' | 'initialize' | 'export-log';
  payload: string[];
}

/** The page's end of the line. A runtime leaves it as the global `shellPort`, and the bridge script takes it away. */
export interface ShellPort {
  platform: string;
  post(text: string): void;
  listen(listener: (text: string) => void): void;
}

declare global {
  // eslint-disable-next-line no-var
  var shellPort: ShellPort | undefined;
}
