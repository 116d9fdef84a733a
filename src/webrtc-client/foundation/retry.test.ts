/*
 * Checks retrying and racing on a fake clock, so long waits cost no real time and can be compared
 * to the millisecond. Scripted attempts note when or for whom they were called, `outcome` runs the
 * clock out, and the notes are then held against the way the promise ended.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type Cancellable, firstFulfilled, fragmentedRace, type RetryTest, runWithRetry } from './retry';

// Starting from 0 makes `Date.now()` the time elapsed since the test began.
beforeEach(() => void vi.useFakeTimers({ now: 0 }));
afterEach(() => void vi.useRealTimers());

/** Runs to the end of all timers and tells how the promise ended. */
async function outcome<T>(promise: Promise<T>): Promise<{ value?: T; error?: unknown; at: number }> {
  // Both handlers are attached before the clock moves, so a rejection during the run already has
  // its handler.
  const ended = promise.then(
    (value) => ({ value, at: Date.now() }),
    (error: unknown) => ({ error, at: Date.now() }),
  );
  await vi.runAllTimersAsync();
  return ended;
}

test('attempts come after growing waits, and the last one settles the promise', async () => {
  const times: number[] = [];
  const attempt = vi.fn<() => Promise<never>>(() => {
    times.push(Date.now());
    return Promise.reject(new Error(`attempt ${times.length}`));
  });
  const { error } = await outcome(runWithRetry(attempt, undefined, undefined, { maxRetryCount: 3 }));
  // The first wait is the default 500, the second 500 * 1.5 = 750, so the third attempt starts at
  // 1250.
  expect(times).toEqual([0, 500, 1250]);
  expect(String(error)).toBe('Error: attempt 3');
});

test('the wait has a cap', async () => {
  const times: number[] = [];
  const attempt = () => Promise.resolve(times.push(Date.now()));
  await outcome(runWithRetry(attempt, (count) => count < 5, undefined, { timeout: 4000, timeoutFactor: 2 }));
  // The waits are 4000 and 8000; the next would be 16,000 and is cut to the default cap of 10,000.
  expect(times).toEqual([0, 4000, 12_000, 22_000, 32_000]);
});

test('a result that stays unwanted is still the result of the last attempt', async () => {
  const wanted = runWithRetry(
    () => Promise.resolve('no'),
    () => true,
    undefined,
    { maxRetryCount: 2 },
  );
  expect((await outcome(wanted)).value).toBe('no');
});

test('what the result test throws is judged like a failed attempt', async () => {
  const mayRetry = vi.fn<RetryTest<unknown>>((_error, index) => index < 1);
  const refused = runWithRetry(
    () => Promise.resolve(1),
    () => {
      throw new Error('refused');
    },
    mayRetry,
  );
  expect(String((await outcome(refused)).error)).toBe('Error: refused');
  // Index 0 permits a second attempt, index 1 refuses a third.
  expect(mayRetry).toHaveBeenCalledTimes(2);
});

test('cancelling during a wait ends it without another attempt', async () => {
  const attempt = vi.fn<() => Promise<never>>(() => Promise.reject(new Error('down')));
  const running = runWithRetry(attempt);
  setTimeout(() => running.cancel(), 100);
  // The wait isn't cut short: the loop sees the flag only when the sleep ends at 500.
  expect((await outcome(running)).error).toMatchObject({ code: 'OPERATION_ABORTED' });
  expect(attempt).toHaveBeenCalledTimes(1);
});

test('when all fail, the errors come in input order', async () => {
  const late = new Promise((_resolve, reject) => setTimeout(() => reject('late'), 10));
  expect((await outcome(firstFulfilled([late, Promise.reject('early')]))).error).toEqual(['late', 'early']);
  expect((await outcome(firstFulfilled([]))).error).toEqual([]);
});

test('a race goes slice by slice, cancels what lost, and gives up after the last slice', async () => {
  const asked: string[] = [];
  const cancelled: string[] = [];
  const race = (working: string) =>
    fragmentedRace({
      fragementLength: 2,
      referenceList: ['a', 'b', 'c', 'd', 'e'],
      asyncMapHandler(host): Cancellable<string> {
        asked.push(host);
        const reply = new Promise<string>((resolve, reject) => {
          setTimeout(() => (host === working ? resolve(host) : reject(`${host} is down`)), 10);
        });
        return Object.assign(reply, { cancel: () => void cancelled.push(host) });
      },
      allFailedhandler([first]) {
        throw first;
      },
    });

  // a and b fail at 10, which starts c and d; c answers at 20, so e is never asked.
  expect(await outcome(race('c'))).toMatchObject({ value: 'c', at: 20 });
  // Must come before the second race, which adds to the same list.
  expect(asked).toEqual(['a', 'b', 'c', 'd']);
  expect(cancelled).toContain('d');
  expect((await outcome(race('none'))).error).toBe('e is down');
});
