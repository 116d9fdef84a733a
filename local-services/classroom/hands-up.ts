import { CauseCommand, HandsUpStep, type Cause } from '../../src/wire/room';
import { liveStreams, type Member } from './member';
import type { Room } from './room';
import { announceEnded, endStream, startMainStream } from './streams';

/**
 * A student raises its hand (`raisedHands`), a teacher accepts it (`podium`), and either ends that.
 * Whoever asks for what is already so gets no error and changes nothing.
 */

const causeOf = (actionType: HandsUpStep, change: Record<string, unknown>): Cause => ({
  cmd: CauseCommand.handsUp,
  data: { processUuid: 'handsUp', actionType, ...change },
});

/** With the name: who has gone is on no list any more. */
const entry = ({ userUuid, userName }: Member) => [{ userUuid, userName }];

export const isPodiumFull = (room: Room): boolean => room.podium.length >= room.rules.podiumLimit;

export function raiseHand(room: Room, student: Member): void {
  const { userUuid } = student;
  if (room.raisedHands.includes(userUuid) || room.podium.includes(userUuid)) return;
  room.raisedHands.push(userUuid);
  const cause = causeOf(HandsUpStep.raised, { addProgress: entry(student) });
  room.announceProperties(['processes'], student, cause);
}

/** By the student itself, or refused by a teacher. */
export function lowerHand(room: Room, student: Member, by: Member): void {
  if (!room.raisedHands.includes(student.userUuid)) return;
  room.raisedHands = room.raisedHands.filter((uuid) => uuid !== student.userUuid);
  const step = by === student ? HandsUpStep.lowered : HandsUpStep.refused;
  room.announceProperties(['processes'], by, causeOf(step, { removeProgress: entry(student) }));
}

/** The student's client opens its camera and microphone when its stream appears. */
export function acceptHand(room: Room, student: Member, by: Member): void {
  if (room.podium.includes(student.userUuid)) return;
  room.raisedHands = room.raisedHands.filter((uuid) => uuid !== student.userUuid);
  room.podium.push(student.userUuid);
  const cause = causeOf(HandsUpStep.accepted, {
    removeProgress: entry(student),
    addAccepted: entry(student),
  });
  room.announceProperties(['processes'], by, cause);
  startMainStream(room, student, by, cause);
}

/** By themselves, or taken off by a teacher. Who has gone from there comes back beside it. */
export function leavePodium(room: Room, students: Member[], by: Member): void {
  for (const student of students) if (student.kept.podium) student.kept = { podium: false, streams: [] };
  const leaving = students.filter(({ userUuid }) => room.podium.includes(userUuid));
  if (!leaving.length) return;
  const uuids = leaving.map(({ userUuid }) => userUuid);
  room.podium = room.podium.filter((uuid) => !uuids.includes(uuid));
  const step = leaving[0] === by ? HandsUpStep.steppedDown : HandsUpStep.takenOff;
  const cause = causeOf(step, { removeAccepted: leaving.flatMap(entry) });
  const ended = leaving.flatMap((owner) =>
    liveStreams(owner).flatMap(({ streamUuid }) => {
      const stream = endStream(room, owner, streamUuid);
      return stream ? [{ owner, stream }] : [];
    }),
  );
  room.announceProperties(['processes'], by, cause);
  announceEnded(room, ended, by, cause);
}

/** Somebody has gone, or loads his page anew. His streams have ended by then. */
export function leaveHandsUp(room: Room, student: Member, by: Member): void {
  const { userUuid } = student;
  const [stood, asked] = [room.podium.includes(userUuid), room.raisedHands.includes(userUuid)];
  if (!stood && !asked) return;
  room.podium = room.podium.filter((uuid) => uuid !== userUuid);
  room.raisedHands = room.raisedHands.filter((uuid) => uuid !== userUuid);
  const cause = stood
    ? causeOf(HandsUpStep.steppedDown, { removeAccepted: entry(student) })
    : causeOf(HandsUpStep.lowered, { removeProgress: entry(student) });
  room.announceProperties(['processes'], by, by === student ? cause : {});
}
