/** So much at once, and then so much each second. */
export class Allowance {
  private left: number;
  private at = performance.now();

  constructor(private readonly limits: { atOnce: number; perSecond: number }) {
    this.left = limits.atOnce;
  }

  /** False when there isn't that much; nothing is taken then. */
  take(cost = 1): boolean {
    const now = performance.now();
    const { atOnce, perSecond } = this.limits;
    this.left = Math.min(atOnce, this.left + ((now - this.at) / 1000) * perSecond);
    this.at = now;
    if (cost > this.left) return false;
    this.left -= cost;
    return true;
  }
}
