const WINDOW_MS = 3000;
const MAX_MESSAGES = 180;

/** Messages to peers and to channels count together. */
export class SendThrottle {
  /** Send times in ms, oldest first. */
  private times: number[] = [];

  /** Whether one more message may go out now. A refused one isn't counted. */
  admit(): boolean {
    const now = performance.now();
    this.times = this.times.filter((time) => now - time <= WINDOW_MS);
    if (this.times.length >= MAX_MESSAGES) return false;
    this.times.push(now);
    return true;
  }
}
