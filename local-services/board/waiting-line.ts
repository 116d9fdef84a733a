/** From the check-in to the entry a slow page needs a few seconds. */
const PATIENCE_MS = 30_000;
const LOOK_EVERY_MS = 50;
/** A page that was cut off may be back here before it is back in its class, with half a minute of writing. */
const MAX_WAITING_BYTES = 4_000_000;
/** What keeping a message costs beside its text. */
const BYTES_OF_A_PLACE = 200;

/**
 * A page opens its whiteboard before it has entered the class. What it does there waits, in its order,
 * until it is present; when that doesn't happen it is handed on all the same, to be refused.
 */
export class WaitingLine {
  private waiting: (() => void)[] = [];
  private bytes = 0;
  private timer: NodeJS.Timeout | undefined;

  constructor(private readonly isPresent: () => boolean) {}

  pass(needsPresence: boolean, bytes: number, work: () => void): void {
    if (!this.waiting.length && (!needsPresence || this.isPresent())) return work();
    this.waiting.push(work);
    this.bytes += bytes + BYTES_OF_A_PLACE;
    if (this.bytes > MAX_WAITING_BYTES) return this.release();
    const end = Date.now() + PATIENCE_MS;
    this.timer ??= setInterval(() => (this.isPresent() || Date.now() > end) && this.release(), LOOK_EVERY_MS);
  }

  /** The connection is gone; on its next one the client sends all of it again. */
  clear(): void {
    clearInterval(this.timer);
    this.timer = undefined;
    this.waiting = [];
    this.bytes = 0;
  }

  private release(): void {
    const { waiting } = this;
    this.clear();
    for (const work of waiting) work();
  }
}
