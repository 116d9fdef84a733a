/*
 * Sorts the service's packets by name and hands them on as events of the session or of a joined
 * channel. A message is acknowledged, checked against the recent keys, unpacked and then emitted;
 * member and count notices go through a key store of their own. A `UserNotice` passes without such
 * a check and carries its `seq`, by which `PeerStatuses` drops repeats. What belongs to a channel
 * that isn't joined ends here silently.
 */
import { type Message, MessageKind, type RtmPacket } from '../wire/rtm';
import type { CallBody, CallMessageType } from './call-message';
import { decompress } from './compression';
import type { LoginSocket } from './login-socket';
import type { MessageProperties, RtmMessage } from './messages';
import { RecentKeys } from './recent-keys';
import type { Session } from './session';

/** One socket may lag behind the other by a whole burst of messages. */
const REMEMBERED = 10_000;

export interface InboxEvents {
  peerMessage: [message: RtmMessage, peerId: string, properties: MessageProperties];
  callMessage: [type: CallMessageType, body: CallBody, peerId: string];
  peerNotice: [peerId: string, state: number, seq: bigint];
}

/** Takes what the service pushes. Both sockets bring everything; the second copy is dropped. */
export class Inbox {
  private readonly messages = new RecentKeys(REMEMBERED);
  /**
   * Kept apart from the messages, so that a burst of notices can't push message keys out.
   */
  private readonly notices = new RecentKeys(REMEMBERED);

  constructor(private readonly session: Session) {}

  receive(packet: RtmPacket, socket: LoginSocket): void {
    const { name, body } = packet;
    if (name === 'Message') this.onMessage(body, socket);
    else if (name === 'GroupEnterNotice') this.onMemberNotice(name, body.group, body.account, body.ms);
    else if (name === 'GroupLeaveNotice') this.onMemberNotice(name, body.group, body.account, body.ms);
    else if (name === 'GroupCountNotice') this.onCountNotice(body.group, body.memberCount, body.ms);
    else if (name === 'UserNotice') this.session.emit('peerNotice', body.account, body.state, body.seq);
    else if (name === 'TokenExpired') this.session.warn('The token has expired: renew it');
  }

  private onMessage(packet: Message, socket: LoginSocket): void {
    const { dialogue, sequence, instance, src, dst } = packet;
    // Comes before the check for duplicates, so that the second copy is acknowledged too, on the
    // socket that brought it.
    socket.sendPacket('Ack', { dialogue, sequence, instance, code: 0 });
    // Instance 7, dialogue 2 and sequence 5 make the key `7-2#5`. It is stored before the payload
    // is read, so an unreadable message is warned of once, not once for each socket.
    if (!this.messages.add(`${instance}-${dialogue}#${sequence}`)) return;
    try {
      const payload = packet.compressed ? decompress(packet.payload) : packet.payload;
      if (packet.kind === MessageKind.CALL) return this.onCallMessage(packet, payload);
      const message = messageOf(packet, payload);
      if (packet.toPeer) this.session.emit('peerMessage', message, src, propertiesOf(packet));
      else this.session.joinedChannels.get(dst)?.emit('ChannelMessage', message, src, propertiesOf(packet));
    } catch (error) {
      this.session.warn(`A message of ${src} can't be read`, error);
    }
  }

  private onCallMessage({ description, src }: Message, payload: Uint8Array): void {
    const body = JSON.parse(new TextDecoder().decode(payload)) as CallBody | null;
    // The payload may be the JSON text `null`, hence the `?.`. The error ends as a warning in
    // `onMessage`.
    if (typeof body?.callId !== 'string') throw new Error('a call without its id');
    this.session.emit('callMessage', description as CallMessageType, body, src);
  }

  private onMemberNotice(
    notice: 'GroupEnterNotice' | 'GroupLeaveNotice',
    group: string,
    account: string,
    ms: bigint,
  ): void {
    // The notice's name is part of the key: somebody who enters and leaves within the same
    // millisecond causes both events.
    if (!this.notices.add(`${notice} ${group} ${account} ${ms}`)) return;
    this.session.joinedChannels
      .get(group)
      ?.emit(notice === 'GroupEnterNotice' ? 'MemberJoined' : 'MemberLeft', account);
  }

  private onCountNotice(group: string, count: number, ms: bigint): void {
    if (!this.notices.add(`count ${group} ${ms}`)) return;
    this.session.joinedChannels.get(group)?.onMemberCountUpdated(count);
  }
}

function messageOf({ kind, description }: Message, payload: Uint8Array): RtmMessage {
  if (kind === MessageKind.TEXT) return { messageType: 'TEXT', text: new TextDecoder().decode(payload) };
  if (kind === MessageKind.RAW) return { messageType: 'RAW', rawMessage: payload, description };
  throw new Error(`unknown kind ${kind}`);
}

/**
 * `ms` arrives as a bigint; as a number it stays exact up to 2^53 - 1.
 */
const propertiesOf = ({ ms, offline, historical }: Message): MessageProperties => ({
  serverReceivedTs: Number(ms),
  isOfflineMessage: offline,
  isHistoricalMessage: historical,
});
