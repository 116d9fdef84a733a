import { ClassPhase, Role, RoomType } from '../../src/wire/rest';
import { setPhase } from './lesson';
import { isStaff, liveStreams } from './member';
import type { Room, Schedule } from './room';
import { announceEnded, endStream } from './streams';

interface Description {
  type: RoomType;
  name: string | undefined;
  schedule: Partial<Schedule>;
}

/**
 * What a check-in says of its room. A student's word holds only until a teacher or assistant comes:
 * else he could close the class before it begins.
 */
export function describeRoom(room: Room, by: { user: string; role: Role }, given: Description): void {
  const speaksForRoom = isStaff(room.members.get(by.user) ?? by) && isStaff(by);
  if (room.isStaffed && !speaksForRoom) return;
  const takesOver = speaksForRoom && !room.isStaffed;
  const { type, schedule } = room;
  if (takesOver) room.handToStaff();
  // A host's own code may enter a teacher without a check-in.
  const maySchedule = speaksForRoom || ![...room.members.values()].some(isStaff);
  room.describe(given.type, given.name, maySchedule ? given.schedule : {});
  // Who came earlier has the times of his own check-in.
  if (room.schedule !== schedule && room.members.size) room.announceProperties(['classSchedule'], null);
  if (!takesOver) return;
  if (type === RoomType.oneToOne && room.type !== type) endStudentsStreams(room);
  if (room.type !== type && room.students.size) room.announceProperties(['students'], null);
  // The new schedule takes it on from there.
  const goesOn = room.state.state === ClassPhase.running && room.now() >= room.schedule.startTime;
  if (room.state.state !== ClassPhase.before && !goesOn) setPhase(room, ClassPhase.before, null);
}

/** Only in a class of two does a student send without being on the podium. */
function endStudentsStreams(room: Room): void {
  for (const owner of room.members.values()) {
    if (owner.role !== Role.student) continue;
    owner.kept = { podium: false, streams: [] };
    const ended = liveStreams(owner).flatMap(({ streamUuid }) => endStream(room, owner, streamUuid) ?? []);
    announceEnded(
      room,
      ended.map((stream) => ({ owner, stream })),
      owner,
    );
  }
}
