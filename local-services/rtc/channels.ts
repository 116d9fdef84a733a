import { ServerErrorCode } from '../../src/wire/rtc';
import type { DropTarget, PushTarget } from '../control';
import type { Host } from '../host';
import type { Payer } from '../limits/costs';
import { NO_CLASS } from './attendance';
import { Channel } from './channel';
import { openConnections } from './media/connection';
import type { Seat } from './seat';

export interface Presence {
  channel: string;
  uid: number;
}

interface Watcher {
  /** This user has gone, was thrown out, or sends something else. */
  changed(presence: Presence): void;
  ended(channel: string): void;
}

/** All classes that have somebody in them, or somebody who must not come back. */
export class Channels {
  private readonly watchers = new Set<Watcher>();
  private readonly channels = new Map<string, Channel>();
  /** Until when a test keeps sockets out, by channel and uid; the uid is empty for all. */
  private readonly held: { target: DropTarget; until: number }[] = [];

  attendance = NO_CLASS;

  constructor(private readonly host: Host) {}

  find(name: string): Channel | undefined {
    return this.channels.get(name);
  }

  open(name: string): Channel {
    const known = this.channels.get(name);
    if (known) return known;
    const channel = new Channel(name, this.host, {
      empty: () => this.channels.delete(name),
      changed: (uid) => this.tellWatchers({ channel: name, uid }),
      mayReceive: (uid, publisher) => this.attendance.mayReceive(name, uid, publisher),
    });
    this.channels.set(name, channel);
    return channel;
  }

  /** The function that comes back ends the watch. */
  watch(watcher: Watcher): () => void {
    this.watchers.add(watcher);
    return () => this.watchers.delete(watcher);
  }

  hasRemoved({ channel, uid }: Presence): boolean {
    return this.channels.get(channel)?.removed.has(uid) ?? false;
  }

  /** Removed, or not in his class now: his token still holds, but opens nothing. */
  isOut(presence: Presence): boolean {
    return this.hasRemoved(presence) || this.attendance.isAbsent(presence.channel, presence.uid);
  }

  /** Each entry of a class gives its user another uid; his account stays the same. */
  payerOf({ channel, uid }: Presence): Payer {
    return this.host.costs.payerNamed(this.attendance.userOf(channel, uid) ?? `${uid} ${channel}`);
  }

  /** Throws users out for good. Their sockets stay open: a page whose socket closes comes back. */
  remove(name: string, uids: number[]): void {
    const channel = this.open(name);
    for (const uid of uids) {
      channel.removed.add(uid);
      const seat = channel.seats.get(uid);
      seat?.line?.push('ON_USER_BANNED', { error_code: ServerErrorCode.K_UID_BANNED });
      if (seat) channel.leave(seat, 'LEAVE');
      // A relay needs its owner's token, not his seat.
      else this.tellWatchers({ channel: name, uid });
    }
  }

  /** The class is over. The next one of this name counts its uids from the beginning. */
  end(name: string): void {
    this.remove(name, [...(this.channels.get(name)?.seats.keys() ?? [])]);
    this.channels.delete(name);
    for (const watcher of this.watchers) watcher.ended(name);
  }

  isHeld(room: string, uid: number): boolean {
    const now = Date.now();
    return this.held.some(({ target, until }) => until > now && matches(target, room, uid));
  }

  state(room?: string): unknown {
    const names = room === undefined ? [...this.channels.keys()] : [room];
    const channels = names.map((name) => [name, describe(this.channels.get(name))]);
    return { channels: Object.fromEntries(channels), connections: openConnections() };
  }

  drop(target: DropTarget): void {
    if (target.hold) this.held.push({ target, until: Date.now() + target.hold });
    for (const seat of this.seatsOf(target)) seat.line?.drop();
  }

  push({ message, ...target }: PushTarget): void {
    for (const seat of this.seatsOf(target)) seat.line?.send(message);
  }

  reset(): void {
    for (const { seats } of this.channels.values())
      for (const seat of seats.values()) {
        seat.line?.drop();
        seat.close();
      }
    this.channels.clear();
    this.held.length = 0;
  }

  private tellWatchers(presence: Presence): void {
    for (const watcher of this.watchers) watcher.changed(presence);
  }

  private seatsOf(target: Pick<DropTarget, 'room' | 'user'>): Seat[] {
    const seats = [...(this.channels.get(target.room)?.seats.values() ?? [])];
    return seats.filter(({ uid }) => matches(target, target.room, uid));
  }
}

const matches = (target: Pick<DropTarget, 'room' | 'user'>, room: string, uid: number): boolean =>
  target.room === room && (target.user === undefined || target.user === String(uid));

const describe = (channel: Channel | undefined) =>
  channel && {
    removed: [...channel.removed],
    seats: [...channel.seats.values()].map((seat) => ({
      uid: seat.uid,
      isConnected: seat.line !== null,
      sends: seat.announced,
      publishes: Object.keys(seat.publications),
      subscribes: [...seat.subscriptions].map(([uid, { wanted, level }]) => ({ uid, ...wanted, level })),
    })),
  };
