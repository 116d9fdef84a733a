/*
 * Moves fake time between messages to see which of them may set the clock.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { ServiceClock } from './service-clock';

afterEach(() => void vi.useRealTimers());

it('runs on in a quiet room, and is not set back by the old frame that a reconnection brings', () => {
  vi.useFakeTimers();
  const clock = new ServiceClock();
  clock.see(5000);
  vi.advanceTimersByTime(60_000);
  // Sixty seconds late, it implies a smaller lead and is ignored: 5000 + 60,000 stays 65,000.
  clock.see(5000);
  expect(clock.now).toBe(65_000);
  // This one is 200 ms ahead of the clock, so it raises the lead.
  clock.see(65_200);
  expect(clock.now).toBe(65_200);
});
