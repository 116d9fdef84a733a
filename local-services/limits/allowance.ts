export interface Rate {
  atOnce: number;
  perSecond: number;
}

/** So much at once, and then so much each second. */
export class Allowance {
  private left: number;
  private at = performance.now();

  constructor(private readonly rate: Rate) {
    this.left = rate.atOnce;
  }

  get isUntouched(): boolean {
    return this.refill() >= this.rate.atOnce;
  }

  /** False when there isn't that much; nothing is taken then. */
  take(cost = 1): boolean {
    if (cost > this.refill()) return false;
    this.left -= cost;
    return true;
  }

  /** Takes it in any case; gives the ms until the debt is paid. */
  borrow(cost: number): number {
    this.left = this.refill() - cost;
    return Math.max(0, (-this.left / this.rate.perSecond) * 1000);
  }

  private refill(): number {
    const now = performance.now();
    const { atOnce, perSecond } = this.rate;
    this.left = Math.min(atOnce, this.left + ((now - this.at) / 1000) * perSecond);
    this.at = now;
    return this.left;
  }
}

const FIRST_SWEEP = 1000;

/** One allowance for each name, so that a new connection brings no new one. */
export class Allowances {
  private readonly byName = new Map<string, Allowance>();
  private sweepAt = FIRST_SWEEP;

  constructor(private readonly rate: Rate) {}

  of(name: string): Allowance {
    const known = this.byName.get(name);
    if (known) return known;
    if (this.byName.size >= this.sweepAt) this.sweep();
    const allowance = new Allowance(this.rate);
    this.byName.set(name, allowance);
    return allowance;
  }

  private sweep(): void {
    for (const [name, allowance] of this.byName) if (allowance.isUntouched) this.byName.delete(name);
    this.sweepAt = FIRST_SWEEP + 2 * this.byName.size;
  }
}
