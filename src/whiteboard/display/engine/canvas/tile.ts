import type { Rectangle } from '../../../primitives';
import { overlaps } from '../geometry';
import type { CanvasPool, CanvasRecord, Context2D } from './canvas-pool';
import type { Budget } from './pace';
import type { PaintedLeaf } from './painted-leaf';

/**
 * Pixels are counted over the whole scene: the scene point x lies at x * scale. All tiles, and the
 * screen, cut whole pixels out of that one picture, so that they fit without seams or blur.
 */
interface Picture extends CanvasRecord {
  scale: number;
  left: number;
  top: number;
}

interface Job {
  picture: Picture;
  leaves: PaintedLeaf[];
  next: number;
}

/** The screen's cut out of the scene's picture. */
export interface Viewport {
  scale: number;
  left: number;
  top: number;
}

/** A cached part of the scene. It keeps showing its old picture until the new one is complete. */
export class Tile {
  private picture: Picture | undefined;
  private job: Job | undefined;
  /** The picture shows something that has gone or changed. */
  private isStale = false;

  constructor(
    readonly area: Rectangle,
    private readonly pool: CanvasPool,
  ) {}

  get isReady(): boolean {
    return this.picture !== undefined;
  }

  isCurrent(scale: number): boolean {
    return !this.isStale && this.picture?.scale === scale;
  }

  /** Paints on as far as the budget goes; true when the picture is complete. */
  work(scale: number, collect: (area: Rectangle) => PaintedLeaf[], budget: Budget): boolean {
    if (this.job?.picture.scale !== scale) this.begin(scale, collect(this.area));
    const job = this.job!;
    const { picture, leaves } = job;
    while (job.next < leaves.length) {
      if (budget.leaves-- <= 0) return false;
      leaves[job.next++]!.paint(picture.context, scale, picture.left, picture.top);
    }
    this.job = undefined;
    this.dropPicture();
    this.picture = picture;
    this.isStale = false;
    return true;
  }

  /** A leaf on top of all that the tile shows. */
  append(leaf: PaintedLeaf): void {
    if (!overlaps(leaf.bounds, this.area)) return;
    this.job?.leaves.push(leaf);
    if (this.picture)
      leaf.paint(this.picture.context, this.picture.scale, this.picture.left, this.picture.top);
  }

  /** Something in `region` has changed; `leaves` are all that remain there. Few are painted at once. */
  repaint(region: Rectangle, leaves: readonly PaintedLeaf[], isLight: boolean): void {
    this.dropJob();
    if (!this.picture) return;
    if (!isLight || this.isStale) {
      this.isStale = true;
      return;
    }
    const { context, scale, left, top } = this.picture;
    context.save();
    clipTo(context, region, scale, left, top);
    for (const leaf of leaves) if (overlaps(leaf.bounds, this.area)) leaf.paint(context, scale, left, top);
    context.restore();
  }

  draw(context: Context2D, viewport: Viewport): void {
    if (!this.picture) return;
    const { canvas, scale, left, top } = this.picture;
    if (scale === viewport.scale) return context.drawImage(canvas, left - viewport.left, top - viewport.top);
    const box = pixelBox(this.area, viewport.scale);
    const { width, height } = canvas;
    const [x, y] = [box.left - viewport.left, box.top - viewport.top];
    context.drawImage(canvas, 0, 0, width, height, x, y, box.width, box.height);
  }

  dispose(): void {
    this.dropJob();
    this.dropPicture();
  }

  private begin(scale: number, leaves: PaintedLeaf[]): void {
    this.dropJob();
    const { left, top, width, height } = pixelBox(this.area, scale);
    this.job = { picture: { ...this.pool.pull(width, height), scale, left, top }, leaves, next: 0 };
  }

  private dropJob(): void {
    if (this.job) this.pool.push(this.job.picture);
    this.job = undefined;
  }

  private dropPicture(): void {
    if (this.picture) this.pool.push(this.picture);
    this.picture = undefined;
  }
}

interface PixelBox {
  left: number;
  top: number;
  width: number;
  height: number;
}

/** Neighbours share their edges, so no pixel is left out or painted twice. */
function pixelBox({ originX, originY, width, height }: Rectangle, scale: number): PixelBox {
  const [left, top] = [Math.floor(originX * scale), Math.floor(originY * scale)];
  return {
    left,
    top,
    width: Math.max(1, Math.floor((originX + width) * scale) - left),
    height: Math.max(1, Math.floor((originY + height) * scale) - top),
  };
}

/** Empties a region, and keeps what follows within it. Whole pixels, or its edge would show. */
export function clipTo(
  context: Context2D,
  region: Rectangle,
  scale: number,
  left: number,
  top: number,
): void {
  const x = Math.floor(region.originX * scale) - left;
  const y = Math.floor(region.originY * scale) - top;
  const right = Math.ceil((region.originX + region.width) * scale) - left;
  const bottom = Math.ceil((region.originY + region.height) * scale) - top;
  context.resetTransform();
  context.beginPath();
  context.rect(x, y, right - x, bottom - y);
  context.clip();
  context.clearRect(x, y, right - x, bottom - y);
}
