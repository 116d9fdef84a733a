import { comeBack, depart, enter } from '../../../local-services/classroom/attendance';
import { acceptHand, leavePodium, raiseHand } from '../../../local-services/classroom/hands-up';
import { muteChat, reward, setPhase } from '../../../local-services/classroom/lesson';
import { isStaff, type Member } from '../../../local-services/classroom/member';
import { Room } from '../../../local-services/classroom/room';
import { announceEnded, endStream, putStream } from '../../../local-services/classroom/streams';
import { Role, sceneRole } from '../../wire/rest';
import { RoomCommand, type RoomSequences, type RoomSnapshot } from '../../wire/room';
import { channelIntake } from '../room/channel-intake';
import type { EduClassroomManager } from '../room/classroom-manager';
import { EduDataController } from '../room/data-controller';
import type { EduEntryResult, Snapshot, StreamUpsert } from '../room/scene-api';
import { EduUserService } from '../room/user-service';

const ROOM = 'math4';
const AFTER_SYNC_MS = 300;
/** The service lists what has gone for ten minutes. What counts is that no reply is under way so long. */
const REMEMBERED_MS = 2000;

const pause = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms));
const copy = <T>(value: T): T => JSON.parse(JSON.stringify(value)) as T;

/** One client of the class: the room's data, and between it and the service a bad network. */
class Client {
  readonly data: EduDataController;
  readonly user: EduUserService;
  private online = false;
  private readonly hear: (text: string) => void;

  constructor(
    readonly lesson: LossyClass,
    readonly member: Member,
  ) {
    const apiService = {
      syncSnapShot: () => this.ask((room) => this.snapshotOf(room.snapshot())),
      syncSequence: (_room: string, from: string | number | null) =>
        this.ask((room) =>
          lesson.chance(0.4) ? null : (JSON.parse(room.log.page(Number(from)) ?? 'null') as RoomSequences),
        ),
      upsertBizStream: (stream: StreamUpsert) => this.ask((room) => this.upsert(room, stream)),
    };
    this.data = new EduDataController({ rawRoomUuid: ROOM, apiService, emit: () => {} });
    const manager = { roomUuid: ROOM, apiService, data: this.data };
    this.user = new EduUserService(manager as unknown as EduClassroomManager);
    const intake = channelIntake(ROOM, this.data);
    const message = { memberId: 'server', messagePros: {} as never, channelName: ROOM };
    this.hear = (text) => intake({ ...message, message: { messageType: 'TEXT', text } });
  }

  async join(): Promise<void> {
    enter(this.lesson.room, this.member);
    this.online = true;
    const { userUuid: uuid, userName: name, streamUuid } = this.member;
    const role = sceneRole(this.member.role, 4);
    const tokens = { userToken: 'u', rtmToken: 'm', rtcToken: 'c' };
    const user = { uuid, name, role, streamUuid, ...tokens, muteChat: 0, streams: [], properties: {} };
    this.data.setLocalData({ user } as unknown as EduEntryResult);
    await this.data.syncFullSequence();
    this.data.BatchUpdateData();
  }

  receive(text: string): void {
    const { chance, random, calm } = this.lesson;
    if (calm) this.hear(text);
    if (calm || !this.online || chance(0.15)) return;
    const copies = chance(0.15) ? 2 : 1;
    for (let i = 0; i < copies; i++)
      setTimeout(() => this.online && this.hear(text), random() * (chance(0.2) ? 2000 : 30));
  }

  /** Some come back only when the service has given them up. */
  async cut(): Promise<void> {
    if (!this.online) return;
    this.online = false;
    const { chance, random, room } = this.lesson;
    await pause(random() * 1500);
    if (chance(0.3)) depart(room, this.member, 1);
    await pause(random() * 1500);
    if (!this.member.present) comeBack(room, this.member);
    this.online = true;
    await this.data.syncData(true, AFTER_SYNC_MS);
  }

  publish(): Promise<unknown> {
    const { streamUuid } = this.member;
    const sources = { videoSourceType: 1, audioSourceType: 1 } as const;
    const stream = { streamUuid, streamName: 'camera', ...sources };
    const { chance } = this.lesson;
    return this.user.publishStream({ ...stream, hasVideo: chance(0.5), hasAudio: chance(0.5) });
  }

  private async ask<T>(answer: (room: Room) => T | null): Promise<T> {
    const { chance, random, room, calm } = this.lesson;
    await pause(random() * (chance(0.2) ? 1500 : 50));
    if (!calm && chance(0.3)) throw new Error('the service failed');
    const reply = answer(room);
    if (reply === null) throw new Error('no longer kept');
    const text = copy(reply);
    await pause(random() * (chance(0.2) ? 1500 : 50));
    return text;
  }

  /** Who and what has gone long ago is no longer listed. */
  private snapshotOf({ sequence, snapshot: { room, users } }: RoomSnapshot): Snapshot {
    const isListed = ({ state, updateTime }: { state: number; updateTime: number }) =>
      state !== 0 || this.lesson.chance(0.5) || Date.now() - updateTime < REMEMBERED_MS;
    const listed = users
      .filter(isListed)
      .map(({ streams = [], ...user }) => ({ ...user, streams: streams.filter(isListed) }));
    return { seq: sequence, ...room, users: listed } as object as Snapshot;
  }

  private upsert(room: Room, { streamUuid, streamName, videoState, audioState }: StreamUpsert) {
    const change = {
      streamName,
      videoState: videoState ? (1 as const) : (0 as const),
      audioState: audioState ? (1 as const) : (0 as const),
    };
    putStream(room, this.member, streamUuid, change, this.member);
    return { streamUuid, rtcToken: 'c', ts: Date.now() };
  }
}

/** The real room of the services with clients over a network that loses, doubles, delays and reorders. */
export class LossyClass {
  readonly clients: Client[];
  readonly room: Room;
  /** The network behaves from here on. */
  calm = false;
  private readonly teacher: Member;

  constructor(readonly random: () => number) {
    this.room = new Room(ROOM, '', {
      now: () => Date.now(),
      podiumLimit: 16,
      closeDelaySeconds: 600,
      publish: (text) => this.clients.forEach((client) => client.receive(text)),
    });
    this.clients = [];
    this.teacher = this.room.admit('tom1', 'tom', Role.teacher);
    this.clients.push(new Client(this, this.teacher));
    for (const name of ['amy', 'ben', 'cat', 'dan'])
      this.clients.push(new Client(this, this.room.admit(`${name}2`, name, Role.student)));
  }

  readonly chance = (share: number): boolean => this.random() < share;

  /** Something happens in the class, or to the network. */
  step(): Promise<unknown> | void {
    const { room, teacher } = this;
    const client = this.pick(this.clients);
    const student = this.pick(this.clients.slice(1)).member;
    const guest = room.admit(`guest${Math.floor(this.random() * 4)}`, 'guest', Role.student);
    const steps: (() => Promise<unknown> | void)[] = [
      () => client.cut(),
      () => (client.member.present ? client.publish().catch(() => {}) : undefined),
      () => (guest.present ? depart(room, guest, 1) : enter(room, guest)),
      () => this.end(client.member),
      () => reward(room, [{ userUuid: student.userUuid, change: 1 }], teacher),
      () => muteChat(room, this.chance(0.5) ? 1 : 0, teacher),
      () => setPhase(room, this.chance(0.5) ? 1 : 2, teacher),
      () => (student.present ? raiseHand(room, student) : undefined),
      () => (student.present ? acceptHand(room, student, teacher) : undefined),
      () => leavePodium(room, [student], teacher),
    ];
    return this.pick(steps)();
  }

  /** The last message reaches everybody: one that is lost last leaves no gap to notice. */
  finish(): void {
    this.calm = true;
    this.room.announce(RoomCommand.custom, {});
  }

  private end(owner: Member): void {
    const stream = endStream(this.room, owner, owner.streamUuid);
    if (stream) announceEnded(this.room, [{ owner, stream }], isStaff(owner) ? owner : this.teacher);
  }

  private pick<T>(list: T[]): T {
    return list[Math.floor(this.random() * list.length)]!;
  }
}
