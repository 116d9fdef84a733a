import type { RecordedSlice } from '../../../../wire/recordings';
import type { LogWriter } from '../../../primitives';
import { asError } from '../errors';
import { getLibraryWithClass, type LibraryNode } from '../library';
import { PlayerPhase } from '../playout/abstract-player-buffer';
import type { Synced } from '../synced';
import type { RecordingFetcher } from './fetcher';
import { RecordedImage, type PlayCallbacks } from './recorded-image';
import { RecordedLine, type LineCallbacks } from './recorded-line';
import { Recording, type Moment } from './recording';
import { SeekingNode } from './seeking-node';

/**
 *     WaitingFirstFrame → Seeking ⇄ Pause ⇄ Playing ⇄ Buffering
 *                            ⇅                 ↓
 *                            └──────────────  Ended
 *
 * A seek may begin in any of them, and any may become Stopped, which is final.
 */
export enum ReconstructorPhase {
  WaitingFirstFrame = 'waitingFirstFrame',
  Playing = 'playing',
  Pause = 'pause',
  Stopped = 'stopped',
  Ended = 'ended',
  Buffering = 'buffering',
  Seeking = 'seeking',
}

const PHASE_OF_LINE: Record<PlayerPhase, ReconstructorPhase> = {
  [PlayerPhase.Playing]: ReconstructorPhase.Playing,
  [PlayerPhase.Waiting]: ReconstructorPhase.Buffering,
  [PlayerPhase.Pausing]: ReconstructorPhase.Pause,
  [PlayerPhase.PausingAndWaiting]: ReconstructorPhase.Pause,
  [PlayerPhase.Ended]: ReconstructorPhase.Ended,
};

export interface ReconstructorCallbacks extends Required<PlayCallbacks> {
  /** Once, when there is a model to read. */
  onLibraryNode(libraryNode: LibraryNode): void;
  /** A seek has put the model at another moment. */
  onJumped(): void;
  onPhaseChanged(phase: ReconstructorPhase): void;
  onSliceChanged(slice: RecordedSlice): void;
  onProgressTimeChanged(ms: number): void;
  onStoppedWithError(error: Error): void;
}

export interface ReconstructorOptions {
  logger: LogWriter;
  fetcher: RecordingFetcher;
  enableAnimationFrame: boolean;
  /** Gives the model, which is loaded apart. */
  libraryNodeFetcher(): Promise<LibraryNode>;
  callbacks: ReconstructorCallbacks;
}

/** None when the seek was given up. */
type Seek = (callbacks: LineCallbacks, signal: AbortSignal) => Promise<RecordedLine | undefined>;

/** Rebuilds a room's model from its recorded frames, at any moment of a range of time. */
export class Reconstructor {
  progressTime = 0;
  sliceIndex = 0;
  private readonly image: RecordedImage;
  private line: RecordedLine | undefined;
  /** Ends the newest seek, and the line that came of it. */
  private lineEnd = new AbortController();
  /** What the user wants, whatever the line can do. */
  private isPlaying = false;
  private isStopped = false;
  private reportedPhase = ReconstructorPhase.WaitingFirstFrame;
  private readonly seekingNode = new SeekingNode<RecordedLine | undefined>({
    updateIsSeeking: () => this.steer(),
    startSeekingToFrameId: (id, f) =>
      this.startSeekingTask(id, this.seekTo(this.recording.momentOfFrame(f), true)),
    startSeekingToProgressTime: (id, ms) =>
      this.startSeekingTask(id, this.seekTo(this.recording.momentOfProgress(ms), false)),
    afterSeeking: (line) => line && this.open(line),
    // Its line has ended with the request that overtook it.
    cancelSeeking: () => {},
  });

  private constructor(
    private readonly options: ReconstructorOptions,
    private readonly libraryNode: LibraryNode,
    private readonly recording: Recording,
  ) {
    this.image = new RecordedImage(getLibraryWithClass(libraryNode.libraryClass));
  }

  /** No frame is fetched before the first seek or `play`. */
  static async create(options: ReconstructorOptions): Promise<Reconstructor> {
    const { fetcher } = options;
    const [found, libraryNode] = await Promise.all([fetcher.searchSlices(), options.libraryNodeFetcher()]);
    const { formatHash } = getLibraryWithClass(libraryNode.libraryClass).descriptor;
    return new Reconstructor(options, libraryNode, new Recording(fetcher, found, formatHash));
  }

  get phase(): ReconstructorPhase {
    if (this.isStopped) return ReconstructorPhase.Stopped;
    if (this.seekingNode.isSeeking) return ReconstructorPhase.Seeking;
    return this.line ? PHASE_OF_LINE[this.line.phase] : ReconstructorPhase.WaitingFirstFrame;
  }

  get trigger(): Synced {
    if (!this.line) throw new Error(`trigger object not exist when Reconstructor's phase is ${this.phase}`);
    return this.image.trigger!;
  }

  get slice(): RecordedSlice {
    return this.recording.slices[this.sliceIndex]!;
  }
  get roomUUID(): string {
    return this.slice.roomUUID;
  }
  get isPlayable(): boolean {
    return !this.isStopped;
  }
  get beginTimestamp(): number {
    return this.recording.range.beginTimestamp;
  }
  get duration(): number {
    return this.recording.range.duration;
  }
  get framesCount(): number {
    return this.recording.range.framesCount;
  }

  play(): void {
    this.assertRunning('play');
    if (this.phase === ReconstructorPhase.Ended) return;
    this.isPlaying = true;
    if (this.phase === ReconstructorPhase.WaitingFirstFrame) this.seekToProgressTime(0);
    else this.steer();
  }

  pause(): void {
    this.assertRunning('pause');
    this.isPlaying = false;
    this.steer();
  }

  /** A time outside the range is its nearer end. */
  seekToProgressTime(ms: number): void {
    this.request(ms, () => this.seekingNode.seekToProgressTime(ms));
  }

  seekToFrameId(frameId: number): void {
    this.request(frameId, () => this.seekingNode.seekToFrameId(frameId));
  }

  stop(): void {
    this.isStopped = true;
    this.seekingNode.stopSeeking();
    this.lineEnd.abort();
    this.reportPhase();
  }

  private assertRunning(action: string): void {
    if (this.isStopped) throw new Error(`can't ${action} when Reconstructor's phase is ${this.phase}`);
  }

  /** What is overtaken ends at once, so that the new seek needn't wait for its frames. */
  private request(value: number, ask: () => void): void {
    this.assertRunning('seek');
    if (typeof value !== 'number' || Number.isNaN(value)) throw new Error(`can't seek to ${value}`);
    const { lineEnd, seekingNode } = this;
    const before = seekingNode.currentTaskId;
    ask();
    if (seekingNode.currentTaskId !== before) lineEnd.abort();
  }

  /** Nothing is heard of a seek, or of its line, once another one was asked for. */
  private async startSeekingTask(taskId: number, start: Seek): ReturnType<Seek> {
    const isCurrent = () => taskId === this.seekingNode.currentTaskId;
    const filtered = Object.entries(this.lineCallbacks()).map(([name, callback]) => [
      name,
      (...args: unknown[]) => isCurrent() && (callback as (...all: unknown[]) => void)(...args),
    ]);
    this.lineEnd = new AbortController();
    try {
      return await start(Object.fromEntries(filtered) as LineCallbacks, this.lineEnd.signal);
    } catch (error) {
      if (!isCurrent()) return undefined;
      this.fail(error);
      throw error;
    }
  }

  /** A frame has a time of its own; between two frames the clock is where it was asked to be. */
  private seekTo(moment: Moment, isFrame: boolean): Seek {
    return async (callbacks, signal) => {
      const { recording, image } = this;
      const frames = await this.bringImageTo(moment, signal);
      signal.throwIfAborted();
      const beginTimestamp = isFrame ? Math.max(image.place!.ts, this.beginTimestamp) : moment.ts;
      return new RecordedLine({
        ...this.options,
        recording,
        image,
        beginTimestamp,
        frames,
        signal,
        callbacks,
      });
    };
  }

  /** Gives the frames that came along of the time after it. */
  private async bringImageTo(moment: Moment, signal: AbortSignal) {
    for (;;) {
      const way = await this.recording.fetchWay(this.image.place, moment, signal);
      signal.throwIfAborted();
      try {
        this.image.jump(way);
        return way.later;
      } catch (error) {
        if (!way.snap) throw error;
        this.options.logger.warn(`the snapshot after frame ${way.snap.f} is passed over:`, error);
        this.recording.passOver(way.snap.f);
      }
    }
  }

  private open(line: RecordedLine): void {
    const { callbacks } = this.options;
    const isFirst = !this.line;
    this.line = line;
    if (isFirst) callbacks.onLibraryNode(this.libraryNode);
    callbacks.onJumped();
    this.moveTo(line.timestamp, isFirst);
  }

  private lineCallbacks(): LineCallbacks {
    const { callbacks } = this.options;
    return {
      onModified: () => callbacks.onModified(),
      onEventFire: (event) => callbacks.onEventFire(event),
      onCatchErrorWhenAppendFrame: (frame, error) => callbacks.onCatchErrorWhenAppendFrame(frame, error),
      onFetchError: (error) => this.fail(error),
      onTick: (timestamp) => this.moveTo(timestamp),
      onPhaseChanged: () => this.reportPhase(),
    };
  }

  private moveTo(timestamp: number, isFirst = false): void {
    const { callbacks } = this.options;
    const { sliceIndex, progressTime } = this;
    this.sliceIndex = this.recording.sliceIndexAt(timestamp);
    this.progressTime = Math.floor(timestamp - this.beginTimestamp);
    if (isFirst || this.sliceIndex !== sliceIndex) callbacks.onSliceChanged(this.slice);
    if (isFirst || this.progressTime !== progressTime) callbacks.onProgressTimeChanged(this.progressTime);
  }

  /** Brings the line to what the user wants. */
  private steer(): void {
    if (this.isPlaying && !this.seekingNode.isSeeking) this.line?.play();
    else this.line?.pause();
    this.reportPhase();
  }

  private reportPhase(): void {
    const { phase } = this;
    if (phase === this.reportedPhase) return;
    this.reportedPhase = phase;
    this.options.callbacks.onPhaseChanged(phase);
  }

  private fail(error: unknown): void {
    this.stop();
    this.options.callbacks.onStoppedWithError(asError(error));
  }
}
