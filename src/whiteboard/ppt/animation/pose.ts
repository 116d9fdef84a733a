import { clamp, Degree } from '../style';
import type { AnimatedValues } from './values';

/** Where a shape stands: its centre and size, as shares of the slide's width and height. */
interface Place {
  x: number;
  y: number;
  w: number;
  h: number;
}

export interface SlideSize {
  /** EMU. */
  slideWidth: number;
  slideHeight: number;
}

/** A target as the slide has it, before any effect. */
export interface Rest extends Place {
  fillcolor?: string;
  strokecolor?: string;
}

/** A target while its behaviours are laid over it one by one, in the deck's own measures. */
export interface Pose extends Place {
  readonly rest: Rest;
  /** Degrees. */
  rotation: number;
  skew: number;
  growX: number;
  growY: number;
  opacity: number;
  /** Fades multiply the opacity that an emphasis may have set. */
  fade: number;
  /** What needs no reckoning. */
  readonly values: AnimatedValues;
}

/** What one behaviour does to its target at a progress from 0 to 1. */
export type Change = (pose: Pose, progress: number) => void;

export function poseAtRest(rest: Rest): Pose {
  const { x, y, w, h } = rest;
  const unchanged = { rotation: 0, skew: 0, growX: 1, growY: 1, opacity: 1, fade: 1 };
  return { rest, x, y, w, h, ...unchanged, values: {} };
}

export function valuesOf(pose: Pose, { slideWidth, slideHeight }: SlideSize): AnimatedValues {
  const { rest, values } = pose;
  const put = (key: NumberKey, value: number, unchanged: number) => {
    if (Number.isFinite(value) && Math.abs(value - unchanged) > 1e-6) values[key] = value;
  };
  put('translateX', Math.round((pose.x - rest.x) * slideWidth), 0);
  put('translateY', Math.round((pose.y - rest.y) * slideHeight), 0);
  put('scaleX', (rest.w ? pose.w / rest.w : 1) * pose.growX, 1);
  put('scaleY', (rest.h ? pose.h / rest.h : 1) * pose.growY, 1);
  put('rotate', pose.rotation * Degree, 0);
  put('skewX', pose.skew, 0);
  put('opacity', clamp(pose.opacity * pose.fade, 0, 1), 1);
  return values;
}

type NumberKey = `${'translate' | 'scale'}${'X' | 'Y'}` | 'rotate' | 'skewX' | 'opacity';
