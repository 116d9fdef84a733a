import type { GlobalState } from '../../sync/model/index';
import type { PptState, SlideKey } from '../slide/ppt-state';

/*
 * The slides' record is replaced whole by every write. A film's time, written there once a second, would undo
 * the step that another member takes at that moment. So each running sound or film has a key of its own in the
 * global state, which is laid over the record when that is read.
 */

const PREFIX = '__pptMediaTime/';

export interface MediaTime {
  slide: SlideKey;
  shapeId: string;
  userId: string;
  /** Seconds. */
  currentTime: number;
}

const keyOf = ({ slide, shapeId }: MediaTime) => `${PREFIX}${slide}/${shapeId}`;

/** A pause, or another member who takes control, ends it. */
const holdsIn = (state: PptState | undefined, { slide, shapeId, userId }: MediaTime) =>
  state?.mediaStates?.[slide]?.[shapeId]?.playing && state.mediaActionUserIds?.[slide]?.[shapeId] === userId;

export const mediaTimesIn = (globalState: GlobalState): MediaTime[] =>
  Object.entries(globalState).flatMap(([key, time]) => (key.startsWith(PREFIX) && (time as MediaTime)) || []);

export const globalStateOf = (time: MediaTime): GlobalState => ({ [keyOf(time)]: time });

export function withMediaTimes(state: PptState, times: readonly MediaTime[]): PptState {
  const put = ({ mediaStates: all, ...rest }: PptState, { slide, shapeId, currentTime }: MediaTime) => ({
    ...rest,
    mediaStates: { ...all, [slide]: { ...all?.[slide], [shapeId]: { playing: true, currentTime } } },
  });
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
