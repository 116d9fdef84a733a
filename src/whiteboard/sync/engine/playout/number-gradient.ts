import { steadyNow } from '../../../../base/steady-now';

/** A number that moves to a new target evenly, over a fixed time. */
export class NumberGradient {
  private from: number;
  private changedAt = -Infinity;

  constructor(
    private end: number,
    private readonly duration: number,
  ) {
    this.from = end;
  }

  get target(): number {
    return this.end;
  }

  set target(target: number) {
    if (target === this.end) return;
    this.from = this.current;
    this.end = target;
    this.changedAt = steadyNow();
  }

  get current(): number {
    const share = Math.min(1, (steadyNow() - this.changedAt) / this.duration);
    return this.from + (this.end - this.from) * share;
  }
}
