import { expect, test } from 'vitest';
import { DurationFormat, formatDuration } from './format-duration';

const { Timeboard, Message } = DurationFormat;

test.each([
  [75_999, Timeboard, '01 mins 15 secs'],
  [3_599_000, Timeboard, '59 mins 59 secs'],
  [3_725_000, Timeboard, '01 hrs 02 mins 05 secs'],
  [90_000_000, Timeboard, '25 hrs 00 mins 00 secs'],
  [45_000, Message, '45 seconds'],
  [300_000, Message, '5 mins'],
  [330_000, Message, '5 minutes 30 seconds'],
  [3_600_000, Message, '1 hours'],
  [3_660_000, Message, '1 hours 1 mins'],
])('%i ms, format %i: %s', (milliseconds, format, text) => {
  expect(formatDuration(milliseconds, format)).toBe(text);
});
