import { randomBytes } from 'node:crypto';
import type { Payer } from '../limits/costs';
import type { Cipher } from './cipher';
import type { Kind, Kinds } from './kinds';
import type { Line } from './line';
import type { Publications, Subscription } from './media/subscription';

/** One user id in one channel. Who shares his screen has two. */
export class Seat {
  /** Opens the seat again after a lost socket. */
  readonly rejoinToken = randomBytes(16).toString('hex');
  /** Null while the page's socket is lost. */
  line: Line | null = null;
  /** Its media comes from another channel. */
  readonly isRelayed: boolean = false;
  publications: Publications = {};
  /** By the publisher's uid. */
  readonly subscriptions = new Map<number, Subscription>();
  /** What the others have been told that this user sends; null is nothing at all. */
  announced: Kinds | null = null;
  /** When he began to send each kind. */
  readonly since: Partial<Record<Kind, number>> = {};
  /** 0 unknown, 1 best to 5 worst. */
  readonly quality = { up: 0, down: 0 };
  private readonly timers = new Map<string, NodeJS.Timeout>();

  constructor(
    readonly uid: number,
    /** Of the page: two seats with the same one belong to one person. */
    readonly processId: unknown,
    /** Lower-case name of the video codec that he sends. */
    public codec: string,
    public cipher: Cipher,
    readonly payer: Payer,
  ) {}

  /** Media passes only between seats with the same settings of encryption. */
  understands(other: Seat): boolean {
    return this.cipher === other.cipher;
  }

  /** What this user sends, as far as the other one is concerned. */
  announcedTo(other: Seat): Kinds | null {
    return this.understands(other) ? this.announced : null;
  }

  /** One timer for each purpose; a new one replaces the old. */
  later(purpose: string, ms: number, run: () => void): void {
    this.cancel(purpose);
    this.timers.set(
      purpose,
      setTimeout(() => {
        this.timers.delete(purpose);
        run();
      }, ms),
    );
  }

  cancel(purpose: string): void {
    clearTimeout(this.timers.get(purpose));
    this.timers.delete(purpose);
  }

  close(): void {
    this.line = null;
    for (const timer of this.timers.values()) clearTimeout(timer);
    this.timers.clear();
    for (const publication of Object.values(this.publications)) publication.close();
    for (const subscription of this.subscriptions.values()) subscription.close();
    this.subscriptions.clear();
  }
}
