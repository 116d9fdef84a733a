import path from 'node:path';
import type { WebSocket } from 'ws';
import { BoardClose, type BoardClientMessage, type BoardServiceMessage } from '../../src/wire/board';
import type { Controlled, DropTarget, PushTarget } from '../control';
import type { Host } from '../host';
import { Connection } from './connection';
import type { BoardIds } from './ids';
import { Refusal } from './message';
import { noteStanding } from './recordings/audience';
import { BoardRoom } from './room';

type Hello = Extract<BoardClientMessage, { t: 'hello' }>;

/** The whiteboards that somebody is connected to. The others are on disk. */
export class BoardRooms implements Controlled {
  readonly name = 'board';
  private readonly rooms = new Map<string, BoardRoom>();
  private held: (DropTarget & { until: number })[] = [];

  constructor(
    private readonly host: Host,
    private readonly ids: BoardIds,
    private readonly isRemoved: (roomUuid: string, user: string) => boolean,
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
    if (this.isRemoved(this.ids.roomOf(id) ?? '', user)) return connection.kick();
    if (this.isHeld(id, user)) return connection.close(1012);
    const room = this.open(id);
    try {
      room.enter(connection, user, hello);
      noteStanding(this.folderOf(id), user, 'admitted');
    } finally {
      if (room.isEmpty) this.close(id);
    }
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
