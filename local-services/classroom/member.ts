import { Role, RoomType, sceneRole } from '../../src/wire/rest';
import type { Person, StreamRecord, UserRecord } from '../../src/wire/room';

/** The `videoSourceType` of a shared screen. */
export const SCREEN = 2;

/** Somebody who was let into a room, present or not. The role stays as long as the room does. */
export interface Member {
  readonly userUuid: string;
  userName: string;
  readonly role: Role;
  /** False once removed by a teacher, until the next check-in. */
  admitted: boolean;
  /** From the entry until it leaves, is removed or stays away too long. */
  present: boolean;
  /** The number of its entry among all of the room. Pages list people in this order, as they heard of them. */
  entry: number;
  /** How it left last: by itself or removed. */
  departure: 1 | 2;
  /** What it had when it left. It gets that back when the same client is there again. */
  kept: { podium: boolean; streams: string[]; hand?: boolean };
  /** Its last on and off, from an entry within the grace time until it has a stream again. */
  switches?: Pick<StreamRecord, 'videoState' | 'audioState'>;
  /** Reserved for camera and microphone; becomes a record only when something is sent. */
  streamUuid: string;
  /** All stream uuids that it was ever given here. */
  readonly given: Set<string>;
  readonly streams: Map<string, StreamRecord>;
  /** By stream and device, the number that its page gave to the last switch. */
  readonly switchNumbers: Map<string, number>;
  properties: Record<string, unknown>;
  /** Muted by name, whatever holds for its role. */
  muteChat: 0 | 1;
  /** The stream uuid that the service shares its screen under, once it was asked for. */
  screenUuid?: string;
  updateTime: number;
}

export const newMember = (userUuid: string, userName: string, role: Role): Member => ({
  userUuid,
  userName,
  role,
  admitted: true,
  present: false,
  entry: 0,
  departure: 1,
  kept: { podium: false, streams: [] },
  streamUuid: '0',
  given: new Set(),
  streams: new Map(),
  switchNumbers: new Map(),
  properties: {},
  muteChat: 0,
  updateTime: 0,
});

export const personOf = (member: Member, roomType: RoomType): Person => ({
  userUuid: member.userUuid,
  userName: member.userName,
  role: sceneRole(member.role, roomType),
});

export const liveStreams = (member: Member): StreamRecord[] =>
  [...member.streams.values()].filter((stream) => stream.state === 1);

/** As the others see it. Field by field: spreading the person was a fifth of a filling hall's work. */
export const userRecord = (member: Member, roomType: RoomType): UserRecord => ({
  userUuid: member.userUuid,
  userName: member.userName,
  role: sceneRole(member.role, roomType),
  userProperties: member.properties,
  streamUuid: member.streamUuid,
  updateTime: member.updateTime,
  state: member.present ? 1 : 0,
  type: member.present ? 1 : member.departure,
});

export const isStaff = (member: Pick<Member, 'role'>): boolean =>
  member.role === Role.teacher || member.role === Role.assistant;
