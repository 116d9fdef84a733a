import { ClassPhase, type Role, type RoomType } from '../../src/wire/rest';
import { setPhase } from './lesson';
import { isStaff } from './member';
import type { Room, Schedule } from './room';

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
  const { type } = room;
  if (takesOver) room.handToStaff();
  room.describe(given.type, given.name, given.schedule);
  if (!takesOver) return;
  if (room.type !== type && room.students.size) room.announceProperties(['students'], null);
  // The new schedule takes it on from there.
  const goesOn = room.state.state === ClassPhase.running && room.now() >= room.schedule.startTime;
  if (room.state.state !== ClassPhase.before && !goesOn) setPhase(room, ClassPhase.before, null);
}
