import { ClassPhase, ReplyCode, Role } from '../../src/wire/rest';
import type { Host } from '../host';
import { Refusal } from '../http';
import type { Channels, ChannelWatcher } from '../messaging/channels';
import type { Attendance } from '../rtc/attendance';
import { comeBack, depart, refusalFor } from './attendance';
import { keepSchedule, privateSpeechOf } from './lesson';
import { liveStreams, SCREEN, type Member } from './member';
import { Room } from './room';

/** From the entry to the messaging channel: a slow page needs a few seconds. */
const ENTER_CHANNEL_MS = 30_000;

/** A closed class is forgotten after this; then the same name opens a new one. */
const FORGET_CLOSED_MS = 600_000;

/** A removed user's page leaves by itself first; this is for those that don't. */
const END_MEDIA_MS = 5_000;

/**
 * What the classes that one user has opened may remember together, in characters; with their records it is twice
 * as much. A host's server that opens all classes of a school stays far below.
 */
const MAX_REMEMBERED = 300_000_000;
/** What a class takes in which nothing has happened. */
const EMPTY_CLASS = 10_000;

/** The longest delay that a timer takes. */
const MAX_TIMER_MS = 2 ** 31 - 1;

/** The services that a classroom acts on. */
export interface Neighbours {
  channels: Channels;
  media: {
    /** Ends these users' connections for good. */
    remove(channel: string, uids: number[]): void;
    /** Whom it asks who may sit in a class, and hear whom. */
    attend(attendance: Attendance): void;
    /** Who may hear whom has changed. */
    review(channel: string): void;
    /** Takes these seats away, or all, unless their user is back in a moment. */
    release(channel: string, uids?: number[]): void;
    /** The class is over: the next one of this name may use the same uids. */
    end(channel: string): void;
  };
  boards: {
    /** The whiteboard of a room, kept over a restart. */
    idOf(roomUuid: string): string;
    /** Puts a removed user out. */
    remove(roomUuid: string, user: string): void;
    /** The class is over: the next one of this name gets an empty board. */
    forget(roomUuid: string): void;
  };
}

/** All rooms of the process, with what depends on time and on the messaging connection. */
export class Classrooms implements ChannelWatcher {
  private readonly rooms = new Map<string, Room>();
  /** Members who have entered and whose messaging channel is awaited. */
  private readonly awaited = new Map<Member, NodeJS.Timeout>();
  private readonly clocks = new Map<Room, NodeJS.Timeout>();
  private readonly mediaEnds = new Set<NodeJS.Timeout>();
  private unsent: (() => void)[] = [];

  constructor(
    private readonly host: Host,
    private readonly neighbours: Neighbours,
  ) {
    // A uid without an owner is of an earlier class of this name: tokens outlive a class.
    neighbours.media.attend({
      isAbsent: (channel, uid) => this.owns(channel) && !this.isSeated(channel, uid),
      userOf: (channel, uid) => this.ownerOf(channel, uid)?.userUuid,
      mayReceive: (channel, uid, publisher) => this.mayReceive(channel, uid, publisher),
    });
  }

  find(uuid: string): Room | undefined {
    const room = this.rooms.get(uuid);
    if (room) this.keepTime(room);
    return this.rooms.get(uuid);
  }

  /** The room of this name, made for the user when there is none. */
  open(uuid: string, user: string): Room {
    const known = this.find(uuid);
    if (known) return known;
    this.forgetOld();
    if (this.rememberedFor(user) > MAX_REMEMBERED)
      throw new Refusal(ReplyCode.tooManyRequests, 'You have opened too many classes');
    const { settings, now } = this.host;
    const { channels } = this.neighbours;
    const room = new Room(uuid, user, {
      now,
      podiumLimit: settings.podiumLimit,
      closeDelaySeconds: settings.closeDelaySeconds,
      publish: (text) => this.afterReply(() => channels.toChannel(uuid, text)),
    });
    this.rooms.set(uuid, room);
    this.host.costs.classOpened();
    // Whoever sat in a channel of this name before was never let into the class.
    channels.clear(uuid);
    this.neighbours.media.release(uuid);
    return room;
  }

  /**
   * The page is in already when an entry comes that it has long given up: a new presence would take away the
   * stream that it uses.
   */
  isInside(room: Room, member: Member): boolean {
    return member.present && this.neighbours.channels.holds(room.uuid, member.userUuid);
  }

  /** The member has just entered: it counts as gone unless its messaging channel follows. */
  awaitChannel(room: Room, member: Member): void {
    this.stopAwaiting(member);
    const timer = setTimeout(() => {
      this.awaited.delete(member);
      this.depart(room, member);
    }, ENTER_CHANNEL_MS);
    this.awaited.set(member, timer);
    this.keepTime(room);
  }

  /** Puts a student out after everybody, he too, was told. */
  expel(room: Room, member: Member, by: Member): void {
    if (member.role !== Role.student) throw new Refusal(ReplyCode.notAllowed, 'Only students can be removed');
    const uids = [...member.given].map(Number);
    this.stopAwaiting(member);
    depart(room, member, 2, by);
    this.keepTime(room);
    member.admitted = false;
    member.departure = 2;
    this.afterReply(() => {
      this.neighbours.channels.putOut(room.uuid, member.userUuid);
      this.neighbours.boards.remove(room.uuid, member.userUuid);
    });
    const timer = setTimeout(() => {
      this.mediaEnds.delete(timer);
      this.neighbours.media.remove(room.uuid, uids);
    }, END_MEDIA_MS);
    this.mediaEnds.add(timer);
  }

  /** Pages leave off by themselves; this is for those that go on listening. */
  privacyChanged(room: Room): void {
    this.neighbours.media.review(room.uuid);
  }

  /** The member says that it goes: it needn't be waited for. */
  leave(room: Room, member: Member): void {
    this.stopAwaiting(member);
    this.depart(room, member);
    this.afterReply(() => this.neighbours.channels.putOut(room.uuid, member.userUuid));
  }

  /** Removed by a teacher, and not let in again since. */
  hasRemoved(roomUuid: string, user: string): boolean {
    return this.memberOf(roomUuid, user)?.admitted === false;
  }

  memberOf(roomUuid: string, user: string): Member | undefined {
    return this.rooms.get(roomUuid)?.members.get(user);
  }

  owns(channel: string): boolean {
    return this.rooms.has(channel);
  }

  mayEnter(channel: string, user: string): boolean {
    const room = this.find(channel);
    return !room || room.members.get(user)?.present === true;
  }

  isKnownIn(channel: string, user: string): boolean {
    return this.memberOf(channel, user)?.admitted === true;
  }

  entered(channel: string, user: string): void {
    const member = this.rooms.get(channel)?.members.get(user);
    if (member) this.stopAwaiting(member);
  }

  /** An entry that still waits for its channel is newer than the connection that has gone. */
  left(channel: string, user: string): void {
    const room = this.rooms.get(channel);
    const member = room?.members.get(user);
    if (room && member && !this.awaited.has(member)) this.depart(room, member);
  }

  returned(channel: string, user: string): void {
    const room = this.find(channel);
    const member = room?.members.get(user);
    if (!room || !member?.admitted || member.present) return;
    const refusal = refusalFor(room, user, member.role);
    if (refusal === null) {
      comeBack(room, member);
      this.awaitChannel(room, member);
    } else if (refusal !== ReplyCode.classEnded) {
      // Somebody has taken the place: its client is told that it is out, or it would sit in a dead class.
      member.admitted = false;
      member.departure = 2;
    }
  }

  /** For tests: what is still held. */
  timers(): number {
    return this.awaited.size + this.clocks.size + this.mediaEnds.size;
  }

  uuids(): string[] {
    return [...this.rooms.keys()];
  }

  clear(): void {
    for (const timer of [...this.awaited.values(), ...this.clocks.values(), ...this.mediaEnds])
      clearTimeout(timer);
    this.awaited.clear();
    this.clocks.clear();
    this.mediaEnds.clear();
    this.rooms.clear();
    this.unsent = [];
  }

  /** Room messages go out right after the REST reply of the request that caused them. */
  private afterReply(task: () => void): void {
    if (!this.unsent.length) setImmediate(() => this.sendAll());
    this.unsent.push(this.host.costs.deferred(task));
  }

  private sendAll(): void {
    const tasks = this.unsent;
    this.unsent = [];
    for (const task of tasks)
      try {
        task();
      } catch (error) {
        this.host.log('a room message was not sent', error);
      }
  }

  private stopAwaiting(member: Member): void {
    clearTimeout(this.awaited.get(member));
    this.awaited.delete(member);
  }

  private depart(room: Room, member: Member): void {
    depart(room, member, 1);
    this.neighbours.media.release(room.uuid, [...member.given].map(Number));
    this.keepTime(room);
  }

  private ownerOf(roomUuid: string, uid: number): Member | undefined {
    const members = this.rooms.get(roomUuid)?.members.values() ?? [];
    const streamUuid = String(uid);
    return [...members].find(({ given }) => given.has(streamUuid));
  }

  /** The uids of his earlier visits are nobody's. */
  private isSeated(roomUuid: string, uid: number): boolean {
    const owner = this.ownerOf(roomUuid, uid);
    if (!owner?.present) return false;
    const own = [
      owner.streamUuid,
      owner.screenUuid,
      ...liveStreams(owner).map((stream) => stream.streamUuid),
    ];
    return own.includes(String(uid));
  }

  /** A screen is for everybody. */
  private mayReceive(roomUuid: string, uid: number, publisher: number): boolean {
    const room = this.rooms.get(roomUuid);
    const speaker = this.ownerOf(roomUuid, publisher);
    if (!room || !speaker || speaker.streams.get(String(publisher))?.videoSourceType === SCREEN) return true;
    const listener = this.ownerOf(roomUuid, uid);
    return privateSpeechOf(room, speaker)?.some((member) => member === listener) ?? true;
  }

  /** An empty room needs no timer: its clock is looked at when somebody asks for it. */
  keepTime(room: Room): void {
    clearTimeout(this.clocks.get(room));
    this.clocks.delete(room);
    const next = keepSchedule(room);
    if (next !== null && room.present().length) {
      const delay = Math.min(Math.max(next - room.now(), 0), MAX_TIMER_MS);
      this.clocks.set(
        room,
        setTimeout(() => this.keepTime(room), delay),
      );
    }
    if (this.isOver(room)) this.forget(room);
  }

  private isOver(room: Room): boolean {
    return room.state.state === ClassPhase.closed && room.now() >= room.closedAt + FORGET_CLOSED_MS;
  }

  forgetOld(): void {
    for (const room of this.rooms.values()) this.keepTime(room);
  }

  private rememberedFor(user: string): number {
    let length = 0;
    for (const { openedBy, log } of this.rooms.values())
      if (openedBy === user) length += EMPTY_CLASS + log.length;
    return length;
  }

  private forget(room: Room): void {
    for (const member of room.members.values()) this.stopAwaiting(member);
    this.rooms.delete(room.uuid);
    this.neighbours.channels.clear(room.uuid);
    this.neighbours.media.end(room.uuid);
    // After a restart a student may be the first to come: his schedule must not cost the board.
    if (room.isStaffed) this.neighbours.boards.forget(room.uuid);
  }
}
