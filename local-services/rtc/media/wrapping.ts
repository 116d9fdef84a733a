import type { RTCDtlsTransport, RTCRtpReceiver, RtpPacket } from 'werift';
import { distance } from './continuity';

/*
 * Packet numbers wrap at 65536: for a camera every ten minutes or so, for a voice every twenty. The
 * connection by itself gets over that only if no packet is lost or repeated just then.
 */

const ROUND = 0x1_0000;

/** Of a longer gap only the end is asked for; a key frame mends the rest sooner. */
const MOST_ASKED = 150;

/**
 * Each packet is encrypted with the count of wraps before it, which both sides keep for themselves. Once
 * they disagree, the stream is dead on a connection that seems well. So a packet belongs to the round
 * that puts it nearest to the one before it, as browsers reckon (RFC 3711, 3.3.1).
 */
export function countWraps({ srtp }: RTCDtlsTransport): void {
  for (const context of [srtp.localContext, srtp.remoteContext])
    context.updateRolloverCount = (number, state) => {
      const { rolloverCounter, lastSequenceNumber: last } = state;
      const index = rolloverCounter * ROUND + last + distance(number, last);
      state.rolloverCounter = Math.max(0, Math.floor(index / ROUND));
      state.lastSequenceNumber = number;
    };
}

/** The part of a receiver that asks for lost packets; it has no public way in. */
interface Asker {
  mediaSourceSsrc?: number;
  addPacket(packet: RtpPacket): void;
  setLost(number: number, tries: number): void;
  removeLost(number: number): void;
  pruneLost(): void;
}

/** By itself the receiver would take all of the next round for old packets, and miss none of them. */
export function askAcrossWraps(receiver: RTCRtpReceiver): void {
  const { nack: asker } = receiver as unknown as { nack: Asker };
  let newest = 0;
  asker.addPacket = ({ header: { sequenceNumber: number, ssrc } }) => {
    const step = ssrc === asker.mediaSourceSsrc ? distance(number, newest) : 1;
    asker.mediaSourceSsrc = ssrc;
    if (step <= 0) return asker.removeLost(number);
    newest = number;
    if (step === 1) return;
    for (let back = 1; back < step && back <= MOST_ASKED; back++) asker.setLost((number - back) & 0xffff, 1);
    asker.pruneLost();
  };
}
