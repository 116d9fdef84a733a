import type { Point } from '../../../primitives';
import type { BezierCurveRecord } from './bezier-curve';

export interface Boundary {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

export const pointBoundary = ({ x, y }: Point): Boundary => ({ left: x, top: y, right: x, bottom: y });

export const withPoint = (boundary: Boundary, { x, y }: Point): Boundary => ({
  left: Math.min(boundary.left, x),
  top: Math.min(boundary.top, y),
  right: Math.max(boundary.right, x),
  bottom: Math.max(boundary.bottom, y),
});

/** One coordinate of a cubic Bezier curve with its four control values. */
type Controls = readonly [number, number, number, number];

function valueAt([a, b, c, d]: Controls, t: number): number {
  const s = 1 - t;
  return s * s * s * a + 3 * s * s * t * b + 3 * s * t * t * c + t * t * t * d;
}

/** Where the coordinate turns, as shares of the curve. */
function turns([a, b, c, d]: Controls): number[] {
  const square = 3 * b - a - 3 * c + d;
  const linear = 2 * (a - 2 * b + c);
  const constant = b - a;
  if (Math.abs(square) < 1e-9) return linear ? [-constant / linear] : [];
  const root = linear * linear - 4 * square * constant;
  if (root < 0) return [];
  return [-1, 1].map((sign) => (sign * Math.sqrt(root) - linear) / (2 * square));
}

function extremes(controls: Controls): number[] {
  const [a, b, c, d] = controls;
  // Most curves don't turn, and a latecomer runs through tens of thousands.
  if ((b - a) * (b - d) <= 0 && (c - a) * (c - d) <= 0) return [d];
  const inside = turns(controls).filter((t) => t > 0 && t < 1);
  return [d, ...inside.map((t) => valueAt(controls, t))];
}

/** The boundary grown by a curve that begins at `start`. Its control points may lie far outside. */
export function withCurve(boundary: Boundary, start: Point, curve: BezierCurveRecord): Boundary {
  const { point1, point2, point3 } = curve;
  const xs = extremes([start.x, point1.x, point2.x, point3.x]);
  const ys = extremes([start.y, point1.y, point2.y, point3.y]);
  return {
    left: Math.min(boundary.left, ...xs),
    top: Math.min(boundary.top, ...ys),
    right: Math.max(boundary.right, ...xs),
    bottom: Math.max(boundary.bottom, ...ys),
  };
}
