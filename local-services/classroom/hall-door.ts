import { setTimeout as sleep } from 'node:timers/promises';
import { RoomType } from '../../src/wire/rest';
import { RoomCommand } from '../../src/wire/room';
import { gatheringMs } from '../messaging/crowd';
import type { Room } from './room';

/**
 * Each entry is a message to everybody, so a full hall lets people in by groups. The entry itself
 * waits, not its message: state and numbered messages never drift apart.
 */
export class HallDoor {
  private readonly waiting = new Map<Room, (() => void)[]>();

  /** Runs `enter` now, or in a moment together with the others who have come by then. */
  async pass<T>(room: Room, enter: () => T): Promise<T> {
    const ms = room.type === RoomType.bigClass ? gatheringMs(room.present().length) : 0;
    if (!ms) return enter();
    const group = this.waiting.get(room) ?? this.gather(room, ms);
    // Whoever is refused is refused alone.
    const attempt = async () => enter();
    return new Promise((resolve) => group.push(() => resolve(attempt())));
  }

  private gather(room: Room, ms: number): (() => void)[] {
    const group: (() => void)[] = [];
    this.waiting.set(room, group);
    void sleep(ms).then(() => {
      this.waiting.delete(room);
      letIn(room, group);
    });
    return group;
  }
}

function letIn(room: Room, group: (() => void)[]): void {
  room.entering = new Map();
  for (const enter of group) enter();
  const onlineUsers = [...room.entering.values()];
  room.entering = null;
  if (onlineUsers.length)
    room.announce(RoomCommand.users, { onlineUsers, offlineUsers: [], ...room.operated(null) });
}
