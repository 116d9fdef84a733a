/*
 * Starts, adjusts and ends what one seat receives from one publisher. The receiving seat keeps
 * each subscription in its map under the publisher's uid; `subscribe` creates and negotiates it,
 * and the other handlers find it again by `stream_id`. Those answer with an empty message even
 * when there is no such subscription, while `subscribe` throws a `Refusal`.
 */
import { ServerErrorCode } from '../../src/wire/rtc';
import { Refusal } from '../http';
import { numberIn } from '../plain';
import type { Channel } from './channel';
import { offersCodec, surplusOf } from './media/offer';
import { Subscription } from './media/subscription';
import { offerText, unanswerable, type Message, type Reply } from './request';
import type { Seat } from './seat';

const unusable = (reason: string) => new Refusal(ServerErrorCode.ERR_SUBSCRIBE_REQUEST_INVALID, reason);

/**
 * A missing field counts as not wanted: `{ audio: 1 }` gives audio true and video false.
 */
const wanted = ({ audio, video }: Message) => ({ audio: !!audio, video: !!video });

export async function subscribe(channel: Channel, seat: Seat, message: Message): Promise<Reply> {
  const publisher = channel.seats.get(numberIn(message.stream_id));
  if (!publisher) throw unusable('that user is not in the channel');
  if (!publisher.understands(seat))
    throw new Refusal(ServerErrorCode.ILLEGAL_AES_PASSWORD, 'that user encrypts with other settings');
  if (!channel.mayReceive(seat, publisher.uid)) throw unusable('that user is in a private conversation');
  const offer = offerText(message.sdp);
  if (offer === null) throw unusable('sdp is the JSON text of an offer');
  seat.payer.payForOpening(surplusOf(offer));
  const { uid } = publisher;
  // A refusal before this step leaves an earlier subscription to the same user running; from here
  // on it is closed, even if the new negotiation fails.
  seat.subscriptions.get(uid)?.close();
  const subscription = new Subscription(channel.host.settings, wanted(message), {
    lost: () => {
      seat.subscriptions.delete(uid);
      // The line is null while the page's socket is lost, and then nobody is told.
      seat.line?.push('ON_P2P_LOST', { p2pid: numberIn(message.p2p_id) });
    },
  });
  // Stored before the wait below, so that a change, an unsubscribe or the closing of the seat
  // finds it while it still negotiates.
  seat.subscriptions.set(uid, subscription);
  subscription.follow(publisher.publications);
  try {
    // Nothing is recoded here: the receiver takes what the publisher sends.
    const codec = offersCodec(offer, publisher.codec) ? publisher.codec : seat.codec;
    const answer = await subscription.negotiate(offer, codec, uid);
    // The answer travels as the offer did, as JSON text of a record with an `sdp` field.
    return { message: { sdp: JSON.stringify({ sdp: answer }) } };
  } catch (error) {
    subscription.close();
    throw unanswerable(channel.host, ServerErrorCode.ERR_SUBSCRIBE_REQUEST_INVALID, error);
  }
}

export function changeSubscription(channel: Channel, seat: Seat, message: Message): Reply {
  const uid = numberIn(message.stream_id);
  const subscription = seat.subscriptions.get(uid);
  if (subscription) subscription.wanted = wanted(message);
  subscription?.follow(channel.publicationsFor(seat, uid));
  return { message: {} };
}

export function switchStream(channel: Channel, seat: Seat, message: Message): Reply {
  const uid = numberIn(message.stream_id);
  const subscription = seat.subscriptions.get(uid);
  // Just the number 1 selects low; 0, a missing value or the text '1' gives high.
  if (subscription) subscription.level = message.stream_type === 1 ? 'low' : 'high';
  subscription?.follow(channel.publicationsFor(seat, uid));
  return { message: {} };
}

export function unsubscribe(_channel: Channel, seat: Seat, message: Message): Reply {
  const uid = numberIn(message.stream_id);
  seat.subscriptions.get(uid)?.close();
  seat.subscriptions.delete(uid);
  return { message: {} };
}
