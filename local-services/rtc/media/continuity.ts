interface Place {
  sequenceNumber: number;
  timestamp: number;
}

const HALF = 0x8000;

/** How far `a` lies after `b`, in a count that wraps at 65536. */
export const distance = (a: number, b: number): number => ((a - b + HALF) & 0xffff) - HALF;

/**
 * Strings runs of packets from changing sources together, so that the receiver sees one stream
 * without a gap: numbers go on by one, times by what has passed on the clock.
 */
export class Continuity {
  private sequenceOffset = 0;
  private timestampOffset = 0;
  private first = 0;
  private last: (Place & { at: number }) | null = null;

  constructor(private readonly clockRate: number) {}

  /** `at` in ms. The run's first packet gets its place from `place`, like all others. */
  start(header: Place, at: number): void {
    this.first = header.sequenceNumber;
    if (!this.last) return;
    const passed = Math.max(1, Math.round(((at - this.last.at) * this.clockRate) / 1000));
    this.sequenceOffset = this.last.sequenceNumber + 1 - header.sequenceNumber;
    this.timestampOffset = this.last.timestamp + passed - header.timestamp;
  }

  /** Null for a late packet from before the run. */
  place(header: Place, at: number): Place | null {
    if (distance(header.sequenceNumber, this.first) < 0) return null;
    const sequenceNumber = (header.sequenceNumber + this.sequenceOffset) & 0xffff;
    const place = { sequenceNumber, timestamp: this.timestampOf(header.timestamp) };
    if (!this.last || distance(sequenceNumber, this.last.sequenceNumber) > 0) {
      this.last = { ...place, at };
      // Keeps "late" meaningful in runs of more than half the count.
      if (distance(header.sequenceNumber, this.first) > HALF / 2)
        this.first = (header.sequenceNumber - HALF / 4) & 0xffff;
    }
    return place;
  }

  /** The run's clock in the receiver's count. */
  timestampOf(timestamp: number): number {
    return (timestamp + this.timestampOffset) >>> 0;
  }
}
