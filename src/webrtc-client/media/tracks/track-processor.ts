import type { MediaKind } from '../../foundation';

/** Stands between a captured track and what is sent and played of it. */
export interface TrackProcessor {
  readonly kind: MediaKind;
  readonly input?: MediaStreamTrack;
  /** None while the processor is off: its input goes on unchanged. */
  readonly output?: MediaStreamTrack;
  /** Set by the track; the processor awaits it after each change of `output`. */
  onOutputChange?: () => Promise<void>;
  setInput(track: MediaStreamTrack): Promise<void>;
  destroy(): void;
}
