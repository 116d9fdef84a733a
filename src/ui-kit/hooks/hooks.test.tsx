import { act, fireEvent, render, renderHook } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { Button } from '../base/Button';
import { type PlayableTrack, useMediaTrackPlayer } from './useMediaTrackPlayer';
import { useTimeout } from './useTimeout';
import { useWatch } from './useWatch';

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

it('reports the value before each change until it is stopped', () => {
  const seen = vi.fn<(previous?: number) => void>();
  const { result, rerender } = renderHook(({ value }) => useWatch(value, seen), {
    initialProps: { value: 2 },
  });
  rerender({ value: 2 });
  expect(seen).not.toHaveBeenCalled();
  rerender({ value: 3 });
  expect(seen.mock.calls).toEqual([[2]]);
  result.current();
  rerender({ value: 4 });
  expect(seen).toHaveBeenCalledTimes(1);
});

it('calls back once, and not for a component that has gone', () => {
  const late = vi.fn<() => void>();
  const gone = renderHook(() => useTimeout(late, 2500));
  const stays = renderHook(() => useTimeout(late, 2500));
  vi.advanceTimersByTime(1000);
  gone.unmount();
  stays.rerender();
  vi.advanceTimersByTime(1500);
  expect(late).toHaveBeenCalledTimes(1);
});

it('takes no second click while the first one waits for its answer, and the next one after it', async () => {
  let answer = (): void => {};
  const click = vi.fn<() => Promise<void>>(() => new Promise((resolve) => (answer = resolve)));
  const { getByRole } = render(<Button onClick={click}>Raise</Button>);
  const button = getByRole('button');
  fireEvent.click(button);
  fireEvent.click(button);
  expect([click.mock.calls.length, button.getAttribute('aria-busy')]).toEqual([1, 'true']);
  await act(async () => answer());
  fireEvent.click(button);
  expect(click).toHaveBeenCalledTimes(2);
});

function View({ track, preview }: { track?: PlayableTrack; preview?: boolean }) {
  return <div ref={useMediaTrackPlayer({ track, preview })} />;
}

it('stops the old track before it plays the new one, and outlives a track that fails', () => {
  const log: string[] = [];
  const complaint = vi.spyOn(console, 'error').mockImplementation(() => {});
  const track = (name: string): PlayableTrack => ({
    play: () => log.push(`play ${name}`),
    stop: (preview) => log.push(`stop ${name} ${preview}`),
  });
  const broken: PlayableTrack = {
    play: () => {
      throw new Error('no picture');
    },
  };
  const { rerender, unmount } = render(<View track={track('a')} preview />);
  rerender(<View track={track('b')} />);
  rerender(<View track={broken} />);
  unmount();
  expect(log).toEqual(['play a', 'stop a true', 'play b', 'stop b undefined']);
  expect(complaint).toHaveBeenCalledTimes(1);
});
