import { ReplyCode, Role } from '../../src/wire/rest';
import { acceptHand, isPodiumFull, leavePodium, lowerHand, raiseHand } from '../classroom/hands-up';
import type { Member } from '../classroom/member';
import type { Room } from '../classroom/room';
import { Refusal, type Router } from '../http';
import { EDU_ROOM } from './paths';
import { admittedMember, presentMember, type Rights } from './rights';

const PROCESS = `${EDU_ROOM}/processes/handsUp`;

function studentNamed(room: Room, uuid: unknown, find = presentMember): Member {
  const student = find(room, uuid);
  if (student.role === Role.student) return student;
  throw new Refusal(ReplyCode.malformed, 'Only students raise hands');
}

/** With `toUserUuid` a teacher acts on a student; without, students act for themselves. */
export const handsUpRoutes = (rights: Rights) => (router: Router) => {
  router.on('POST', `${PROCESS}/progress`, (call) => {
    const { room, by } = rights.student(call);
    if (!room.takesHands) throw new Refusal(ReplyCode.notAllowed, 'No hands are taken now');
    if (isPodiumFull(room)) throw new Refusal(ReplyCode.podiumFullForStudent, 'The podium is full');
    raiseHand(room, by);
  });

  router.on('DELETE', `${PROCESS}/progress`, (call) => {
    const { toUserUuid } = call.body;
    const { room, by } = toUserUuid === undefined ? rights.student(call) : rights.staff(call);
    lowerHand(room, toUserUuid === undefined ? by : studentNamed(room, toUserUuid), by);
  });

  router.on('POST', `${PROCESS}/acceptance`, (call) => {
    const { room, by } = rights.staff(call);
    const student = studentNamed(room, call.body.toUserUuid);
    if (isPodiumFull(room) && !room.podium.includes(student.userUuid))
      throw new Refusal(ReplyCode.podiumFullForTeacher, 'The podium is full');
    acceptHand(room, student, by);
  });

  router.on('DELETE', `${PROCESS}/acceptance`, (call) => {
    const { toUserUuid } = call.body;
    const { room, by } = toUserUuid === undefined ? rights.student(call) : rights.staff(call);
    const student = toUserUuid === undefined ? by : studentNamed(room, toUserUuid, admittedMember);
    leavePodium(room, [student], by);
  });

  router.on('DELETE', `${PROCESS}/acceptance/all`, (call) => {
    const { room, by } = rights.staff(call);
    const students = [...room.members.values()].filter(({ role }) => role === Role.student);
    leavePodium(room, students, by);
  });
};
