import { randomUUID } from 'node:crypto';
import {
  BoardClose,
  type BoardClientMessage,
  type BoardFrame,
  type BoardSlice,
  type CursorPayload,
  type Json,
} from '../../src/wire/board';
import type { Host } from '../host';
import { lengthOf, type Connection } from './connection';
import { BoardLog } from './log';
import { Refusal } from './message';
import { BoardRights, isOwnAffair, type Action, type Visitor } from './rights';
import { beginSlice, endSlice } from './recordings/slices';
import type { Session } from './session';
import { Snapshots } from './snapshots';

type Hello = Extract<BoardClientMessage, { t: 'hello' }>;
type Content = BoardFrame extends infer F
  ? F extends BoardFrame
    ? Omit<F, 't' | 'f' | 'ts'>
    : never
  : never;

/** Closed by the client itself, or its page has gone: it won't come back with this session. */
const LEFT_ON_PURPOSE = new Set([1000, 1001]);

/** Of one user. Each reload on a bad line leaves one behind for a while. */
const MAX_SESSIONS = 8;

/** At his pointer stands the name that his class knows, whatever his page calls him. */
function payloadOf({ userName }: Visitor, payload: Json): Json {
  const isNamed = typeof payload === 'object' && payload !== null && 'cursorName' in payload;
  if (!isNamed || userName === undefined) return payload;
  const own: Pick<CursorPayload, 'cursorName'> = { cursorName: userName };
  return { ...payload, ...own };
}

/**
 * One whiteboard: gives every action its number, stamps author and time, and sends it to everybody, the
 * sender included. It knows nothing of shapes.
 */
export class BoardRoom {
  private readonly log: BoardLog;
  private readonly sessions = new Map<string, Session>();
  private readonly rights: BoardRights;
  private readonly snapshots: Snapshots;
  private readonly slice: BoardSlice;

  constructor(
    private readonly host: Host,
    id: string,
    private readonly folder: string,
    private readonly onEmpty: () => void,
  ) {
    this.log = new BoardLog(folder);
    this.rights = new BoardRights(folder);
    this.snapshots = new Snapshots(this.log, () => this.connected.filter(({ visitor }) => visitor.isStaff));
    this.slice = beginSlice(folder, id, this.log.head + 1, host.now());
    // Sessions end with the process: whoever was a member then has left.
    for (const [a, s] of this.log.roster.entered) this.add({ k: 'leave', a, s });
  }

  /** The longest connected first. */
  private get connected(): Session[] {
    const sessions = [...this.sessions.values()].filter(({ connection }) => connection);
    return sessions.sort((a, b) => a.connectedAt - b.connectedAt);
  }

  get isEmpty(): boolean {
    return !this.sessions.size;
  }

  /** Gives the length of the welcome. */
  enter(connection: Connection, visitor: Visitor, hello: Hello): number {
    const { userId } = visitor;
    // Two versions of the model would draw two boards from one log.
    if (this.log.schemaFor(hello.schema, visitor.isStaff) !== hello.schema)
      throw new Refusal(BoardClose.otherSchema, 'another version of the whiteboard');
    const known = hello.session === null ? undefined : this.sessions.get(hello.session);
    const session = known?.user.userId === userId ? known : this.open(visitor, hello);
    session.visitor = visitor;
    clearTimeout(session.grace);
    session.connection?.abandon();
    session.connection = connection;
    session.isBehind = false;
    session.connectedAt = performance.now();
    connection.listen({
      onHello: () => {},
      onMessage: (message) => this.receive(session, message),
      onClose: (code) => this.lose(session, code),
    });
    const length = this.welcome(session, hello.passOver);
    this.makeWayFor(session);
    return length;
  }

  /** Ends what a user has here, also while his socket is lost. */
  remove(userId: string): void {
    for (const session of [...this.sessions.values()].filter(({ user }) => user.userId === userId)) {
      clearTimeout(session.grace);
      session.connection?.kick();
      session.connection = null;
      this.end(session);
    }
  }

  /** For good: their clients don't come back. */
  dismissAll(code: number, reason: string): void {
    for (const session of this.sessions.values()) this.dismiss(session, code, reason);
  }

  /** Connections of one user, or all. */
  connectionsOf(userId?: string): Connection[] {
    return this.connected.flatMap(({ user, connection }) =>
      connection && (userId === undefined || user.userId === userId) ? [connection] : [],
    );
  }

  state(): object {
    const { head, snapshot } = this.log;
    const sessions = [...this.sessions.values()].map(({ id, user, member, ack, connection }) => {
      return { id, user: user.userId, member, ack, isConnected: connection !== null };
    });
    return { frames: head, snapshot: snapshot?.f ?? null, sessions };
  }

  dispose(): void {
    for (const { grace, connection } of this.sessions.values()) {
      clearTimeout(grace);
      connection?.abandon();
    }
    this.sessions.clear();
    this.snapshots.dispose();
    this.log.close();
    try {
      endSlice(this.folder, this.slice, this.host.now());
    } catch (error) {
      // It ends with its last frame then.
      this.host.log('the end of a recording could not be written', error);
    }
  }

  /** Ends a user's oldest sessions, and those of students who came before the staff with another model. */
  private makeWayFor({ visitor, schema }: Session): void {
    const all = [...this.sessions.values()];
    const own = all.filter(({ user }) => user.userId === visitor.userId);
    for (const old of own.slice(0, -MAX_SESSIONS)) this.dismiss(old, BoardClose.kicked, 'too many sessions');
    for (const other of all)
      if (visitor.isStaff && other.schema !== schema)
        this.dismiss(other, BoardClose.otherSchema, 'another version of the whiteboard');
  }

  private dismiss(session: Session, code: number, reason: string): void {
    clearTimeout(session.grace);
    session.connection?.end(code, reason);
    session.connection?.abandon();
    session.connection = null;
    this.end(session);
  }

  private open(visitor: Visitor, { payload, schema }: Hello): Session {
    const id = randomUUID();
    const user = { userId: visitor.userId, session: id, payload: payloadOf(visitor, payload) };
    const session: Session = {
      id,
      user,
      visitor,
      schema,
      member: null,
      ack: 0,
      isBehind: false,
      connection: null,
      connectedAt: 0,
    };
    this.sessions.set(id, session);
    return session;
  }

  /** Put together from texts that are there already: a board may have many megabytes. */
  private welcome({ id, member, ack, connection }: Session, passOver: number | undefined): number {
    const { entries } = this.log;
    const isPassedOver = passOver !== undefined && passOver === this.log.snapshot?.f;
    const snapshot = isPassedOver ? null : this.log.snapshot;
    const head = JSON.stringify({
      t: 'welcome',
      session: id,
      member,
      ack,
      slice: this.slice,
      now: this.host.now(),
    });
    const snap = snapshot ? [`{"f":${snapshot.f},"ts":${snapshot.ts},"d":`, snapshot.bytes, '}'] : ['null'];
    const frames = isPassedOver ? this.log.readAll() : entries.map(({ text }) => text).join(',');
    const pieces = [`${head.slice(0, -1)},"snap":`, ...snap, `,"frames":[${frames}]}`];
    connection?.sendText(...pieces);
    return lengthOf(pieces);
  }

  private receive(session: Session, message: Exclude<BoardClientMessage, { t: 'hello' | 'pong' }>): void {
    if (message.t === 'write') this.write(session, message);
    else if (message.t === 'snap') this.snapshots.take(session, message.f, message.d);
    else this.act(session, message);
  }

  private act(session: Session, message: Action): void {
    const { member: a, id: s, ack } = session;
    // Without a member it was made before the client gave writing back, or sent again.
    if (a === null || message.c <= ack) return;
    if (message.c > ack + 1) throw new Refusal(BoardClose.malformed, `action ${message.c} after ${ack}`);
    const { c, p } = message;
    const { visitor } = session;
    const isOwn = isOwnAffair(message);
    const draws = !isOwn && this.rights.hasPen(visitor);
    const isAllowed = this.rights.allows(visitor, message) && (visitor.isPresent() || isOwn);
    // It stays in his own page, which learns what was taken when it reconnects.
    const isPassedOver = this.isShutTo(visitor, isAllowed && draws);
    if (session.isBehind && !isPassedOver) return session.connection?.close(1012);
    if (isPassedOver) return void Object.assign(session, { ack: c, isBehind: true });
    if (!isAllowed) this.add({ a, s, k: 'void', c });
    else if (message.t === 'act') this.add({ a, s, k: 'act', c, m: message.m, p }, draws);
    else this.add({ a, s, k: 'evt', c, n: message.n, p: message.p }, true);
    session.ack = c;
    if (isAllowed) this.rights.follow(message);
  }

  private write(session: Session, { q, on, device }: Extract<BoardClientMessage, { t: 'write' }>): void {
    const { id: s, user, visitor } = session;
    if (on && session.member === null && !this.isShutTo(visitor, this.rights.hasPen(visitor))) {
      const a = this.log.roster.last + 1;
      this.add({ a, s, k: 'enter', user, device });
      session.member = a;
    } else if (!on) this.leave(session);
    session.connection?.send({ t: 'written', q, member: session.member, f: this.log.head });
  }

  private isShutTo({ isStaff }: Visitor, draws: boolean): boolean {
    return !isStaff && this.log.isFullFor(draws);
  }

  private leave(session: Session): void {
    if (session.member === null) return;
    this.add({ a: session.member, s: session.id, k: 'leave' });
    session.member = null;
  }

  /** On disk first, then to everybody. */
  private add(content: Content, isByPen = false): void {
    const ts = Math.max(this.host.now(), this.log.timestamp);
    const text = JSON.stringify({ t: 'f', f: this.log.head + 1, ts, ...content });
    this.log.append({ ts, a: content.a, s: content.s, k: content.k, text });
    this.host.costs.written(text.length, this.sessions.size, isByPen);
    for (const { connection } of this.sessions.values()) connection?.sendText(text);
    this.snapshots.askIfLong();
  }

  private lose(session: Session, code: number): void {
    session.connection = null;
    if (LEFT_ON_PURPOSE.has(code)) this.end(session);
    else session.grace = setTimeout(() => this.end(session), this.host.settings.boardGraceSeconds * 1000);
  }

  private end(session: Session): void {
    this.sessions.delete(session.id);
    try {
      this.leave(session);
    } catch (error) {
      // The disk is full; the next start notes who has left.
      this.host.log('a whiteboard could not be written', error);
    }
    if (this.isEmpty) this.onEmpty();
  }
}
