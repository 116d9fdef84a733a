import type { BoardLog } from './log';
import type { Session } from './session';

/** A new member loads the snapshot and runs what follows: so much that it should take part of a second. */
const MANY_FRAMES = 5_000;
/** Fewer frames may be as much work for a newcomer's line. */
const MANY_BYTES = 20_000_000;
/** With a board that large, one snapshot more costs less than the frames. */
const TOO_MANY_FRAMES = 20_000;
/**
 * Of the snapshot's length, which the frames after it must reach. Frames are slower to run than a snapshot is
 * to load; but each snapshot is uploaded by the teacher and kept for good.
 */
const LONG_SHARE = 0.5;
/** A busy page writes a large board in a second or two. */
const ANSWER_MS = 10_000;

/** Asks one client after the other for the model, whenever the log has become long. */
export class Snapshots {
  private asked: Session | null = null;
  private timer: NodeJS.Timeout | undefined;

  constructor(
    private readonly log: BoardLog,
    /** Connected teachers and assistants, the longest connected first. */
    private readonly clients: () => Session[],
  ) {}

  askIfLong(): void {
    const { entries, bytes, snapshot } = this.log;
    const isMuch = entries.length >= MANY_FRAMES || bytes >= MANY_BYTES;
    const isLong = isMuch && bytes > LONG_SHARE * (snapshot?.bytes.length ?? 0);
    if (!this.asked && (isLong || entries.length >= TOO_MANY_FRAMES)) this.ask(this.clients()[0]);
  }

  /** Only an answer counts: what anybody sends of his own accord would be everybody's board. */
  take(from: Session, f: number, d: unknown): void {
    // After an answer without a model the next one is asked, when the time is up.
    if (from !== this.asked || !Array.isArray(d) || !d.length) return;
    this.dispose();
    if (f > (this.log.snapshot?.f ?? 0) && f <= this.log.head) this.log.keepSnapshot(f, JSON.stringify(d));
  }

  dispose(): void {
    clearTimeout(this.timer);
    this.asked = null;
  }

  private ask(client: Session | undefined): void {
    this.asked = client ?? null;
    if (!client) return;
    client.connection?.askForSnapshot(this.log.head);
    this.timer = setTimeout(() => {
      const clients = this.clients();
      this.ask(clients[clients.indexOf(client) + 1] ?? clients[0]);
    }, ANSWER_MS);
  }
}
