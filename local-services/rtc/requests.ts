import { ServerErrorCode, type SignalRequestType } from '../../src/wire/rtc';
import { Refusal } from '../http';
import type { Channel } from './channel';
import { publish, unpublish } from './publishing';
import type { Message, Reply } from './request';
import type { Seat } from './seat';
import { changeSubscription, subscribe, switchStream, unsubscribe } from './subscribing';
import { admit } from './token-life';
import { trafficStats } from './traffic';

type Handler = (channel: Channel, seat: Seat, message: Message) => Reply | Promise<Reply>;

/** What somebody who has a seat may ask. Every other request is answered and changes nothing. */
const HANDLERS: Partial<Record<SignalRequestType, Handler>> = {
  PUBLISH: publish,
  UNPUBLISH: unpublish,
  SUBSCRIBE: subscribe,
  SUBSCRIBE_CHANGE: changeSubscription,
  SWITCH_VIDEO_STREAM: switchStream,
  UNSUBSCRIBE: unsubscribe,
  LEAVE: (channel, seat) => ({ message: {}, after: () => channel.leave(seat, 'LEAVE') }),
  TRAFFIC_STATS: (channel, seat) => ({ message: trafficStats(channel, seat) }),
  GATEWAY_INFO: () => ({ message: { version: '1' } }),
  RENEW_TOKEN: renewToken,
};

export const handlerOf = (type: SignalRequestType): Handler =>
  (Object.hasOwn(HANDLERS, type) && HANDLERS[type]) || (() => ({ message: {} }));

function renewToken(channel: Channel, seat: Seat, { token }: Message): Reply {
  const opened = channel.host.tokens.open('rtc', token);
  if ('error' in opened || opened.claims.channel !== channel.name || opened.claims.uid !== seat.uid)
    throw new Refusal(ServerErrorCode.ERR_NO_AUTHORIZED, 'That token is not for this seat');
  admit(channel, seat, opened.expires);
  return { message: {} };
}
