import { randomUUID } from 'node:crypto';
import { ClassPhase, Role } from '../../src/wire/rest';
import { CauseCommand, RoomCommand, type ChatData, type MediaMute } from '../../src/wire/room';
import { personOf, type Member } from './member';
import type { Room } from './room';

/** What happens in a class beside people, streams and raised hands. */

/** Older ones can't be paged back to. A line has some hundred characters, and may have 20,000. */
const KEPT_CHAT = 5000;
const KEPT_CHAT_LENGTH = 2_000_000;

/** Of all extension apps together: each change sends the whole to everybody. */
const MAX_SHARED_LENGTH = 1_000_000;

export function setPhase(room: Room, phase: ClassPhase, by: Member | null): void {
  const begins = phase === ClassPhase.running && room.state.state !== ClassPhase.running;
  const startTime = begins ? room.now() : room.state.startTime;
  room.state = { ...room.state, state: phase, startTime };
  if (phase === ClassPhase.closed) room.closedAt = room.now();
  room.announce(RoomCommand.classState, {
    state: phase,
    startTime,
    ...room.operated(by),
  });
}

/** Starts, ends and closes the class by its schedule. Gives the time of the next step, if there is one. */
export function keepSchedule(room: Room): number | null {
  if (room.state.state === ClassPhase.closed) return null;
  const { startTime, duration } = room.schedule;
  const end = startTime + duration * 1000;
  const close = end + room.rules.closeDelaySeconds * 1000;
  if (room.now() >= close) {
    setPhase(room, ClassPhase.closed, null);
    room.closedAt = close;
    return null;
  }
  if (room.now() < startTime) return startTime;
  if (room.now() < end) {
    // Once: a teacher may take it back.
    if (!room.hasBegun && room.state.state === ClassPhase.before) setPhase(room, ClassPhase.running, null);
    room.hasBegun = true;
    return end;
  }
  // Once: a teacher may go on until the room closes.
  if (!room.isTimeUp && room.state.state !== ClassPhase.ended) setPhase(room, ClassPhase.ended, null);
  room.isTimeUp = true;
  return close;
}

export function muteChat(room: Room, muted: 0 | 1, by: Member): void {
  muteRoles(room, { audience: muted, broadcaster: muted }, by);
}

export function muteRoles(room: Room, roles: Partial<MediaMute>, by: Member): void {
  const { muteVideo, muteAudio } = room.state;
  const chat = { ...room.state.muteChat, ...roles };
  room.state = { ...room.state, muteChat: chat };
  room.announce(RoomCommand.chatMute, { muteChat: chat, muteVideo, muteAudio, ...room.operated(by) });
}

/** As the clients read it: either of the students' roles stands for both. */
export const isChatMuted = ({ state: { muteChat } }: Room): boolean =>
  muteChat.audience === 1 || muteChat.broadcaster === 1;

export function mayChat(room: Room, member: Member): boolean {
  if (member.muteChat) return false;
  if (member.role === Role.teacher) return !room.state.muteChat.host;
  return member.role !== Role.student || !isChatMuted(room);
}

/**
 * Gives what was said. `messageId` is the client's own: with one that it has used before, the first message stands.
 * Nobody can take another's.
 */
export function say(room: Room, by: Member, message: string, messageId: string = randomUUID()): ChatData {
  const known = room.chat.findLast(({ data }) => data.messageId === messageId)?.data;
  if (known) return known.fromUser.userUuid === by.userUuid ? known : say(room, by, message);
  const person = personOf(by, room.type);
  const data: ChatData = {
    fromUser: person,
    message,
    type: 1,
    messageId,
    sensitiveWords: [],
    sendTime: room.now(),
    operator: person,
  };
  room.announce(RoomCommand.chat, data);
  room.chat.push({ data, sequence: room.log.last, role: by.role });
  room.chatLength += message.length;
  while (room.chat.length > KEPT_CHAT || room.chatLength > KEPT_CHAT_LENGTH)
    room.chatLength -= room.chat.shift()!.data.message.length;
  return data;
}

/** `change` may take stars away, but nobody owes any. */
export function reward(room: Room, changes: { userUuid: string; change: number }[], by: Member): void {
  for (const { userUuid, change } of changes) {
    const student = room.students.get(userUuid);
    if (!student) continue;
    room.students.set(userUuid, { ...student, reward: Math.max(0, student.reward + change) });
    room.rewardTotal = Math.max(0, room.rewardTotal + change);
  }
  room.announceProperties(['students', 'reward'], by);
}

export function setRecording(room: Room, recording: 0 | 1, by: Member): void {
  if (recording > room.recording) room.recordings.push({ recordId: randomUUID(), startTime: room.now() });
  if (recording < room.recording) room.recordings.at(-1)!.endTime = room.now();
  room.recording = recording;
  room.announceProperties(['record'], by);
}

/** `change` gives an extension app's new properties from its old ones. False when that is too much. */
export function changeExtensionApp(
  room: Room,
  key: string,
  change: (old: Record<string, unknown>) => Record<string, unknown>,
  extAppCause: unknown,
  by: Member,
): boolean {
  const properties = change(room.extensionApps.get(key) ?? {});
  const apps = new Map(room.extensionApps).set(key, properties);
  if (JSON.stringify([...apps]).length > MAX_SHARED_LENGTH) return false;
  room.extensionApps.set(key, properties);
  room.announceProperties(['extApps'], by, { cmd: CauseCommand.extensionApp, data: { extAppCause } });
  return true;
}

/** Clients look for a user's uuid inside the group's key. */
const speechKey = (a: Member, b: Member): string => [a.userUuid, b.userUuid].join('|');

/** Those who talk in private with him now, himself included. */
export const privateSpeechOf = (room: Room, member: Member): Member[] | undefined =>
  [...room.privateSpeeches.values()].find(
    (speech): speech is Member[] => speech !== 'deleted' && speech.includes(member),
  );

export function startPrivateSpeech(room: Room, by: Member, partner: Member): void {
  room.privateSpeeches.set(speechKey(by, partner), [by, partner]);
  room.announceProperties(['streamGroups'], by, { cmd: CauseCommand.privateSpeechOn, data: {} });
}

export function endPrivateSpeech(room: Room, by: Member, partner: Member): void {
  const key = speechKey(by, partner);
  const speech = room.privateSpeeches.get(key);
  if (!speech || speech === 'deleted') return;
  room.privateSpeeches.set(key, 'deleted');
  room.announceProperties(['streamGroups'], by, { cmd: CauseCommand.privateSpeechOff, data: {} });
}
