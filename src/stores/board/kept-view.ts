import type { CameraStateRecord, Rectangle, Size } from '../../whiteboard/types';

type Camera = CameraStateRecord;

interface Sides {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

function sidesSeen({ centerX, centerY, scale }: Camera, { width, height }: Size): Sides {
  const [x, y] = [width / scale / 2, height / scale / 2];
  return { left: centerX - x, top: centerY - y, right: centerX + x, bottom: centerY + y };
}

const sidesOf = ({ originX: left, originY: top, width, height }: Rectangle): Sides => ({
  left,
  top,
  right: left + width,
  bottom: top + height,
});

const around = (a: Sides, b: Sides): Sides => ({
  left: Math.min(a.left, b.left),
  top: Math.min(a.top, b.top),
  right: Math.max(a.right, b.right),
  bottom: Math.max(a.bottom, b.bottom),
});

/** Units of the board that are lost in rounding. */
const HAIR = 0.01;

const holds = (outer: Sides, inner: Sides): boolean =>
  inner.left > outer.left - HAIR &&
  inner.top > outer.top - HAIR &&
  inner.right < outer.right + HAIR &&
  inner.bottom < outer.bottom + HAIR;

/**
 * Keeps the user's place when the board gets another size. It goes by the view that the user chose, not by
 * the last one: a board that shrinks and grows again and again would else get smaller each time.
 */
export class KeptView {
  private size: Size | undefined;
  private chosen: { sides: Sides; scale: number } | undefined;
  /** What was shown after the last change of size. */
  private given: Sides | undefined;

  /**
   * The camera for a new size: it shows the chosen view and whatever could be seen whole beside it, no
   * larger than it was. None for the first size.
   */
  cameraFor(size: Size, camera: Camera, shapes: readonly Rectangle[]): Camera | undefined {
    const before = this.size;
    this.size = size;
    if (!before) return undefined;
    const { given } = this;
    const seen = sidesSeen(camera, before);
    const isUnmoved = given && holds(given, seen) && holds(seen, given);
    if (!isUnmoved || !this.chosen) this.chosen = { sides: seen, scale: camera.scale };
    const visible = shapes.map(sidesOf).filter((sides) => holds(seen, sides));
    const { left, top, right, bottom } = visible.reduce(around, this.chosen.sides);
    const scale = Math.min(this.chosen.scale, size.width / (right - left), size.height / (bottom - top));
    const next = { centerX: (left + right) / 2, centerY: (top + bottom) / 2, scale };
    this.given = sidesSeen(next, size);
    return next;
  }
}
