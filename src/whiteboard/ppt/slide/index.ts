export { mainSequenceEventSourceId } from '../animation';
export {
  disabelAutoPlayKey,
  playLastStepKey,
  RenderMode,
  sequenceIndexesKey,
  type PptState,
  type SlideCallbacks,
  type SlideStateAdapter,
} from './ppt-state';
export { Slide, type SlideProps } from './slide';
