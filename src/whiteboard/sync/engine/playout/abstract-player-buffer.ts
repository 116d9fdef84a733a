/*
 * Holds received frames in order and leaves it to a subclass to take those that are due at a tick.
 * Pushing while playing, or starting to play, asks the limiter for a tick, which goes through the
 * animation frame ticker if that is enabled; `onTick` is where a subclass takes frames and hands
 * them to `playFrames`. After a tick the next one is asked for as long as there is reason to. The
 * phase is derived from three flags and the buffer, and listeners hear only of changes.
 */
import type { LogWriter } from '../../../primitives';
import { AnimationFrameTicker, InvokeFrequencyLimiter } from '../timing';
import type { FramePicker } from './frame-picker';
import { NumberGradient } from './number-gradient';

export enum PlayerBufferMode {
  Realtime = 'realtime',
  Reconstruction = 'reconstruction',
}

/**
 * The waiting phases mean an empty buffer that may still be filled; once all is pushed, an empty
 * one no longer counts as waiting.
 */
export enum PlayerPhase {
  Ended = 'ended',
  Playing = 'playing',
  Pausing = 'pausing',
  Waiting = 'waiting',
  PausingAndWaiting = 'pausingAndWaiting',
}

export interface PlayerBufferCallbacks {
  onPhaseChanged?(phase: PlayerPhase): void;
  onPlayActionFrames?(frames: FramePicker[]): void;
  onBufferRemainLow?(): void;
}

export interface PlayerBufferOptions {
  logger: Pick<LogWriter, 'error'>;
  /** Ms by which the playout lags behind on purpose. */
  frameDelay?: number;
  callbacks: PlayerBufferCallbacks;
  enableAnimationFrame: boolean;
  frameInterval?: number;
  remainLowTimeInterval?: number;
}

/** A new delay is reached over this time, so that nothing jumps. */
const DELAY_CHANGE_MS = 1200;
/** One frame of a 60 Hz screen. */
const FRAME_INTERVAL_MS = 17;
const REMAIN_LOW_MS = 12_000;

/** Keeps received frames until a tick finds that it is their time. */
export abstract class AbstractPlayerBuffer {
  abstract readonly mode: PlayerBufferMode;
  didCompletePushFrames = false;
  protected readonly callbacks: Readonly<PlayerBufferCallbacks>;
  protected readonly remainLowTimeInterval: number;
  protected abstract readonly willTickEveryFrames: boolean;
  private readonly logger: PlayerBufferOptions['logger'];
  /** Newest first: frames come in at the front and are taken from the end. */
  private readonly framesBuffer: FramePicker[] = [];
  private isPlaying = false;
  private didCompletePlaying = false;
  private readonly delay: NumberGradient;
  private readonly ticker: AnimationFrameTicker | null;
  private readonly limiter: InvokeFrequencyLimiter;
  /**
   * What `currentPhase` gives for a fresh buffer, so the first real change is the first one
   * reported.
   */
  private latestPhase = PlayerPhase.PausingAndWaiting;

  constructor(options: PlayerBufferOptions) {
    this.logger = options.logger;
    this.callbacks = Object.freeze({ ...options.callbacks });
    this.remainLowTimeInterval = options.remainLowTimeInterval ?? REMAIN_LOW_MS;
    this.delay = new NumberGradient(options.frameDelay ?? 0, DELAY_CHANGE_MS);
    const tick = () => this.handleTickEvent();
    this.ticker = options.enableAnimationFrame ? new AnimationFrameTicker(tick) : null;
    this.limiter = new InvokeFrequencyLimiter(options.frameInterval ?? FRAME_INTERVAL_MS, () =>
      this.ticker ? this.ticker.invoke() : tick(),
    );
  }

  get phase(): PlayerPhase {
    return this.latestPhase;
  }

  get frameDelay(): number {
    return this.delay.target;
  }

  set frameDelay(ms: number) {
    this.delay.target = ms;
  }

  get momentFrameDelay(): number {
    return this.delay.current;
  }

  get frameInterval(): number {
    return this.limiter.limitDuration;
  }

  set frameInterval(ms: number) {
    this.limiter.limitDuration = ms;
  }

  get newestPushFrame(): FramePicker | undefined {
    return this.framesBuffer[0];
  }

  /** The next to play. */
  get nextFrame(): FramePicker | undefined {
    return this.framesBuffer.at(-1);
  }

  get framesBufferLength(): number {
    return this.framesBuffer.length;
  }

  get currentBufferInterval(): number {
    const { newestPushFrame, nextFrame } = this;
    return newestPushFrame && nextFrame ? newestPushFrame.timestamp - nextFrame.timestamp : 0;
  }

  /** Span of the waiting frames that are due at `timestamp`. */
  bufferIntervalBeforeTimestamp(timestamp: number): number {
    // The newest frame comes first, so this finds the latest due one. With 400, 250 and 100
    // waiting, a timestamp of 300 finds 250 and gives 250 - 100 = 150.
    const due = this.framesBuffer.find((frame) => frame.timestamp <= timestamp);
    return due ? due.timestamp - this.nextFrame!.timestamp : 0;
  }

  pushFrames(frames: readonly FramePicker[]): void {
    // Expects the oldest first: pushing 1, 2 leaves 2, 1. A single `unshift(...frames)` would turn
    // the batch round.
    for (const frame of frames) this.framesBuffer.unshift(frame);
    if (frames.length && this.isPlaying) this.limiter.invoke();
    this.touchPhase();
  }

  /**
   * Leaves the phase alone; the tick around it brings that up to date.
   */
  takeNextFrame(): FramePicker | undefined {
    return this.framesBuffer.pop();
  }

  play(): void {
    if (this.isPlaying || this.phase === PlayerPhase.Ended) return;
    this.isPlaying = true;
    if (this.framesBuffer.length) this.limiter.invoke();
    this.touchPhase();
  }

  pause(): void {
    if (!this.isPlaying) return;
    this.isPlaying = false;
    this.cancelTick();
    this.touchPhase();
  }

  /**
   * Frames still waiting put off the end: ticks stop once the buffer is empty, unless
   * `willTickEveryFrames`, but the phase becomes `Ended` only through `completePlaying`.
   */
  completePushFrames(): void {
    this.didCompletePushFrames = true;
    if (this.framesBuffer.length) this.touchPhase();
    else this.completePlaying();
  }

  completePlaying(): void {
    // Set first, so that `touchPhase` reports `Ended`. Nothing resets it, and `play` does nothing
    // from then on.
    this.didCompletePlaying = true;
    this.touchPhase();
    this.cancelTick();
  }

  protected abstract onTick(): void;
  protected onPlayingStop(): void {}
  protected onPlayingContinue(): void {}

  /** What the receiver throws is logged: the batch isn't offered again. */
  protected playFrames(frames: FramePicker[]): void {
    try {
      this.callbacks.onPlayActionFrames?.(frames);
    } catch (error) {
      this.logger.error(error);
    }
  }

  private cancelTick(): void {
    this.limiter.cancel();
    this.ticker?.cancel();
  }

  private handleTickEvent(): void {
    try {
      this.onTick();
    } finally {
      // Runs also after an error in `onTick`, which still goes on to the caller. The tick is asked
      // for before the phase is reported, so a listener that throws can't stop the playout.
      if (this.shouldTickNextFrame()) this.limiter.invoke();
      this.touchPhase();
    }
  }

  private shouldTickNextFrame(): boolean {
    if (this.didCompletePlaying) return false;
    return this.willTickEveryFrames || (this.isPlaying && this.framesBuffer.length > 0);
  }

  private currentPhase(): PlayerPhase {
    if (this.didCompletePlaying) return PlayerPhase.Ended;
    if (this.didCompletePushFrames || this.framesBuffer.length)
      return this.isPlaying ? PlayerPhase.Playing : PlayerPhase.Pausing;
    return this.isPlaying ? PlayerPhase.Waiting : PlayerPhase.PausingAndWaiting;
  }

  private touchPhase(): void {
    const before = this.latestPhase;
    const now = this.currentPhase();
    if (now === before) return;
    // Stored before the hooks and the callback run: when one of them calls `pause` or `play` in
    // turn, that is compared with the new phase, not the old.
    this.latestPhase = now;
    if (before === PlayerPhase.Playing) this.onPlayingStop();
    if (now === PlayerPhase.Playing) this.onPlayingContinue();
    this.callbacks.onPhaseChanged?.(now);
  }
}
