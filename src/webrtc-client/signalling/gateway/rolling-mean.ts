/** Mean of the latest values. */
export class RollingMean {
  private readonly input: number[] = [];

  constructor(private readonly size: number) {}

  add(value: number): void {
    this.input.push(value);
    if (this.input.length > this.size) this.input.shift();
  }

  /** 0 before the first value. */
  mean(): number {
    if (!this.input.length) return 0;
    return this.input.reduce((sum, value) => sum + value, 0) / this.input.length;
  }
}
