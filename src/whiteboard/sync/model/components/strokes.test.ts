/*
 * Runs strokes through whole boards and checks the form that comes out. The first two tests draw a
 * Bézier stroke by replacing its tail, then resize it, undo it, or load it from rows rewritten
 * into an older form. The last one drags the pencil along a path and compares the points that were
 * kept.
 */
import { expect, it } from 'vitest';
import type { Json } from '../../../../wire/board';
import type { Point } from '../../../primitives';
import { Image } from '../../engine/index';
import { capture, writeSnapshot, type SnapshotRow } from '../../engine/snapshot';
import { strict } from '../../engine/testing/strict';
import { ApplianceNames } from '../appliances/appliance-names';
import library, { type ApplianceManager, type BezierCurveShape, type CurveShape } from '../index';
import { drag, meet } from '../testing/class';
import type { BezierCurveRecord } from './bezier-curve';

strict();

const curve = (point1: Point, point2: Point, point3: Point): BezierCurveRecord => ({
  point1,
  point2,
  point3,
  hiddenPoints: 1,
  cubic: [0.1, 0.2, 0.3, 0.4],
  distance: 100,
});

/** An arch of width 100: its control points lie 100 high, the line itself only 75. */
const arch = curve({ x: 0, y: -100 }, { x: 100, y: -100 }, { x: 100, y: 0 });
/**
 * Begins where arch ends, at 100, 0, and mirrors it downward: its line reaches y 75 and returns to
 * 0, 0.
 */
const back = curve({ x: 100, y: 100 }, { x: 0, y: 100 }, { x: 0, y: 0 });

it('a stroke covers what is drawn, not its control points, and keeps its form in a new size', () => {
  const { boards } = meet(1);
  const board = boards[0]!;
  const shape = board.createBezierCurve({ x: 0, y: 0 })!;
  expect(shape.isLikePoint()).toBe(true);
  const box = () => [shape.originX, shape.originY, shape.width, shape.height];
  board.updateBezierCurveTail(back, 0);
  // This replaces the tail that the line before has set: the box expected next shows no trace of
  // back.
  board.updateBezierCurveTail(arch, 0);
  expect(box()).toEqual([0, -75, 100, 75]);
  board.splitBezierCurveTail([arch, back], 0);
  // From the top of arch at -75 to the bottom of back at 75 makes a height of 150.
  expect(box()).toEqual([0, -75, 100, 150]);
  expect(shape.selectable).toBe(false);
  const commit = board.completePencilPainting(0, 0)!;
  const key = shape.protoKey;
  board.execute({ [key]: { updateRect: { x: 10, y: 0, width: 200, height: 150 } } });
  const { headPoint, curves } = shape.displayer();
  // Points are relative to the box: the start at y 0 lies 75 below the top at -75, and doubling
  // the width takes point3 from x 100 to 200.
  expect([headPoint, curves[0]!.point3]).toEqual([
    { x: 0, y: 75 },
    { x: 200, y: 75 },
  ]);
  // The commit was made before the resize, so redo brings the stroke back at x 0 with width 100,
  // not at 10 with 200.
  board.execute(commit.undo);
  board.execute(commit.redo);
  expect(board.scene.components.map(({ originX, width }) => [originX, width])).toEqual([[0, 100]]);
});

it('a stroke that was stored with records for its curves has the same form, and can be drawn on', () => {
  const board = meet(1).boards[0]!;
  const shape = board.createBezierCurve({ x: 0, y: 0 })!;
  board.splitBezierCurveTail([arch, back], 0);
  const rows = JSON.parse([...writeSnapshot(capture(board))].join('')) as SnapshotRow[];
  const row = rows.find(([, identifier]) => identifier === shape.identifier)!;
  // The values after the first three entries stand in the order of the class's slots, so the map
  // below can find the curves by index.
  const [classId, identifier, marked, ...values] = row;
  // As it was written before curves were numbers and before an absent value had its short form.
  const stored = values.map((value, slot) =>
    shape.$class.slots[slot] === 'curves' ? [arch, back] : (value ?? { $: 0 }),
  );
  const d = rows.with(rows.indexOf(row), [classId, identifier, marked, ...stored]) as unknown as Json;
  const image = new Image({
    library,
    snapshotFrame: { snap: { f: 1, ts: 1, d }, session: 'later', ack: 0, member: 1 },
  });
  const later = image.trigger as ApplianceManager;
  const loaded = later.scene.components[0] as BezierCurveShape;
  expect(loaded.displayer()).toEqual(shape.displayer());
  // Relative to the box top at -75, a y of -100 becomes -25 and 0 becomes 75.
  expect(loaded.displayer().curves[0]).toEqual(
    curve({ x: 0, y: -25 }, { x: 100, y: -25 }, { x: 100, y: 75 }),
  );
  // Drawing on in both boards shows whether the loaded stroke also kept what it needs to grow,
  // beyond looking the same.
  for (const one of [board, later]) one.splitBezierCurveTail([back, arch], 0);
  expect(loaded.snapshot()).toEqual(shape.snapshot());
});

// In the second case 40,0 lies about 18 off the straight line from 0,0 to 40,20, so dropping it
// would cut the corner. In the third no point strays more than 1 from the line between the ends.
it.each([
  ['a straight line needs its ends', '0,0 10,0 20,0 30,0 40,0', '0,0 40,0'],
  ['a corner stays', '0,0 20,0 40,0 40,20 40,40', '0,0 40,0 40,40'],
  ['a trembling hand is stilled', '0,0 20,1 40,0 41,1 60,0', '0,0 60,0'],
])('the pencil that draws points: %s', (_, way, kept) => {
  const { boards } = meet(1);
  const board: ApplianceManager = boards[0]!;
  board.setMemberState({ currentApplianceName: ApplianceNames.pencil });
  drag(board, {}, ...way.split(' ').map((point) => point.split(',').map(Number) as [number, number]));
  const shape = board.scene.components[0] as CurveShape;
  // The kept points are relative to the shape's origin; adding it makes them comparable with the
  // path that was dragged.
  const points = shape.displayPoints().map(({ x, y }) => [x + shape.originX, y + shape.originY]);
  expect(points.join(' ')).toBe(kept);
});
