/*
 * Drives a BezierPencilAppliance with pointer events over a fake model and looks at the curves and
 * calls that arrive there. The pencil makes its change in a microtask after a push, so awaiting a
 * resolved promise lets it through. What it does for a resting pointer hangs on timers, which the
 * tests move by hand.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { BezierCurvePainter, RurorozirEventKind as Kind } from '../../../display/index';
import type { Point } from '../../../primitives';
import type { ApplianceManager, BezierCurveRecord } from '../../model/index';
import { BezierPencilAppliance } from './bezier-pencil-appliance';
import { distanceTo, HANDWRITING, sampled, type Motion } from './testing/handwriting';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** A pencil over a model that keeps the curves of one stroke. */
function draw({ isDot = false, scale = 1 } = {}) {
  // Replacing the last entry of an empty list adds one, so the first tail update begins the
  // stroke. A split puts several curves in place of the tail: [A, B] split into C and D becomes
  // [A, C, D].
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
    // The pencil hands this on when a stroke is completed, which tells it from the null of a
    // cancelled one.
    completePencilPainting: () => ({ redo: {}, undo: {} }),
    cancelPencilPainting: () => void told.push('cancel'),
  } as unknown as ApplianceManager;
  const painter = new BezierCurvePainter([0.3, 0.6, 1]);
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
  // Each curve stands for its hidden points and its end. The 1001 points less the starting one
  // make 1000; the first move, which repeats the point of the press, adds nothing.
  expect(curves.reduce((sum, { hiddenPoints }) => sum + hiddenPoints + 1, 0)).toBe(1000);
  expect(curves.length).toBeLessThan(60);
  expect(curves.at(-1)!.point3).toEqual({ x: 1000, y: expect.closeTo(at(1000).y, 1) as number });
  expect(push(Kind.MouseUp, at(1000))).toEqual({ redo: {}, undo: {} });
});

it('goes on with a straight line of any length as one curve', async () => {
  const { curves, follow } = draw();
  await follow(801, (x) => ({ x, y: 0 }));
  expect(curves).toHaveLength(1);
  expect(curves[0]!.point3).toEqual({ x: 800, y: 0 });
});

/** The drawn line, as many points. */
function inkOf(head: Point, curves: readonly BezierCurveRecord[]): Point[] {
  // A curve holds no start: that is the end of the one before, or head for the first. Half way, at
  // t = 0.5, the four points weigh 1/8, 3/8, 3/8 and 1/8.
  return curves.flatMap(({ point1: b, point2: c, point3: d }, i) => {
    const a = curves[i - 1]?.point3 ?? head;
    return Array.from({ length: 21 }, (_, k) => {
      const [t, s] = [k / 20, 1 - k / 20];
      const mix = (v: keyof Point) =>
        a[v] * s ** 3 + 3 * b[v] * s * s * t + 3 * c[v] * s * t * t + d[v] * t ** 3;
      return { x: mix('x'), y: mix('y') };
    });
  });
}

const { dot: _dot, ...LINES } = HANDWRITING;
/** More points than are fitted at once, before its first bend. */
const slowHook: Motion = { ms: 8000, at: (t) => ({ x: 200 * t, y: t < 0.9 ? 0 : 3000 * (t - 0.9) ** 2 }) };

it.each([...Object.entries(LINES), ['slow hook', slowHook] as const])(
  'stays on the way of a %s, at any speed and slant, though a mouse tells only whole pixels',
  async (_name, { ms, at }) => {
    // Twelve turns of 0.7 radians reach 7.7, more than a full circle, and the duration varies from
    // 0.8 to 1.22 times its own. A motion longer than a second runs once, unturned.
    for (let turn = 0; turn < (ms > 1000 ? 1 : 12); turn++) {
      const [cos, sin] = [Math.cos(turn * 0.7), Math.sin(turn * 0.7)];
      const slanted = ({ x, y }: Point) => ({ x: x * cos - y * sin, y: x * sin + y * cos });
      const motion = { ms: ms * (0.8 + (turn % 7) * 0.07), at: (t: number) => slanted(at(t)) };
      const points = sampled(motion, 60).map(({ x, y }) => ({ x: Math.round(x), y: Math.round(y) }));
      const { curves, push } = draw();
      for (const [i, point] of points.entries()) {
        push(i ? Kind.MouseMove : Kind.MouseDown, point);
        await Promise.resolve();
      }
      const [ink, way] = [inkOf(points[0]!, curves), sampled(motion, 250)];
      // Between two points, the hand's own arc is as right as the straight line.
      const strays = ink.map((point) => Math.min(distanceTo(way, point), distanceTo(points, point)));
      // Measured both ways: without the second, a curve that stops early would pass. Rounding
      // alone moves a point by up to 0.71 of the 1.5 pixels.
      expect(Math.max(...strays, ...points.map((point) => distanceTo(ink, point)))).toBeLessThan(1.5);
    }
  },
);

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
  // Here x = 0 is the start and 7 the end, which leaves the six points from 1 to 6 hidden.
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
  // Both steps fall between 68 and 85 ms after the move, and a whole further second adds only one
  // more.
  expect(told).toHaveLength(2);
  vi.advanceTimersByTime(1000);
  expect(told).toHaveLength(3);
  push(Kind.MouseMove, { x: 5, y: 0 });
  await Promise.resolve();
  expect(told.at(-1)).toBe('take back');
  push(Kind.MouseUp, { x: 5, y: 0 });
  vi.advanceTimersByTime(1000);
  // Three steps and one taking back: after the end of the stroke no timer adds to them.
  expect(told).toHaveLength(4);
});
