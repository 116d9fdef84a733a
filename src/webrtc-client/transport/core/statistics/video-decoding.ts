import { steadyNow } from '../../../../base/steady-now';
import type { VideoRecvSsrcStats } from './result';

/** Ms over which decoded frames are counted for a frame rate. */
const FRAME_RATE_PERIOD = 800;
const MS_PER_SECOND = 1000;

/**
 * Follows how received video is decoded, from one sample to the next. A stall is accounted as a
 * whole when decoding goes on, and the first one isn't: it is the wait for the first picture.
 */
export class VideoDecoding {
  isReady = false;
  private readonly last = new Map<number, { stats: VideoRecvSsrcStats; lts: number }>();
  private readonly rates = new Map<number, { count: number; lts: number; rate: number }>();

  /** `freezeLimit`: ms without a new frame that the eye sees. */
  constructor(private readonly freezeLimit: number) {}

  /** `hasDecoded`: some video of the connection has been decoded before. */
  accountFreeze(stats: VideoRecvSsrcStats, hasDecoded: boolean): void {
    const now = steadyNow();
    const last = this.last.get(stats.ssrc);
    let lts = last?.lts ?? now;
    if (last) {
      stats.framesDecodeFreezeTime = last.stats.framesDecodeFreezeTime;
      stats.framesDecodeInterval = last.stats.framesDecodeInterval;
      const growth = stats.framesDecodeCount - last.stats.framesDecodeCount;
      if (growth > 0 && hasDecoded) {
        this.endWait(stats, now - lts);
        lts = now;
      } else if (growth < 0) stats.framesDecodeInterval = 0;
    }
    this.last.set(stats.ssrc, { stats: { ...stats }, lts });
  }

  frameRate({ ssrc, framesDecodeCount: count }: VideoRecvSsrcStats): number {
    const now = steadyNow();
    const last = this.rates.get(ssrc);
    const age = now - (last?.lts ?? now);
    if (last && age < FRAME_RATE_PERIOD) return last.rate;
    const rate = last ? Math.round(Math.max(0, count - last.count) / (age / MS_PER_SECOND)) : 0;
    this.rates.set(ssrc, { count, lts: now, rate });
    return rate;
  }

  private endWait(stats: VideoRecvSsrcStats, wait: number): void {
    stats.framesDecodeInterval = wait;
    if (wait < this.freezeLimit) return;
    if (this.isReady) stats.framesDecodeFreezeTime += wait;
    else this.isReady = true;
  }
}
