/*
 * Keeps a BoardRoom in memory from the first hello that passes the checks until its last session
 * has ended, and turns what happens in a class into calls on that room. A socket goes through
 * accept to enter, which checks token, standing, holds and debt before it opens the room and hands
 * the connection over. The map is keyed by board id, while classes speak of their own uuid, so ids
 * translates between the two.
 */
import path from 'node:path';
import type { WebSocket } from 'ws';
import { BoardClose, type BoardClientMessage, type BoardServiceMessage } from '../../src/wire/board';
import { Role } from '../../src/wire/rest';
import { isStaff, type Member } from '../classroom/member';
import type { Controlled, DropTarget, PushTarget } from '../control';
import type { Host } from '../host';
import type { Claims } from '../tokens';
import { Connection } from './connection';
import type { BoardIds } from './ids';
import { Refusal } from './message';
import type { Visitor } from './rights';
import { noteStanding, standingOf } from './recordings/audience';
import { BoardRoom } from './room';

type Hello = Extract<BoardClientMessage, { t: 'hello' }>;

export type MemberOf = (roomUuid: string, user: string) => Member | undefined;

const CLASS_IS_OVER = 'the class is over';

/** The whiteboards that somebody is connected to. The others are on disk. */
export class BoardRooms implements Controlled {
  readonly name = 'board';
  private readonly rooms = new Map<string, BoardRoom>();
  /**
   * Entries run out by themselves: isHeld throws them away once their time has passed.
   */
  private held: (DropTarget & { until: number })[] = [];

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

  /**
   * Sessions end first, so a failed write still leaves the user outside. The note on disk counts
   * later, when memberOf no longer knows him.
   */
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
    // Looked up before ids forgets the class, as nothing would lead from its uuid to the room
    // afterwards.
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
    // The hold is in milliseconds: 5000 turns the user's hellos away for five seconds. Without one
    // he may return at once.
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
    // Disposing doesn't call onEmpty, hence the map is emptied here.
    for (const room of this.rooms.values()) room.dispose();
    this.rooms.clear();
    this.held = [];
  }

  /**
   * Takes a class's uuid or a board's own id, and finds open boards only.
   */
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
    const payer = this.host.costs.payerNamed(user);
    // His client tries again.
    if (this.isHeld(id, user) || payer.debt) return connection.close(1012);
    if (roomUuid === undefined && this.ids.isClosed(id))
      throw new Refusal(BoardClose.badToken, CLASS_IS_OVER);
    const visitor = this.visitorOf(roomUuid, opened.claims);
    payer.speaksForClass = visitor.isStaff;
    connection.trust(visitor, payer);
    const room = this.open(id);
    try {
      payer.payForOpening();
      payer.pay(this.host.costs.charge(payer, () => room.enter(connection, visitor, hello)));
      // Only boards with this note are listed to him by boardsOfClass.
      noteStanding(this.folderOf(id), user, 'admitted');
    } finally {
      // A refusal in between, such as for another schema, leaves a new room without sessions; as
      // none has ended, onEmpty was not called.
      if (room.isEmpty) this.close(id);
    }
  }

  /** A class forgets it when it closes, and at a restart; the board doesn't. */
  private isRemoved(id: string, roomUuid: string | undefined, user: string): boolean {
    // The class's word beats the disk: somebody admitted again gets in although the file still
    // says 'removed', and enter then overwrites that.
    const member = this.memberOf(roomUuid ?? '', user);
    return member ? !member.admitted : standingOf(this.folderOf(id), user) === 'removed';
  }

  /** A board without a class is for whoever was given a token for it; all may write, unless theirs names a role. */
  private visitorOf(roomUuid: string | undefined, { user: userId, role }: Claims['board']): Visitor {
    if (roomUuid === undefined)
      return { userId, isStaff: role === undefined || isStaff({ role }), isPresent: () => true };
    // Asked anew for each isPresent, whereas name and role are fixed at the hello: a changed role
    // counts from the next one.
    const member = () => this.memberOf(roomUuid, userId);
    return {
      userId,
      userName: member()?.userName,
      isStaff: isStaff({ role: role ?? member()?.role ?? Role.student }),
      isPresent: () => member()?.present === true,
    };
  }

  private isHeld(id: string, userId: string): boolean {
    this.held = this.held.filter(({ until }) => until > Date.now());
    // A hold without a user keeps everybody out of that board.
    return this.held.some(
      ({ room, user }) => (this.ids.find(room) ?? room) === id && (user === undefined || user === userId),
    );
  }

  /**
   * Making a room begins a slice and logs departures in its folder, so there must never be two for
   * one id.
   */
  private open(id: string): BoardRoom {
    const known = this.rooms.get(id);
    if (known) return known;
    const room = new BoardRoom(this.host, id, this.folderOf(id), () => this.close(id));
    this.rooms.set(id, room);
    return room;
  }

  /**
   * May come twice for one room, from onEmpty and from enter; the second call finds nothing.
   */
  private close(id: string): void {
    this.rooms.get(id)?.dispose();
    this.rooms.delete(id);
  }
}
