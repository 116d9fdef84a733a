/*
 * Switches the phase of a class, the chat of whole roles and the taking of raised hands. Each
 * route asks for staff rights before it reads its values, and changes the room only once they have
 * passed. The two routes that can set a phase end with keepTime, after the change.
 */
import { ClassPhase, ReplyCode } from '../../../src/wire/rest';
import type { MediaMute } from '../../../src/wire/room';
import { muteRoles, setPhase } from '../../classroom/lesson';
import { Refusal, type Router } from '../../http';
import { oneOf, optionalOneOf, record } from '../fields';
import { EDU_ROOM, SCENE_ROOM } from '../paths';
import { malformed, onOrOff } from './fields';
import type { Reach } from './reach';

const PHASES = Object.values(ClassPhase);

const MUTABLE_ROLES = new Set(['audience', 'broadcaster', 'host']);

/**
 * Gives back just the roles that were named, so { audience: 1 } says nothing of the host. One
 * unknown role refuses the whole record, and an empty record passes.
 */
function rolesIn(body: Record<string, unknown>, name: string): Partial<MediaMute> {
  const given = record(body, name);
  const roles = Object.keys(given);
  if (!roles.every((role) => MUTABLE_ROLES.has(role))) throw malformed(`"${name}" names a wrong role`);
  return Object.fromEntries(roles.map((role) => [role, onOrOff(given, role)]));
}

/** No client stops its camera or microphone for these switches, so nobody may be told that they are set. */
function refuseMediaMute(body: Record<string, unknown>): void {
  // Switching off is accepted and does nothing: { audience: 0 } passes, { audience: 1 } is
  // refused. A wrong role is malformed either way.
  for (const name of ['muteVideo', 'muteAudio'])
    if (body[name] !== undefined && Object.values(rolesIn(body, name)).includes(1))
      throw new Refusal(ReplyCode.notOfferedHere, `"${name}" is not offered here: mute the streams`);
}

/** What teachers and assistants switch for the whole room. */
export function roomStateRoutes(router: Router, { classrooms, rights }: Reach): void {
  router.on('PUT', `${SCENE_ROOM}/states/:state`, (call) => {
    const { room, by } = rights.staff(call);
    setPhase(room, oneOf(call.params, 'state', PHASES), by);
    classrooms.keepTime(room);
  });

  router.on('PUT', `${SCENE_ROOM}/state`, (call) => {
    const { room, by } = rights.staff(call);
    const { body } = call;
    refuseMediaMute(body);
    // Both values are read before either is applied, so a wrong muteChat can't leave the room with
    // a new phase.
    const phase = optionalOneOf(body, 'state', PHASES);
    const roles = body.muteChat === undefined ? undefined : rolesIn(body, 'muteChat');
    // The phase is compared with undefined, here and below, so that a falsy phase would still
    // count as given.
    if (phase === undefined && !roles) throw malformed('Neither "state" nor "muteChat" is given');
    if (roles) muteRoles(room, roles, by);
    if (phase !== undefined) setPhase(room, phase, by);
    classrooms.keepTime(room);
  });

  router.on('PUT', `${SCENE_ROOM}/roles/mute`, (call) => {
    const { room, by } = rights.staff(call);
    muteRoles(room, rolesIn(call.body, 'muteChat'), by);
  });

  // Hands that are up stay up.
  router.on('PUT', `${EDU_ROOM}/processes/handsUp/:state`, (call) => {
    const { room, by } = rights.staff(call);
    // Set before the announcement, so that the message goes out when the room already has the new
    // value.
    room.takesHands = oneOf(call.params, 'state', [0, 1]) === 1;
    room.announceProperties(['processes'], by);
  });
}
