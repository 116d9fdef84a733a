/*
 * Makes a room with its name and role limits, shows them to a user, and gives a member what it
 * needs to send its screen as a stream of its own. Making a room reads the whole body first and
 * opens the room last.
 */
import { ReplyCode, ROOM_CONFLICT, type RoomConfig, type ScreenShareIdentity } from '../../../src/wire/rest';
import { Refusal, type Call, type Router } from '../../http';
import { rtcToken } from '../entry';
import { optionalName } from '../fields';
import { SCENE_ROOM } from '../paths';
import { roleConfigOf } from './fields';
import type { Reach } from './reach';
import { screenUuidOf } from './room-streams';

/** A room is made and looked at before anybody is in it: that takes a token, and no membership. */
export function roomConfigRoutes(router: Router, { host, classrooms, rights }: Reach): void {
  function create(call: Call): void {
    const configuredBy = rights.bearer(call);
    const uuid = call.params.room!;
    // Read before the room is opened, so a wrong body leaves no half-made room behind.
    const roleConfig = roleConfigOf(call.body);
    const name = optionalName(call.body, 'roomName') ?? uuid;
    // Without this check, the assignment below would overwrite the name and limits of a room that
    // is there already.
    if (classrooms.find(uuid)) throw new Refusal(ReplyCode.conflict, ROOM_CONFLICT);
    Object.assign(classrooms.open(uuid, configuredBy.user), { name, roleConfig, configuredBy });
  }

  function screenIdentity(call: Call): ScreenShareIdentity {
    const { room, by } = rights.member(call);
    // The caller is both the owner and the one who acts, so this only ever concerns its own
    // screen.
    const streamUuid = screenUuidOf(room, by, by);
    return { uid: Number(streamUuid), channel: room.uuid, token: rtcToken(host, room, streamUuid) };
  }

  // Two operations share this path; only their bodies tell them apart.
  router.on('POST', `${SCENE_ROOM}/config`, (call) =>
    call.raw.length ? create(call) : screenIdentity(call),
  );

  router.on('GET', `${SCENE_ROOM}/config`, (call): RoomConfig => {
    rights.user(call);
    const room = classrooms.find(call.params.room!);
    if (!room) throw new Refusal(ReplyCode.notFound, 'No such room');
    return { roomName: room.name, roomUuid: room.uuid, roleConfig: room.roleConfig };
  });
}
