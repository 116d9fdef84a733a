import { redact } from '../src/base/redact';

/**
 * How tests stage faults and look behind the services (`/test/…`, see rest/control.ts).
 *
 * A service takes part in three ways, all optional:
 * - it asks `host.control.answer("rtc JOIN", real, staged)` before it answers, so that a test can
 *   replace, delay or swallow that answer;
 * - it tells `host.control.note("rtc", record)` what arrived;
 * - it offers `control: Controlled` on its `Service`: drop sockets, push a message, show its state.
 *
 * Without the start option `--test` nothing is staged and nothing is kept.
 */
export interface Controlled {
  /** The name in `/test/drop` and `/test/push`. */
  name: 'rtm' | 'rtc' | 'board';
  /** What it holds for a room, as JSON; without a room, for all. Also counts timers and sockets. */
  state?(room?: string): unknown;
  /** Closes these sockets with 1012 and refuses new ones for `hold` ms. */
  drop?(target: DropTarget): void;
  push?(target: PushTarget): void;
  /** Forgets all rooms; files stay. */
  reset?(): void;
}

export interface DropTarget {
  room: string;
  /** User uuid; for rtc the uid as text. All of the room when absent. */
  user?: string;
  hold: number;
}

export interface PushTarget {
  room: string;
  user?: string;
  message: Record<string, unknown>;
}

/** An answer that a test wants instead of the real one. */
export interface StagedAnswer {
  /** Sent as it stands; for a packet: its fields. */
  body?: unknown;
  status?: number;
  /** "failed" makes a refusal, "none" no answer at all. */
  result?: string;
}

export const RECEIVED_KINDS = ['rest', 'rtm', 'rtc', 'reports', 'events', 'logs', 'telemetry'] as const;
export type ReceivedKind = (typeof RECEIVED_KINDS)[number];

interface Staging extends StagedAnswer {
  match: string;
  delay: number;
  times: number;
}

/** Of each kind. Pages report all the time, and a class may last for hours. */
const KEPT_RECORDS = 1000;
const KEPT_LENGTH = 2_000_000;

/** What arrived, as JSON: that takes a fraction of the records' memory. */
class Received {
  private readonly entries: { n: number; at: number; text: string }[] = [];
  private length = 0;

  add(n: number, record: unknown): void {
    const text = JSON.stringify(redact(record)) ?? 'null';
    this.entries.push({ n, at: Date.now(), text });
    this.length += text.length;
    while (this.entries.length > KEPT_RECORDS || (this.length > KEPT_LENGTH && this.entries.length > 1))
      this.length -= this.entries.shift()!.text.length;
  }

  since(number: number): unknown[] {
    const later = this.entries.filter(({ n }) => n > number);
    return later.map(({ n, at, text }) => ({ n, at, record: JSON.parse(text) as unknown }));
  }
}

export class Control {
  private stagings: Staging[] = [];
  private readonly received = new Map<ReceivedKind, Received>();
  private readonly timers = new Set<NodeJS.Timeout>();
  private count = 0;

  constructor(readonly enabled: boolean) {}

  stage(staging: Staging): void {
    this.stagings.push(staging);
  }

  /**
   * Runs `real` now, or what a test staged for this request: `real` later, `staged` in its place, or
   * neither. `request` is like "rtc JOIN", "rtm GroupEnter", "board hello", "PUT /cn/edu/apps/…".
   */
  answer(request: string, real: () => void, staged: (answer: StagedAnswer) => void): void {
    const staging = this.enabled ? this.take(request) : undefined;
    if (!staging) return real();
    const { delay, body, status, result } = staging;
    if (result === 'none') return;
    const isReal = body === undefined && status === undefined && result === undefined;
    const run = isReal ? real : () => staged({ body, status, result });
    if (delay) this.later(run, delay);
    else run();
  }

  note(kind: ReceivedKind, record: unknown): void {
    if (!this.enabled) return;
    const received = this.received.get(kind) ?? new Received();
    this.received.set(kind, received);
    received.add(++this.count, record);
  }

  /** What arrived after record number `since`. */
  receivedSince(kind: ReceivedKind, since: number): unknown[] {
    return this.received.get(kind)?.since(since) ?? [];
  }

  reset(): void {
    this.stagings = [];
    this.received.clear();
    for (const timer of this.timers) clearTimeout(timer);
    this.timers.clear();
  }

  private take(request: string): Staging | undefined {
    const staging = this.stagings.find(({ match }) => request.startsWith(match));
    if (staging && --staging.times <= 0) this.stagings = this.stagings.filter((s) => s !== staging);
    return staging;
  }

  private later(run: () => void, delay: number): void {
    const timer = setTimeout(() => {
      this.timers.delete(timer);
      run();
    }, delay);
    this.timers.add(timer);
  }
}
