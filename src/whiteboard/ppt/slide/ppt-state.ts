import type { SequenceSteps } from '../animation';
import type { MediaState, MediaType, SharedMedia } from '../media';

export const sequenceIndexesKey = 'sequenceIndexes';
export const disabelAutoPlayKey = 'disableAutoPlay';
export const playLastStepKey = 'playLastStep';

export enum RenderMode {
  Normal = 0,
  /** A still picture: nothing moves and nothing plays. */
  Preview = 1,
}

/** The deck's uuid and the slide's index from 0. */
export type SlideKey = `${string}-${number}`;

export const slideKeyOf = (uuid: string, index: number): SlideKey => `${uuid}-${index}`;

export type BySlideAndShape<T> = Readonly<
  Record<string, Readonly<Record<string, T | undefined>> | undefined>
>;

/** The steps and media of all slides. The host keeps it, and every write replaces it whole. */
export interface PptState {
  /** The slide that the record points at. */
  uuid?: string;
  pageIndex?: number;
  /** Only when it is exactly false does a slide that is stored at step 0 play its opening step. */
  disableAutoPlay?: boolean;
  mediaStates?: BySlideAndShape<MediaState>;
  /** Who changed a sound or a film last; that user's player drives the others. */
  mediaActionUserIds?: BySlideAndShape<string>;
  /** A main step of -1 stands for the last one. */
  [slide: SlideKey]: { sequenceSteps?: SequenceSteps } | undefined;
}

/** What a write changes so that a deck is as if nobody had ever shown it: no effect was seen, no film has run. */
export function stateOfNewDeck(state: PptState, uuid: string): PptState {
  const isOwn = (key: string) => key.slice(0, key.lastIndexOf('-')) === uuid;
  const withoutOwn = <T>(bySlide: Readonly<Record<string, T>> = {}) =>
    Object.fromEntries(Object.entries(bySlide).filter(([key]) => !isOwn(key)));
  // An empty record and not none: a slide that is drawn right now would keep its steps.
  const steps = Object.keys(state)
    .filter(isOwn)
    .map((key) => [key, {}]);
  return {
    ...Object.fromEntries(steps),
    mediaStates: withoutOwn(state.mediaStates),
    mediaActionUserIds: withoutOwn(state.mediaActionUserIds),
  };
}

export const sharedMediaIn = (
  state: PptState | undefined,
  slide: SlideKey,
  shapeId: string,
): SharedMedia => ({
  state: state?.mediaStates?.[slide]?.[shapeId],
  actorId: state?.mediaActionUserIds?.[slide]?.[shapeId],
});

/** A slide's host. */
export interface SlideStateAdapter {
  /** Publishes a whole new record. The slide shows it when it comes back as `pptState`. */
  setState(uuid: string, index: number, pptState: PptState): void;
  /**
   * Publishes only how far a sound or a film has run, for its controlling user. It comes back in `pptState`.
   * A host without it gets the whole record each time.
   */
  setMediaTime?(uuid: string, index: number, shapeId: string, currentTime: number): void;
  /**
   * The ids of the users who may write now, and first of whoever is to start a film that its slide starts. Nothing
   * when the host doesn't know them: a film then waits for who acted on it last.
   */
  getWriters?(): readonly string[] | undefined;
  onPageToNext?(): void;
  onPageToPrev?(): void;
  /** `slideNumber` counts from 1. */
  onPageJumpTo?(uuid: string, slideNumber: number): void;
  /** These two are the host's own affair: a slide neither reads nor calls them. */
  disableInteractive?: boolean;
  setSlideStateAdapterCallbacks?(callbacks: unknown): void;
}

export interface SlideCallbacks {
  onMediaPlay?(shapeId: string, mediaType: MediaType): void;
  onMediaPause?(shapeId: string, mediaType: MediaType): void;
  onMediaPlayError?(shapeId: string, mediaType: MediaType, error: unknown): void;
}
