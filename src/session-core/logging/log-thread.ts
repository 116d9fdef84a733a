// eslint-disable-next-line import/default -- the bundler makes a worker's class of it
import LogWorker from './log-worker?worker&inline';

export interface LogWorkerMessage {
  type: 'log';
  /** JSON text of a list that holds the one line. */
  data: string;
}

/** Accepts posted lines and answers none. */
export interface LogThread {
  postMessage(message: LogWorkerMessage): void;
}

/**
 * The worker's script is carried along in the bundle: a page of another origin that embeds the
 * classroom could not load it from here. Without workers there is no thread, and only the console.
 */
export function startLogThread(): LogThread | undefined {
  try {
    return new LogWorker({ name: 'log' });
  } catch {
    return undefined;
  }
}
