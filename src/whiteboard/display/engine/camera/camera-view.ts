/*
 * Turns finger positions on the screen into a camera. A gesture begins by storing the camera, the
 * grip and the scene point under the grip's middle, and later touches are measured against that
 * start, not against the previous frame. While fingers move, the result is damped behind the
 * border; completion gives the camera that lies within it. beginWithCamera must come first, as the
 * start is read without a check.
 */
import type { Point, Size } from '../../../primitives';
import { distance, midpoint } from '../geometry';
import { pointOnScene } from './camera';
import { dampedCamera, validCamera, type CameraBorder } from './camera-border';
import type { CameraStateRecord } from './camera-state';

type Touches = ReadonlyMap<number, Point>;

interface Grip {
  /** The middle of the fingers, on the screen. */
  point: Point;
  /**
   * Pixels between the two fingers; 0 for a single finger, which leaves the scale alone.
   */
  spread: number;
}

function gripOf(touches: Touches): Grip {
  // With one finger `b` falls back to `a`, so the middle is the finger itself. Touches after the
  // second are ignored, and an empty map throws.
  const [a, b = a] = [...touches.values()] as [Point, Point?];
  return {
    point: { x: midpoint(a.x, b!.x, 0.5), y: midpoint(a.y, b!.y, 0.5) },
    spread: distance(a.x, a.y, b!.x, b!.y),
  };
}

/** Follows two fingers: the scene point between them stays between them. */
export class CameraView {
  private start: { camera: CameraStateRecord; grip: Grip; held: Point } | undefined;
  private point: Point;

  constructor(
    public screenSize: Size,
    public border: CameraBorder,
  ) {
    this.point = { x: screenSize.width / 2, y: screenSize.height / 2 };
  }

  beginWithCamera(camera: CameraStateRecord, touches: Touches): void {
    const grip = gripOf(touches);
    this.start = { camera, grip, held: pointOnScene(camera, this.screenSize, grip.point.x, grip.point.y) };
  }

  handleTouchesAndGetCameraMoving(touches: Touches): CameraStateRecord {
    const free = this.followTouches(touches);
    return dampedCamera(free, this.valid(free, this.point), this.border.damping);
  }

  /** Where the camera comes to rest when the fingers let go. */
  completeAndGetValidCamera(camera: CameraStateRecord): CameraStateRecord {
    this.start = undefined;
    return this.valid(camera, this.point);
  }

  valid(camera: CameraStateRecord, point: Point): CameraStateRecord {
    return validCamera(camera, this.screenSize, this.border, point);
  }

  private followTouches(touches: Touches): CameraStateRecord {
    const { camera, grip, held } = this.start!;
    const { point, spread } = gripOf(touches);
    this.point = point;
    // Fingers that go from 200 to 400 pixels apart double the scale. A spread of 0 on either side
    // would divide by zero or give scale 0, so the starting scale stays.
    const scale = grip.spread && spread ? (camera.scale * spread) / grip.spread : camera.scale;
    const { width, height } = this.screenSize;
    return {
      centerX: held.x - (point.x - width / 2) / scale,
      centerY: held.y - (point.y - height / 2) / scale,
      scale,
    };
  }
}
