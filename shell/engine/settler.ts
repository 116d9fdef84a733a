/**
 * The engine's calls only note what is wanted and return. A step then brings device or connection to it:
 * one step at a time, and calls that come together, or while it runs, share the next one.
 */
export class Settler {
  private last: Promise<void> = Promise.resolve();
  private isDue = false;

  constructor(
    private readonly step: () => Promise<void>,
    private readonly failed: (error: unknown) => void,
  ) {}

  /** Resolves when a step has seen what is wanted now. Never rejects. */
  settle(): Promise<void> {
    if (this.isDue) return this.last;
    this.isDue = true;
    this.last = this.last.then(() => {
      this.isDue = false;
      return this.step().catch(this.failed);
    });
    return this.last;
  }
}
