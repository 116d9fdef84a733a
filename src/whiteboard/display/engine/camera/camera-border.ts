import type { Point, Size } from '../../../primitives';
import { clamp } from '../geometry';
import { visionRectangleOf, zoomedCamera } from './camera';
import type { CameraStateRecord } from './camera-state';

/** Bounds a camera by a scene rectangle, given by its centre, and a range of scales. */
export interface CameraBorder {
  /** From 0, no resistance behind the border, to 1, none to be crossed. */
  damping: number;
  centerX: number;
  centerY: number;
  width: number;
  height: number;
  minScale: number;
  maxScale: number;
}

export const NO_BORDER: CameraBorder = Object.freeze({
  damping: 0.75,
  centerX: 0,
  centerY: 0,
  width: Infinity,
  height: Infinity,
  minScale: 0,
  maxScale: Infinity,
});

const KEYS = Object.keys(NO_BORDER) as (keyof CameraBorder)[];

export const isCameraBorderEquals = (a: CameraBorder, b: CameraBorder): boolean =>
  KEYS.every((key) => a[key] === b[key]);

/** A view wider than the region shows it in its middle. */
function confine(center: number, view: number, regionCenter: number, region: number): number {
  const room = Math.max(0, (region - view) / 2);
  return room === Infinity ? center : clamp(center, regionCenter - room, regionCenter + room);
}

/** The nearest camera within the border; a scale beyond its range goes back about `point` on the screen. */
export function validCamera(
  camera: CameraStateRecord,
  size: Size,
  border: CameraBorder,
  point: Point,
): CameraStateRecord {
  const scale = clamp(camera.scale, border.minScale, Math.max(border.minScale, border.maxScale));
  const scaled =
    scale === camera.scale
      ? camera
      : zoomedCamera(camera, size, point, scale / camera.scale - 1, { x: 0, y: 0 });
  const view = visionRectangleOf({ ...scaled, scale }, size);
  return {
    centerX: confine(scaled.centerX, view.width, border.centerX, border.width),
    centerY: confine(scaled.centerY, view.height, border.centerY, border.height),
    scale,
  };
}

/** While fingers hold the board it gives a little behind its border. */
export function dampedCamera(
  camera: CameraStateRecord,
  valid: CameraStateRecord,
  damping: number,
): CameraStateRecord {
  const give = 1 - damping;
  return {
    centerX: valid.centerX + (camera.centerX - valid.centerX) * give,
    centerY: valid.centerY + (camera.centerY - valid.centerY) * give,
    scale: valid.scale * (camera.scale / valid.scale) ** give,
  };
}
