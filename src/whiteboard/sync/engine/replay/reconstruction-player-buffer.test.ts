/*
 * Follows one replay from first frame to end under fake timers, through a pause, a lack of frames
 * and a change of speed. The steps build on each other: each starts from the clock and phase that
 * the one before left.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { BoardFrame } from '../../../../wire/board';
import { FramePicker } from '../playout/frame-picker';
import { ReconstructionPlayerBuffer } from './reconstruction-player-buffer';

beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] }));
afterEach(() => void vi.useRealTimers());

it('has a clock that stands still in a pause and while frames are missing, and asks for them in time', () => {
  const played: number[] = [];
  const onBufferRemainLow = vi.fn<() => void>();
  const buffer = new ReconstructionPlayerBuffer({
    logger: console,
    enableAnimationFrame: true,
    beginTimestamp: 0,
    endTimestamp: 30_000,
    onTick: () => {},
    callbacks: {
      onBufferRemainLow,
      onPlayActionFrames: (frames) => played.push(...frames.map(({ timestamp }) => timestamp)),
    },
  });
  const push = (...times: number[]) =>
    buffer.pushFrames(times.map((ts) => new FramePicker({ ts } as BoardFrame)));
  const after = (ms: number) => {
    vi.advanceTimersByTime(ms);
    // `splice(0)` empties the record, so each check sees only the frames played since the last
    // one.
    return [buffer.phase, Math.round(buffer.timestamp / 100) * 100, played.splice(0)];
  };
  push(1000, 3000, 16_000);
  buffer.play();
  expect(after(2000)).toEqual(['playing', 2000, [1000]]);
  buffer.pause();
  expect(after(60_000)).toEqual(['pausing', 2000, []]);
  buffer.play();
  expect(after(1500)).toEqual(['playing', 3500, [3000]]);
  // About 12,500 ms of frames remain at 3500, and 11,500 a second later: the low mark lies
  // between.
  expect(onBufferRemainLow).not.toHaveBeenCalled();
  after(1000);
  expect(onBufferRemainLow).toHaveBeenCalled();
  expect(after(60_000)).toEqual(['waiting', 16_000, [16_000]]);

  push(20_000);
  // Puts the end marker, at 30,000, behind the last frame, so the clock can run on past 20,000:
  // 3000 ms at speed 2 take it from 16,000 to 22,000.
  buffer.completePushFrames();
  buffer.playbackSpeed = 2;
  expect(after(3000)).toEqual(['playing', 22_000, [20_000]]);
  expect(after(5000)).toEqual(['ended', 30_000, []]);
  expect(vi.getTimerCount()).toBe(0);
});
