import type { GlobalState } from '../../sync/model/index';
import { tellsTime } from '../media/lead';
import { sharedMediaIn, slideKeyOf, type PptState, type SlideKey } from '../slide/ppt-state';
import type { SlideId } from './slide-url';

/*
 * The slides' record is replaced whole by every write. A film's time, written there once a second, would undo
 * the step that another member takes at that moment. So each running sound or film has a key of its own in the
 * global state, which is laid over the record when that is read.
 */

const PREFIX = '__pptMediaTime/';

/** Ms. An older time comes from a player that has gone, or has lost its line: the film runs on for the others. */
const FRESH = 2500;

export interface MediaTime {
  slide: SlideKey;
  shapeId: string;
  userId: string;
  /** Seconds. */
  currentTime: number;
  /** Ms on the clock that all members share. */
  at?: number;
}

const keyOf = ({ slide, shapeId }: MediaTime) => `${PREFIX}${slide}/${shapeId}`;

/** A pause, or another member who takes control, ends it. */
const holdsIn = (state: PptState | undefined, { slide, shapeId, userId }: MediaTime) =>
  tellsTime(sharedMediaIn(state, slide, shapeId), userId);

/** Where the film is now. */
function positionOf({ currentTime, at = Infinity }: MediaTime, now: number): number {
  const age = now - at;
  return age > FRESH ? currentTime + age / 1000 : currentTime;
}

export const mediaTimesIn = (globalState: GlobalState): MediaTime[] =>
  Object.entries(globalState).flatMap(([key, time]) => (key.startsWith(PREFIX) && (time as MediaTime)) || []);

export const globalStateOf = (time: MediaTime): GlobalState => ({ [keyOf(time)]: time });

export function withMediaTimes(state: PptState, times: readonly MediaTime[], now: number): PptState {
  const put = ({ mediaStates: all, ...rest }: PptState, time: MediaTime) => {
    const running = { playing: true, currentTime: positionOf(time, now) };
    return {
      ...rest,
      mediaStates: { ...all, [time.slide]: { ...all?.[time.slide], [time.shapeId]: running } },
    };
  };
  return times.filter((time) => holdsIn(state, time)).reduce<PptState>(put, { ...state });
}

/** Removes the times that don't last through a write: else a film that is played again would leap to its old one. */
export function removalOfEnded(
  times: readonly MediaTime[],
  before: PptState | undefined,
  after: PptState,
): GlobalState {
  const ended = times.filter((time) => !holdsIn(before, time) || !holdsIn(after, time));
  return Object.fromEntries(ended.map((time) => [keyOf(time), undefined]));
}

/** Films rest while their slide is away, also when nobody was left who could say so. */
export function withFilmsAtRest(state: PptState, { uuid, index }: SlideId): PptState {
  const key = slideKeyOf(uuid, index);
  const films = Object.entries(state.mediaStates?.[key] ?? {});
  if (!films.some(([, film]) => film?.playing)) return state;
  const resting = films.map(([shapeId, film]) => [shapeId, film && { ...film, playing: false }]);
  return { ...state, mediaStates: { ...state.mediaStates, [key]: Object.fromEntries(resting) } };
}
