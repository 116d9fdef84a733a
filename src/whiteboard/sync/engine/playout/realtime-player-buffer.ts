import { AbstractPlayerBuffer, PlayerBufferMode, type PlayerBufferOptions } from './abstract-player-buffer';
import type { FramePicker } from './frame-picker';

/** The longer the span of frames that are due, the closer together they are played. */
const CATCH_UP = [
  { duration: 1200, rate: 1 },
  { duration: 1000, rate: 0.75 },
  { duration: 3000, rate: 0.5 },
  { duration: 5000, rate: 0.25 },
];
const MAX_SPAN = CATCH_UP.reduce((sum, { duration }) => sum + duration, 0);

const MAX_OFFSET_MS = 600;

export function catchUpRate(span: number): number {
  let rest = span;
  for (const { duration, rate } of CATCH_UP) {
    if (rest <= duration) return rate;
    rest -= duration;
  }
  throw new Error(`durationTime is too large:${rest}`);
}

export interface RealtimeBufferOptions extends PlayerBufferOptions {
  initFrameTimestamp: number;
  /** The service's clock, ms: frames are due by the one that stamped them. */
  now(): number;
}

/** Plays frames in the rhythm in which the service got them, not in that of the network. */
export class RealtimePlayerBuffer extends AbstractPlayerBuffer {
  readonly mode = PlayerBufferMode.Realtime;
  readonly isPlaybackSpeedModifiable = false;
  protected readonly willTickEveryFrames = false;
  private meanDelayTimeOffset = 0;
  /** Service time of the last played frame, and the play clock when it was played. */
  private latestPlayFrameTimestamp: number;
  private latestPlayLogicTimestamp = 0;
  private readonly now: () => number;

  constructor(options: RealtimeBufferOptions) {
    super(options);
    this.latestPlayFrameTimestamp = options.initFrameTimestamp;
    this.now = options.now;
  }

  get playbackSpeed(): number {
    return 1;
  }

  /** A live room has one speed. */
  set playbackSpeed(_speed: number) {}

  get currentBufferRemainTimeInterval(): number {
    if (!this.newestPushFrame) return 0;
    const buffered = this.newestPushFrame.timestamp - this.latestPlayFrameTimestamp;
    const passed = this.now() - this.momentFrameDelay - this.latestPlayLogicTimestamp;
    return Math.max(0, buffered - passed);
  }

  protected onTick(): void {
    const now = this.now();
    const clock = now - this.momentFrameDelay;
    const batch: FramePicker[] = [];
    while (this.bufferIntervalBeforeTimestamp(clock) > MAX_SPAN) batch.push(this.takeNextFrame()!);
    while (this.nextFrame && this.isDue(this.nextFrame, now, clock)) batch.push(this.takeNextFrame()!);
    if (batch.length) {
      this.adjustOffset(batch, clock);
      this.playFrames(batch);
    }
    const isLow = this.currentBufferRemainTimeInterval < this.remainLowTimeInterval;
    if (isLow && !this.didCompletePushFrames) this.callbacks.onBufferRemainLow?.();
  }

  protected override playFrames(frames: FramePicker[]): void {
    super.playFrames(frames);
    this.latestPlayFrameTimestamp = frames.at(-1)!.timestamp;
    this.latestPlayLogicTimestamp = this.now() - this.momentFrameDelay;
  }

  private isDue({ timestamp }: FramePicker, now: number, clock: number): boolean {
    const rate = catchUpRate(this.bufferIntervalBeforeTimestamp(clock));
    const scheduled = this.latestPlayLogicTimestamp + rate * (timestamp - this.latestPlayFrameTimestamp);
    const arrived = Math.min(now, timestamp) + this.meanDelayTimeOffset;
    return (arrived + scheduled) / 2 <= clock + this.frameInterval;
  }

  private adjustOffset(batch: readonly FramePicker[], clock: number): void {
    let offset = this.meanDelayTimeOffset;
    for (const { timestamp } of batch) offset = (clock - timestamp) / 2 + offset / 2;
    this.meanDelayTimeOffset = Math.max(-MAX_OFFSET_MS, Math.min(MAX_OFFSET_MS, offset));
  }
}
