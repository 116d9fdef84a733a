/*
 * Checks with worked numbers which part of a view `shownPartOf` picks and where `cameraShowing`
 * then puts the camera. Boxes are written as four numbers, and two helpers turn them into
 * rectangles or strokes. A slide is centred on the origin, so one of 1000 by 500 reaches from -250
 * to 250 in height.
 */
import { expect, it } from 'vitest';
import { cameraShowing, shownPartOf } from './shown-part';

type Box = [originX: number, originY: number, width: number, height: number];

const rectangle = ([originX, originY, width, height]: Box) => ({ originX, originY, width, height });
/**
 * `withNeighbours` passes over components without a `selectable` key, so a stroke lacking it would
 * never count.
 */
const stroke = (box: Box) => ({ ...rectangle(box), hitTestingBoxMargin: 0, selectable: true });

/** Higher than the slide of 1000 by 500, with a margin of 250 above and below. */
const HIGH: Box = [-500, -500, 1000, 1000];

it.each<[what: string, view: Box, strokes: Box[], shown: Box]>([
  ['the slide without its margins', HIGH, [], [-500, -250, 1000, 500]],
  ['a detail as it is', [0, 0, 100, 100], [], [0, 0, 100, 100]],
  ['a slide that is half out of sight no larger', [-500, 100, 1000, 1000], [], [-500, 100, 1000, 500]],
  ['what stands in a margin', HIGH, [[0, 300, 10, 50]], [-500, -250, 1000, 600]],
  ['of a stroke what the teacher sees', HIGH, [[0, 300, 10, 900]], [-500, -250, 1000, 750]],
  ['no stroke that she does not see', HIGH, [[0, 600, 10, 10]], [-500, -250, 1000, 500]],
])('shows %s', (_what, view, strokes, shown) => {
  const page = { ppt: { width: 1000, height: 500 }, components: strokes.map(stroke) };
  expect(shownPartOf(rectangle(view), page).all).toEqual(rectangle(shown));
});

it('moves nothing for a stroke that is in sight anyhow', () => {
  const ppt = { width: 1000, height: 500 };
  const board = { width: 500, height: 500 };
  const seen = (strokes: Box[]) =>
    cameraShowing(shownPartOf(rectangle(HIGH), { ppt, components: strokes.map(stroke) }), board);
  // The stroke raises the height from 500 to 600, but the width still sets the scale, 500 / 1000 =
  // 0.5, and the centre stays at 0.
  expect(seen([[0, 300, 10, 50]])).toEqual(seen([]));
});
