import { ClassPhase, Role, RoomType, type Group, type Recording, type RoleConfig } from '../../src/wire/rest';
import {
  RoomCommand,
  type Cause,
  type ChatData,
  type ChatMuteData,
  type ClassStateData,
  type Operated,
  type PrivateSpeech,
  type PropertiesData,
  type RoomProperties,
  type RoomSnapshot,
  type RoomState,
  type StreamData,
  type StreamsData,
  type UserRecord,
  type UsersData,
} from '../../src/wire/room';
import { isStaff, newMember, personOf, userRecord, type Member } from './member';
import { MessageLog } from './message-log';

interface MessageData {
  [RoomCommand.classState]: ClassStateData;
  [RoomCommand.chatMute]: ChatMuteData;
  [RoomCommand.chat]: ChatData;
  [RoomCommand.properties]: PropertiesData;
  [RoomCommand.users]: UsersData;
  [RoomCommand.stream]: StreamData;
  [RoomCommand.streams]: StreamsData;
  [RoomCommand.propertiesByPath]: PropertiesData;
  [RoomCommand.userState]: UserRecord & Operated;
  [RoomCommand.userBatch]: UserRecord & Operated;
  [RoomCommand.boardState]: { followMode: number } & Operated;
  [RoomCommand.boardUsers]: { userUuid: string; grantPermission: 0 | 1 }[];
  [RoomCommand.custom]: object;
}

export interface RoomRules {
  now(): number;
  podiumLimit: number;
  closeDelaySeconds: number;
  /** Takes each numbered message, in order. */
  publish(text: string): void;
}

export interface Schedule {
  startTime: number;
  /** In seconds. */
  duration: number;
}

/** One line of the chat's history. */
export interface Said {
  data: ChatData;
  /** Of its room message. */
  sequence: number;
  role: Role;
}

/** Stream uuids are decimal numbers, unique in their room. */
const FIRST_STREAM = 100_001;
/** They stay within 31 bits. */
const STREAM_RANGE = 2_000_000_000;
/** Ms. No room needs new streams faster than this for long. */
const STREAM_TICK_MS = 10;

/**
 * The count begins where the clock stands. Pages of the room before a restart still hold their numbers in the
 * media channel, and two of one number throw each other out.
 */
const firstStream = (now: number): number => FIRST_STREAM + (Math.floor(now / STREAM_TICK_MS) % STREAM_RANGE);

/** Somebody who was cut off for less than this learns from a snapshot who and what has gone. */
const REMEMBERED_MS = 600_000;

const DEFAULT_DURATION_SECONDS = 1800;

const newState = (): RoomState => ({
  state: ClassPhase.before,
  startTime: 0,
  muteChat: { audience: 0, broadcaster: 0, host: 0 },
  muteVideo: { audience: 0, host: 0 },
  muteAudio: { audience: 0, host: 0 },
});

/** Their streams are others after each loading of the page. */
const groupOf = (members: Member[]): PrivateSpeech => ({
  users: members.map(({ userUuid }) => ({ userUuid })),
  streams: members.map(({ streamUuid }) => ({ streamUuid, audio: true, video: true })),
});

/**
 * The state of one class. It knows no sockets and no timers: whoever changes it calls `announce`
 * in the same step, so the number of a message and the state always fit together.
 */
export class Room {
  readonly log = new MessageLog();
  readonly members = new Map<string, Member>();
  entries = 0;
  /** User uuid to the time until which it may not come back. */
  readonly bans = new Map<string, number>();
  readonly chat: Said[] = [];
  /** Of the texts in it. */
  chatLength = 0;
  /** Replaced, never changed, like every record here: what was handed out stays as it was. */
  state = newState();
  name: string;
  type: RoomType = RoomType.smallClass;
  /** Until a check-in brings one: half an hour from now. */
  schedule: Schedule;
  private isDescribed = false;
  private isScheduled = false;
  /** A teacher or assistant has checked in. */
  isStaffed = false;
  /** The records of those who enter in one step, while it lasts: they are told in one message. */
  entering: Map<string, UserRecord> | null = null;
  isTimeUp = false;
  /** The time of its start has come. */
  hasBegun = false;
  /** When the class was closed or is due to be; ms. */
  closedAt = 0;

  /** The room's properties, by their top-level keys. Records by uuid are maps until they are sent. */
  recording: 0 | 1 = 0;
  raisedHands: string[] = [];
  podium: string[] = [];
  readonly students = new Map<string, { name: string; reward: number }>();
  rewardTotal = 0;
  readonly extensionApps = new Map<string, Record<string, unknown>>();
  /** Who talks with whom. */
  readonly privateSpeeches = new Map<string, Member[] | 'deleted'>();

  takesHands = true;
  groups: Group[] = [];
  /** What a host keeps among the properties; the class gives it no meaning. */
  hostProperties: Record<string, unknown> = {};

  roleConfig: RoleConfig = {};
  /** Who made `roleConfig`, with the role of his token if it names one. */
  configuredBy: { user: string; role?: Role } | null = null;
  readonly recordings: Recording[] = [];
  readonly boardRecord = { follow: 0, grantUsers: new Set<string>() };

  private nextStream: number;

  constructor(
    readonly uuid: string,
    readonly openedBy: string,
    readonly rules: RoomRules,
  ) {
    this.name = uuid;
    this.nextStream = firstStream(this.now());
    this.schedule = { startTime: this.now(), duration: DEFAULT_DURATION_SECONDS };
  }

  now(): number {
    return this.rules.now();
  }

  /** Numbers and keeps a message about a change that was just made. */
  announce<C extends keyof MessageData>(cmd: C, data: MessageData[C]): void {
    this.rules.publish(this.log.add(cmd, data));
  }

  /** Sends the new values of these top-level properties. */
  announceProperties(keys: (keyof RoomProperties)[], by: Member | null, cause: Cause = {}): void {
    const all = this.properties();
    const changeProperties = Object.fromEntries(keys.map((key) => [key, all[key]]));
    this.announce(RoomCommand.properties, { changeProperties, ...this.operated(by, cause) });
  }

  operated(by: Member | null, cause: Cause = {}): Operated {
    return { operator: by ? personOf(by, this.type) : {}, cause };
  }

  /** The member of this uuid, made when it is new here. */
  admit(userUuid: string, userName: string, role: Role): Member {
    const member = this.members.get(userUuid) ?? newMember(userUuid, userName, role);
    this.members.set(userUuid, member);
    if (userName) member.userName = userName;
    member.admitted = true;
    return member;
  }

  present(): Member[] {
    return [...this.members.values()].filter((member) => member.present);
  }

  reserveStream(member: Member): string {
    const uuid = String(this.nextStream++);
    member.given.add(uuid);
    return uuid;
  }

  /** Forgets what students have said of the room. */
  handToStaff(): void {
    this.isStaffed = true;
    this.isDescribed = this.isScheduled = this.isTimeUp = this.hasBegun = false;
    this.schedule = { startTime: this.now(), duration: DEFAULT_DURATION_SECONDS };
    const maker = this.configuredBy;
    // A host's own server makes rooms too, and has no role in them.
    const role = maker?.role ?? (maker ? this.members.get(maker.user)?.role : undefined);
    if (role !== undefined && !isStaff({ role })) this.roleConfig = {};
  }

  /** What the first check-in says of a room stays, and so does the first schedule that one brings. */
  describe(type: RoomType, name: string | undefined, given: Partial<Schedule>): void {
    if (!this.isDescribed) {
      this.type = type;
      this.name = name ?? this.name;
      this.isDescribed = true;
    }
    if (this.isScheduled || (given.startTime === undefined && given.duration === undefined)) return;
    this.isScheduled = true;
    this.schedule = {
      startTime: given.startTime ?? this.schedule.startTime,
      duration: given.duration ?? this.schedule.duration,
    };
  }

  properties(): RoomProperties {
    const listOf = (uuids: string[]) => uuids.map((userUuid) => ({ userUuid }));
    return {
      ...this.hostProperties,
      ...(this.groups.length > 0 && { groups: this.groups }),
      record: { state: this.recording },
      processes: {
        handsUp: {
          progress: listOf(this.raisedHands),
          accepted: listOf(this.podium),
          ...(!this.takesHands && { enabled: 0 }),
        },
      },
      students: Object.fromEntries(this.listedStudents()),
      reward: { room: this.rewardTotal, config: { roomLimit: 100 } },
      extApps: Object.fromEntries(this.extensionApps),
      streamGroups: Object.fromEntries(
        [...this.privateSpeeches].map(([key, speech]) => [
          key,
          speech === 'deleted' ? speech : groupOf(speech),
        ]),
      ),
      classSchedule: { ...this.schedule, closeDelay: this.rules.closeDelaySeconds },
    };
  }

  snapshot(): RoomSnapshot {
    return {
      sequence: this.log.last,
      snapshot: {
        room: {
          roomInfo: { roomName: this.name, roomUuid: this.uuid },
          roomState: this.state,
          roomProperties: this.properties(),
        },
        users: this.listedUsers(),
      },
    };
  }

  /** The pages of a big class take the names from the user list; only stars are news to them. */
  private listedStudents(): Iterable<[string, { name: string; reward: number }]> {
    if (this.type !== RoomType.bigClass) return this.students;
    return [...this.students].filter(([, { reward }]) => reward > 0);
  }

  /** Observers are never listed; what has gone lately is, with state 0. */
  private listedUsers(): UserRecord[] {
    const since = this.now() - REMEMBERED_MS;
    return [...this.members.values()]
      .filter((member) => member.role !== Role.observer && member.updateTime > 0)
      .filter((member) => member.present || member.updateTime > since)
      .toSorted((a, b) => a.entry - b.entry)
      .map((member) => ({
        ...userRecord(member, this.type),
        isChatAllowed: member.muteChat,
        streams: [...member.streams.values()].filter((s) => s.state === 1 || s.updateTime > since),
      }));
  }
}
