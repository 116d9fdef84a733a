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

const DONE: Reply = { message: {} };
/** The gateway never gives a receiver less than he asked for. */
const NO_FALLBACK = 0;

/** What somebody who has a seat may ask. Data messages, metadata and layers are not carried here, so they are refused. */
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
  PING: () => DONE,
  // Pages keep to their role by themselves; all are served alike.
  SET_CLIENT_ROLE: () => DONE,
  SET_FALLBACK_OPTION: (_channel, _seat, { fallback_type }) =>
    fallback_type === NO_FALLBACK ? DONE : notOffered(),
};

export const REQUEST_TYPES = ['JOIN', 'REJOIN', ...Object.keys(HANDLERS)];

export const handlerOf = (type: SignalRequestType): Handler =>
  (Object.hasOwn(HANDLERS, type) && HANDLERS[type]) || notOffered;

export const bringsOffer = (type: SignalRequestType): boolean => type === 'PUBLISH' || type === 'SUBSCRIBE';

function notOffered(): never {
  throw new Refusal(ServerErrorCode.ERR_NOT_SUPPORTED_MESSAGE, 'This gateway does not offer that');
}

function renewToken(channel: Channel, seat: Seat, { token }: Message): Reply {
  const opened = channel.host.tokens.open('rtc', token);
  if ('error' in opened || opened.claims.channel !== channel.name || opened.claims.uid !== seat.uid)
    throw new Refusal(ServerErrorCode.ERR_NO_AUTHORIZED, 'That token is not for this seat');
  admit(channel, seat, opened.expires);
  return { message: {} };
}
