import type { BoardRecord } from '../../../src/wire/rest';
import { RoomCommand } from '../../../src/wire/room';
import type { Router } from '../../http';
import { presentMember } from '../rights';
import { onOrOff } from './fields';
import type { Reach } from './reach';

const BOARD_ROOM = '/:region/board/apps/:app/v1/rooms/:room';

/**
 * The way to a room's whiteboard, and a record of follow mode and grants for hosts with screens of their
 * own. The classroom's screens keep theirs in the board's global state, which this service can't read.
 */
export function boardRecordRoutes(router: Router, { host, rights, boards }: Reach): void {
  router.on('GET', BOARD_ROOM, (call): BoardRecord => {
    const { room, by } = rights.member(call);
    const boardId = boards.idOf(room.uuid);
    const { follow, grantUsers } = room.boardRecord;
    return {
      info: {
        boardId,
        boardToken: host.tokens.sign('board', { room: boardId, user: by.userUuid, role: by.role }),
      },
      state: { follow, grantUsers: [...grantUsers] },
    };
  });

  router.on('PUT', `${BOARD_ROOM}/state`, (call) => {
    const { room, by } = rights.staff(call);
    const followMode = onOrOff(call.body, 'follow');
    room.boardRecord.follow = followMode;
    room.announce(RoomCommand.boardState, { followMode, ...room.operated(by) });
  });

  router.on('PUT', `${BOARD_ROOM}/users/:user`, (call) => {
    const { room } = rights.staff(call);
    const grantPermission = onOrOff(call.body, 'grantPermission');
    const userUuid = call.params.user!;
    const { grantUsers } = room.boardRecord;
    // A grant can be taken back from somebody who has left.
    if (grantPermission) grantUsers.add(presentMember(room, userUuid).userUuid);
    else if (!grantUsers.delete(userUuid)) return;
    room.announce(RoomCommand.boardUsers, [{ userUuid, grantPermission }]);
  });
}
