import { AsyncLocalStorage } from 'node:async_hooks';
import { vi } from 'vitest';

const TIMERS = ['setTimeout', 'setInterval'] as const;
const realTurn = setImmediate;

/** A page that is open: what it starts stops with it, as when a tab is closed. */
export interface Page {
  isGone: boolean;
  /** With its computer. */
  isAsleep: boolean;
}

/** Which page runs now. All pages of a simulated class share one process, and some of its singletons. */
const running = new AsyncLocalStorage<Page>();

export const currentPage = (): Page | undefined => running.getStore();

export const inPage = <T>(page: Page | undefined, task: () => T): T => running.run(page as Page, task);

type Task = () => void;

/** A timer of a page: it runs there, waits while the page is asleep, and stops with it. */
class PageTimer {
  /** Those whose time came while their page was asleep. */
  static readonly overdue = new Set<PageTimer>();
  private timer: NodeJS.Timeout;

  constructor(
    readonly page: Page,
    private readonly set: (fire: Task) => NodeJS.Timeout,
    private readonly run: Task,
    private readonly isPeriodic: boolean,
  ) {
    this.timer = set(this.fire);
  }

  clear(): void {
    clearTimeout(this.timer);
    PageTimer.overdue.delete(this);
  }

  /** Unless one that woke before it has taken it back. */
  wake(): void {
    if (!PageTimer.overdue.delete(this)) return;
    if (this.isPeriodic) this.timer = this.set(this.fire);
    this.fire();
  }

  private readonly fire = (): void => {
    const { page } = this;
    if (!page.isGone && !page.isAsleep) return inPage(page, this.run);
    this.clear();
    if (page.isAsleep) PageTimer.overdue.add(this);
  };
}

export function wake(page: Page): void {
  page.isAsleep = false;
  for (const timer of PageTimer.overdue)
    if (timer.page === page) inPage(undefined, () => setTimeout(() => timer.wake(), 0));
}

function bindTimers(): void {
  PageTimer.overdue.clear();
  for (const name of TIMERS) {
    const set = globalThis[name] as (task: Task, ms?: number) => NodeJS.Timeout;
    const bound = (task: (...args: unknown[]) => void, ms?: number, ...args: unknown[]): unknown => {
      const page = currentPage();
      const run = () => task(...args);
      if (!page) return set(run, ms);
      return new PageTimer(page, (fire) => set(fire, ms), run, name === 'setInterval');
    };
    Object.assign(globalThis, { [name]: bound });
  }
  for (const name of ['clearTimeout', 'clearInterval'] as const) {
    const clear = globalThis[name];
    const bound = (timer?: PageTimer | NodeJS.Timeout): void =>
      timer instanceof PageTimer ? timer.clear() : clear(timer);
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
