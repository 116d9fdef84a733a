import type { BoardFrame } from '../../../../wire/board';

/** What the playout needs to know of a received frame. */
export class FramePicker {
  constructor(readonly frameBuffer: BoardFrame) {}

  /** The service's time of the frame, ms. */
  get timestamp(): number {
    return this.frameBuffer.ts;
  }

  get frameId(): number {
    return this.frameBuffer.f;
  }
}

/** Frames come without gaps; anything else means that something was lost on the way. */
export class FrameIdAsserter {
  constructor(private latest: number) {}

  assertReceivedFrameId(frameId: number): void {
    if (frameId !== this.latest + 1) throw new Error(`received frame ${frameId} after ${this.latest}`);
    this.latest = frameId;
  }
}
