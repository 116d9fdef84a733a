import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import {
  RurorozirEventKind as Kind,
  type BezierCurvePainterFace,
  type BezierCurveRecord,
  type Point,
  type Trigger,
} from '../../../contract';
import { BezierPencilAppliance } from './bezier-pencil-appliance';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** A pencil over a model that keeps the curves of one stroke. */
function draw({ isDot = false, scale = 1 } = {}) {
  const curves: BezierCurveRecord[] = [];
  const told: string[] = [];
  const model = {
    createBezierCurve: () => ({ identifier: '1', isLikePoint: () => isDot }),
    updateBezierCurveTail: (curve: BezierCurveRecord, extra: number) => {
      curves.splice(-1, 1, curve);
      if (extra) told.push('take back');
    },
    splitBezierCurveTail: (split: BezierCurveRecord[]) => void curves.splice(-1, 1, ...split),
    addBezierCurveExtraSteups: () => void told.push('extra step'),
    completePencilPainting: () => ({ redo: {}, undo: {} }),
    cancelPencilPainting: () => void told.push('cancel'),
  } as unknown as Trigger;
  const ignore = () => {};
  const painter: BezierCurvePainterFace = {
    maxExtraSteups: 3,
    startPainting: ignore,
    pushPoint: ignore,
    cleanAndKeepPoints: ignore,
    completePainting: ignore,
  };
  const options = { shouldCancelPaintingPencil: () => isDot };
  const pencil = new BezierPencilAppliance(model, { cameraState: { scale } }, options, painter, () => true);
  const push = (kind: Kind, point: Point) => pencil.pushRurorozirMouseEvent(kind, point);
  /** One point for each frame. */
  const follow = async (count: number, at: (i: number) => Point) => {
    push(Kind.MouseDown, at(0));
    for (let i = 0; i < count; i++) {
      push(Kind.MouseMove, at(i));
      await Promise.resolve();
    }
  };
  return { curves, told, push, follow };
}

it('keeps a stroke of a thousand points in curves that cover all of it', async () => {
  const { curves, push, follow } = draw();
  const at = (i: number): Point => ({ x: i, y: 60 * Math.sin(i / 40) });
  await follow(1001, at);
  expect(curves.reduce((sum, { hiddenPoints }) => sum + hiddenPoints + 1, 0)).toBe(1000);
  expect(curves.length).toBeLessThan(60);
  expect(curves.at(-1)!.point3).toEqual(at(1000));
  expect(push(Kind.MouseUp, at(1000))).toEqual({ redo: {}, undo: {} });
});

it('goes on with a straight line of any length as one curve', async () => {
  const { curves, follow } = draw();
  await follow(801, (x) => ({ x, y: 0 }));
  expect(curves).toHaveLength(1);
  expect(curves[0]!.point3).toEqual({ x: 800, y: 0 });
});

it('leaves no dot behind', () => {
  const { told, push } = draw({ isDot: true });
  push(Kind.MouseDown, { x: 0, y: 0 });
  expect(push(Kind.MouseUp, { x: 0, y: 0 })).toBeNull();
  expect(told).toEqual(['cancel']);
});

it('makes one change of all points that come at once', async () => {
  const { curves, push, told } = draw();
  push(Kind.MouseDown, { x: 0, y: 0 });
  for (let x = 0; x < 8; x++) push(Kind.MouseMove, { x, y: 0 });
  expect(curves).toEqual([]);
  await Promise.resolve();
  expect(curves).toMatchObject([{ hiddenPoints: 6, point3: { x: 7, y: 0 } }]);
  expect(told).toEqual([]);
});

it('catches up while the pointer rests, and takes that back when it moves on', async () => {
  const { told, push } = draw();
  push(Kind.MouseDown, { x: 0, y: 0 });
  push(Kind.MouseMove, { x: 1, y: 0 });
  vi.advanceTimersByTime(67);
  expect(told).toEqual([]);
  vi.advanceTimersByTime(1 + 17);
  expect(told).toHaveLength(2);
  vi.advanceTimersByTime(1000);
  expect(told).toHaveLength(3);
  push(Kind.MouseMove, { x: 5, y: 0 });
  await Promise.resolve();
  expect(told.at(-1)).toBe('take back');
  push(Kind.MouseUp, { x: 5, y: 0 });
  vi.advanceTimersByTime(1000);
  expect(told).toHaveLength(4);
});
