/*
 * Checks the live playout under fake timers: the span of due frames, the rate chosen from it, and
 * when frames reach `onPlayActionFrames`. `buffer` records each played batch, so a test pushes
 * frames, moves the time on and reads the record.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { BoardFrame } from '../../../../wire/board';
import { ServiceClock } from '../../../../base/service-clock';
import { PlayerPhase } from './abstract-player-buffer';
import { FramePicker } from './frame-picker';
import { catchUpRate, RealtimePlayerBuffer } from './realtime-player-buffer';

const NOW = 1_000_000;

beforeEach(() => void vi.useFakeTimers({ now: NOW }));
afterEach(() => void vi.useRealTimers());

const frames = (...times: number[]) =>
  times.map(
    (ts, i) => new FramePicker({ t: 'f', f: i + 1, ts, a: 1, s: '', k: 'leave' } satisfies BoardFrame),
  );

/**
 * `Date.now` is looked up at each call, so it is the fake one that `beforeEach` has put in place.
 */
function buffer(initFrameTimestamp = NOW, frameDelay = 0, now = Date.now) {
  const played: { at: number; timestamps: number[] }[] = [];
  const playout = new RealtimePlayerBuffer({
    logger: console,
    enableAnimationFrame: false,
    initFrameTimestamp,
    now,
    frameDelay,
    callbacks: {
      onPlayActionFrames: (batch) =>
        played.push({ at: Date.now() - NOW, timestamps: batch.map(({ timestamp }) => timestamp - NOW) }),
    },
  });
  return { playout, played };
}

describe('the playout of a live room', () => {
  it('measures the span of the frames that are due', () => {
    const { playout } = buffer();
    playout.pushFrames(frames(1000, 1500, 4000));
    expect(playout.bufferIntervalBeforeTimestamp(3000)).toBe(500);
    expect(playout.bufferIntervalBeforeTimestamp(900)).toBe(0);
  });

  // A band includes its upper limit: 2201 leaves 1001 after the first band and 1 after the second,
  // so the third gives 0.5.
  it.each([
    [1200, 1],
    [1201, 0.75],
    [2200, 0.75],
    [2201, 0.5],
    [5200, 0.5],
    [5201, 0.25],
    [10200, 0.25],
  ])('plays a due span of %i ms at rate %f', (span, rate) => expect(catchUpRate(span)).toBe(rate));

  it('gives frames at once, and later ones in the rhythm of the service', () => {
    const { playout, played } = buffer();
    playout.play();
    playout.pushFrames(frames(NOW));
    expect(played).toEqual([{ at: 0, timestamps: [0] }]);
    // Two frames, 200 ms apart for the service, come together.
    vi.advanceTimersByTime(300);
    playout.pushFrames(frames(NOW + 100, NOW + 300));
    vi.advanceTimersByTime(1000);
    expect(played.flatMap(({ timestamps }) => timestamps)).toEqual([0, 100, 300]);
    expect(playout.phase).toBe(PlayerPhase.Waiting);
  });

  it.each([
    ["this computer's clock is put back", -3_600_000, 0],
    ["the service's clock is put ahead", 0, 3_600_000],
  ])('goes on at once when %s by an hour', (_what, own, service) => {
    const clock = new ServiceClock();
    const { playout, played } = buffer(NOW, 0, () => clock.now);
    playout.play();
    const receive = (timestamp: number) => {
      clock.see(timestamp);
      playout.pushFrames(frames(timestamp));
    };
    receive(NOW);
    vi.setSystemTime(NOW + own);
    vi.advanceTimersByTime(1000);
    // By `Date.now` alone this frame would come due only about an hour later, in either case.
    receive(NOW + service + 1000);
    vi.advanceTimersByTime(50);
    expect(played).toHaveLength(2);
  });

  it('holds frames back while a delay is set, unless too much has piled up', () => {
    const { playout, played } = buffer(NOW, 3000);
    playout.play();
    playout.pushFrames(frames(NOW));
    vi.advanceTimersByTime(1000);
    // In ms from NOW, with a delay of 3000: playing the first frame left the play clock at -3000
    // and the mean offset at its floor, -600. This frame is due at the mean of 1000 - 600 and
    // -3000 + 1000, which is -800 on the delayed clock, or about 2200: between the two checks.
    playout.pushFrames(frames(NOW + 1000));
    vi.advanceTimersByTime(1000);
    expect(played).toHaveLength(1);
    vi.advanceTimersByTime(2000);
    expect(played).toHaveLength(2);
    // These span 12,000 ms, more than the 10,200 that `catchUpRate` accepts, so the oldest is
    // taken without asking whether it is due.
    playout.pushFrames(frames(NOW - 12_000, NOW - 6_000, NOW));
    expect(played[2]?.timestamps[0]).toBe(-12_000);
  });
});
