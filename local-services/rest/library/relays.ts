import { RoomCommand, type EduPeerMessage } from '../../../src/wire/room';
import { personOf } from '../../classroom/member';
import type { Router } from '../../http';
import { chat, checkAudible, peerMessage } from '../chat';
import { message } from '../fields';
import { EDU_ROOM, SCENE_ROOM } from '../paths';
import { presentMember, type Acting } from '../rights';
import type { Reach } from './reach';

/** Receivers get a text: a record travels as its JSON. */
const textOf = (value: unknown): string =>
  message({ message: typeof value === 'string' ? value : JSON.stringify(value ?? undefined) });

/** Chat, and a host's own messages to the room or to one member. The sender is stamped here. */
export function relayRoutes(router: Router, { rights, channels }: Reach): void {
  function tell(acting: Acting, user: unknown, cmd: EduPeerMessage['cmd'], content: unknown): void {
    const { userUuid } = presentMember(acting.room, user);
    channels.toUser(userUuid, JSON.stringify({ ...peerMessage(acting, textOf(content)), cmd }));
  }

  router.on('POST', `${SCENE_ROOM}/chat/channel`, (call) => {
    return chat(rights.member(call), call.body);
  });

  router.on('POST', `${SCENE_ROOM}/message/broadcast`, (call) => {
    const { room, by } = rights.member(call);
    checkAudible(by);
    const data = { fromUser: personOf(by, room.type), message: textOf(call.body.msg), ts: room.now() };
    room.announce(RoomCommand.custom, { ...data, ...room.operated(by) });
  });

  router.on('POST', `${SCENE_ROOM}/message/peer`, (call) => {
    tell(rights.member(call), call.body.userId, 99, call.body.msg);
  });

  // A word between two clients: the room's list of raised hands knows nothing of it.
  router.on('POST', `${EDU_ROOM}/handup/:to`, (call) => {
    tell(rights.member(call), call.params.to, 1, call.body.payload);
  });
}
