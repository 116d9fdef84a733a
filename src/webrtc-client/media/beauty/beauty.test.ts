/*
 * Checks the tone curves and redness uniforms against worked values, then runs the overload
 * detector on a faked clock. No WebGL context is needed, since all of these are plain numbers and
 * timers.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { logger, LogLevel } from '../../foundation';
import { BeautyEffectOverloadDetector } from './overload-detector';
import { rednessFigures } from './redness';
import { beautyToneCurves } from './tone-curves';

logger.setLogLevel(LogLevel.NONE);
afterEach(() => void vi.useRealTimers());

test.each([
  [0, [0, 33, 76, 156, 230, 244, 255]],
  [1, [1, 35, 72, 160, 213, 234, 255]],
  [2, [0, 64, 101, 175, 233, 244, 255]],
])('tone curve %i goes through its points, never falls and has no step', (level, points) => {
  // A plain array, because mapping a Uint8Array yields another one, in which a fall of 1 would
  // wrap to 255.
  const curve = [...beautyToneCurves[level]!];
  expect([0, 32, 64, 128, 192, 224, 255].map((input) => curve[input])).toEqual(points);
  const steps = curve.slice(1).map((value, i) => value - curve[i]!);
  expect(steps.filter((step) => step < 0 || step > 3)).toEqual([]);
});

// From 0.8 on the axis moves as well: 117 - 4 * 0.8 = 113.8.
test.each([
  [0.5, 117, 0.4, 11.2],
  [0.79, 117, 0.632, 17.696],
  [0.8, 113.8, 0.64, 18.944],
  [1, 113, 0.8, 24],
])('redness %d turns skin towards %d°', (level, axis, below, above) => {
  expect(rednessFigures(level)).toMatchObject({
    skin_hc_axis: expect.closeTo((axis * Math.PI) / 180, 4),
    facts_rotate_le: expect.closeTo(below),
    facts_rotate_ge: expect.closeTo(above),
  });
});

test.each([
  [60, true],
  [59, false],
])('%i frames in the first four seconds keep up with 30 a second: %s', async (frames, keepsUp) => {
  vi.useFakeTimers();
  const detector = new BeautyEffectOverloadDetector();
  // Its time is up in the middle of the next one.
  const stopped = detector.startRecordBeautyEffectOutput(30);
  // The stopped recording wakes at 4 s and must leave its successor, which runs from 2 s to 6 s,
  // alone. There 60 frames in 4 seconds make 15, exactly half of 30; 59 make 14.75.
  await vi.advanceTimersByTimeAsync(2000);
  detector.stopRecordBeautyEffectOutput();
  const recording = detector.startRecordBeautyEffectOutput(30);
  await vi.advanceTimersByTimeAsync(3000);
  for (let i = 0; i < frames; i++) detector.addFrame();
  await vi.advanceTimersByTimeAsync(1000);
  expect([await stopped, await recording]).toEqual([true, keepsUp]);
});
