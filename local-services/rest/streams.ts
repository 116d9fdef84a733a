import { ReplyCode, Role, RoomType } from '../../src/wire/rest';
import { liveStreams, SCREEN, type Member } from '../classroom/member';
import type { Room } from '../classroom/room';
import { announceEnded, endStream, putStream, type StreamChange } from '../classroom/streams';
import type { Host } from '../host';
import { Refusal, type Router } from '../http';
import { rtcToken } from './entry';
import { optionalName, optionalNumber, optionalOneOf, optionalSwitch } from './fields';
import { SCENE_ROOM } from './paths';
import type { Rights } from './rights';

const STREAM = `${SCENE_ROOM}/users/:user/streams/:stream`;

/** Everybody's own streams, and the teacher's hand on the others'. */
export const streamRoutes = (host: Host, rights: Rights) => (router: Router) => {
  router.on('PUT', STREAM, (call) => {
    const { room, by, target } = rights.overUser(call);
    const change = readChange(call.body);
    checkStream(room, by, target, call.params.stream!, change);
    const streamUuid = uuidOf(room, target, call.params.stream!, change);
    dropOvertaken(target, streamUuid, change, optionalNumber(call.body, 'switchNumber'));
    putStream(room, target, streamUuid, change, by);
    return { streamUuid, rtcToken: rtcToken(host, room, streamUuid) };
  });

  router.on('DELETE', STREAM, (call) => {
    const { room, by, target } = rights.overUser(call);
    const stream = endStream(room, target, call.params.stream!);
    if (stream) announceEnded(room, [{ owner: target, stream }], by);
  });
};

export function readChange(body: Record<string, unknown>): StreamChange {
  const change: StreamChange = {
    streamName: optionalName(body, 'streamName'),
    videoSourceType: optionalOneOf(body, 'videoSourceType', [0, 1, SCREEN]),
    audioSourceType: optionalOneOf(body, 'audioSourceType', [0, 1]),
    videoState: optionalSwitch(body, 'videoState'),
    audioState: optionalSwitch(body, 'audioState'),
  };
  return Object.fromEntries(Object.entries(change).filter(([, value]) => value !== undefined));
}

/** A page numbers its switches. One that it gave up may arrive behind newer ones, and would undo them. */
function dropOvertaken(owner: Member, streamUuid: string, change: StreamChange, number?: number): void {
  if (number === undefined) return;
  for (const device of ['videoState', 'audioState'] as const) {
    if (change[device] === undefined) continue;
    const key = `${streamUuid} ${device}`;
    if (number < (owner.switchNumbers.get(key) ?? 0)) delete change[device];
    else owner.switchNumbers.set(key, number);
  }
}

export const screensOf = (member: Member): string[] =>
  liveStreams(member).flatMap((stream) => (stream.videoSourceType === SCREEN ? stream.streamUuid : []));

/** That of the screen which the owner shares, or else always the same one. */
export const screenOf = (room: Room, owner: Member): string =>
  screensOf(owner)[0] ?? (owner.screenUuid ??= room.reserveStream(owner));

/**
 * "0" asks for a new uuid; any other must have been given to this user before. Whoever hasn't heard the answer
 * shares his screen with "0" again, and must not be there with two.
 */
export function uuidOf(
  room: Room,
  owner: Member,
  asked: string,
  { videoSourceType }: Pick<StreamChange, 'videoSourceType'>,
): string {
  if (asked === '0') return videoSourceType === SCREEN ? screenOf(room, owner) : room.reserveStream(owner);
  if (!owner.given.has(asked)) throw new Refusal(ReplyCode.notFound, 'No such stream of this user');
  return asked;
}

/** Of one user in a class. Each loading of the page takes a new one, and so may each share of a screen. */
const MAX_STREAMS = 1000;

export function checkStream(
  room: Room,
  by: Member,
  owner: Member,
  streamUuid: string,
  change: StreamChange,
): void {
  if (streamUuid === '0' && owner.given.size >= MAX_STREAMS)
    throw new Refusal(ReplyCode.tooManyRequests, 'Too many streams');
  if (by === owner) return checkOwnStream(room, by, streamUuid, change);
  // Who switches off a microphone may not know yet that the stream has ended: it would begin again, unseen.
  const isLive = owner.streams.get(streamUuid)?.state === 1;
  if (!isLive && !room.podium.includes(owner.userUuid))
    throw new Refusal(ReplyCode.notFound, 'This stream has ended');
}

/** Observers are never seen, students only while they are on the podium, and never as a screen. */
function checkOwnStream(room: Room, member: Member, streamUuid: string, change: StreamChange): void {
  const refused = (why: string) => new Refusal(ReplyCode.notAllowed, why);
  if (member.role === Role.observer) throw refused('Observers have no streams');
  const old = member.streams.get(streamUuid);
  // A switch of an earlier visit may come late, and he would be there twice.
  if (old?.state === 0 && old.videoSourceType !== SCREEN && streamUuid !== member.streamUuid)
    throw new Refusal(ReplyCode.notFound, 'This stream has ended');
  if (member.role !== Role.student) return;
  // Only a teacher can have begun it.
  const isSharing = old?.state === 1 && old.videoSourceType === SCREEN;
  if (isSharing && (change.videoSourceType ?? SCREEN) === SCREEN) return;
  if (change.videoSourceType === SCREEN) throw refused('Only teachers and assistants share a screen');
  const isOnPodium = room.type === RoomType.oneToOne || room.podium.includes(member.userUuid);
  if (!isOnPodium) throw refused('You are not on the podium');
  // A second one would go on after he has left the podium.
  if (streamUuid !== member.streamUuid) throw refused('A student has one stream');
}
