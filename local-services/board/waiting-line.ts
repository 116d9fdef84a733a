/** From the check-in to the entry a slow page needs a few seconds. */
const PATIENCE_MS = 30_000;
const LOOK_EVERY_MS = 50;
/** Each may be a megabyte. A page on its way in sends a dozen. */
const MAX_WAITING = 50;

/**
 * A page opens its whiteboard before it has entered the class. What it does there waits, in its order,
 * until it is present; when that doesn't happen it is handed on all the same, to be refused.
 */
export class WaitingLine {
  private waiting: (() => void)[] = [];
  private timer: NodeJS.Timeout | undefined;

  constructor(private readonly isPresent: () => boolean) {}

  pass(needsPresence: boolean, work: () => void): void {
    if (!this.waiting.length && (!needsPresence || this.isPresent())) return work();
    this.waiting.push(work);
    if (this.waiting.length > MAX_WAITING) return this.release();
    const end = Date.now() + PATIENCE_MS;
    this.timer ??= setInterval(() => (this.isPresent() || Date.now() > end) && this.release(), LOOK_EVERY_MS);
  }

  /** The connection is gone; on its next one the client sends all of it again. */
  clear(): void {
    clearInterval(this.timer);
    this.timer = undefined;
    this.waiting = [];
  }

  private release(): void {
    const { waiting } = this;
    this.clear();
    for (const work of waiting) work();
  }
}
