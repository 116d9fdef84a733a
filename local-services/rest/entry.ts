import { ReplyCode } from '../../src/wire/rest';
import { enter, roleOf } from '../classroom/attendance';
import type { Classrooms } from '../classroom/classrooms';
import { HallDoor } from '../classroom/hall-door';
import { personOf, userRecord, type Member } from '../classroom/member';
import type { Room } from '../classroom/room';
import type { Host } from '../host';
import { JsonText, Refusal, type Router } from '../http';
import { checkDoor } from './check-in';
import { SCENE_ROOM } from './paths';
import type { Acting, Rights } from './rights';

export const rtcToken = (host: Host, room: Room, streamUuid: string): string =>
  host.tokens.sign('rtc', { channel: room.uuid, uid: Number(streamUuid) });

/** The room as it is, and the member with everything that it needs to connect. */
const entryReply = (host: Host, room: Room, member: Member, rtmToken: string) => ({
  room: {
    roomInfo: { roomName: room.name, roomUuid: room.uuid },
    roomState: room.state,
    roomProperties: room.properties(),
  },
  user: {
    ...personOf(member, room.type),
    streamUuid: member.streamUuid,
    userToken: host.tokens.sign('user', { room: room.uuid, user: member.userUuid }),
    rtmToken,
    rtcToken: rtcToken(host, room, member.streamUuid),
    muteChat: member.muteChat,
    userProperties: member.properties,
    streams: [],
  },
});

/**
 * Somebody who was removed sees nothing but that. Its client may have been cut off when everybody was
 * told, and asks for a snapshot when it is back.
 */
const snapshotFor = ({ room, by }: Acting): object =>
  by.admitted
    ? room.snapshot()
    : { sequence: room.log.last, snapshot: { users: [userRecord(by, room.type)] } };

/** The way into a room, and how a client that missed something catches up. */
export const entryRoutes = (host: Host, classrooms: Classrooms, rights: Rights) => (router: Router) => {
  const hallDoor = new HallDoor();

  router.on('POST', '/:region/scene/apps/:app/v1/users/:user/login', (call) => {
    rights.self(call);
    return { rtmToken: rights.tokenAgain(call) };
  });

  router.on('POST', `${SCENE_ROOM}/users/:user/entry`, (call) => {
    rights.self(call);
    const role = roleOf(call.body.role);
    if (role === null) throw new Refusal(ReplyCode.malformed, 'No such role');
    const { user, userName } = rights.comingAs(call, role);
    const rtmToken = rights.tokenAgain(call);
    const room = classrooms.open(call.params.room!, user);
    const come = () => {
      if (classrooms.find(room.uuid) !== room) throw new Refusal(ReplyCode.classEnded, 'The class has ended');
      checkDoor(room, user, role);
      const member = room.admit(user, userName, role);
      if (!classrooms.isInside(room, member)) {
        enter(room, member);
        classrooms.awaitChannel(room, member);
      }
      return entryReply(host, room, member, rtmToken);
    };
    return hallDoor.pass(room, host.costs.deferred(come));
  });

  router.on('GET', `${SCENE_ROOM}/snapshot`, (call) => snapshotFor(rights.knownMember(call)));

  router.on('GET', `${SCENE_ROOM}/sequences`, (call) => {
    const { room } = rights.member(call);
    const asked = call.query.get('nextId') ?? '';
    // A client that has heard nothing yet writes what it has.
    const from = ['null', 'undefined'].includes(asked) ? 0 : Number(asked);
    if (!Number.isSafeInteger(from) || from < 0) throw new Refusal(ReplyCode.malformed, '"nextId" is wrong');
    const page = room.log.page(from);
    if (page === null) throw new Refusal(ReplyCode.notFound, 'Too old: take a snapshot');
    return new JsonText(page);
  });
};
