/*
 * Pins the geometry of arrows, smoothed lines and hit testing in plain numbers. Paths are compared
 * as SVG text, so a change in the order of points or of figures fails here even if the picture
 * looks the same.
 */
import { expect, it } from 'vitest';
import { polyline, SvgPath, type Figure } from './figure';
import { hitShapesOf, isOnDrawing } from './outline-hit';
import { smooth } from './curve';
import { arrow } from './vector';

const pathOf = (figure: Figure) => {
  const path = new SvgPath();
  figure.trace(path);
  return path.toString();
};

it('an arrow longer than its head has a shaft; a shorter one is all head', () => {
  // Half the width is 2, so the head is 9.6 * 2 = 19.2 long: its base lies at 80.8, its tip at
  // 102, and the shaft ends 2 inside it at 82.8.
  const [shaft, head] = arrow({ x: 0, y: 0 }, { x: 100, y: 0 }, 4);
  expect(pathOf(shaft!)).toBe('M0 0L82.8 0');
  expect(pathOf(head!)).toBe('M102 0L80.8 -6.5L80.8 6.5Z');
  // 10 is less than 19.2, so the head shrinks until its base falls on the beginning of the line.
  const [only, ...others] = arrow({ x: 0, y: 0 }, { x: 10, y: 0 }, 4);
  expect(others).toEqual([]);
  expect(pathOf(only!)).toMatch(/^M11\.04\d* 0L0 -/);
});

it('a smooth line goes through all its points', () => {
  const path = new SvgPath();
  smooth(
    [0, 1, 2, 3, 4].map((x) => ({ x, y: x % 2 })),
    path,
  );
  // Splits the path into its commands; the last two numbers of each are where it ends.
  const ends = path.toString().match(/[MQC][^MQC]+/g)!;
  expect(ends.map((piece) => piece.slice(1).split(' ').slice(-2).join())).toEqual([
    '0,0',
    '1,1',
    '2,0',
    '4,0',
  ]);
  expect(ends.at(-1)).toBe('Q3 1 4 0');
});

it('a shape is hit where its line is, and a filled one inside too', () => {
  const square = [0, 10, 10, 0].map((x, i) => ({ x, y: i < 2 ? 0 : 10 }));
  const draw = (figure: Omit<Figure, 'trace'>) =>
    hitShapesOf({ color: [0, 0, 0], overflow: 0, figures: [{ trace: polyline(square, true), ...figure }] });
  const [line, filled] = [draw({ strokeWidth: 2 }), draw({})];
  // Half the line width plus the reach makes 2, so the right edge at 10 is hit from 8 to 12, both
  // included.
  expect([5, 8, 8.5, 12, 14].map((x) => isOnDrawing(line, x, 5, 1))).toEqual([
    false,
    true,
    true,
    true,
    false,
  ]);
  expect([5, 12].map((x) => isOnDrawing(filled, x, 5, 1))).toEqual([true, false]);
});
