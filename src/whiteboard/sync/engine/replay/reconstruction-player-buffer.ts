import { steadyNow } from '../../../../base/steady-now';
import type { BoardFrame } from '../../../../wire/board';
import {
  AbstractPlayerBuffer,
  PlayerBufferMode,
  type PlayerBufferOptions,
} from '../playout/abstract-player-buffer';
import { FramePicker } from '../playout/frame-picker';

export interface ReconstructionBufferOptions extends PlayerBufferOptions {
  /** Service times at which playing begins and ends. */
  beginTimestamp: number;
  endTimestamp: number;
  /** After each tick's frames. */
  onTick(timestamp: number): void;
}

/** Plays recorded frames by a clock of its own, which stands still during a pause and while frames are missing. */
export class ReconstructionPlayerBuffer extends AbstractPlayerBuffer {
  readonly mode = PlayerBufferMode.Reconstruction;
  readonly isPlaybackSpeedModifiable = true;
  playbackSpeed = 1;
  /** The clock, in the service's time. */
  timestamp: number;
  protected readonly willTickEveryFrames = false;
  /** Waits behind the last frame, so that a quiet end takes its time too. */
  private readonly end: FramePicker;
  /** None while the clock stands still. */
  private tickedAt: number | undefined;

  constructor(private readonly options: ReconstructionBufferOptions) {
    super(options);
    this.timestamp = options.beginTimestamp;
    this.end = new FramePicker({ ts: options.endTimestamp } as BoardFrame);
  }

  /** Ms until the frames run out. */
  get currentBufferRemainTimeInterval(): number {
    return ((this.newestPushFrame?.timestamp ?? this.timestamp) - this.timestamp) / this.playbackSpeed;
  }

  override completePushFrames(): void {
    if (this.didCompletePushFrames) return;
    if (this.nextFrame || this.timestamp < this.end.timestamp) this.pushFrames([this.end]);
    super.completePushFrames();
  }

  protected override onPlayingContinue(): void {
    this.tickedAt = steadyNow();
  }

  protected override onPlayingStop(): void {
    this.tickedAt = undefined;
  }

  protected onTick(): void {
    this.advanceClock();
    const batch: FramePicker[] = [];
    while (this.nextFrame && this.nextFrame.timestamp <= this.timestamp) batch.push(this.takeNextFrame()!);
    const hasEnded = batch.at(-1) === this.end;
    if (hasEnded) batch.pop();
    if (batch.length) this.playFrames(batch);
    this.options.onTick(this.timestamp);
    if (hasEnded) this.completePlaying();
    else if (!this.didCompletePushFrames && this.currentBufferRemainTimeInterval < this.remainLowTimeInterval)
      this.callbacks.onBufferRemainLow?.();
  }

  /** Never beyond what has come. */
  private advanceClock(): void {
    const now = steadyNow();
    const passed = (now - (this.tickedAt ?? now)) * this.playbackSpeed;
    this.tickedAt = now;
    this.timestamp = Math.min(this.timestamp + passed, this.newestPushFrame?.timestamp ?? this.timestamp);
  }
}
