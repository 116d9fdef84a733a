import { Role, RoomType, sceneRole } from '../../src/wire/rest';
import type { Person, StreamRecord, UserRecord } from '../../src/wire/room';

/** Somebody who was let into a room, present or not. The role stays as long as the room does. */
export interface Member {
  readonly userUuid: string;
  userName: string;
  readonly role: Role;
  /** False once removed by a teacher, until the next check-in. */
  admitted: boolean;
  /** From the entry until it leaves, is removed or stays away too long. */
  present: boolean;
  /** How it left last: by itself or removed. */
  departure: 1 | 2;
  /** What it had when it left. It gets that back when the same client is there again. */
  kept: { podium: boolean; streams: string[] };
  /** Reserved for camera and microphone; becomes a record only when something is sent. */
  streamUuid: string;
  /** All stream uuids that it was ever given here. */
  readonly given: Set<string>;
  readonly streams: Map<string, StreamRecord>;
  properties: Record<string, unknown>;
  updateTime: number;
}

export const newMember = (userUuid: string, userName: string, role: Role): Member => ({
  userUuid,
  userName,
  role,
  admitted: true,
  present: false,
  departure: 1,
  kept: { podium: false, streams: [] },
  streamUuid: '0',
  given: new Set(),
  streams: new Map(),
  properties: {},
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
