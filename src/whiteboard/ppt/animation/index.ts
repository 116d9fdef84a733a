export {
  AnimatedRun,
  AnimationProvider,
  ShapeAnimation,
  TextAnimation,
  type AnimeContext,
} from './components';
export { createCurve } from './curve';
export {
  addAfterAnimationsInvoker,
  addAnimation,
  removeAfterAnimationsInvoker,
  removeAnimation,
} from './frames';
export { AnimationManager } from './manager';
export { ShapeAnimeMerger } from './merger';
export { SlidePlayer } from './player';
export {
  mainSequenceEventSourceId,
  Sequence,
  type Cue,
  type MediaCommand,
  type SequenceSteps,
} from './sequence';
export { createSlideAnimations, type MediaSettings, type SlideAnimations } from './slide-animations';
export { animatedStyle, type AnimatedValues, type Frame } from './values';
