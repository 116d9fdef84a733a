import type { Size } from '../../../primitives';
import { CameramanImplement } from '../input/cameraman';
import type { ScreenImplement } from '../screen/screen';

/** Finds the scale at which a region fits a screen. */
type ContentMode = (screen: Size, bound: Size) => number;

/** The region that a camera may show, and its range of scales. */
export interface CameraBound extends Size {
  damping?: number;
  centerX?: number;
  centerY?: number;
  maxContentMode: ContentMode;
  minContentMode: ContentMode;
}

const fit = ({ width, height }: Size, bound: Size): number =>
  Math.min(width / bound.width, height / bound.height);
const fill = ({ width, height }: Size, bound: Size): number =>
  Math.max(width / bound.width, height / bound.height);

/** An unbounded region, or a screen without size, fits at any scale. */
const usable = (scale: number): number => (scale > 0 && scale < Infinity ? scale : 1);

export const contentModeScale =
  (scale: number): ContentMode =>
  () =>
    scale;
export const contentModeAspectFit = (): ContentMode => (screen, bound) => usable(fit(screen, bound));
export const contentModeAspectFitScale =
  (scale: number): ContentMode =>
  (screen, bound) =>
    usable(fit(screen, bound)) * scale;
/** Leaves `space` pixels free around the region. */
export const contentModeAspectFitSpace =
  (space: number): ContentMode =>
  ({ width, height }, bound) =>
    usable(fit({ width: width - 2 * space, height: height - 2 * space }, bound));
export const contentModeAspectFill = (): ContentMode => (screen, bound) => usable(fill(screen, bound));
export const contentModeAspectFillScale =
  (scale: number): ContentMode =>
  (screen, bound) =>
    usable(fill(screen, bound)) * scale;

/** What a caller leaves out is unbounded, and the scale stays between a tenth and ten. */
export const standardizeCameraBound = (bound: Partial<CameraBound> = {}): CameraBound => ({
  maxContentMode: contentModeScale(10),
  minContentMode: contentModeScale(0.1),
  width: Infinity,
  height: Infinity,
  ...bound,
});

/** Keeps a view's camera bound, and its cameraman's border in step with the screen's size. */
export class CameraBoundState {
  readonly cameraman: CameramanImplement;

  constructor(
    private readonly screen: ScreenImplement,
    private bound: CameraBound,
  ) {
    this.cameraman = new CameramanImplement(screen, screen.eventProxy);
    this.setCameraBorder(screen);
  }

  get cameraBound(): CameraBound {
    return this.bound;
  }

  setCameraBound(bound: CameraBound): void {
    this.bound = bound;
    this.setCameraBorder(this.screen);
  }

  setScreenSize(size: Size): void {
    this.setCameraBorder(size);
  }

  private setCameraBorder(size: Size): void {
    const { bound } = this;
    this.cameraman.setCameraBorder({
      ...(bound.damping === undefined ? {} : { damping: bound.damping }),
      centerX: bound.centerX ?? 0,
      centerY: bound.centerY ?? 0,
      width: bound.width,
      height: bound.height,
      minScale: bound.minContentMode(size, bound),
      maxScale: bound.maxContentMode(size, bound),
    });
  }
}
