/*
 * Checks the camera arithmetic on a screen of 800 by 600: zoom, scroll, fitting a rectangle, the
 * return into a border and a two-finger gesture. The last table checks how a canvas cover picks
 * its exponent.
 */
import { describe, expect, it } from 'vitest';
import { exponentOf } from '../canvas/cover';
import { cameraFitting, pointOnScene, zoomedCamera } from './camera';
import { NO_BORDER, validCamera } from './camera-border';
import { RectangleAdapterMode } from './camera-state';
import { CameraView } from './camera-view';

const BOARD = { width: 800, height: 600 };
const HOME = { centerX: 0, centerY: 0, scale: 1 };
const NOWHERE = { x: 0, y: 0 };

describe('the camera', () => {
  it('zooms about the pointer', () => {
    const point = { x: 600, y: 300 };
    const camera = zoomedCamera(HOME, BOARD, point, 0.1, NOWHERE);
    // The pointer is 200 pixels right of the middle, and (1 - 1 / 1.1) * 200 is 18.18.
    expect(camera.centerX).toBeCloseTo(18.18, 2);
    expect(camera.scale).toBeCloseTo(1.1);
    expect(pointOnScene(camera, BOARD, point.x, point.y).x).toBeCloseTo(200);
  });

  it('scrolls in pixels of the new scale, and no step turns the board inside out', () => {
    // At scale 2, ten pixels are five scene units, and the camera moves against the offset.
    expect(zoomedCamera({ ...HOME, scale: 2 }, BOARD, NOWHERE, 0, { x: 10, y: -20 })).toEqual({
      centerX: -5,
      centerY: 10,
      scale: 2,
    });
    // Both steps end at the smallest factor, 0.1.
    for (const step of [-1, -5])
      expect(zoomedCamera(HOME, BOARD, NOWHERE, step, NOWHERE).scale).toBeGreaterThan(0);
  });

  // The sides give 800 / 400 = 2 and 600 / 200 = 3: Centering takes the smaller, Tailor the
  // larger. A screen without size gives factors of 0, which count as 1.
  it.each([
    [BOARD, { width: 400, height: 200 }, RectangleAdapterMode.Centering, 2],
    [BOARD, { width: 400, height: 200 }, RectangleAdapterMode.Tailor, 3],
    [{ width: 0, height: 0 }, { width: 400, height: 200 }, RectangleAdapterMode.Centering, 1],
  ])('on %j fits %j, %s, at %d', (screen, size, mode, scale) => {
    const camera = cameraFitting(screen, { originX: 100, originY: 0, ...size }, mode);
    expect(camera).toEqual({ centerX: 300, centerY: 100, scale });
  });

  // At scale 1 the view is 800 wide and leaves (1000 - 800) / 2 = 100 to move; at scale 2 it is
  // 400 wide and leaves 300. At 0.5 it is wider than the region, so the centre goes to the middle.
  it.each([
    // Scene units right of the region's middle, scale, and what remains of both in a region of 1000 by 1000.
    [900, 1, 100, 1],
    [900, 2, 300, 2],
    [900, 0.5, 0, 0.5],
    [0, 9, 0, 4],
  ])('at %d, scaled by %d, comes back into its border', (centerX, scale, expectedX, expectedScale) => {
    const border = { ...NO_BORDER, width: 1000, height: 1000, minScale: 0.5, maxScale: 4 };
    const camera = validCamera({ centerX, centerY: 0, scale }, BOARD, border, { x: 400, y: 300 });
    expect(camera).toEqual({ centerX: expectedX, centerY: 0, scale: expectedScale });
  });

  it('keeps what lies between two fingers between them, and gives way behind the border', () => {
    const fingers = (x1: number, x2: number) => new Map([x1, x2].map((x, i) => [i, { x, y: 300 }]));
    const view = new CameraView(BOARD, NO_BORDER);
    view.beginWithCamera(HOME, fingers(300, 500));
    // The spread grows from 200 to 400 and the middle moves from 400 to 600, so scene point 0 must
    // now lie at 600.
    const camera = view.handleTouchesAndGetCameraMoving(fingers(400, 800));
    expect(camera.scale).toBe(2);
    expect(pointOnScene(camera, BOARD, 600, 300)).toEqual({ x: 0, y: 0 });
    view.border = { ...NO_BORDER, maxScale: 1 };
    const damped = view.handleTouchesAndGetCameraMoving(fingers(400, 800)).scale;
    // The valid scale is 1 and a damping of 0.75 gives way by a quarter: 2 ** 0.25 is about 1.19.
    expect(damped).toBeGreaterThan(1);
    expect(damped).toBeLessThan(1.3);
  });
});

// Between 4 ** -0.2 and 4 ** 0.2 the previous exponent holds, be it 0 or 1; at 4 ** 0.3 and 4 **
// -0.3 it changes. So a small zoom back and forth does not switch it each time.
it.each([
  [1, undefined, 0],
  [4 ** 0.2, 0, 0],
  [4 ** 0.3, 0, 1],
  [4 ** -0.2, 1, 1],
  [4 ** -0.3, 1, 0],
  [0, undefined, -9],
])('a view of %d times 12 cells, after exponent %s, gets exponent %d', (factor, previous, exponent) => {
  const area = { originX: 0, originY: 0, width: 1024 * factor, height: 768 };
  expect(exponentOf(area, previous)).toBeCloseTo(exponent);
});
