import type { Rectangle } from '../../../primitives';

/** Whether a move jumps or glides. */
export enum AnimationMode {
  Immediately = 'immediately',
  Continuous = 'continuous',
}

/** A user's own move: by wheel, hand or fingers. */
export enum CameraTransformation {
  Begin = 'Begin',
  End = 'End',
}

/** How a camera fits a rectangle: all of it visible, or the whole screen filled. */
export enum RectangleAdapterMode {
  Centering = 'centering',
  Tailor = 'tailor',
}

/** The scene point at the screen's centre, and screen pixels per scene unit. */
export interface CameraStateRecord {
  centerX: number;
  centerY: number;
  scale: number;
}

export interface CameraMove extends Partial<CameraStateRecord> {
  animationMode?: AnimationMode;
}

export interface RectangleMove extends Rectangle {
  adapterMode?: RectangleAdapterMode;
  animationMode?: AnimationMode;
}
