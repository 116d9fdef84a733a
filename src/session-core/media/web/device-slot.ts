import type { RtcTrack } from '../rtc';

/**
 * Holds the one track of a camera or microphone. The browser may take its time, for it may ask the
 * user first; what arrives after a close nobody wants any more, and it must not keep its device.
 */
export class DeviceSlot<T extends RtcTrack> {
  track?: T;
  /** Counts openings and closings: a track that was asked for in an earlier turn is late. */
  private turn = 0;

  constructor(
    readonly tag: string,
    private readonly ended: (trackId: string) => void,
  ) {}

  /** Resolves with nothing when the slot was closed meanwhile. */
  async open(create: () => Promise<T>): Promise<T | undefined> {
    const turn = ++this.turn;
    const track = await create();
    if (turn !== this.turn) {
      track.close();
      return undefined;
    }
    this.close();
    track.on('track-ended', () => this.end(track));
    this.track = track;
    return track;
  }

  close(): void {
    this.empty()?.close();
  }

  /** The caller closes the track. Whatever is being opened will be closed as soon as it arrives. */
  empty(): T | undefined {
    this.turn++;
    const { track } = this;
    this.track = undefined;
    return track;
  }

  /** Closes the track if it is still held. One that is being opened meanwhile takes its place later. */
  release(track: RtcTrack): boolean {
    if (this.track !== track) return false;
    this.track = undefined;
    track.close();
    return true;
  }

  /** The device was unplugged, or its permission withdrawn. */
  private end(track: T): void {
    if (this.release(track)) this.ended(track.getTrackId());
  }
}
