import type { RtpPacket } from 'werift';
import { distance } from './continuity';

/** Enough for the largest key frame and what comes while one of its packets is sent again. */
const KEPT_PACKETS = 512;

/** The packets that lately came from one publisher, and how many never did. */
export class Arrivals {
  private readonly recent: RtpPacket[] = [];
  private newest: RtpPacket | null = null;
  private came = 0;
  private sent = 0;

  /** False for a copy of one that is already here: what was asked for again may come twice. */
  add(packet: RtpPacket): boolean {
    const { sequenceNumber, ssrc } = packet.header;
    if (this.find(sequenceNumber, ssrc)) return false;
    this.recent[sequenceNumber % KEPT_PACKETS] = packet;
    this.came++;
    const isSameStream = this.newest?.header.ssrc === ssrc;
    const step = isSameStream ? distance(sequenceNumber, this.newest!.header.sequenceNumber) : 1;
    if (step > 0) {
      this.sent += step;
      this.newest = packet;
    }
    return true;
  }

  /** What came earlier than this packet and belongs after it, in order. */
  *after({ header: { sequenceNumber, ssrc } }: RtpPacket): Generator<RtpPacket> {
    const count = distance(this.newest!.header.sequenceNumber, sequenceNumber);
    for (let n = 1; n <= Math.min(count, KEPT_PACKETS); n++) {
      const packet = this.find((sequenceNumber + n) & 0xffff, ssrc);
      if (packet) yield packet;
    }
  }

  /** Part of the packets that never came, 0 to 1, since the last call. */
  takeLoss(): number {
    const loss = this.sent > this.came ? 1 - this.came / this.sent : 0;
    this.came = this.sent = 0;
    return loss;
  }

  private find(sequenceNumber: number, ssrc: number): RtpPacket | undefined {
    const packet = this.recent[sequenceNumber % KEPT_PACKETS];
    return packet?.header.sequenceNumber === sequenceNumber && packet.header.ssrc === ssrc
      ? packet
      : undefined;
  }
}
