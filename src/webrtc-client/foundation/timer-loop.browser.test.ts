import { afterEach, expect, test, vi } from 'vitest';
import { startTimerLoop } from './timer-loop';

afterEach(() => void vi.unstubAllGlobals());

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

async function expectBeatsUntilStopped(): Promise<void> {
  let ticks = 0;
  const stop = startTimerLoop(() => ticks++, 50);
  // Far more often than the once a second of a hidden page.
  await expect.poll(() => ticks, { timeout: 8000 }).toBeGreaterThan(10);
  stop();
  const counted = ticks;
  await pause(100);
  expect(ticks).toBe(counted);
}

test('beats until it is stopped, also where the page may not start workers', async () => {
  await expectBeatsUntilStopped();
  vi.stubGlobal('Worker', undefined);
  await expectBeatsUntilStopped();
});

test("goes on when the page's own timers are held back", async () => {
  // A hidden page gets its interval timers once a second; this one gets none at all.
  vi.stubGlobal('setInterval', () => 0);
  await expectBeatsUntilStopped();
});
