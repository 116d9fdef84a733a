/*
 * Turns a stroke, given as points or as ready cubic curves, into a drawing of one figure. For
 * points, `drawCurve` chooses between a dot, straight pieces and `smooth`, which derives control
 * points from the neighbours of a point. Ready curves are traced as they stand. The trace
 * functions run only when a path sink is handed to them.
 */
import type { Point } from '../../../primitives';
import type { BezierCurveShape, CurveShape } from '../../../sync/model/index';
import { distance } from '../../engine/geometry';
import { dot, polyline, type Drawing, type PathSink } from './figure';

const TENSION = 0.1;
/** Keeps divisors from zero. */
const GUARD = 0.000001;

/** How far the two control points of an inner point lie from it: one by this vector, one against it. */
function controlOffset(before: Point, point: Point, after: Point): Point {
  const toAfter = distance(point.x, point.y, after.x, after.y);
  // The longer arm is cut to the length of the shorter, so a far neighbour pulls no harder than a
  // near one; the vector joins the two tips. Before 0, point 10 and after 30 on one axis give
  // ratio 2, a cut tip at 20 and 0 - 20 = -20, times TENSION -2: control points at 8 and 12.
  const ratio = toAfter / (distance(point.x, point.y, before.x, before.y) + GUARD);
  const along = (axis: 'x' | 'y') =>
    ratio > 1
      ? before[axis] - (point[axis] + (after[axis] - point[axis]) / (ratio + GUARD))
      : point[axis] + (before[axis] - point[axis]) * ratio - after[axis];
  return { x: along('x') * TENSION, y: along('y') * TENSION };
}

/** A smooth line through all points; there are more than two. */
export function smooth(points: readonly Point[], path: PathSink): void {
  const offsets = points.map((point, i) =>
    i === 0 || i === points.length - 1
      ? { x: 0, y: 0 }
      : controlOffset(points[i - 1]!, point, points[i + 1]!),
  );
  // The offset points back to the point before, so it is added for the arriving piece and
  // subtracted for the leaving one. Both then lie on one straight line through the point, which
  // keeps the join free of a kink.
  const incoming = (i: number) => [points[i]!.x + offsets[i]!.x, points[i]!.y + offsets[i]!.y] as const;
  const outgoing = (i: number) => [points[i]!.x - offsets[i]!.x, points[i]!.y - offsets[i]!.y] as const;
  const at = (i: number) => [points[i]!.x, points[i]!.y] as const;
  const last = points.length - 1;
  path.moveTo(...at(0));
  path.quadraticCurveTo(...incoming(1), ...at(1));
  for (let i = 2; i <= last - 2; i++) path.bezierCurveTo(...outgoing(i - 1), ...incoming(i), ...at(i));
  // The last point but one is the control of this piece: of five points counted from 0, the pieces
  // end at 1, 2 and 4.
  path.quadraticCurveTo(...at(last - 1), ...at(last));
}

export function drawCurve(shape: CurveShape): Drawing {
  const { strokeColor: color, strokeWidth } = shape.state;
  const points = shape.displayPoints();
  // A smoothed line leaves the box of its points a little.
  const overflow = strokeWidth / 2 + (shape.width + shape.height) * TENSION;
  // A path of one point has no length to stroke, so the tip's mark stands in for it.
  if (points.length === 1) return { color, overflow, figures: [dot(points[0]!, strokeWidth)] };
  const isSmooth = points.length > 2 && shape.enableBezier();
  const trace = isSmooth ? (path: PathSink) => smooth(points, path) : polyline(points);
  return { color, overflow, figures: [{ trace, strokeWidth }] };
}

export function drawBezierCurve(shape: BezierCurveShape): Drawing {
  const { strokeColor: color, strokeWidth } = shape.state;
  const { headPoint, curves } = shape.displayer();
  const trace = (path: PathSink) => {
    // Each later curve starts where the one before it ended, so a curve carries three points, not
    // four.
    path.moveTo(headPoint.x, headPoint.y);
    for (const { point1: a, point2: b, point3: c } of curves)
      path.bezierCurveTo(a.x, a.y, b.x, b.y, c.x, c.y);
  };
  const figure = curves.length ? { trace, strokeWidth } : dot(headPoint, strokeWidth);
  return { color, overflow: strokeWidth / 2, figures: [figure] };
}
