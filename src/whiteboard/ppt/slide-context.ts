import { createContext, useContext, type RefObject } from 'react';
import type { AnimeContext } from './animation';
import type { SlideData } from './document';
import type { MediaState, MediaType } from './media';

/** What shapes need of the slide around them. It doesn't change with the steps or with a film's time. */
export interface SlideSurroundings {
  data: SlideData;
  /** The slide's box. */
  slideRef: RefObject<HTMLDivElement | null>;
  /** For the slide's own shapes only: those of master and layout use the same ids. */
  animeContext: AnimeContext;
  disableAnimation: boolean;
  onEventSourceClick(eventSourceId: string): void;
  onHyperLinkClick(relationshipId: string): void;
}

/** How a sequence has come to its step: by a click on this screen or another, or with its slide. */
export type StepOrigin = 'here' | 'elsewhere' | 'arrival';

/** What sounds and films need besides. It is apart so that a film's time redraws no other shape. */
export interface MediaSurroundings {
  /** Both by shape id. */
  mediaStates?: Readonly<Record<string, MediaState | undefined>>;
  mediaSlideActionUserIds?: Readonly<Record<string, string | undefined>>;
  userId?: string;
  /** Who may write now, in the order in which they are asked to lead. */
  getWriters?(): readonly string[] | undefined;
  /** The host holds everything still, as in a paused replay. */
  pausing: boolean;
  /** Where control bars are drawn, above all shapes; none outside the normal mode. */
  controllerHost: HTMLElement | null;
  originOfStep(eventSourceId: string): StepOrigin;
  onMediaChange(state: MediaState, shapeId: string): void;
  onMediaPlay(shapeId: string, mediaType: MediaType): void;
  /** Without a time the pause is this screen's own affair. */
  onMediaPause(shapeId: string, mediaType: MediaType, currentTime?: number): void;
  onMediaPlayError(shapeId: string, mediaType: MediaType, error: unknown): void;
}

export const SlideSurroundingsContext = createContext<SlideSurroundings | undefined>(undefined);
export const MediaSurroundingsContext = createContext<MediaSurroundings | undefined>(undefined);

export const useSlide = () => inSlide(useContext(SlideSurroundingsContext));
export const useSlideMedia = () => inSlide(useContext(MediaSurroundingsContext));

function inSlide<T>(surroundings: T | undefined): T {
  if (!surroundings) throw new Error('shapes are drawn inside a Slide');
  return surroundings;
}
