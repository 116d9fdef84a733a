import { afterEach, expect, test, vi } from 'vitest';
import { startTimerLoop } from './timer-loop';

afterEach(() => void vi.unstubAllGlobals());

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

async function ticksWithin(ms: number): Promise<number> {
  let ticks = 0;
  const stop = startTimerLoop(() => ticks++, 50);
  await pause(ms);
  stop();
  const counted = ticks;
  await pause(100);
  expect(ticks).toBe(counted);
  return counted;
}

test('beats until it is stopped, also where the page may not start workers', async () => {
  expect(await ticksWithin(600)).toBeGreaterThan(10);
  vi.stubGlobal('Worker', undefined);
  expect(await ticksWithin(600)).toBeGreaterThan(10);
});

test("goes on when the page's own timers are held back", async () => {
  // A hidden page gets its interval timers once a second; this one gets none at all.
  vi.stubGlobal('setInterval', () => 0);
  expect(await ticksWithin(600)).toBeGreaterThan(10);
});
