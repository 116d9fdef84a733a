import { growingPause } from '../../base/growing-pause';

/** What the room's data lacks: messages that were missed, or everything. */
export type Owed = 'messages' | 'snapshot';

/** The first round asks so often at once: most failures are over in a moment. */
const FIRST_ATTEMPTS = 3;
/** Ms. The whole class may be asking, so a service in trouble is given time. */
const PAUSE = { first: 2000, longest: 15_000 };

type State =
  | { name: 'closed' }
  | { name: 'level' }
  | { name: 'asking'; owed: Owed; /** Came up too late for the running question. */ next?: Owed }
  | { name: 'pausing'; owed: Owed; failures: number; timer: ReturnType<typeof setTimeout> };

const CLOSED: State = { name: 'closed' };
const LEVEL: State = { name: 'level' };

/** A snapshot needs no messages beside it: what they lack of each other is fetched afterwards. */
const more = (a: Owed, b: Owed | undefined): Owed => (a === 'snapshot' || b === 'snapshot' ? 'snapshot' : a);

interface Questions {
  /** Asks the service, up to so many times at once while the answer is wanted. True when it has answered. */
  ask(owed: Owed, attempts: number, isWanted: () => boolean): Promise<boolean>;
  /** A round after a pause is over, and nobody waited for it: whoever asked went on long ago. */
  endedLate(): void;
  /** The room stays behind for longer than a moment, or no longer does. */
  setBehind(isBehind: boolean): void;
}

/**
 * How a room comes level again with the service.
 *
 *             open            something is owed
 *     closed ──────▶ level ─────────────────────▶ asking ◀────────────┐
 *       ▲              ▲                          │ │  │              │ time is up, or
 *       │              └──── all has come ────────┘ │  │ no answer    │ the line is back
 *       │ refused for good; or close, from anywhere │  └───────▶ pausing
 *       └───────────────────────────────────────────┘
 *
 * Each pause is longer than the one before it. What is owed meanwhile is kept with the state.
 */
export class CatchingUp {
  private state: State = CLOSED;

  constructor(private readonly questions: Questions) {}

  get isClosed(): boolean {
    return this.state.name === 'closed';
  }

  get isAsking(): boolean {
    return this.state.name === 'asking';
  }

  /** A snapshot is on its way, or will be asked for. */
  get awaitsSnapshot(): boolean {
    const { state } = this;
    return (state.name === 'asking' || state.name === 'pausing') && state.owed === 'snapshot';
  }

  open(): void {
    if (this.isClosed) this.state = LEVEL;
  }

  close(): void {
    if (this.state.name === 'pausing') clearTimeout(this.state.timer);
    this.state = CLOSED;
  }

  /** What was owed is of no interest any more. */
  dropPause(): void {
    if (this.state.name !== 'pausing') return;
    clearTimeout(this.state.timer);
    this.state = LEVEL;
  }

  /** Asks, unless it does already: each message after a gap tells of it again. */
  noticeGap(): Promise<void> | undefined {
    return this.state.name === 'level' ? this.ask('messages', 0) : undefined;
  }

  /** Asks now, or next, or when the service has had its pause. */
  owe(owed: Owed): Promise<void> | undefined {
    if (this.state.name === 'level') return this.ask(owed, 0);
    this.note(owed);
    return undefined;
  }

  /** Without a pause, unless it asks already. Resolves after the first round, whatever came of it. */
  async askNow(owed: Owed): Promise<void> {
    if (this.isAsking) this.note(owed);
    else await this.askAnew(owed);
  }

  /** Also when it asks already: after a cut the old question may be waiting for ever. */
  async askAnew(owed: Owed): Promise<void> {
    this.note(owed);
    const { state } = this;
    if (state.name === 'pausing') clearTimeout(state.timer);
    if (state.name === 'level') await this.ask(owed, 0);
    if (state.name === 'pausing') await this.ask(state.owed, 0);
    if (state.name === 'asking') await this.ask(more(state.owed, state.next), 0);
  }

  private note(owed: Owed): void {
    const { state } = this;
    if (state.name === 'asking') state.next = more(owed, state.next);
    if (state.name === 'pausing') state.owed = more(owed, state.owed);
  }

  private async ask(owed: Owed, failures: number): Promise<void> {
    const state: State = { name: 'asking', owed };
    this.state = state;
    const isWanted = () => this.state === state;
    const hasAnswered = await this.questions.ask(owed, failures ? 1 : FIRST_ATTEMPTS, isWanted);
    if (!isWanted()) return;
    if (!hasAnswered) return this.pause(more(owed, state.next), failures + 1);
    if (state.next) return this.ask(state.next, 0);
    this.state = LEVEL;
    this.questions.setBehind(false);
  }

  private pause(owed: Owed, failures: number): void {
    const timer = setTimeout(() => this.endPause(), growingPause(failures, PAUSE));
    this.state = { name: 'pausing', owed, failures, timer };
    this.questions.setBehind(true);
  }

  private endPause(): void {
    if (this.state.name !== 'pausing') return;
    void this.ask(this.state.owed, this.state.failures).then(() => this.questions.endedLate());
  }
}
