import { steadyNow } from '../../../../base/steady-now';
import type { Rectangle } from '../../../primitives';
import { Delayer } from '../../../sync/engine/timing';
import { overlaps, unionOf } from '../geometry';
import type { Context2D } from './canvas-pool';
import type { PaintedLeaf } from './painted-leaf';
import { Raft, sharedWay } from './raft';
import { clipTo, type Viewport } from './tile';
import type { TileGrid } from './tile-grid';

/** Ms that a leaf is painted by itself after a change: the stroke under the pen, a shape being dragged. */
const LIVE_MS = 600;

/** More changes than this in one frame are a new page, or a whole selection, not a single shape. */
export const BULK = 40;

/** Leaves that are painted anew in each frame to keep a moving shape below those that lie on it. */
const MAX_LEAVES_ABOVE = 150;

const inOrder = (leaves: readonly PaintedLeaf[]): PaintedLeaf[] =>
  leaves.toSorted((a, b) => a.order - b.order);

const within = (leaves: readonly PaintedLeaf[], area?: Rectangle): PaintedLeaf[] =>
  leaves.filter(({ bounds }) => !area || overlaps(bounds, area));

/** The leaves that change now. They are kept out of the tiles and painted above them until they rest. */
export class MovingLeaves {
  private readonly live = new Set<PaintedLeaf>();
  private raft: Raft | undefined;
  private readonly afterLive: Delayer;

  /** `leaves` gives all, moving or not, in paint order; `grid` shows those at rest. */
  constructor(
    private readonly leaves: () => readonly PaintedLeaf[],
    private readonly grid: TileGrid,
    requestFrame: () => void,
  ) {
    this.afterLive = new Delayer(requestFrame);
  }

  get isAtRest(): boolean {
    return !this.live.size && (this.raft?.hasLanded ?? true);
  }

  stillLeaves(area?: Rectangle): PaintedLeaf[] {
    return within(this.leaves(), area).filter((leaf) => !leaf.isLive);
  }

  enliven(leaves: readonly PaintedLeaf[]): void {
    if (!leaves.length) return;
    const liveUntil = this.wakeLater();
    for (const leaf of leaves) {
      leaf.liveUntil = liveUntil;
      this.live.add(leaf);
    }
  }

  /** To be called with what was removed from the scene. */
  forget(removed: readonly PaintedLeaf[], isSameOrder: boolean): void {
    if (!isSameOrder || removed.some((leaf) => this.raft?.has(leaf))) this.breakUpRaft();
    const still = removed.filter((leaf) => !this.live.delete(leaf));
    if (still.length <= BULK) for (const leaf of still) this.grid.repaint(leaf.bounds);
  }

  /** To be called with what has changed in any way. */
  refresh(changed: readonly PaintedLeaf[], isOnlyMoved: (leaf: PaintedLeaf) => boolean): void {
    const leaves = this.carry(changed, isOnlyMoved);
    const still = leaves.filter((leaf) => !leaf.isLive);
    this.enliven(leaves);
    if (still.length > BULK) this.grid.reset();
    else for (const leaf of still) this.grid.repaint(leaf.bounds);
    for (const leaf of leaves) leaf.refresh();
  }

  /** What has come to rest goes into the tiles. */
  settle(): void {
    const now = steadyNow();
    if (this.raft && !this.raft.hasLanded && this.raft.liveUntil <= now) this.landRaft(this.raft);
    const settled = inOrder([...this.live].filter((leaf) => leaf.liveUntil <= now));
    // From the bottom up, one by one: none is in the tiles already when its own turn comes.
    const isBulk = settled.length > BULK;
    for (const leaf of settled) {
      leaf.liveUntil = 0;
      this.live.delete(leaf);
      if (!isBulk) this.moor(leaf);
    }
    if (isBulk) this.grid.reset();
  }

  private moor(leaf: PaintedLeaf): void {
    if (this.leavesAbove(leaf).length) this.grid.repaint(leaf.bounds);
    else this.grid.append(leaf);
  }

  /** All are painted anew, and those that were live with the others. */
  reset(): void {
    for (const leaf of this.live) leaf.liveUntil = 0;
    this.live.clear();
    this.dropLanded();
    this.grid.reset();
  }

  draw(context: Context2D, vision: Rectangle, viewport: Viewport): void {
    this.raft?.draw(context, vision, viewport);
    const live = inOrder([...this.live]);
    const isCovered = live.length <= MAX_LEAVES_ABOVE && live.some((leaf) => this.leavesAbove(leaf).length);
    if (isCovered && this.paintInOrder(context, viewport, live)) return;
    for (const leaf of live) leaf.paint(context, viewport.scale, viewport.left, viewport.top);
  }

  /** To be called when the tiles show all that rests. */
  dropLanded(): void {
    if (this.raft?.hasLanded) this.dropRaft();
  }

  dispose(): void {
    this.afterLive.cancel();
    this.dropRaft();
  }

  /** Gives the time at which what changes now has come to rest. */
  private wakeLater(): number {
    this.afterLive.refreshAndInvokeAfterInterval(LIVE_MS);
    return steadyNow() + LIVE_MS;
  }

  private leavesAbove({ order, bounds }: PaintedLeaf): PaintedLeaf[] {
    const isAbove = (leaf: PaintedLeaf) => !leaf.isLive && overlaps(leaf.bounds, bounds);
    return this.leaves()
      .slice(order + 1)
      .filter(isAbove);
  }

  /** Everything around the changing leaves, from the bottom up. False when that would take too long. */
  private paintInOrder(
    context: Context2D,
    { scale, left, top }: Viewport,
    live: readonly PaintedLeaf[],
  ): boolean {
    const region = live.map((leaf) => leaf.bounds).reduce(unionOf);
    const leaves = within(this.leaves(), region);
    if (leaves.length > MAX_LEAVES_ABOVE) return false;
    context.save();
    clipTo(context, region, scale, left, top);
    for (const leaf of leaves) leaf.paint(context, scale, left, top);
    context.restore();
    return true;
  }

  // The raft

  /** Takes many that move as one along; gives the others. */
  private carry(
    changed: readonly PaintedLeaf[],
    isOnlyMoved: (leaf: PaintedLeaf) => boolean,
  ): readonly PaintedLeaf[] {
    if (this.raft?.hasLanded && changed.some((leaf) => this.raft!.has(leaf))) this.reset();
    const riders = changed.filter((leaf) => this.raft?.has(leaf) ?? isOnlyMoved(leaf));
    if (!riders.length) return changed;
    const way = riders.length > BULK && riders.every(isOnlyMoved) ? sharedWay(riders) : undefined;
    const isWhole = this.raft ? riders.length === this.raft.leaves.length : way?.x || way?.y;
    if (!way || !isWhole) {
      this.breakUpRaft();
      return changed;
    }
    this.raft ??= this.launch(riders);
    this.raft.move(way, this.wakeLater());
    return changed.filter((leaf) => !this.raft!.has(leaf));
  }

  private launch(leaves: readonly PaintedLeaf[]): Raft {
    const riders = inOrder(leaves);
    const wereStill = !riders.some((leaf) => leaf.isLive);
    for (const leaf of riders) {
      leaf.liveUntil = Infinity;
      this.live.delete(leaf);
    }
    const grid = this.grid.splitOff((area) => within(riders, area));
    // When nothing stays behind, what is painted can go along.
    if (!wereStill || this.stillLeaves().length) grid.reset();
    return new Raft(riders, grid);
  }

  private landRaft(raft: Raft): void {
    raft.land();
    this.grid.repaint(raft.leaves.map((leaf) => leaf.bounds).reduce(unionOf));
  }

  /** Its riders go their own ways. */
  private breakUpRaft(): void {
    const { raft } = this;
    this.dropRaft();
    if (!raft || raft.hasLanded) return;
    this.enliven(raft.leaves);
    for (const leaf of raft.leaves) leaf.refresh();
  }

  private dropRaft(): void {
    this.raft?.dispose();
    this.raft = undefined;
  }
}
