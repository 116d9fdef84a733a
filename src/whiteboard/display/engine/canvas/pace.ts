/** Leaves that are painted into tiles in one frame, at first and at least. */
const FIRST = 60;
const LEAST = 24;
const MOST = 4000;

/** Ms between two frames that keep up with the screen; longer ones were overloaded. */
const SMOOTH_MS = 22;
/** Ms after which the frame before says nothing about this one. */
const PAUSE_MS = 200;

/**
 * How much may be painted in a frame. A canvas takes notes at once and paints later, out of the sight of
 * any clock of ours: only the time between frames tells whether it was too much.
 */
export class Pace {
  private share = FIRST;
  private lastFrame = -Infinity;

  /** To be called once in each frame that has something to paint. */
  next(now = performance.now()): number {
    const interval = now - this.lastFrame;
    this.lastFrame = now;
    if (interval > PAUSE_MS) return this.share;
    this.share = interval > SMOOTH_MS ? Math.max(LEAST, this.share / 2) : Math.min(MOST, this.share * 1.2);
    return this.share;
  }
}

/** What is left of a frame's share. */
export interface Budget {
  leaves: number;
}
