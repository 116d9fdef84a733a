/*
 * Turns the packets pushed over a login's sockets into events of the session. The receive method
 * picks a handler by packet name; messages are acknowledged, checked against recently seen keys,
 * unpacked and emitted as peer, channel or call events. Member, count and attribute notices pass a
 * second store of keys, while peer notices and token expiry are emitted for every packet that
 * brings them. A message that fails to decode ends in a warning.
 */
import { type GroupAttributeAlt, type Message, MessageKind, type RtmPacket } from '../../wire/rtm';
import type { CallBody, CallMessageType } from './call-message';
import { type ChannelAttributes, readChannelAttributes } from './channel-attributes';
import { decompress } from './compression';
import type { LoginSocket } from '../connection/login-socket';
import { mediaMessageOf } from './media-payload';
import type { MessageProperties, RtmMessage } from './messages';
import type { RtmComponent } from '../foundation/component';
import { RecentKeys } from '../foundation/recent-keys';

/** One socket may lag behind the other by a whole burst of messages. */
const REMEMBERED = 10_000;

/**
 * Filled from the packet in this order: dst, the decoded message, src, its properties.
 */
type ChannelMessage = [
  channelId: string,
  message: RtmMessage,
  memberId: string,
  properties: MessageProperties,
];

/**
 * Looked up by the decoded messageType; FILE and IMAGE share one event, so listeners tell them
 * apart by that field.
 */
const CHANNEL_EVENTS = {
  TEXT: 'channelTextMessage',
  RAW: 'channelRawMessage',
  FILE: 'channelMediaMessage',
  IMAGE: 'channelMediaMessage',
} as const;

export interface InboxEvents {
  channelTextMessage: ChannelMessage;
  channelRawMessage: ChannelMessage;
  channelMediaMessage: ChannelMessage;
  channelAttributesUpdated: [channelId: string, attributes: ChannelAttributes];
  tokenExpired: [];
  memberNotice: [channelId: string, memberId: string, hasJoined: boolean];
  memberCount: [channelId: string, count: number];
  peerMessage: [message: RtmMessage, peerId: string, properties: MessageProperties];
  callMessage: [type: CallMessageType, body: CallBody, peerId: string];
  peerNotice: [peerId: string, state: number, seq: bigint];
}

/** Takes what the service pushes. Both sockets bring everything; the second copy is dropped. */
export class Inbox {
  /**
   * Kept apart from the notices, so that a flood of those takes no places from the message keys.
   */
  private readonly messages = new RecentKeys(REMEMBERED);
  private readonly notices = new RecentKeys(REMEMBERED);

  constructor(
    private readonly session: Pick<RtmComponent<InboxEvents>, 'emit' | 'warn'>,
    private readonly isJoined: (channelId: string) => boolean,
  ) {}

  receive(packet: RtmPacket, socket: LoginSocket): void {
    const { name, body } = packet;
    if (name === 'Message') this.onMessage(body, socket);
    else if (name === 'GroupEnterNotice') this.onMemberNotice(name, body.group, body.account, body.ms);
    else if (name === 'GroupLeaveNotice') this.onMemberNotice(name, body.group, body.account, body.ms);
    else if (name === 'GroupCountNotice') this.onCountNotice(body.group, body.memberCount, body.ms);
    else if (name === 'GroupAttributeAlt') this.onGroupAttributeAlt(body);
    else if (name === 'UserNotice') this.session.emit('peerNotice', body.account, body.state, body.seq);
    else if (name === 'TokenExpired') this.session.emit('tokenExpired');
  }

  private onMessage(packet: Message, socket: LoginSocket): void {
    const { dialogue, sequence, instance, src, dst } = packet;
    // Comes before the duplicate check and goes to the socket that brought the packet, so a second
    // copy and an unreadable message are acknowledged as well.
    socket.sendPacket('Ack', { dialogue, sequence, instance, code: 0 });
    // Instance 7, dialogue 3 and sequence 12 give "7-3#12" on either socket, so the later copy
    // stops here. The key is stored before decoding: a message that can't be read is not tried
    // again from its copy.
    if (!this.messages.add(`${instance}-${dialogue}#${sequence}`)) return;
    try {
      const payload = packet.compressed ? decompress(packet.payload) : packet.payload;
      // Calls must branch off before messageOf, which throws for their kind.
      if (packet.kind === MessageKind.CALL) return this.onCallMessage(packet, payload);
      const message = messageOf(packet, payload);
      if (packet.toPeer) this.session.emit('peerMessage', message, src, propertiesOf(packet));
      else this.session.emit(CHANNEL_EVENTS[message.messageType], dst, message, src, propertiesOf(packet));
    } catch (error) {
      this.session.warn(`A message of ${src} can't be read`, error);
    }
  }

  private onCallMessage({ description, src }: Message, payload: Uint8Array): void {
    const body = JSON.parse(new TextDecoder().decode(payload)) as CallBody | null;
    // The text "null" is valid JSON, hence the optional chaining. The error is caught in onMessage
    // and becomes a warning.
    if (typeof body?.callId !== 'string') throw new Error('a call without its id');
    this.session.emit('callMessage', description as CallMessageType, body, src);
  }

  private onMemberNotice(
    notice: 'GroupEnterNotice' | 'GroupLeaveNotice',
    group: string,
    account: string,
    ms: bigint,
  ): void {
    // With the notice name in the key, entering and leaving in the same millisecond stay two
    // events; with the time in it, a later return of the same member counts as new.
    if (!this.notices.add(`${notice} ${group} ${account} ${ms}`)) return;
    this.session.emit('memberNotice', group, account, notice === 'GroupEnterNotice');
  }

  private onGroupAttributeAlt({ group, seq, attributeMaps }: GroupAttributeAlt): void {
    // The leading word keeps these keys distinct from those of member and count notices in the
    // same store.
    if (!this.notices.add(`attributes ${group} ${seq}`)) return;
    this.session.emit('channelAttributesUpdated', group, readChannelAttributes(attributeMaps));
  }

  /**
   * The order of the two checks matters: a count with ms 500 that comes before the join stops at
   * isJoined and leaves no key, so its copy after the join is still emitted.
   */
  private onCountNotice(group: string, count: number, ms: bigint): void {
    // The copy that overtook the answer to a join must not hide the one that follows it.
    if (!this.isJoined(group) || !this.notices.add(`count ${group} ${ms}`)) return;
    this.session.emit('memberCount', group, count);
  }
}

function messageOf({ kind, description }: Message, payload: Uint8Array): RtmMessage {
  if (kind === MessageKind.TEXT) return { messageType: 'TEXT', text: new TextDecoder().decode(payload) };
  if (kind === MessageKind.RAW) return { messageType: 'RAW', rawMessage: payload, description };
  if (kind === MessageKind.FILE) return mediaMessageOf('FILE', payload, description);
  if (kind === MessageKind.IMAGE) return mediaMessageOf('IMAGE', payload, description);
  throw new Error(`unknown kind ${kind}`);
}

/**
 * The time becomes a plain number, which is exact up to 2^53.
 */
const propertiesOf = ({ ms, offline, historical }: Message): MessageProperties => ({
  serverReceivedTs: Number(ms),
  isOfflineMessage: offline,
  isHistoricalMessage: historical,
});
