/*
 * Feeds recorded frames into a player buffer ahead of their time and plays those that fall due on
 * the image, beginning where the image stands. The frames that come with the options are queued at
 * once; later ones are fetched when the buffer runs low, or when playing begins with an empty one.
 * `fetched` serves both as the start of the next request and as the test for the end. After an
 * abort nothing more is requested or queued.
 */
import type { BoardFrame } from '../../../../wire/board';
import type { LogWriter } from '../../../primitives';
import { PlayerBufferMode, type PlayerPhase } from '../playout/abstract-player-buffer';
import { FramePicker } from '../playout/frame-picker';
import { playerBufferFactory } from '../playout/buffer-factory';
import type { ReconstructionPlayerBuffer } from './reconstruction-player-buffer';
import type { PlayCallbacks, RecordedImage } from './recorded-image';
import type { Recording } from './recording';

export interface LineCallbacks extends Required<PlayCallbacks> {
  /** Frames that are needed don't come: the line can't go on. */
  onFetchError(error: unknown): void;
  onTick(timestamp: number): void;
  onPhaseChanged(): void;
}

interface RecordedLineOptions {
  logger: LogWriter;
  enableAnimationFrame: boolean;
  recording: Recording;
  /** It stands at `beginTimestamp`. */
  image: RecordedImage;
  beginTimestamp: number;
  /** The first frames after that. */
  frames: readonly BoardFrame[];
  /** Ends the line. */
  signal: AbortSignal;
  callbacks: LineCallbacks;
}

/** The recording from one seek to the next: fetches frames ahead of their time and plays them. */
export class RecordedLine {
  private readonly buffer: ReconstructionPlayerBuffer;
  /** Number of the newest frame that has come. */
  private fetched: number;
  private isFetching = false;

  constructor(private readonly options: RecordedLineOptions) {
    const { logger, enableAnimationFrame, recording, image, beginTimestamp, signal, callbacks } = options;
    // The image must have finished a jump: without a model, or with a half loaded one, `place` is
    // undefined.
    this.fetched = image.place!.f;
    this.buffer = playerBufferFactory.create({
      mode: PlayerBufferMode.Reconstruction,
      logger,
      enableAnimationFrame,
      beginTimestamp,
      endTimestamp: recording.endTimestamp,
      onTick: (timestamp) => callbacks.onTick(timestamp),
      callbacks: {
        onPhaseChanged: () => callbacks.onPhaseChanged(),
        onBufferRemainLow: () => this.fetchMore(),
        onPlayActionFrames: (frames) =>
          image.play(
            frames.map(({ frameBuffer }) => frameBuffer),
            callbacks,
          ),
      },
    });
    signal.addEventListener('abort', () => this.buffer.completePlaying());
    // Needed even for an empty list: if the image already stands at the last frame, the buffer
    // learns here that no more will follow.
    this.push(options.frames);
  }

  get phase(): PlayerPhase {
    return this.buffer.phase;
  }

  get timestamp(): number {
    return this.buffer.timestamp;
  }

  play(): void {
    // An empty buffer has no ticks in which it could ask.
    if (!this.buffer.nextFrame) this.fetchMore();
    this.buffer.play();
  }

  pause(): void {
    this.buffer.pause();
  }

  private get hasAll(): boolean {
    return this.fetched >= this.options.recording.lastFrame;
  }

  private push(frames: readonly BoardFrame[]): void {
    // Frame numbers have no gaps, so adding the count is enough: 200 frames after 500 give 700,
    // and the next request begins with 701.
    this.fetched += frames.length;
    this.buffer.pushFrames(frames.map((frame) => new FramePicker(frame)));
    if (this.hasAll) this.buffer.completePushFrames();
  }

  private fetchMore(): void {
    const { recording, signal, callbacks } = this.options;
    if (this.isFetching || this.hasAll || signal.aborted) return;
    // Two requests at a time would begin at the same frame and queue it twice. After a failure
    // this stays true, so the line doesn't ask again.
    this.isFetching = true;
    recording.fetchAfter(this.fetched, signal).then(
      (frames) => {
        this.isFetching = false;
        if (!signal.aborted) this.push(frames);
      },
      (error: unknown) => callbacks.onFetchError(error),
    );
  }
}
