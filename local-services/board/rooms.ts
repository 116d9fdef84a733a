import path from 'node:path';
import type { WebSocket } from 'ws';
import { BoardClose, type BoardClientMessage, type BoardServiceMessage } from '../../src/wire/board';
import { Role } from '../../src/wire/rest';
import { isStaff, type Member } from '../classroom/member';
import type { Controlled, DropTarget, PushTarget } from '../control';
import type { Host } from '../host';
import { Allowances } from '../limits/allowance';
import type { Claims } from '../tokens';
import { Connection } from './connection';
import type { BoardIds } from './ids';
import { Refusal } from './message';
import type { Visitor } from './rights';
import { noteStanding, standingOf } from './recordings/audience';
import { BoardRoom } from './room';

type Hello = Extract<BoardClientMessage, { t: 'hello' }>;

export type MemberOf = (roomUuid: string, user: string) => Member | undefined;

/** In messages, and one more for each kilobyte. A pen sends about a hundred a second. */
const STUDENT_RATE = { atOnce: 3000, perSecond: 300 };
/** With room for a snapshot. */
const STAFF_RATE = { atOnce: 100_000, perSecond: 5000 };
/** Each is answered with the whole board. */
const HELLO_RATE = { atOnce: 30, perSecond: 1 };

const CLASS_IS_OVER = 'the class is over';

/** The whiteboards that somebody is connected to. The others are on disk. */
export class BoardRooms implements Controlled {
  readonly name = 'board';
  private readonly rooms = new Map<string, BoardRoom>();
  private held: (DropTarget & { until: number })[] = [];
  private readonly students = new Allowances(STUDENT_RATE);
  private readonly staff = new Allowances(STAFF_RATE);
  private readonly hellos = new Allowances(HELLO_RATE);

  constructor(
    private readonly host: Host,
    private readonly ids: BoardIds,
    private readonly memberOf: MemberOf,
  ) {}

  accept(id: string, socket: WebSocket): void {
    const connection = new Connection(this.host, socket);
    connection.listen({
      onHello: (hello) => this.enter(id, connection, hello),
      onMessage: () => {},
      onClose: () => {},
    });
  }

  remove(roomUuid: string, user: string): void {
    this.find(roomUuid)?.remove(user);
    const id = this.ids.find(roomUuid);
    try {
      if (id) noteStanding(this.folderOf(id), user, 'removed');
    } catch (error) {
      this.host.log('a removal could not be written', error);
    }
  }

  /** Tokens outlive a class, and its recording must stay as the class left it. */
  forget(roomUuid: string): void {
    const room = this.rooms.get(this.ids.find(roomUuid) ?? '');
    this.ids.forget(roomUuid);
    room?.dismissAll(BoardClose.badToken, CLASS_IS_OVER);
  }

  isOpen(id: string): boolean {
    return this.rooms.has(id);
  }

  folderOf(id: string): string {
    return path.join(this.host.settings.dataDir, 'boards', id);
  }

  state(room?: string): unknown {
    if (room !== undefined) return this.find(room)?.state() ?? null;
    return Object.fromEntries([...this.rooms].map(([id, board]) => [id, board.state()]));
  }

  drop(target: DropTarget): void {
    if (target.hold) this.held.push({ ...target, until: Date.now() + target.hold });
    for (const connection of this.find(target.room)?.connectionsOf(target.user) ?? []) connection.close(1012);
  }

  push({ room, user, message }: PushTarget): void {
    for (const connection of this.find(room)?.connectionsOf(user) ?? []) {
      connection.send(message as BoardServiceMessage);
      if (message.t === 'kick') connection.close(BoardClose.kicked);
    }
  }

  reset(): void {
    for (const room of this.rooms.values()) room.dispose();
    this.rooms.clear();
    this.held = [];
  }

  private find(room: string): BoardRoom | undefined {
    return this.rooms.get(this.ids.find(room) ?? room);
  }

  private enter(id: string, connection: Connection, hello: Hello): void {
    const opened = this.host.tokens.open('board', hello.token);
    if ('error' in opened || opened.claims.room !== id)
      throw new Refusal(BoardClose.badToken, 'the token is not for this whiteboard');
    const { user } = opened.claims;
    const roomUuid = this.ids.roomOf(id);
    if (this.isRemoved(id, roomUuid, user)) return connection.kick();
    const name = `${id} ${user}`;
    if (this.isHeld(id, user) || !this.hellos.of(name).take()) return connection.close(1012);
    if (roomUuid === undefined && this.ids.isClosed(id))
      throw new Refusal(BoardClose.badToken, CLASS_IS_OVER);
    const visitor = this.visitorOf(roomUuid, opened.claims);
    connection.trust(visitor, (visitor.isStaff ? this.staff : this.students).of(name));
    const room = this.open(id);
    try {
      room.enter(connection, visitor, hello);
      noteStanding(this.folderOf(id), user, 'admitted');
    } finally {
      if (room.isEmpty) this.close(id);
    }
  }

  /** A class forgets it when it closes, and at a restart; the board doesn't. */
  private isRemoved(id: string, roomUuid: string | undefined, user: string): boolean {
    const member = this.memberOf(roomUuid ?? '', user);
    return member ? !member.admitted : standingOf(this.folderOf(id), user) === 'removed';
  }

  /** A board without a class is for whoever was given a token for it; all may write, unless theirs names a role. */
  private visitorOf(roomUuid: string | undefined, { user: userId, role }: Claims['board']): Visitor {
    if (roomUuid === undefined)
      return { userId, isStaff: role === undefined || isStaff({ role }), isPresent: () => true };
    const member = () => this.memberOf(roomUuid, userId);
    return {
      userId,
      isStaff: isStaff({ role: role ?? member()?.role ?? Role.student }),
      isPresent: () => member()?.present === true,
    };
  }

  private isHeld(id: string, userId: string): boolean {
    this.held = this.held.filter(({ until }) => until > Date.now());
    return this.held.some(
      ({ room, user }) => (this.ids.find(room) ?? room) === id && (user === undefined || user === userId),
    );
  }

  private open(id: string): BoardRoom {
    const known = this.rooms.get(id);
    if (known) return known;
    const room = new BoardRoom(this.host, id, this.folderOf(id), () => this.close(id));
    this.rooms.set(id, room);
    return room;
  }

  private close(id: string): void {
    this.rooms.get(id)?.dispose();
    this.rooms.delete(id);
  }
}
