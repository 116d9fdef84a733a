/*
 * Checks how preset names and records resolve to encoder settings, and which number a constraint
 * yields.
 */
import { expect, test } from 'vitest';
import { constraintToNumber, resolveScreenEncoderConfig, resolveVideoEncoderConfig } from './presets';

test("a name gives a copy of its preset, a record is the caller's own", () => {
  const first = resolveScreenEncoderConfig('720p');
  expect(first).toEqual({ width: 1280, height: 720, frameRate: 5 });
  // A change to the copy must not reach the shared preset.
  first.bitrateMax = 1;
  expect(resolveScreenEncoderConfig('720p')).not.toHaveProperty('bitrateMax');
  // Objects inherit `constructor`; only own keys name a preset, so the result is empty.
  expect(resolveVideoEncoderConfig('constructor')).toEqual({});
  const own = { width: 100 };
  expect(resolveVideoEncoderConfig(own)).toBe(own);
});

test('what is wanted counts before what is allowed', () => {
  expect(
    [15, { ideal: 20, max: 30 }, { max: 30, min: 5 }, { min: 5 }, undefined].map(constraintToNumber),
  ).toEqual([15, 20, 30, 5, undefined]);
});
