import { ReplyCode, Role, RoomType, sceneRole, type SceneRole } from '../../src/wire/rest';
import { RoomCommand, type UserRecord } from '../../src/wire/room';
import { isPodiumFull, leaveHandsUp, raiseHand } from './hands-up';
import { privateSpeechOf } from './lesson';
import { liveStreams, userRecord, type Member } from './member';
import type { Room } from './room';
import { endStream, startMainStream } from './streams';

const SMALL_CLASS_STUDENTS = 100;

const SEATS: Record<RoomType, number> = {
  [RoomType.oneToOne]: 1,
  [RoomType.smallClass]: SMALL_CLASS_STUDENTS,
  [RoomType.bigClass]: Infinity,
};

export function roleOf(scene: unknown): Role | null {
  const roles: Record<SceneRole, Role> = {
    host: Role.teacher,
    assistant: Role.assistant,
    invisible: Role.observer,
    broadcaster: Role.student,
    audience: Role.student,
  };
  return typeof scene === 'string' && Object.hasOwn(roles, scene) ? roles[scene as SceneRole] : null;
}

function isFull(room: Room, userUuid: string, role: Role): boolean {
  const others = room.present().filter((m) => m.role === role && m.userUuid !== userUuid).length;
  // A room's configuration may lower a limit, never raise it.
  const { limit = -1 } = room.roleConfig[sceneRole(role, room.type)] ?? {};
  if (limit >= 0 && others >= limit) return true;
  if (role === Role.teacher) return others >= 1;
  return role === Role.student && others >= SEATS[room.type];
}

/** Why somebody can't come in: a reply code, or null when the door is open. */
export function refusalFor(room: Room, userUuid: string, role: Role): number | null {
  if (room.state.state === 3) return ReplyCode.classEnded;
  if ((room.bans.get(userUuid) ?? 0) > room.now()) return ReplyCode.banned;
  const known = room.members.get(userUuid);
  if (known && known.role !== role) return ReplyCode.notAllowed;
  return isFull(room, userUuid, role) ? ReplyCode.roomFull : null;
}

/**
 * Each entry is a fresh presence with a new main stream: a page that was loaded anew opens its
 * devices only on a stream message that comes after it has joined.
 */
export function enter(room: Room, member: Member): void {
  member.switches = member.present ? lastSwitches(member) : undefined;
  if (member.present) depart(room, member, 1);
  member.streamUuid = room.reserveStream(member);
  // Pages know by their streams whom they mustn't hear.
  if (privateSpeechOf(room, member)) room.announceProperties(['streamGroups'], member);
  if (member.role === Role.student) {
    const reward = room.students.get(member.userUuid)?.reward ?? 0;
    room.students.set(member.userUuid, { name: member.userName, reward });
    if (room.type !== RoomType.bigClass) room.announceProperties(['students'], member);
  }
  appear(room, member);
  // Its page would begin with both on; this way it finds in its snapshot what is off.
  const isAlwaysSeen = member.role === Role.teacher || room.type === RoomType.oneToOne;
  if (member.switches && isAlwaysSeen) startMainStream(room, member, member);
}

/** Loading the page anew undoes no mute, neither one's own nor the teacher's. Nothing where all was on. */
function lastSwitches({ streams, streamUuid, switches }: Member): Member['switches'] {
  const main = streams.get(streamUuid);
  if (main?.state !== 1) return switches;
  const { videoState, audioState } = main;
  return videoState === 1 && audioState === 1 ? undefined : { videoState, audioState };
}

/** The member has gone (1) or was removed (2): its streams end, its hand and podium place too. */
export function depart(room: Room, member: Member, departure: 1 | 2, by = member): void {
  if (!member.present) return;
  const ended = liveStreams(member).flatMap((s) => endStream(room, member, s.streamUuid) ?? []);
  member.kept = {
    podium: room.podium.includes(member.userUuid),
    streams: ended.map(({ streamUuid }) => streamUuid),
    hand: room.raisedHands.includes(member.userUuid),
  };
  member.present = false;
  member.departure = departure;
  member.updateTime = room.now();
  announceUsers(
    room,
    [],
    [{ ...userRecord(member, room.type), muteChat: member.muteChat, streams: ended }],
    by,
  );
  leaveHandsUp(room, member, by);
}

/** The same client is there again after it counted as gone: streams, podium place and raised hand come back. */
export function comeBack(room: Room, member: Member): void {
  const { podium, streams, hand } = member.kept;
  // Off the podium nobody could end his stream.
  const hasLostPlace = podium && isPodiumFull(room);
  for (const uuid of hasLostPlace ? [] : streams) {
    const stream = member.streams.get(uuid);
    if (stream) member.streams.set(uuid, { ...stream, state: 1, updateTime: room.now() });
  }
  appear(room, member);
  if (hand) raiseHand(room, member);
  if (!podium || hasLostPlace) return;
  room.podium.push(member.userUuid);
  room.announceProperties(['processes'], member);
}

/** The record goes out without streams: with one in it, the user's own client would run its camera anew. */
export function reportDevices(room: Room, member: Member, devices: Record<string, unknown>): void {
  member.properties = { ...member.properties, ...devices };
  member.updateTime = room.now();
  announceUsers(room, [{ ...userRecord(member, room.type), muteChat: member.muteChat }], [], member);
}

function appear(room: Room, member: Member): void {
  if (!member.present) member.entry = ++room.entries;
  member.present = true;
  member.updateTime = room.now();
  const record = {
    ...userRecord(member, room.type),
    muteChat: member.muteChat,
    streams: liveStreams(member),
  };
  announceUsers(room, [record], [], member);
}

/** Observers are there for themselves only: nobody hears of them. */
function announceUsers(room: Room, online: UserRecord[], offline: UserRecord[], by: Member): void {
  const seen = (user: UserRecord) => user.role !== 'invisible';
  const onlineUsers = online.filter(seen);
  const offlineUsers = offline.filter(seen);
  if (!onlineUsers.length && !offlineUsers.length) return;
  if (room.entering && !offlineUsers.length)
    for (const user of onlineUsers) room.entering.set(user.userUuid, user);
  else room.announce(RoomCommand.users, { onlineUsers, offlineUsers, ...room.operated(by) });
}
