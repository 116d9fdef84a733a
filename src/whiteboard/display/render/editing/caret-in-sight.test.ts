import { expect, it } from 'vitest';
import { glanceAt } from './caret-in-sight';

const rectangle = (originX: number, originY: number, width: number, height: number) => ({
  originX,
  originY,
  width,
  height,
});

/** A pager at the lower edge. */
const SIGHT = { area: rectangle(0, 0, 1000, 600), covers: [rectangle(400, 550, 200, 40)] };

it.each([
  ['on the board', [300, 300], [0, 0], [0, 0]],
  ['past the edge', [990, 300], [0, 0], [390, 0]],
  ['on in the same line', [1100, 300], [390, 0], [390, 0]],
  ['back at the beginning of the next line', [300, 320], [390, 0], [0, 0]],
  ['behind the pager', [450, 540], [0, 0], [0, 240]],
  ['past it again', [700, 540], [0, 240], [0, 240]],
])('looks no further than it must for a caret %s', (_where, [x, y], [nowX, nowY], [toX, toY]) => {
  const glance = glanceAt(rectangle(x!, y!, 30, 20), SIGHT, { x: nowX!, y: nowY! });
  expect(glance).toEqual({ x: toX, y: toY });
});
