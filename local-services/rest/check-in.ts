import { ReplyCode, Role, RoomType, type CheckIn } from '../../src/wire/rest';
import { refusalFor } from '../classroom/attendance';
import type { Classrooms, Neighbours } from '../classroom/classrooms';
import { describeRoom } from '../classroom/description';
import { isChatMuted } from '../classroom/lesson';
import type { Room } from '../classroom/room';
import type { Host } from '../host';
import { Refusal, type Router } from '../http';
import { oneOf, optionalName, optionalNumber } from './fields';
import { EDU_ROOM } from './paths';
import type { Rights } from './rights';

const REASONS: Record<number, string> = {
  [ReplyCode.classEnded]: 'The class has ended',
  [ReplyCode.banned]: 'You were removed from this class for a while',
  [ReplyCode.roomFull]: 'The room is full',
  [ReplyCode.notAllowed]: 'You came to this class in another role',
};

export function checkDoor(room: Room, user: string, role: Role): void {
  const code = refusalFor(room, user, role);
  if (code !== null) throw new Refusal(code, REASONS[code] ?? 'Refused');
}

function relayOf({ settings: { turn, publicHost } }: Host): CheckIn['relay'] {
  return turn ? { host: publicHost, ...turn } : undefined;
}

export const checkInRoutes =
  (host: Host, classrooms: Classrooms, rights: Rights, boards: Neighbours['boards']) => (router: Router) => {
    const board = (room: string, user: string, role: Role): CheckIn['board'] => {
      const boardId = boards.idOf(room);
      return {
        boardId,
        boardToken: host.tokens.sign('board', { room: boardId, user, role }),
        boardRegion: 'cn-hz',
      };
    };

    router.on('PUT', `${EDU_ROOM}/users/:user`, (call) => {
      rights.self(call);
      const { body } = call;
      const role = oneOf(body, 'role', Object.values(Role));
      const { user, userName } = rights.comingAs(call, role);
      const type = oneOf(body, 'roomType', Object.values(RoomType));
      const schedule = {
        startTime: optionalNumber(body, 'startTime'),
        duration: optionalNumber(body, 'duration'),
      };
      const roomName = optionalName(body, 'roomName');

      const room = classrooms.open(call.params.room!, user);
      describeRoom(room, { user, role }, { type, name: roomName, schedule });
      classrooms.keepTime(room);
      checkDoor(room, user, role);
      room.admit(user, userName, role);
      const { startTime, duration } = room.schedule;
      const reply: CheckIn = {
        startTime,
        duration,
        closeDelay: room.rules.closeDelaySeconds,
        muteChat: isChatMuted(room) ? 1 : 0,
        isRecording: room.recording,
        state: room.state.state as CheckIn['state'],
        board: board(room.uuid, user, role),
        relay: relayOf(host),
      };
      return reply;
    });
  };
