import type { Point, Rectangle, Size } from '../../../primitives';
import { RectangleAdapterMode, type CameraStateRecord } from './camera-state';

type Camera = CameraStateRecord;

/** Per screen and camera: nothing here keeps state. */

export const pointOnScene = (
  { centerX, centerY, scale }: Camera,
  { width, height }: Size,
  x: number,
  y: number,
): Point => ({
  x: centerX + (x - width / 2) / scale,
  y: centerY + (y - height / 2) / scale,
});

export const pointOnScreen = (
  { centerX, centerY, scale }: Camera,
  { width, height }: Size,
  x: number,
  y: number,
): Point => ({
  x: (x - centerX) * scale + width / 2,
  y: (y - centerY) * scale + height / 2,
});

export const visionRectangleOf = (
  { centerX, centerY, scale }: Camera,
  { width, height }: Size,
): Rectangle => ({
  originX: centerX - width / (2 * scale),
  originY: centerY - height / (2 * scale),
  width: width / scale,
  height: height / scale,
});

export const isSameCamera = (a: Camera, b: Camera): boolean =>
  a.centerX === b.centerX && a.centerY === b.centerY && a.scale === b.scale;

const factor = (screen: number, side: number): number => {
  const scale = screen / side;
  return scale > 0 ? scale : 1;
};

export function cameraFitting(size: Size, rectangle: Rectangle, mode: RectangleAdapterMode): Camera {
  const factors = [factor(size.width, rectangle.width), factor(size.height, rectangle.height)];
  return {
    centerX: rectangle.originX + rectangle.width / 2,
    centerY: rectangle.originY + rectangle.height / 2,
    scale: scaleOf(factors, mode),
  };
}

function scaleOf(factors: readonly number[], mode: RectangleAdapterMode): number {
  if (mode === RectangleAdapterMode.Centering) return Math.min(...factors);
  if (mode === RectangleAdapterMode.Tailor) return Math.max(...factors);
  throw new Error(`invalid adapter mode ${String(mode)}`);
}

/** What another camera shows in place of a rectangle that the fitting one shows in its middle. */
export function movedRectangle({ width, height }: Size, fitting: Camera, camera: Camera): Rectangle {
  const zoom = camera.scale / fitting.scale;
  return visionRectangleOf({ ...camera, scale: zoom }, { width, height });
}

/** A zoom by `1 + step` about a screen point, whose scene point stays under it; then a scroll in pixels. */
export function zoomedCamera(
  { centerX, centerY, scale }: Camera,
  { width, height }: Size,
  point: Point,
  step: number,
  offset: Point,
): Camera {
  // A step of -1 or less would turn the board inside out.
  const factor = Math.max(SMALLEST_STEP, 1 + step);
  const shift = (1 - 1 / factor) / scale;
  const zoomed = scale * factor;
  return {
    centerX: centerX + shift * (point.x - width / 2) - offset.x / zoomed,
    centerY: centerY + shift * (point.y - height / 2) - offset.y / zoomed,
    scale: zoomed,
  };
}

/** The furthest that one event zooms out. */
const SMALLEST_STEP = 0.1;
