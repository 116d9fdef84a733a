import { mainSequenceEventSourceId as MAIN, type SequenceSteps } from '../animation';
import { sameMediaState, type MediaState } from '../media';
import { slideKeyOf, type BySlideAndShape, type PptState } from './ppt-state';

/** One write to the shared record. */
export interface Edit {
  /** The slide that it is published for. */
  index: number;
  movesSteps: boolean;
  applyTo(state: PptState): PptState;
  /** Whether a record that has come from the host holds it. */
  isIn(state: PptState): boolean;
}

interface SlideId {
  uuid: string;
  index: number;
}

/** Sets the steps of a slide and points the record at it. */
export function stepsEdit(
  { uuid, index }: SlideId,
  sequenceSteps: SequenceSteps,
  disableAutoPlay?: boolean,
): Edit {
  const key = slideKeyOf(uuid, index);
  const flag = disableAutoPlay === undefined ? {} : { disableAutoPlay };
  return {
    index,
    movesSteps: true,
    applyTo: (state) => ({ ...state, [key]: { sequenceSteps }, uuid, pageIndex: index, ...flag }),
    isIn: (state) =>
      Object.entries(sequenceSteps).every(([id, step]) => state[key]?.sequenceSteps?.[id] === step),
  };
}

/** Makes a slide open as its last step leaves it. */
export function lastStepEdit(slide: SlideId, state: PptState): Edit {
  const stored = state[slideKeyOf(slide.uuid, slide.index)]?.sequenceSteps;
  return stepsEdit(slide, { ...stored, [MAIN]: -1 }, false);
}

/** Sets the state of a sound or a film, and makes the user its controlling one. */
export function mediaEdit(
  { uuid, index }: SlideId,
  shapeId: string,
  mediaState: MediaState,
  userId: string | undefined,
): Edit {
  const key = slideKeyOf(uuid, index);
  const put = <T>(all: BySlideAndShape<T> | undefined, value: T) => ({
    ...all,
    [key]: { ...all?.[key], [shapeId]: value },
  });
  return {
    index,
    movesSteps: false,
    applyTo: (state) => ({
      ...state,
      mediaStates: put(state.mediaStates, mediaState),
      mediaActionUserIds: userId === undefined ? undefined : put(state.mediaActionUserIds, userId),
    }),
    isIn: (state) => sameMediaState(state.mediaStates?.[key]?.[shapeId], mediaState),
  };
}
