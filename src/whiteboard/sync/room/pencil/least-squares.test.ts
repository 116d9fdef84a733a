import { expect, it } from 'vitest';
import { leastSquares } from './least-squares';

const powers = (d: number): number[] => [d ** 3, d ** 2, d, 1];

it.each([
  // Only c3 = 0 and c0 + c1 + c2 = 1 are asked for: each gives up the same share of its 1.
  ['two points', [0, 1], [0, 1], [1 / 3, 1 / 3, 1 / 3, 0]],
  ['an even way', [0, 0.25, 0.5, 0.75, 1], [0, 0.25, 0.5, 0.75, 1], [0, 0, 1, 0]],
  [
    'a way that slows down',
    [0, 0.3, 0.6, 0.8, 1],
    [0, 0.3, 0.6, 0.8, 1].map((d) => 2 * d - d * d),
    [0, -1, 2, 0],
  ],
])('gives the nearest of the best answers for %s', (_what, places, shares, expected) => {
  const answer = leastSquares(places.map(powers), shares, [1, 1, 1, 1]);
  answer.forEach((c, i) => expect(c).toBeCloseTo(expected[i]!, 6));
});
