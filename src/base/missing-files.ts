import { growingPause } from './growing-pause';

/** Ms. */
const PAUSE = { first: 600, longest: 30_000 };

const missing = new Set<MissingFile>();

/** To be called when a line is back that had dropped. */
export function askForMissingFiles(): void {
  for (const file of missing) file.hurry();
}

globalThis.addEventListener?.('online', askForMissingFiles);

/** A file that didn't come is asked for until it does: after pauses that grow, and at once when the line is back. */
export class MissingFile {
  private failures = 0;
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly ask: () => void) {}

  failed(): void {
    clearTimeout(this.timer);
    missing.add(this);
    this.timer = setTimeout(() => this.askAgain(), growingPause(++this.failures, PAUSE));
  }

  hurry(): void {
    this.failures = 0;
    if (this.timer !== undefined) this.askAgain();
  }

  /** It has come, or nobody wants it any more. */
  forget(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
    this.failures = 0;
    missing.delete(this);
  }

  private askAgain(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
    this.ask();
  }
}

/** Asks until it comes. Once `signal` has ended that, nothing more is heard of it. */
export function untilItComes<T>(load: () => Promise<T>, signal?: AbortSignal): Promise<T> {
  return new Promise((resolve) => {
    const ask = async () => {
      try {
        const value = await load();
        file.forget();
        if (!signal?.aborted) resolve(value);
      } catch {
        if (!signal?.aborted) file.failed();
      }
    };
    const file = new MissingFile(() => void ask());
    signal?.addEventListener('abort', () => file.forget());
    void ask();
  });
}

/** For a player: `reload` is called when its file has failed. */
export function reloadUntilItComes(element: HTMLMediaElement, signal: AbortSignal, reload: () => void): void {
  const file = new MissingFile(reload);
  element.addEventListener('error', () => file.failed(), { signal });
  element.addEventListener('canplay', () => file.forget(), { signal });
  signal.addEventListener('abort', () => file.forget());
}
