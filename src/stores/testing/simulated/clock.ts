import { AsyncLocalStorage } from 'node:async_hooks';
import { vi } from 'vitest';

const TIMERS = ['setTimeout', 'setInterval'] as const;
const realTurn = setImmediate;

/** A page that is open: what it starts stops with it, as when a tab is closed. */
export interface Page {
  isGone: boolean;
}

/** Which page runs now. All pages of a simulated class share one process, and some of its singletons. */
const running = new AsyncLocalStorage<Page>();

export const currentPage = (): Page | undefined => running.getStore();

export const inPage = <T>(page: Page | undefined, task: () => T): T => running.run(page as Page, task);

/** Timers run in the page that set them, and not at all when it is gone. */
function bindTimers(): void {
  for (const name of TIMERS) {
    const set = globalThis[name] as (task: () => void, ms?: number) => NodeJS.Timeout;
    const bound = (task: (...args: unknown[]) => void, ms?: number, ...args: unknown[]): NodeJS.Timeout => {
      const page = currentPage();
      const timer = set(() => {
        if (page?.isGone) clearInterval(timer);
        else inPage(page, () => task(...args));
      }, ms);
      return timer;
    };
    Object.assign(globalThis, { [name]: bound });
  }
}

/** From here on time passes only in `pass`. */
export function stopTime(): void {
  vi.useFakeTimers({
    now: Date.UTC(2024, 0, 8, 9),
    toFake: [
      ...TIMERS,
      'clearTimeout',
      'clearInterval',
      'setImmediate',
      'clearImmediate',
      'Date',
      'performance',
    ],
  });
  bindTimers();
}

/** Lets `ms` pass. All that follows from one timer happens before the next one fires. */
export async function pass(ms: number): Promise<void> {
  let isOver = false;
  setTimeout(() => (isOver = true), ms);
  while (!isOver) {
    vi.advanceTimersToNextTimer();
    await new Promise((resolve) => realTurn(resolve));
  }
}
