import { steadyNow } from '../../../../base/steady-now';

interface Gait {
  /** Leaves that are painted into tiles in one frame, at first and at least. */
  first: number;
  least: number;
  /** Ms between two frames; longer ones were overloaded. */
  frameMs: number;
}

/** Keeps up with the screen. */
export const SMOOTH: Gait = { first: 60, least: 24, frameMs: 22 };
/** While nothing moves, a sharp picture counts for more than a frame. Input is still answered soon. */
export const HURRIED: Gait = { first: 600, least: 300, frameMs: 100 };

const MOST = 4000;

/** Ms after which the frame before says nothing about this one. */
const PAUSE_MS = 200;

/**
 * How much may be painted in a frame. A canvas takes notes at once and paints later, out of the sight of
 * any clock of ours: only the time between frames tells whether it was too much.
 */
export class Pace {
  private share: number;
  private lastFrame = -Infinity;

  constructor(private readonly gait: Gait) {
    this.share = gait.first;
  }

  /** To be called once in each frame that has something to paint. */
  next(now = steadyNow()): number {
    const interval = now - this.lastFrame;
    this.lastFrame = now;
    if (interval > PAUSE_MS) return this.share;
    const { frameMs, least } = this.gait;
    this.share = interval > frameMs ? Math.max(least, this.share / 2) : Math.min(MOST, this.share * 1.2);
    return this.share;
  }
}

/** What is left of a frame's share. */
export interface Budget {
  leaves: number;
}
