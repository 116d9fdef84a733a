import { randomFrom } from '../../src/base/testing/random';
import type { Point } from '../../src/whiteboard/primitives';
import type { BezierCurveRecord } from '../../src/whiteboard/sync/model/components/bezier-curve';

/** Each stroke has 60 points in scene units, the last of three joined to each curve, and goes its own way. */
const CURVES = 9;
const STEP = 9;

export interface Stroke {
  head: Point;
  curves: BezierCurveRecord[];
}

/** Handwriting all over a view of that size, whose middle is the scene's. */
export function makeStrokes(count: number, width: number, height: number): Stroke[] {
  const random = randomFrom(1);
  return Array.from({ length: count }, () => {
    let [x, y, angle] = [(random() - 0.5) * width, (random() - 0.5) * height, random() * 6];
    const next = (): Point => {
      angle += random() - 0.5;
      return { x: (x += Math.cos(angle) * STEP), y: (y += Math.sin(angle) * STEP) };
    };
    const head = { x, y };
    const curves = Array.from({ length: CURVES }, (): BezierCurveRecord => ({
      point1: next(),
      point2: next(),
      point3: next(),
      hiddenPoints: 5,
      cubic: [0, 0, 1, 0],
      distance: 3 * STEP,
    }));
    return { head, curves };
  });
}
