/*
 * Checks that the chain of curves fitted to a stroke passes near each input point, takes no more
 * curves than its case allows and has no gap. Most strokes are formulas sampled at even steps;
 * they are fitted with a bound of 1, and the curves are then sampled themselves to measure the
 * distances.
 */
import { describe, expect, it } from 'vitest';
import type { Point } from '../../../primitives';
import { CurveFitter, type Bezier } from './curve-fitter';

const along = (count: number, at: (part: number) => Point): Point[] =>
  Array.from({ length: count }, (_, i) => at(i / (count - 1)));

/**
 * The second leg drops its first point, since (100, 50) already ends the first one.
 */
const corner = [
  ...along(12, (t) => ({ x: 100 * t, y: 50 * t })),
  ...along(12, (t) => ({ x: 100 + 100 * t, y: 50 - 50 * t })).slice(1),
];
const spiral = along(200, (t) => ({ x: 300 * t * Math.cos(20 * t), y: 300 * t * Math.sin(20 * t) }));
/** A pen that trembles and rests. */
const shaky = along(60, (t) => ({ x: Math.round(90 * t) * 2, y: Math.round(3 * Math.sin(40 * t)) }));

/**
 * Worked out apart from the fitter's own evaluation, so that a mistake there can't hide here.
 */
const pointAt = ([a, b, c, d]: Bezier, t: number): Point => {
  const s = 1 - t;
  const mix = (k: keyof Point) => a[k] * s ** 3 + 3 * b[k] * s * s * t + 3 * c[k] * s * t * t + d[k] * t ** 3;
  return { x: mix('x'), y: mix('y') };
};

const samplesOf = (curve: Bezier): Point[] => along(600, (t) => pointAt(curve, t));

describe('the chain of curves', () => {
  it.each<[what: string, points: Point[], most: number]>([
    ['a straight stroke', along(40, (t) => ({ x: 300 * t, y: 100 * t })), 1],
    [
      'two points',
      [
        { x: 0, y: 0 },
        { x: 3, y: 4 },
      ],
      1,
    ],
    ['a pen that rests', Array.from({ length: 5 }, () => ({ x: 7, y: 7 })), 1],
    ['an arc', along(30, (t) => ({ x: 100 * Math.cos(2 * t), y: 100 * Math.sin(2 * t) })), 2],
    ['a corner', corner, 2],
    ['a spiral', spiral, 16],
    ['a trembling hand', shaky, 24],
  ])('of %s keeps to the pointer and has no gap', (_what, points, most) => {
    const fits = CurveFitter.fit(points, 1);
    const curves = fits.map(({ curve }) => curve);
    const line = curves.flatMap(samplesOf);
    // The nearest of 600 samples can lie a little further off than the curve itself, hence 1.1 for
    // a bound of 1.
    for (const point of points)
      expect(Math.min(...line.map(({ x, y }) => Math.hypot(x - point.x, y - point.y)))).toBeLessThan(1.1);
    expect(fits.length).toBeLessThanOrEqual(most);
    // Neighbours share a point: after a fit that begins at 0 with a count of 12, the next must
    // begin at 11.
    let next = 0;
    for (const { beginIndex, count, curve } of fits) {
      expect(beginIndex).toBe(next);
      next += count - 1;
      expect([curve[0], curve[3]]).toEqual([points[beginIndex], points[next]]);
    }
    expect(next).toBe(points.length - 1);
  });
});
