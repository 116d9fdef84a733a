import type { BoardFrame } from '../../../../wire/board';
import type { SnapshotMark } from '../../../../wire/recordings';
import { Image, type ImageCallbacks } from '../model-image';
import type { Library } from '../library';
import type { Way } from './recording';

export type PlayCallbacks = Pick<
  ImageCallbacks,
  'onModified' | 'onEventFire' | 'onCatchErrorWhenAppendFrame'
>;

/** A replay is nobody's session, and so it can't write. */
const NOBODY = { session: '', ack: 0, member: null };

/** The model of a replay. Its root, and whatever else outlives a seek, stays the same object for the screens. */
export class RecordedImage {
  private image: Image | undefined;
  /** A snapshot broke off half loaded. */
  private isSpoilt = false;
  /** None during a jump: what is skipped has happened to nobody. */
  private listeners: PlayCallbacks | undefined;

  constructor(private readonly library: Library) {}

  get trigger(): Image['trigger'] | undefined {
    return this.image?.trigger;
  }

  /** Where it can go on from. */
  get place(): SnapshotMark | undefined {
    return this.image && !this.isSpoilt ? { f: this.image.frameId, ts: this.image.timestamp } : undefined;
  }

  /** In one step: observers see the board before and the board after. */
  jump({ snap, frames }: Way): void {
    if (snap === undefined) return this.image!.appendActionFrames(frames);
    this.isSpoilt = true;
    const image = this.rebuild(snap, frames);
    if (!(image.trigger instanceof this.library.root)) throw new Error('the snapshot is of no board');
    this.image = image;
    this.isSpoilt = false;
    // An image keeps the events that its predecessor hasn't heard for its next frames.
    image.appendActionFrames([]);
  }

  play(frames: readonly BoardFrame[], listeners: PlayCallbacks): void {
    this.listeners = listeners;
    try {
      this.image!.appendActionFrames(frames);
    } finally {
      this.listeners = undefined;
    }
  }

  private rebuild(snap: NonNullable<Way['snap']> | null, actionFrames: readonly BoardFrame[]): Image {
    return new Image({
      library: this.library,
      snapshotFrame: { ...NOBODY, snap },
      actionFrames,
      originalImage: this.image,
      callbacks: {
        onModified: () => this.listeners?.onModified?.(),
        onEventFire: (event) => this.listeners?.onEventFire?.(event),
        onCatchErrorWhenAppendFrame: (frame, error) =>
          this.listeners?.onCatchErrorWhenAppendFrame?.(frame, error),
      },
    });
  }
}
