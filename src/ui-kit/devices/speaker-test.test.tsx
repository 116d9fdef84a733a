import { act, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { Pretest } from './Pretest';

let player: HTMLAudioElement;
const play = vi.fn<() => Promise<void>>();
const pause = vi.fn<() => void>();

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(Math, 'random').mockReturnValue(0.5);
  play.mockResolvedValue();
  vi.stubGlobal('Audio', function Player() {
    player = Object.assign(document.createElement('audio'), { play, pause });
    return player;
  });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

const litSegments = () =>
  [...document.querySelectorAll<HTMLElement>('.volume-bar i')].filter(
    (segment) => segment.style.background === 'var(--accent)',
  ).length;
const button = () => screen.getByRole<HTMLButtonElement>('button', { name: 'Test' });
const start = () => act(async () => fireEvent.click(button()));

it('moves the level while the test sound plays, and can play it again', async () => {
  const { unmount } = render(<Pretest speakerTestUrl="/test.mp3" />);
  await start();
  expect(button().disabled).toBe(true);
  act(() => void vi.advanceTimersByTime(500));
  expect(litSegments()).toBe(17);
  act(() => void player.dispatchEvent(new Event('ended')));
  expect([litSegments(), button().disabled]).toEqual([0, false]);

  await start();
  pause.mockClear();
  unmount();
  expect(pause).toHaveBeenCalledTimes(1);
  expect(vi.getTimerCount()).toBe(0);
});

it('frees the button when the sound cannot be loaded', async () => {
  play.mockRejectedValue(new Error('not found'));
  render(<Pretest speakerTestUrl="/missing.mp3" />);
  await start();
  expect(button().disabled).toBe(false);
  expect(vi.getTimerCount()).toBe(0);
});
