/*
 * Feeds the level meter, the silence counter and the freeze counter short series of input and
 * compares what they report with exact numbers.
 */
import { expect, test, vi } from 'vitest';
import { FreezeCounter } from '../video/freeze-counter';
import { LevelMeter } from './level-meter';
import { SilenceCounter } from './silence-counter';

test('a peak falls to a quarter per measurement; the average covers the latest levels', () => {
  const meter = new LevelMeter(2);
  // Asking here starts the history with [0]; before the first such call, measure keeps none.
  expect(meter.average()).toBe(0);
  // The magnitude 1.5 is capped at 1.
  const levels = [[0, -1.5, 0.2], [0], [0]].map((samples) => {
    meter.measure(samples);
    return meter.audioOutputLevel;
  });
  expect(levels).toEqual([1, 0.25, 0.0625]);
  // The history holds two levels, so 0 and 1 have been pushed out.
  expect(meter.average()).toBe((0.25 + 0.0625) / 2);
});

test('silence is told when it begins, and again each time its count leaves a ten', () => {
  const silence = new SilenceCounter();
  const told = vi.fn<(count: number) => void>();
  silence.onNoAudioInput = () => told(silence.noAudioInputCount);
  for (let i = 0; i < 11; i++) silence.noAudioInputCount++;
  // The hook runs before the new count is stored: it reads 2 on the step to 3, and 10 on the step
  // to 11.
  expect(told.mock.calls).toEqual([[2], [10]]);
  expect(silence.isNoAudioInput).toBe(true);
});

test.each([
  ['even playback', [500, 5500], [5500]],
  ['a gap above half a second is frozen', [501, 499, 5000], [5501]],
  ['a long freeze fills several reports', [13_000, 5000], [6000, 6000, 6000]],
])('frozen time per 6 s of playback: %s', (_what, gaps, windows) => {
  const freezes = new FreezeCounter();
  // Playback starts unevenly: the first nine events don't count.
  let now = 1000;
  for (let i = 0; i < 9; i++) freezes.timeUpdated((now += 2000));
  // Gaps of 501, 499 and 5000 ms give 501 + 5000 = 5501: the 499 is not frozen time.
  for (const gap of gaps) freezes.timeUpdated((now += gap));
  expect(freezes.freezeTimeCounterList).toEqual(windows);
});
