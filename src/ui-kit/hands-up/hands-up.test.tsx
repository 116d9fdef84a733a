import { act, render } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { HandsUpManager } from './HandsUpManager';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

it('flashes once for hands that rise, not again while it does, and stops when one is taken down', () => {
  const { container, rerender } = render(<HandsUpManager processUserCount={3} />);
  const isFlashing = () => container.querySelector('.hands-up-flash') !== null;
  const show = (count: number, time = 0) => {
    rerender(<HandsUpManager processUserCount={count} />);
    act(() => void vi.advanceTimersByTime(time));
    return isFlashing();
  };
  expect(isFlashing()).toBe(false);
  expect(show(4, 1000)).toBe(true);
  expect(show(5, 499)).toBe(true);
  expect(show(5, 1)).toBe(false);
  expect(show(6)).toBe(true);
  expect(show(5)).toBe(false);
});
