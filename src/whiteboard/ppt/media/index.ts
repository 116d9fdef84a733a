export { EffectSounds } from './effect-sounds';
export { tellsTime, turnToLead, type SharedMedia } from './lead';
export { formatTime, MediaController } from './media-controller';
export { parseMediaRef, type MediaRef, type MediaState, type MediaType } from './media-ref';
export { MediaShape } from './media-shape';
export type { RtcClient } from './mixer';
export { sameMediaState } from './shared-playback';
