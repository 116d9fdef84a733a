import { ServerErrorCode } from '../../src/wire/rtc';
import { Refusal } from '../http';
import { numberIn } from '../plain';
import type { Channel } from './channel';
import type { Level } from './kinds';
import { surplusOf } from './media/offer';
import { Publication } from './media/publication';
import { offerText, unanswerable, type Message, type Reply } from './request';
import type { Seat } from './seat';

/** A page connects the confirmation with its publishing only once its own side is up. */
const CONFIRM_AFTER_MS = 300;

const unusable = (reason: string) => new Refusal(ServerErrorCode.ERR_PUBLISH_REQUEST_INVALID, reason);

function levelOf({ stream_type }: Message): Level {
  if (stream_type === 'high' || stream_type === 'low') return stream_type;
  throw unusable('stream_type is "high" or "low"');
}

async function negotiate(
  { host }: Channel,
  { payer }: Seat,
  publication: Publication,
  offer: string,
): Promise<Reply['message']> {
  payer.payForOpening(surplusOf(offer));
  try {
    return { sdp: JSON.stringify({ sdp: await publication.negotiate(offer) }) };
  } catch (error) {
    throw unanswerable(host, ServerErrorCode.ERR_PUBLISH_REQUEST_INVALID, error);
  }
}

export async function publish(channel: Channel, seat: Seat, message: Message): Promise<Reply> {
  const level = levelOf(message);
  if (message.state === 'negotiation') return renegotiate(channel, seat, message);
  const offer = offerText(message.sdp);
  if (offer === null) throw unusable('sdp is the JSON text of an offer');
  seat.publications[level]?.close();
  const { settings, costs } = channel.host;
  const payer = costs.mediaPayerNamed(seat.payer.user);
  const publication = new Publication(settings, message.p2p_id, seat.codec, payer, {
    up: () => confirm(channel, seat, level),
    lost: (wasUp) => lose(channel, seat, level, wasUp),
  });
  seat.publications[level] = publication;
  try {
    return { message: await negotiate(channel, seat, publication, offer) };
  } catch (error) {
    publication.close();
    throw error;
  }
}

async function renegotiate(channel: Channel, seat: Seat, message: Message): Promise<Reply> {
  const level = levelOf(message);
  const publication = seat.publications[level];
  if (!publication || typeof message.sdp !== 'string') throw unusable('nothing is published');
  const answer = await negotiate(channel, seat, publication, message.sdp);
  return { message: answer, after: () => announce(channel, seat, level) };
}

export function unpublish(channel: Channel, seat: Seat, message: Message): Reply {
  const level = levelOf(message);
  seat.publications[level]?.close();
  delete seat.publications[level];
  return { message: {}, after: () => announce(channel, seat, level) };
}

/** The small copy is never spoken of; who wants it takes it. */
function announce(channel: Channel, seat: Seat, level: Level, isNew = false): void {
  if (level === 'high') channel.announce(seat, isNew);
  else channel.connectSubscribers(seat);
}

function confirm(channel: Channel, seat: Seat, level: Level): void {
  announce(channel, seat, level, true);
  seat.later(`confirm ${level}`, CONFIRM_AFTER_MS, () =>
    seat.line?.push(
      'ON_PUBLISH_STREAM',
      seat.line.isProxied ? { proxy: channel.host.settings.publicHost } : {},
    ),
  );
}

/**
 * A stream that was up comes back: the page is told, and the others keep what they know. An offer
 * that never came up was given up, or its page stood still: that one would wait half a minute for a
 * way that is closed, so it is told too.
 */
function lose(channel: Channel, seat: Seat, level: Level, wasUp: boolean): void {
  const p2pid = seat.publications[level]?.p2pId;
  delete seat.publications[level];
  seat.line?.push('ON_P2P_LOST', { p2pid: numberIn(p2pid) });
  if (!wasUp) announce(channel, seat, level);
}
