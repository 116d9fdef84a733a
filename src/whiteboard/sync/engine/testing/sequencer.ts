/*
 * Plays the board service in memory: it keeps one log of frames, numbers them from 1 and passes
 * them to the connected sessions. Clients come in through `connect`, whose welcome holds the
 * newest snapshot and the frames after it, and then speak through `receive`. Accepted actions,
 * entries and departures end in `log`, which gives them one order for everybody. A session
 * outlives its connection until `expire`, with its member number and its count of acknowledged
 * actions.
 */
import type { BoardClientMessage, BoardFrame, BoardServiceMessage, BoardUser } from '../../../../wire/board';

type Welcome = Extract<BoardServiceMessage, { t: 'welcome' }>;
/**
 * The conditional type applies `Omit` to each kind of frame by itself; on the whole union it would
 * leave only the fields they share.
 */
type FrameContent = BoardFrame extends infer F
  ? F extends BoardFrame
    ? Omit<F, 't' | 'f' | 'ts'>
    : never
  : never;

interface Session {
  id: string;
  user: BoardUser;
  member: number | null;
  ack: number;
  send: ((message: BoardServiceMessage) => void) | null;
}

/** The service's rules without socket, clock and disk. */
export class MemorySequencer {
  readonly frames: BoardFrame[] = [];
  private readonly sessions = new Map<string, Session>();
  private snapshot: Welcome['snap'] = null;
  private members = 0;
  private opened = 0;

  constructor(private readonly now: () => number) {}

  /** Gives the session's id; a lost session that is known is taken over. */
  connect(userId: string, known: string | null, send: (message: BoardServiceMessage) => void): string {
    const session = (known && this.sessions.get(known)) || this.open(userId);
    session.send = send;
    // Numbers begin with 1 and indexes with 0: with a snapshot of frame 40, `slice(40)` begins
    // with frame 41.
    const from = this.snapshot?.f ?? 0;
    send({
      t: 'welcome',
      session: session.id,
      member: session.member,
      ack: session.ack,
      slice: { uuid: '', roomUUID: '', beginTimestamp: 0 },
      now: this.now(),
      snap: structuredClone(this.snapshot),
      frames: structuredClone(this.frames.slice(from)),
    });
    return session.id;
  }

  lose(id: string): void {
    const session = this.sessions.get(id);
    if (session) session.send = null;
  }

  /** The grace time of a lost session is over. */
  expire(id: string): void {
    const session = this.sessions.get(id);
    if (!session || session.send) return;
    if (session.member !== null) this.log({ k: 'leave', a: session.member, s: id });
    this.sessions.delete(id);
  }

  receive(id: string, message: BoardClientMessage): void {
    const session = this.sessions.get(id);
    if (!session) return;
    if (message.t === 'write') this.write(session, message);
    if (message.t === 'snap') this.keep(message);
    if (message.t !== 'act' && message.t !== 'evt') return;
    // A client may send again what it sent before a cut: with `ack` 7, action 7 is ignored, 8 is
    // logged and 9 throws.
    if (session.member === null || message.c <= session.ack) return;
    if (message.c !== session.ack + 1) throw new Error(`action ${message.c} after ${session.ack}`);
    session.ack = message.c;
    const { t: k, ...rest } = message;
    this.log({ ...rest, k, a: session.member, s: id } as FrameContent);
  }

  private keep({ f, d }: Extract<BoardClientMessage, { t: 'snap' }>): void {
    if (f > (this.snapshot?.f ?? 0)) this.snapshot = { f, d, ts: this.frames[f - 1]!.ts };
  }

  private open(userId: string): Session {
    const id = `${userId}.${++this.opened}`;
    const session = { id, user: { userId, session: id, payload: null }, member: null, ack: 0, send: null };
    this.sessions.set(id, session);
    return session;
  }

  private write(session: Session, { on, device, q }: Extract<BoardClientMessage, { t: 'write' }>): void {
    if (on && session.member === null) {
      // Each entry gets a new number, while `ack` goes on counting through the whole session.
      session.member = ++this.members;
      this.log({ k: 'enter', a: session.member, s: session.id, user: session.user, device });
    } else if (!on && session.member !== null) {
      this.log({ k: 'leave', a: session.member, s: session.id });
      session.member = null;
    }
    // Sent after the log, so `f` counts the `enter` frame too; a request that changes nothing is
    // answered as well.
    session.send?.({ t: 'written', q, member: session.member, f: this.frames.length });
  }

  private log(content: FrameContent): void {
    const frame = { t: 'f', f: this.frames.length + 1, ts: this.now(), ...content } as BoardFrame;
    this.frames.push(frame);
    // A copy for each receiver, since running a frame uses it up.
    for (const { send } of this.sessions.values()) send?.(structuredClone(frame));
  }
}
