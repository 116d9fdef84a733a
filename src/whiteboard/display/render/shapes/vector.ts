/*
 * Draws straight lines and arrows, and tells whether a point is near one. A shape holds only the
 * size of its rectangle and a direction, from which `beginPoint` and `endPoint` choose two
 * opposite corners. Drawing and hit testing both start from these corners, so they agree on where
 * the line runs.
 */
import type { Point } from '../../../primitives';
import { VectorDirection, VectorKind, type VectorShape } from '../../../sync/model/index';
import { distance, unitVector } from '../../engine/geometry';
import { polyline, type Drawing, type Figure } from './figure';

/** Of an arrow's head, for each unit of half the line's width. */
const HEAD_LENGTH = 9.6;
const HEAD_HALF_WIDTH = 3.25;
/** Scene units by which the shaft reaches into the head, so that no gap shows between them. */
const HEAD_OVERLAP = 2;

type Line = Pick<VectorShape, 'direction' | 'width' | 'height'>;

/** Relative to the shape's rectangle. */
function beginPoint({ direction, width, height }: Line): Point {
  // A line of 30 by 20 toward the left top begins at (30, 20) and ends at (0, 0).
  const isLeftward = direction === VectorDirection.ToLeftTop || direction === VectorDirection.ToLeftBottom;
  const isUpward = direction === VectorDirection.ToLeftTop || direction === VectorDirection.ToRightTop;
  return { x: isLeftward ? width : 0, y: isUpward ? height : 0 };
}

function endPoint(line: Line): Point {
  const { x, y } = beginPoint(line);
  return { x: line.width - x, y: line.height - y };
}

/** A line too short for its head is all head. */
export function arrow(begin: Point, end: Point, strokeWidth: number): Figure[] {
  const length = distance(begin.x, begin.y, end.x, end.y);
  const along = unitVector(end.x - begin.x, end.y - begin.y);
  // With a width of 4 the head needs 19.2 units. For a shorter line `s` is chosen so that the
  // head's base falls on `begin`; at the limit both formulas give the same `s`, so the head
  // doesn't jump in size.
  const hasShaft = length >= (HEAD_LENGTH * strokeWidth) / 2;
  const s = hasShaft ? strokeWidth / 2 : length / HEAD_LENGTH;
  // A point counted from the line's end: `forward` along the line, `aside` at a right angle to it.
  const at = (forward: number, aside: number): Point => ({
    x: end.x + along.x * forward - along.y * aside,
    y: end.y + along.y * forward + along.x * aside,
  });
  const head: Figure = {
    trace: polyline(
      [at(s, 0), at(-HEAD_LENGTH * s, -HEAD_HALF_WIDTH * s), at(-HEAD_LENGTH * s, HEAD_HALF_WIDTH * s)],
      true,
    ),
  };
  const shaftEnd = at(HEAD_OVERLAP - HEAD_LENGTH * s, 0);
  // The shaft has flat ends, as round ones would reach further than `begin` and `shaftEnd`. The
  // head follows it and so is drawn over the overlap.
  return hasShaft ? [{ trace: polyline([begin, shaftEnd]), strokeWidth, ends: 'butt' }, head] : [head];
}

export function drawVector(shape: VectorShape): Drawing {
  const { strokeColor: color, strokeWidth } = shape.state;
  const [begin, end] = [beginPoint(shape), endPoint(shape)];
  const isArrow = shape.kind === VectorKind.Arrow;
  const figures = isArrow ? arrow(begin, end, strokeWidth) : [{ trace: polyline([begin, end]), strokeWidth }];
  // The head's corners reach furthest, 3.25 half widths to the side, against one half width at its
  // tip: 6.5 units for a width of 4. A shrunken head stays within that.
  return { color, figures, overflow: (strokeWidth / 2) * (isArrow ? HEAD_HALF_WIDTH : 1) };
}

function distanceToSegment({ x, y }: Point, begin: Point, end: Point): number {
  const [dx, dy] = [end.x - begin.x, end.y - begin.y];
  const share = ((x - begin.x) * dx + (y - begin.y) * dy) / (dx * dx + dy * dy || 1);
  // Keeps the nearest point between the two ends, so that beyond an end the distance is that to
  // the end itself.
  const t = Math.min(1, Math.max(0, share));
  return distance(x, y, begin.x + t * dx, begin.y + t * dy);
}

/** The point counts from the shape's rectangle. */
export const isNearLine = (line: Line, point: Point, reach: number): boolean =>
  distanceToSegment(point, beginPoint(line), endPoint(line)) <= reach;
