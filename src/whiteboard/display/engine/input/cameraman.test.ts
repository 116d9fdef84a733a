import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { DeviceType, type LogWriter, type Point } from '../../../primitives';
import { CameraTransformation } from '../camera/camera-state';
import { Rurorozir } from '../rurorozir';
import type { ViewScreenContext } from '../screen/screen-context';
import { CameramanImplement } from './cameraman';
import type { EngineEvent } from './engine-event';
import type { EventProxyImplement } from './event-proxy';
import { RurorozirEventKind as Kind } from './rurorozir-event';

const logger = {} as LogWriter;

function setUp(deviceType: DeviceType) {
  const scene = new Rurorozir(deviceType).createScene(logger);
  const screen = scene.createScreen({
    className: '',
    context: {} as ViewScreenContext,
    width: 800,
    height: 600,
  });
  let push: (event: EngineEvent) => void = () => {};
  const proxy = { addListener: (listener: typeof push) => (push = listener), removeListener() {} };
  const cameraman = new CameramanImplement(screen, proxy as unknown as EventProxyImplement);
  const [heard, phases]: [Kind[], CameraTransformation[]] = [[], []];
  cameraman.addRurorozirEventListener(({ kind }) => heard.push(kind));
  cameraman.addCameraTransformationListener((phase) => phases.push(phase));
  const fire = (kind: Kind, point: Point = { x: 400, y: 300 }, more: Partial<EngineEvent> = {}) =>
    push({ kind, isOnScreen: true, pointOnScreen: point, pointOnScene: point, ...more });
  const touch = (kind: Kind, ...points: Point[]) =>
    fire(kind, points[0], { touches: new Map(points.map((point, i) => [i, point])) });
  return { screen, cameraman, heard, phases, fire, touch };
}

const DRAG = [Kind.MouseDown, Kind.MouseMove, Kind.MouseUp];
const TOUCH = [Kind.TouchStart, Kind.TouchMove, Kind.TouchEnd];
const SORTED = [Kind.SortedTouchStart, Kind.SortedTouchMove, Kind.SortedTouchEnd];

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] });
  vi.stubGlobal('requestAnimationFrame', () => 0);
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

describe('the cameraman', () => {
  it.each([
    [DeviceType.Desktop, [...DRAG, Kind.KeyDown], 1.1],
    [DeviceType.Touch, [...SORTED, Kind.KeyDown, Kind.MouseWheel], 1],
    [DeviceType.Surface, [...DRAG, ...SORTED, Kind.KeyDown], 1.1],
  ])('on a %s device passes on %j and zooms to %d', (deviceType, expected, scale) => {
    const { screen, heard, fire, touch } = setUp(deviceType);
    for (const kind of DRAG) fire(kind);
    for (const kind of TOUCH) touch(kind, ...(kind === Kind.TouchEnd ? [] : [{ x: 10, y: 10 }]));
    fire(Kind.KeyDown);
    fire(Kind.MouseWheel, undefined, { scale: 0.1 });
    expect(heard).toEqual(expected);
    expect(screen.camera.scale).toBeCloseTo(scale);
  });

  it('ends a run of wheel events once, when the wheel rests', () => {
    const { screen, phases, fire } = setUp(DeviceType.Desktop);
    for (let i = 0; i < 3; i++) {
      fire(Kind.MouseWheel, undefined, { scale: 0.1 });
      vi.advanceTimersByTime(150);
    }
    expect(screen.isTransition).toBe(true);
    vi.advanceTimersByTime(60);
    const { Begin, End } = CameraTransformation;
    expect(phases).toEqual([Begin, Begin, Begin, End]);
    expect(screen.isTransition).toBe(false);
  });

  it('moves by two fingers, draws nothing meanwhile, and then does the last move it was told', () => {
    const { screen, cameraman, heard, touch } = setUp(DeviceType.Touch);
    const [a, b] = [
      { x: 300, y: 300 },
      { x: 500, y: 300 },
    ];
    touch(Kind.TouchStart, a);
    touch(Kind.TouchStart, a, b);
    touch(Kind.TouchMove, a, { x: 700, y: 300 });
    expect(screen.camera.scale).toBeCloseTo(2);
    cameraman.transformCamera({ centerX: 1 });
    cameraman.transformCamera({ centerX: 70, centerY: 0, scale: 1 });
    expect(screen.camera.scale).toBeCloseTo(2);
    touch(Kind.TouchEnd, a);
    touch(Kind.TouchEnd);
    expect(screen.camera).toEqual({ centerX: 70, centerY: 0, scale: 1 });
    expect(heard).toEqual([]);
  });

  it.each([
    ['that it fits', { maxScale: 5 }, { centerX: 0, centerY: 0, scale: 2 }, 2.2],
    ['of a smaller scale', { maxScale: 1, damping: 1 }, { centerX: 0, centerY: 0, scale: 1 }, 1],
    ['elsewhere', { centerX: 1000, width: 600 }, { centerX: 900, centerY: 0, scale: 2 }, 2.2],
  ])(
    'takes a border %s in the middle of a pinch, which goes on from there',
    (_what, border, camera, later) => {
      const { screen, cameraman, touch } = setUp(DeviceType.Touch);
      const apart = (way: number) => [400 - way, 400 + way].map((x) => ({ x, y: 300 }));
      touch(Kind.TouchStart, apart(100)[0]!);
      touch(Kind.TouchStart, ...apart(100));
      touch(Kind.TouchMove, ...apart(200));
      cameraman.setCameraBorder(border);
      expect(screen.camera).toEqual(camera);
      touch(Kind.TouchMove, ...apart(220));
      expect(screen.camera).toEqual({ ...camera, scale: expect.closeTo(later) });
      touch(Kind.TouchEnd);
      expect([screen.camera.centerX, screen.isTransition]).toEqual([camera.centerX, false]);
    },
  );

  it('goes where it is told after a pinch whose end never came', () => {
    const { screen, cameraman, phases, touch } = setUp(DeviceType.Touch);
    const [a, b] = [
      { x: 300, y: 300 },
      { x: 500, y: 300 },
    ];
    touch(Kind.TouchStart, a);
    touch(Kind.TouchStart, a, b);
    cameraman.cancelCurrentContinuityEvent();
    cameraman.transformCamera({ centerX: 70 });
    expect([screen.camera.centerX, screen.isTransition]).toEqual([70, false]);
    expect(phases).toEqual([CameraTransformation.Begin, CameraTransformation.End]);
  });

  it('draws from the first point when a finger rests before it moves', () => {
    const { heard, touch } = setUp(DeviceType.Touch);
    touch(Kind.TouchStart, { x: 1, y: 1 });
    expect(heard).toEqual([]);
    vi.advanceTimersByTime(100);
    touch(Kind.TouchMove, { x: 2, y: 1 });
    // A palm that comes down later changes nothing.
    touch(Kind.TouchStart, { x: 2, y: 1 }, { x: 90, y: 90 });
    touch(Kind.TouchMove, { x: 3, y: 1 }, { x: 90, y: 90 });
    touch(Kind.TouchEnd);
    expect(heard).toEqual([
      Kind.SortedTouchStart,
      Kind.SortedTouchMove,
      Kind.SortedTouchMove,
      Kind.SortedTouchEnd,
    ]);
  });

  it('ends a press when input goes off, and lets nothing of it through afterwards', () => {
    const { cameraman, heard, fire } = setUp(DeviceType.Desktop);
    fire(Kind.MouseDown);
    cameraman.disableRurorozirEvent = true;
    expect(heard).toEqual([Kind.MouseDown, Kind.MouseUp]);
    fire(Kind.MouseMove);
    cameraman.disableRurorozirEvent = false;
    fire(Kind.MouseMove);
    fire(Kind.MouseUp);
    fire(Kind.MouseMove);
    expect(heard).toEqual([Kind.MouseDown, Kind.MouseUp, Kind.MouseMove]);
  });

  it('drags the board while the key is held, but leaves a stroke that was begun before', () => {
    const { screen, cameraman, heard, fire } = setUp(DeviceType.Desktop);
    cameraman.handToolKey = ' ';
    const key = (kind: Kind) => fire(kind, undefined, { nativeEvent: { key: ' ' } as unknown as Event });
    fire(Kind.MouseDown, { x: 0, y: 0 });
    key(Kind.KeyDown);
    fire(Kind.MouseMove, { x: 10, y: 0 });
    fire(Kind.MouseUp, { x: 10, y: 0 });
    expect(heard).toEqual(DRAG);
    fire(Kind.MouseDown, { x: 0, y: 0 });
    fire(Kind.MouseMove, { x: 10, y: 5 });
    fire(Kind.MouseUp, { x: 10, y: 5 });
    expect(heard).toEqual(DRAG);
    expect(screen.camera).toEqual({ centerX: -10, centerY: -5, scale: 1 });
    key(Kind.KeyUp);
    fire(Kind.MouseMove);
    expect(heard).toEqual([...DRAG, Kind.MouseMove]);
  });
});

it('a camera that a border corrects goes on from where it is shown', () => {
  const { screen, cameraman } = setUp(DeviceType.Desktop);
  cameraman.setCameraBorder({ maxScale: 2 });
  screen.adaptRectangle({ originX: 0, originY: 0, width: 400, height: 300 });
  screen.refreshSize(1600, 1200);
  expect(screen.camera.scale).toBe(2);
  screen.transformCamera({ centerX: 0 });
  expect(screen.camera).toEqual({ centerX: 0, centerY: 150, scale: 2 });
});

it('a new size fits the same rectangle again, wherever the camera has taken it', () => {
  const { screen } = setUp(DeviceType.Desktop);
  screen.adaptRectangle({ originX: 0, originY: 0, width: 400, height: 300 });
  screen.refreshSize(400, 300);
  expect(screen.camera).toEqual({ centerX: 200, centerY: 150, scale: 1 });
  screen.transformCamera({ centerX: 0, scale: 3 });
  for (const [width, scale] of [
    [800, 6],
    [200, 1.5],
    [400, 3],
  ] as const) {
    screen.refreshSize(width, width * 0.75);
    expect(screen.camera).toEqual({ centerX: 0, centerY: 150, scale });
  }
  // An empty page has nothing to fit, and a camera without numbers is none.
  screen.adaptRectangle({ originX: 5, originY: 5, width: 0, height: 0 });
  screen.transformCamera({ centerX: NaN });
  expect(screen.camera).toEqual({ centerX: 5, centerY: 5, scale: 1 });
});
