import { ServerErrorCode } from '../../src/wire/rtc';
import type { Host } from '../host';
import { Refusal } from '../http';
import { numberIn, textIn } from '../plain';
import type { Channel } from './channel';
import type { Channels } from './channels';
import { cipherOf } from './cipher';
import type { Line } from './line';
import { VIDEO_CODECS } from './media/key-frame';
import type { Message, Reply } from './request';
import { Seat } from './seat';
import { admit } from './token-life';

export interface Place {
  channel: Channel;
  seat: Seat;
}

/** No reply: the page hears of it in another way. */
type Joined = { place: Place; reply: Reply } | null;

/**
 * Any refusal but "not authorized" would send the page round its addresses for ever; that one makes
 * it fetch a new ticket.
 */
function openTicket(host: Host, { ap_response, channel_name }: Message) {
  const opened = host.tokens.open('ticket', (ap_response as Message | undefined)?.ticket);
  if (!('error' in opened)) {
    const { channel, uid } = opened.claims;
    if (channel !== undefined && uid !== undefined && channel === channel_name)
      return { name: channel, uid, expires: opened.expires };
  }
  throw new Refusal(ServerErrorCode.ERR_NO_AUTHORIZED, 'No valid ticket');
}

const codecOf = ({ codec }: Message): string =>
  VIDEO_CODECS.find((name) => name === textIn(codec).toLowerCase()) ?? 'vp8';

export function join(host: Host, channels: Channels, line: Line, message: Message): Joined {
  const { name, uid, expires } = openTicket(host, message);
  if (channels.isHeld(name, uid)) {
    line.drop();
    return null;
  }
  // Who was removed is told so below.
  const payer = channels.payerOf({ channel: name, uid });
  // His page goes round its addresses until then.
  if (payer.debt) throw new Refusal(ServerErrorCode.K_SERVICE_TOO_HEAVY, 'Too many requests');
  if (channels.attendance.isAbsent(name, uid) && !channels.find(name)?.removed.has(uid))
    throw new Refusal(ServerErrorCode.ERR_NO_AUTHORIZED, 'Not in the class');
  const channel = channels.open(name);
  if (channel.removed.has(uid)) {
    line.push('ON_USER_BANNED', { error_code: ServerErrorCode.K_UID_BANNED });
    return null;
  }
  const seat = new Seat(uid, message.process_id, codecOf(message), cipherOf(host, message), payer);
  const earlier = channel.seats.get(uid);
  if (earlier && earlier.processId !== seat.processId)
    earlier.line?.push('ON_NOTIFICATION', { code: ServerErrorCode.ERR_REPEAT_JOIN_CHANNEL });
  channel.enter(seat);
  for (const other of channel.seats.values())
    // Each loading of his page gives a user another uid: he can't sit there with all of them.
    if (other.payer.user === payer.user && channels.attendance.isAbsent(name, other.uid)) {
      other.line?.drop();
      channel.leave(other, 'TIMEOUT');
    }
  admit(channel, seat, expires);
  const reply = {
    message: { uid, rejoin_token: seat.rejoinToken },
    after: () => channel.introduce(seat),
  };
  return { place: { channel, seat }, reply };
}

export function rejoin(_host: Host, channels: Channels, line: Line, message: Message): Joined {
  const channel = channels.find(textIn(message.channel_name));
  const seat = channel?.seats.get(numberIn(message.uid));
  if (!channel || !seat || seat.rejoinToken !== message.token)
    throw new Refusal(ServerErrorCode.ERR_REJOIN_USER_NOT_JOINED, 'That seat is gone');
  if (channels.isHeld(channel.name, seat.uid)) {
    line.drop();
    return null;
  }
  return { place: { channel, seat }, reply: { message: { peers: channel.peersOf(seat) } } };
}
