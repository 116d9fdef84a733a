import { afterEach, expect, test, vi } from 'vitest';
import { startTimerLoop } from './timer-loop';

afterEach(() => void vi.unstubAllGlobals());

test.each([
  ['in any page', {}],
  ['where the page may not start workers', { Worker: undefined }],
  // A hidden page gets its interval timers once a second; this one gets none at all.
  ["when the page's own timers are held back", { setInterval: () => 0 }],
])('beats until it is stopped %s', async (_where, globals) => {
  for (const [name, value] of Object.entries(globals)) vi.stubGlobal(name, value);
  let ticks = 0;
  const stop = startTimerLoop(() => ticks++, 50);
  // More than once a second, however busy the machine is.
  await vi.waitFor(() => expect(ticks).toBeGreaterThan(10), 8000);
  stop();
  const counted = ticks;
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect(ticks).toBe(counted);
});
