/*
 * Runs the repeated requests for a file on fake timers, counting calls of `load` to see the pauses
 * grow, end early or stop.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { askForMissingFiles, untilItComes } from './missing-files';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

it('asks less and less often, at once when the line is back, and no more when the file has come', async () => {
  const load = vi.fn<() => Promise<string>>().mockRejectedValue(new Error('no line'));
  const coming = untilItComes(load);
  await vi.advanceTimersByTimeAsync(60_000);
  const soon = load.mock.calls.length;
  expect(soon).toBeGreaterThan(5);
  await vi.advanceTimersByTimeAsync(600_000);
  const later = load.mock.calls.length;
  // By now the pauses have reached their longest, 15 to 30 seconds by chance: 600 seconds hold
  // about 20 to 40 requests.
  expect(later - soon).toBeGreaterThan(18);
  expect(later - soon).toBeLessThan(42);

  // The first request after an outage may still fail.
  askForMissingFiles();
  expect(load).toHaveBeenCalledTimes(later + 1);
  load.mockResolvedValue('file');
  // The hurry set the count of failures back, so the next pause is 600 ms at most and ends within
  // this second.
  await vi.advanceTimersByTimeAsync(1000);
  await expect(coming).resolves.toBe('file');
  askForMissingFiles();
  await vi.runAllTimersAsync();
  expect(load).toHaveBeenCalledTimes(later + 2);
});

it('asks no more when nobody wants it', async () => {
  const load = vi.fn<() => Promise<string>>().mockRejectedValue(new Error('no line'));
  const gone = new AbortController();
  void untilItComes(load, gone.signal);
  // Lets the first rejection settle, so that there is a pending timer for the abort to clear.
  await vi.advanceTimersByTimeAsync(0);
  gone.abort();
  askForMissingFiles();
  expect([vi.getTimerCount(), load.mock.calls.length]).toEqual([0, 1]);
});
