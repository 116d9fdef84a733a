/*
 * Checks the lock, the throttle, the id maker and the once-per-key guard. Timers are fake, so the
 * tests step through waits and windows without real delay.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { randomId, runOncePerKey } from './ids';
import { PromiseMutex } from './locks';
import { logger, LogLevel } from './reporting/logger';
import { throttleByKey } from './throttle';

beforeEach(() => {
  logger.setLogLevel(LogLevel.NONE);
  vi.useFakeTimers();
});
afterEach(() => void vi.useRealTimers());

test('a lock lets its callers in one by one, in their order', async () => {
  const mutex = new PromiseMutex('test');
  const inside: string[] = [];
  const work = async (name: string) => {
    const unlock = await mutex.lock();
    inside.push(`${name} in`);
    await new Promise((resolve) => setTimeout(resolve, 10));
    inside.push(`${name} out`);
    unlock();
  };
  const all = Promise.all(['a', 'b', 'c'].map(work));
  // `lock()` counts its caller before it returns, so the lock already shows as held although no
  // work has run to its end.
  expect(mutex.isLocked).toBe(true);
  await vi.runAllTimersAsync();
  await all;
  expect(inside).toEqual(['a in', 'a out', 'b in', 'b out', 'c in', 'c out']);
  expect(mutex.isLocked).toBe(false);
});

test('of the calls within one window the last one runs, at its end', () => {
  const run = vi.fn<(volume: number) => void>();
  const skip = vi.fn<(volume: number) => void>();
  for (const volume of [1, 2, 3]) {
    // Calls come at 0, 100 and 200 ms. The third advance reaches 300, where the window of the
    // first call ends, so 3 has just run; 1 and 2 went to `skip`.
    throttleByKey(run, 'volume', 300, skip, volume);
    vi.advanceTimersByTime(100);
  }
  expect(run.mock.calls).toEqual([[3]]);
  expect(skip.mock.calls).toEqual([[1], [2]]);
  throttleByKey(run, 'volume', 300, skip, 4);
  // A different interval under the same key doesn't wait for the old window: the pending 4 runs at
  // once, and 5 gets 1000 ms of its own.
  throttleByKey(run, 'volume', 1000, skip, 5);
  expect(run).toHaveBeenLastCalledWith(4);
  vi.advanceTimersByTime(1000);
  expect(run).toHaveBeenLastCalledWith(5);
});

test('ids have the length and the digits that were asked for', () => {
  for (const length of [5, 8, 32]) expect(randomId(length)).toMatch(new RegExp(`^[0-9a-f]{${length}}$`));
  // The length counts the digits alone, without the prefix.
  expect(randomId(5, 'client-')).toMatch(/^client-.{5}$/);
});

test('once per key', () => {
  const warn = vi.fn<() => void>();
  runOncePerKey(warn, 'deprecated');
  runOncePerKey(warn, 'deprecated');
  expect(warn).toHaveBeenCalledTimes(1);
});
