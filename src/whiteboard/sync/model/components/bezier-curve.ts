import type { Point } from '../../../primitives';

/** One piece of a bezier stroke; it begins where the one before it ends. */
export interface BezierCurveRecord {
  point1: Point;
  point2: Point;
  point3: Point;
  /** Stroke points inside the piece, without its two ends. */
  hiddenPoints: number;
  cubic: readonly [number, number, number, number];
  /** Length of the stroke that the piece covers. */
  distance: number;
}
