import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { Presence } from './presence';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const at = (cursorX: number, isPressed = false) => ({ cursorX, cursorY: 0, isPressed });

it('feels a pointer until some seconds after its last move, a pressed one and a writer for as long as it takes', () => {
  const presence = new Presence();
  const felt: boolean[] = [];
  const step = (isTyping: boolean, pointer = at(1)) => {
    presence.follow(pointer, isTyping);
    vi.advanceTimersByTime(5000);
    felt.push(presence.isFelt);
  };
  // The second time it has not moved: somebody else has joined, say.
  for (const x of [1, 1, 2]) step(false, at(x));
  step(false, at(2, true));
  step(false, at(2, true));
  step(true, at(2));
  step(true, at(2));
  step(false, at(2));
  expect(felt).toEqual([true, false, true, true, true, true, true, false]);
  presence.follow(at(3), false);
  presence.goToRest();
  expect(presence.isFelt).toBe(false);
});
