/*
 * Lets a member leave, lets staff send one out or mute its chat, and clears a member's properties.
 * Both exits are handed to classrooms. The other two routes change the member first and then call
 * announceChange, which stamps the time and tells the room.
 */
import { Role } from '../../../src/wire/rest';
import { RoomCommand, type Cause } from '../../../src/wire/room';
import { userRecord, type Member } from '../../classroom/member';
import type { Router } from '../../http';
import { SCENE_ROOM } from '../paths';
import { admittedMember, presentMember, type Acting } from '../rights';
import { causeOf, onOrOff } from './fields';
import type { Reach } from './reach';

type Command = typeof RoomCommand.userState | typeof RoomCommand.userBatch;

/** Clients take these two commands in silence: it is the user list after them that redraws a roster. */
function announceChange({ room, by }: Acting, member: Member, cmd: Command, cause: Cause): void {
  // Stamped before the observer check, so an observer's change gets a new time too, although no
  // message goes out for it.
  member.updateTime = room.now();
  if (member.role === Role.observer) return;
  const user = { ...userRecord(member, room.type), muteChat: member.muteChat };
  const operated = room.operated(by, cause);
  room.announce(cmd, { ...user, ...operated });
  room.announce(RoomCommand.users, { onlineUsers: [user], offlineUsers: [], ...operated });
}

/** One member's ways out, its mute and its properties. */
export function memberRoutes(router: Router, { classrooms, rights }: Reach): void {
  router.on('POST', `${SCENE_ROOM}/exit`, (call) => {
    const { room, by } = rights.member(call);
    classrooms.leave(room, by);
  });

  router.on('POST', `${SCENE_ROOM}/users/:user/exit`, (call) => {
    const { room, by } = rights.staff(call);
    classrooms.expel(room, admittedMember(room, call.params.user), by);
  });

  router.on('PUT', `${SCENE_ROOM}/users/:user`, (call) => {
    const acting = rights.staff(call);
    const target = presentMember(acting.room, call.params.user);
    // A missing switch throws here, before the member is changed or anything is announced.
    target.muteChat = onOrOff(call.body, 'muteChat');
    announceChange(acting, target, RoomCommand.userState, {});
  });

  router.on('DELETE', `${SCENE_ROOM}/users/:user/properties`, (call) => {
    const { target, ...acting } = rights.overUser(call);
    // Read before the properties are emptied, so that a cause which is refused leaves them as they
    // were.
    const cause = causeOf(call.body);
    target.properties = {};
    announceChange(acting, target, RoomCommand.userBatch, cause);
  });
}
