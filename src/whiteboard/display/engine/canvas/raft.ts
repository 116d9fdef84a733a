import type { Point, Rectangle } from '../../../primitives';
import type { Context2D } from './canvas-pool';
import type { PaintedLeaf } from './painted-leaf';
import type { Viewport } from './tile';
import type { TileGrid } from './tile-grid';

/** Scene units between two ways that are the same: the model adds them up in different orders. */
const SAME_WAY = 0.001;

/** The way that all leaves have moved; nothing when each went its own. */
export function sharedWay(leaves: readonly PaintedLeaf[]): Point | undefined {
  const { x, y } = leaves[0]!.way;
  const isShared = leaves.every(
    ({ way }) => Math.abs(way.x - x) < SAME_WAY && Math.abs(way.y - y) < SAME_WAY,
  );
  return isShared ? { x, y } : undefined;
}

/** Many shapes that move as one: their picture moves, and none of them is painted again. */
export class Raft {
  /** Time until which it waits for the next move. */
  liveUntil = 0;
  private readonly riders: ReadonlySet<PaintedLeaf>;
  /** How far it has come. Its tiles stay where it set out. */
  private way: Point = { x: 0, y: 0 };
  private isAshore = false;

  /** `leaves` in paint order; `grid` shows nothing else. */
  constructor(
    readonly leaves: readonly PaintedLeaf[],
    private readonly grid: TileGrid,
  ) {
    this.riders = new Set(leaves);
  }

  has(leaf: PaintedLeaf): boolean {
    return this.riders.has(leaf);
  }

  /** Goes along with its riders. */
  move(way: Point, liveUntil: number): void {
    this.way = way;
    this.liveUntil = liveUntil;
  }

  /** Its riders have come to rest. Its picture stands in for them until the tiles below show them. */
  get hasLanded(): boolean {
    return this.isAshore;
  }
  land(): void {
    this.isAshore = true;
    for (const leaf of this.leaves) {
      leaf.liveUntil = 0;
      leaf.refresh();
    }
  }

  /** Over what the canvas shows already. */
  draw(context: Context2D, vision: Rectangle, viewport: Viewport): void {
    const { x, y } = this.way;
    const { scale, left, top } = viewport;
    const area = { ...vision, originX: vision.originX - x, originY: vision.originY - y };
    if (!this.isAshore) this.grid.complete(area, scale);
    this.grid.drawReady(context, area, {
      scale,
      left: left - Math.round(x * scale),
      top: top - Math.round(y * scale),
    });
  }

  dispose(): void {
    this.grid.dispose();
  }
}
