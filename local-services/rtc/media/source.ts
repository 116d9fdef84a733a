import type { RtcpSenderInfo, RtpPacket } from 'werift';
import { Arrivals } from './arrivals';

/** Takes what a source sends. */
export interface Taker {
  packet(source: Source, packet: RtpPacket): void;
  report(source: Source, info: RtcpSenderInfo): void;
}

/** A key frame costs as much as many others; what several receivers want at once is asked for once. */
const KEY_FRAME_PAUSE_MS = 300;

/** One sound or picture of a publisher, and who takes it. */
export class Source {
  readonly arrivals = new Arrivals();
  private readonly takers = new Set<Taker>();
  private ssrc: number | undefined;
  private askedAt = -Infinity;

  constructor(
    /** Lower-case name: "opus", "vp8", … */
    readonly codec: string,
    private readonly askForKeyFrame: (ssrc: number) => void,
  ) {}

  join(taker: Taker): void {
    this.takers.add(taker);
  }

  leave(taker: Taker): void {
    this.takers.delete(taker);
  }

  packet(packet: RtpPacket): void {
    if (!this.arrivals.add(packet)) return;
    this.ssrc = packet.header.ssrc;
    for (const taker of this.takers) taker.packet(this, packet);
  }

  report(info: RtcpSenderInfo): void {
    for (const taker of this.takers) taker.report(this, info);
  }

  /** A request may get lost, so whoever still waits asks again with each packet that doesn't help him. */
  requestKeyFrame(): void {
    if (this.ssrc === undefined || performance.now() - this.askedAt < KEY_FRAME_PAUSE_MS) return;
    this.askedAt = performance.now();
    this.askForKeyFrame(this.ssrc);
  }
}
