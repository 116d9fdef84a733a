import { randomUUID } from 'node:crypto';
import { ReplyCode, Role } from '../../src/wire/rest';
import type { EduPeerMessage } from '../../src/wire/room';
import { mayChat, say } from '../classroom/lesson';
import { type Member, personOf } from '../classroom/member';
import type { Room, Said } from '../classroom/room';
import { type Call, Refusal, type Router } from '../http';
import type { Channels } from '../messaging/channels';
import { message as messageOf, optionalUuid } from './fields';
import { EDU_ROOM, SCENE_ROOM } from './paths';
import { presentMember, type Acting, type Rights } from './rights';

const PAGE = 50;

/** Here the role is its number as text, unlike in live messages: the chat panel tags only that. */
const historyEntry = ({ data, sequence, role }: Said) => ({
  message: data.message,
  sendTime: data.sendTime,
  sequences: sequence,
  messageId: data.messageId,
  fromUser: { ...data.fromUser, role: String(role) },
});

/** One page from the message with number `from` on, in the wanted direction. */
function history(room: Room, from: number, newestFirst: boolean): object {
  const lines = newestFirst ? room.chat.toReversed() : room.chat;
  const start = from ? lines.findIndex((l) => (newestFirst ? l.sequence <= from : l.sequence >= from)) : 0;
  const rest = start < 0 ? [] : lines.slice(start);
  const next = rest[PAGE];
  return { list: rest.slice(0, PAGE).map(historyEntry), ...(next && { nextId: next.sequence }) };
}

export const peerMessage = ({ room, by }: Acting, message: string): EduPeerMessage => ({
  cmd: 1,
  version: 1,
  requestId: randomUUID(),
  data: {
    fromUser: personOf(by, room.type),
    type: 1,
    message,
    messageId: randomUUID(),
    sensitiveWords: [],
    ts: room.now(),
  },
});

/** Nobody hears of observers, so no client takes what one of them says. */
export function checkAudible({ role }: Member): void {
  if (role === Role.observer) throw new Refusal(ReplyCode.notAllowed, 'Observers only listen');
}

/** Says the call's message to the room. One that is sent again with its `messageId` is said once. */
export function chat({ room, by }: Acting, body: Call['body']): object {
  checkAudible(by);
  if (!mayChat(room, by)) throw new Refusal(ReplyCode.notAllowed, 'The chat is muted');
  const text = messageOf(body);
  const { message, messageId, sensitiveWords } = say(room, by, text, optionalUuid(body, 'messageId'));
  return { message, messageId, sensitiveWords };
}

/** What people write to the room and to each other. */
export const chatRoutes = (rights: Rights, channels: Channels) => (router: Router) => {
  router.on('GET', `${EDU_ROOM}/chat/messages`, (call) => {
    const { room } = rights.member(call);
    const from = Number(call.query.get('nextId') ?? 0);
    if (!Number.isSafeInteger(from)) throw new Refusal(ReplyCode.malformed, '"nextId" is wrong');
    return history(room, from, call.query.get('sort') !== '1');
  });

  router.on('POST', `${EDU_ROOM}/from/:user/chat`, (call) => {
    rights.self(call);
    return chat(rights.member(call), call.body);
  });

  router.on('POST', `${SCENE_ROOM}/users/:user/messages/peer`, (call) => {
    const acting = rights.member(call);
    const target = presentMember(acting.room, call.params.user);
    const message = peerMessage(acting, messageOf(call.body));
    channels.toUser(target.userUuid, JSON.stringify(message));
  });
};
