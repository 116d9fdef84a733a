import type { PeerDelay, TrafficStats } from '../../src/wire/rtc';
import type { Channel } from './channel';
import type { Seat } from './seat';

const DOWN = 6;

/** 1 best to 5 worst, from lost packets (0 to 1) and the time there and back in ms. */
function quality(loss: number, roundTrip: number): number {
  const score = 1.4 * loss + (0.3 * roundTrip) / 1500;
  return 1 + [0.1, 0.17, 0.36, 0.59].filter((limit) => score >= limit).length;
}

const halfTrip = (seat: Seat): number => Math.round((seat.line?.roundTrip ?? 0) / 2);

function measure(seat: Seat): void {
  const roundTrip = seat.line?.roundTrip ?? 0;
  const { high } = seat.publications;
  const received = [...seat.subscriptions.values()].map((subscription) => subscription.loss);
  seat.quality.up = high?.isUp ? quality(high.takeLoss(), roundTrip) : 0;
  seat.quality.down = received.length ? quality(Math.max(...received), roundTrip) : 0;
}

/** A page that has fallen silent can't tell how bad its line is. */
function uplinkOf({ announced, publications: { high }, quality }: Seat): number {
  return announced && (!high || high.isSilent) ? DOWN : quality.up;
}

/** Everybody else has an entry, also who sends nothing: pages count people with it. */
export function trafficStats(channel: Channel, seat: Seat): TrafficStats {
  measure(seat);
  const peers = [...channel.seats.values()].filter(({ uid }) => uid !== seat.uid);
  return {
    B_unq: seat.quality.up,
    B_dnq: seat.quality.down,
    B_acd: halfTrip(seat),
    peer_delay: peers.map((peer): PeerDelay => {
      const delay = halfTrip(seat) + halfTrip(peer);
      const since = (began: number | undefined) => (began === undefined ? 0 : channel.host.now() - began);
      return {
        peer_uid: peer.uid,
        B_ad: peer.announced?.audio ? delay : 0,
        B_vd: peer.announced?.video ? delay : 0,
        B_ed: delay,
        B_punq: uplinkOf(peer),
        B_pdnq: peer.quality.down,
        B_ppad: since(peer.since.audio),
        B_ppvd: since(peer.since.video),
        B_st: seat.subscriptions.get(peer.uid)?.level === 'low' ? 1 : 0,
      };
    }),
  };
}
