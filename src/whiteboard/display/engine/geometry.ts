/*
 * Plain arithmetic on points, margins and rectangles, without state. Margins are frozen when
 * standardized, so one object can be shared by many owners and compared by identity first.
 * Rectangles are an origin with a size, and their far edges are computed where needed.
 */
import type { Point, Rectangle } from '../../primitives';

/**
 * t is not limited to 0..1: from 10 to 20, 0.25 gives 12.5 and 1.5 gives 25.
 */
export const midpoint = (a: number, b: number, t: number): number => a + (b - a) * t;

export const distance = (x1: number, y1: number, x2: number, y2: number): number =>
  Math.hypot(x2 - x1, y2 - y1);

/** (1, 0) for a vector without length. */
export function unitVector(x: number, y: number): Point {
  const length = Math.hypot(x, y);
  return length ? { x: x / length, y: y / length } : { x: 1, y: 0 };
}

/**
 * The upper limit is applied last, so max wins if min is greater.
 */
export const clamp = (value: number, min: number, max: number): number => Math.min(max, Math.max(min, value));

export interface Margin {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

/** A number is the same margin on all sides. */
export type MarginOption = number | Partial<Margin> | undefined;

const NO_MARGIN: Margin = Object.freeze({ left: 0, top: 0, right: 0, bottom: 0 });

export function standardizeMargin(margin: MarginOption): Margin {
  // Undefined and 0 both end here and share one object, which isSameMargin then recognises without
  // comparing sides.
  if (!margin) return NO_MARGIN;
  if (typeof margin === 'number')
    return Object.freeze({ left: margin, top: margin, right: margin, bottom: margin });
  return Object.freeze({ ...NO_MARGIN, ...margin });
}

export const isSameMargin = (a: Margin, b: Margin): boolean =>
  a === b || (a.left === b.left && a.top === b.top && a.right === b.right && a.bottom === b.bottom);

/** Whether two rectangles share more than an edge. */
export const overlaps = (a: Rectangle, b: Rectangle): boolean =>
  a.originX < b.originX + b.width &&
  b.originX < a.originX + a.width &&
  a.originY < b.originY + b.height &&
  b.originY < a.originY + a.height;

/**
 * Spans any gap too: 0..10 and 20..30 give origin 0 and width 30.
 */
export function unionOf(a: Rectangle, b: Rectangle): Rectangle {
  const originX = Math.min(a.originX, b.originX);
  const originY = Math.min(a.originY, b.originY);
  return {
    originX,
    originY,
    width: Math.max(a.originX + a.width, b.originX + b.width) - originX,
    height: Math.max(a.originY + a.height, b.originY + b.height) - originY,
  };
}

/**
 * The origin moves out by one margin, so the size needs two to move the far edge as well.
 */
export const grownBy = (rectangle: Rectangle, margin: number): Rectangle => ({
  originX: rectangle.originX - margin,
  originY: rectangle.originY - margin,
  width: rectangle.width + 2 * margin,
  height: rectangle.height + 2 * margin,
});
