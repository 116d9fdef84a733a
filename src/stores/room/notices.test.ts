import { expect, test } from 'vitest';
import { MinuteNotices } from './notices';

/** Seconds left at each look, and those at which the user hears of it. */
test.each([
  ['every second', [302, 301, 300, 299], [300]],
  ['a tick that came late', [301, 299, 298], [299]],
  ['once a minute, in a background tab', [330, 270, 210, 150, 90, 30], [270, 150, 30]],
  ['a clock that is put back a little', [301, 300, 303, 301, 300, 299], [300]],
  ['an hour more', [3901, 3900, 3899], [3900]],
  ['at the first look', [300], [300]],
  ['just after it at the first look', [299, 298], []],
  ['after a long sleep: one word, not three', [400, 20], [20]],
  ['a sleep beyond the end', [400, -5], []],
])('%s', (_name, looks, heard) => {
  const notices = new MinuteNotices();
  expect(looks.filter((seconds) => notices.passes(0, seconds * 1000 + 400, [5, 3, 1]))).toEqual(heard);
});
