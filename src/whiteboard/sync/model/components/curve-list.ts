import type { Point } from '../../../primitives';
import type { BezierCurveRecord } from './bezier-curve';

/**
 * The curves of a stroke as one row of numbers. As records they would be most of a snapshot, and a
 * latecomer's page would have to make half a million objects of a well filled board.
 */
export type CurveList = readonly number[];

/** Strokes that an earlier version stored, in a snapshot or in a pasted copy, have records. */
export type StoredCurves = CurveList | readonly BezierCurveRecord[];

/** Three points, `hiddenPoints`, the four of `cubic`, `distance`. */
const NUMBERS_IN_CURVE = 12;

export function listOf(curves: readonly BezierCurveRecord[]): CurveList {
  const list: number[] = [];
  for (const { point1: a, point2: b, point3: c, hiddenPoints, cubic, distance } of curves)
    list.push(a.x, a.y, b.x, b.y, c.x, c.y, hiddenPoints, cubic[0], cubic[1], cubic[2], cubic[3], distance);
  return list;
}

export const asList = (stored: StoredCurves): CurveList =>
  typeof stored[0] === 'object' ? listOf(stored as readonly BezierCurveRecord[]) : (stored as CurveList);

/** `place` gives each point the place that it is to have. */
export function recordsOf(list: CurveList, place: (x: number, y: number) => Point): BezierCurveRecord[] {
  const pointAt = (i: number) => place(list[i]!, list[i + 1]!);
  const curves: BezierCurveRecord[] = [];
  for (let i = 0; i < list.length; i += NUMBERS_IN_CURVE)
    curves.push({
      point1: pointAt(i),
      point2: pointAt(i + 2),
      point3: pointAt(i + 4),
      hiddenPoints: list[i + 6]!,
      cubic: [list[i + 7]!, list[i + 8]!, list[i + 9]!, list[i + 10]!],
      distance: list[i + 11]!,
    });
  return curves;
}

export const withoutLast = (list: CurveList): CurveList => list.slice(0, -NUMBERS_IN_CURVE);

/** Where the last curve ends; nowhere when there is none. */
export const endOf = (list: CurveList): Point | undefined =>
  recordsOf(list.slice(-NUMBERS_IN_CURVE), (x, y) => ({ x, y }))[0]?.point3;
