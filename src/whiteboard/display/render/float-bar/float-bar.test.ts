/*
 * Checks the float bar's arithmetic without a DOM: which side it takes, where its corner lands,
 * how it gives way to covers, and how font sizes are read. The first two tables run `placementOf`
 * and pass its result on to `cornerOf`, as the bar does.
 */
import { expect, it } from 'vitest';
import { commonFontSize, parseFontSize } from './font-size';
import { cornerOf, FloatBarPosition as Position, placementOf } from './placement';

const SCREEN = { width: 400, height: 300 };
/**
 * One item makes a box of 40 + 4 + 4 = 48 pixels, and 72 with its margins. A target at 80
 * therefore has room above it, one at 40 has not.
 */
const ITEMS = [{ width: 40, height: 40 }];

it.each([
  [{ originX: 100, originY: 80, width: 100, height: 40 }, Position.Top, { left: 126, top: 20 }],
  [{ originX: 100, originY: 40, width: 100, height: 40 }, Position.Bottom, { left: 126, top: 92 }],
  [{ originX: 100, originY: 10, width: 100, height: 280 }, Position.Left, { left: 40, top: 126 }],
  [{ originX: 10, originY: 10, width: 100, height: 280 }, Position.Right, { left: 122, top: 126 }],
  [{ originX: 10, originY: 10, width: 380, height: 280 }, Position.Center, { left: 176, top: 126 }],
  // Half outside: the bar stays on the screen.
  [{ originX: -90, originY: 80, width: 100, height: 40 }, Position.Top, { left: 0, top: 20 }],
])('beside %j the bar has room at %d', (target, position, corner) => {
  const placement = placementOf(ITEMS, target, SCREEN);
  expect(placement.position).toBe(position);
  expect(cornerOf(placement, SCREEN)).toEqual(corner);
});

// The bar wants 126, 20 here. In the second case 44, 68 and 208, 68 are equally near, and the left
// one wins because it comes first in a stable sort.
it.each([
  ['moves aside', { originX: 0, originY: 0, width: 140, height: 300 }, { left: 148, top: 20 }],
  ['goes beside its target', { originX: 0, originY: 0, width: 400, height: 60 }, { left: 44, top: 68 }],
  ['stays where it is', { originX: 0, originY: 200, width: 400, height: 100 }, { left: 126, top: 20 }],
])('the bar %s for a control at %j', (_what, cover, corner) => {
  const placement = placementOf(ITEMS, { originX: 100, originY: 80, width: 100, height: 40 }, SCREEN);
  expect(cornerOf(placement, SCREEN, [cover])).toEqual(corner);
});

it('shows the size that all texts share, and takes numbers only', () => {
  const text = (currentScale: number) => ({ currentScale, textSize: 16 });
  expect(commonFontSize([text(1.5), text(1.501)])).toBe(24);
  expect(commonFontSize([text(1), text(1.5)])).toBeUndefined();
  expect(['', 'abc', '23.6', '9999', '1'].map(parseFontSize)).toEqual([undefined, undefined, 24, 400, 8]);
});
