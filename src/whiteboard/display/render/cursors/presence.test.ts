import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { Presence } from './presence';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const at = (cursorX: number, isPressed = false) => ({ cursorX, cursorY: 0, isPressed });

it('feels a member until some seconds after the last deed, also when a press or a text never ends', () => {
  const presence = new Presence();
  const felt = (
    [
      // It may have been there for minutes when this page was opened.
      [at(1)],
      [at(2)],
      // Nothing new: somebody else has joined, say.
      [at(2)],
      [at(2, true)],
      [at(2, true)],
      [at(2), 'a'],
      [at(2), 'ab'],
      [at(2), 'ab'],
      [at(2), 'abc'],
      [at(2)],
    ] as const
  ).map(([pointer, typed]) => {
    presence.follow(pointer, typed);
    vi.advanceTimersByTime(5000);
    return presence.isFelt;
  });
  expect(felt).toEqual([false, true, false, true, false, true, true, false, true, false]);
  presence.follow(at(3), undefined);
  presence.goToRest();
  expect(presence.isFelt).toBe(false);
});
