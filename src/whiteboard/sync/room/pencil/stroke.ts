import type { Point } from '../../../primitives';
import type { BezierCurveRecord } from '../../model/index';
import type { CurveFit } from './curve-fitter';
import { leastSquares } from './least-squares';

export interface StrokePoint extends Point {
  /** Length of the way from the stroke's first point. */
  distance: number;
}

type Cubic = BezierCurveRecord['cubic'];

const IDENTITY: Cubic = [0, 0, 1, 0];

/** Digits that nobody can see would be half of all that a latecomer has to load. */
const rounded = (value: number, digits = 2): number => Math.round(value * 10 ** digits) / 10 ** digits;
export const roundedPoint = ({ x, y }: Point): Point => ({ x: rounded(x), y: rounded(y) });

/** The polynomial that tells how many of the points lie before a part of the way. */
function cubicOver(points: readonly StrokePoint[]): Cubic {
  const base = points[0]!.distance;
  const length = points.at(-1)!.distance - base;
  if (length <= 0) return IDENTITY;
  const rows = points.map(({ distance }) => {
    const d = (distance - base) / length;
    return [d * d * d, d * d, d, 1];
  });
  const shares = points.map((_, k) => k / (points.length - 1));
  return leastSquares(rows, shares, [1, 1, 1, 1]).map((value) => rounded(value, 4)) as unknown as Cubic;
}

/** One fit as the model takes it. The curve's first point is the end of the one before. */
export function curveRecord(
  { curve, beginIndex, count }: CurveFit,
  points: readonly StrokePoint[],
): BezierCurveRecord {
  const covered = points.slice(beginIndex, beginIndex + count);
  const [, point1, point2, point3] = curve;
  return {
    point1: roundedPoint(point1),
    point2: roundedPoint(point2),
    point3: roundedPoint(point3),
    hiddenPoints: count - 2,
    cubic: cubicOver(covered),
    distance: rounded(covered.at(-1)!.distance - covered[0]!.distance),
  };
}
