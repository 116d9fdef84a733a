import type { CameraStateRecord, Rectangle, Size, ViewScreenContext } from '../../../contract';
import { Delayer } from '../../../sync/engine/timing';
import { visionRectangleOf } from '../camera/camera';
import { overlaps, unionOf } from '../geometry';
import type { RenderFrame } from '../render-engine';
import { isComponentLeaf, type ComponentImplement } from '../tree/component';
import type { ProtoTree, TreeLeafNode } from '../tree/proto-tree';
import { ShadowList } from '../tree/shadow-list';
import type { Context2D } from './canvas-pool';
import type { CanvasRendererClass } from './canvas-renderer';
import { Pace } from './pace';
import { PaintedLeaf } from './painted-leaf';
import { Raft, sharedWay } from './raft';
import { CanvasRenderMode } from './render-mode';
import { clipTo, type Viewport } from './tile';
import { TileGrid } from './tile-grid';

/** Ms that a leaf is painted by itself after a change: the stroke under the pen, a shape being dragged. */
const LIVE_MS = 600;

/** More changes than this in one frame are a new page, not somebody's hand. */
const BULK = 40;

/** Leaves that are painted anew in each frame to keep a moving shape below those that lie on it. */
const MAX_LEAVES_ABOVE = 150;

type Leaf = TreeLeafNode<ComponentImplement>;

const inOrder = (leaves: readonly PaintedLeaf[]): PaintedLeaf[] =>
  leaves.toSorted((a, b) => a.order - b.order);

export interface PainterOptions {
  tree: ProtoTree;
  context: ViewScreenContext;
  camera: CameraStateRecord;
  size: Size;
  findRenderer(component: ComponentImplement): CanvasRendererClass | undefined;
  renderMode: CanvasRenderMode;
  requestFrame(): void;
  onError(error: unknown): void;
}

/** Paints a scene's shapes: still ones from cached tiles, those that change one by one on top. */
export class Painter {
  private readonly leaves: ShadowList<Leaf, PaintedLeaf>;
  private readonly live = new Set<PaintedLeaf>();
  private raft: Raft | undefined;
  private readonly pace = new Pace();
  private readonly afterLive = new Delayer(() => this.options.requestFrame());
  /** A tile that is begun while the zoom changes would never be used. */
  private isZooming = false;
  private grid = this.createGrid();
  private context: ViewScreenContext;
  private camera: CameraStateRecord;
  private size: Size;

  constructor(private readonly options: PainterOptions) {
    ({ context: this.context, camera: this.camera, size: this.size } = options);
    const accepts = (leaf: TreeLeafNode): leaf is Leaf =>
      isComponentLeaf(leaf) && options.findRenderer(leaf.value) !== undefined;
    this.leaves = new ShadowList(options.tree, accepts, ({ value }) => this.createLeaf(value));
    this.number();
  }

  update(frame: RenderFrame): void {
    this.size = frame.screenSize ?? this.size;
    if (frame.context) this.updateContext(frame.context);
    this.updateLeaves(frame);
    this.refreshLeaves(frame);
    this.settle();
    this.updateCamera(frame);
  }

  /** `ratio` is canvas pixels per screen pixel. */
  paint(context: Context2D, ratio: number): void {
    const vision = visionRectangleOf(this.camera, this.size);
    const scale = this.camera.scale * ratio;
    const viewport = {
      scale,
      left: Math.round(vision.originX * scale),
      top: Math.round(vision.originY * scale),
    };
    this.paintTiles(vision, scale);
    context.resetTransform();
    this.grid.draw(context, vision, viewport);
    this.raft?.draw(context, vision, viewport);
    this.paintLive(context, viewport);
  }

  dispose(): void {
    this.afterLive.cancel();
    for (const leaf of this.leaves.values) leaf.dispose();
    this.raft?.dispose();
    this.grid.dispose();
  }

  private updateCamera({ camera = this.camera, isTransition }: RenderFrame): void {
    if (!isTransition) this.isZooming = false;
    else if (camera !== this.camera) this.isZooming = camera.scale !== this.camera.scale;
    this.camera = camera;
  }

  private paintTiles(vision: Rectangle, scale: number): void {
    const isHighQuality = this.options.renderMode === CanvasRenderMode.HighQuality;
    const isBlank = this.grid.isBlank(vision);
    if (this.isZooming && !isHighQuality && !isBlank) return;
    // With nothing to show meanwhile, the first picture takes the time that it needs.
    const leaves = isHighQuality || isBlank ? Infinity : this.pace.next();
    if (!this.grid.work(vision, scale, { leaves })) this.options.requestFrame();
    if (this.raft?.hasLanded && this.grid.isComplete(vision, scale)) this.dropRaft();
  }

  private createLeaf(component: ComponentImplement): PaintedLeaf {
    const { findRenderer, onError } = this.options;
    return new PaintedLeaf(component, findRenderer(component)!, this.context, onError);
  }

  private updateContext(context: ViewScreenContext): void {
    this.context = context;
    for (const leaf of this.leaves.values) leaf.updateContext(context);
  }

  private number(): boolean {
    let previous = -1;
    let isSame = true;
    this.leaves.values.forEach((leaf, i) => {
      // New leaves have no place yet that they could have left.
      if (leaf.order < previous) isSame = false;
      previous = Number.isNaN(leaf.order) ? previous : leaf.order;
      leaf.order = i;
    });
    return isSame;
  }

  private updateLeaves({ diff }: RenderFrame): void {
    if (diff.isEmpty) return;
    const { added, removed } = this.leaves.appendDiff(diff);
    for (const leaf of added) leaf.order = NaN;
    const isSameOrder = this.number();
    if (!isSameOrder || removed.some((leaf) => this.raft?.has(leaf))) this.breakUpRaft();
    for (const leaf of removed) leaf.dispose();
    if (added.length + removed.length > BULK || !isSameOrder) return this.reset();
    for (const leaf of removed) if (!this.live.delete(leaf)) this.grid.repaint(leaf.bounds);
    this.enliven(added);
  }

  private reset(): void {
    for (const leaf of this.live) leaf.liveUntil = 0;
    this.live.clear();
    if (this.raft?.hasLanded) this.dropRaft();
    this.grid.reset();
  }

  private refreshLeaves({ updateSet, moveSet }: RenderFrame): void {
    const components = [...new Set([...updateSet, ...moveSet])];
    const changed = components.flatMap((component) => this.leaves.find(component.treeNode) ?? []);
    const leaves = this.carry(changed, updateSet);
    const still = leaves.filter((leaf) => !leaf.isLive);
    this.enliven(leaves);
    if (still.length > BULK) this.grid.reset();
    else for (const leaf of still) this.grid.repaint(leaf.bounds);
    for (const leaf of leaves) leaf.refresh();
  }

  private enliven(leaves: readonly PaintedLeaf[]): void {
    if (!leaves.length) return;
    const liveUntil = this.wakeLater();
    for (const leaf of leaves) {
      leaf.liveUntil = liveUntil;
      this.live.add(leaf);
    }
  }

  /** Gives the time at which what changes now has come to rest. */
  private wakeLater(): number {
    this.afterLive.refreshAndInvokeAfterInterval(LIVE_MS);
    return performance.now() + LIVE_MS;
  }

  /** Takes many that move as one along on a raft; gives the others. */
  private carry(
    changed: readonly PaintedLeaf[],
    updateSet: ReadonlySet<ComponentImplement>,
  ): readonly PaintedLeaf[] {
    if (this.raft?.hasLanded && changed.some((leaf) => this.raft!.has(leaf))) this.reset();
    const isOnlyMoved = ({ component }: PaintedLeaf) => !updateSet.has(component);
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

  private launch(riders: readonly PaintedLeaf[]): Raft {
    const wasStill = !riders.some((leaf) => leaf.isLive);
    for (const leaf of riders) {
      leaf.liveUntil = Infinity;
      this.live.delete(leaf);
    }
    if (!wasStill || this.stillLeaves().length) {
      this.grid.reset();
      return new Raft(inOrder(riders), new TileGrid());
    }
    // All that the tiles show goes along: so do they.
    const { grid } = this;
    this.grid = this.createGrid();
    return new Raft(inOrder(riders), grid);
  }

  private createGrid(): TileGrid {
    return new TileGrid((area) => this.stillLeaves(area));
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

  /** What has come to rest goes into the tiles. */
  private settle(): void {
    const now = performance.now();
    if (this.raft && !this.raft.hasLanded && this.raft.liveUntil <= now) {
      this.raft.land();
      this.grid.repaint(this.raft.leaves.map((leaf) => leaf.bounds).reduce(unionOf));
    }
    const settled = [...this.live].filter((leaf) => leaf.liveUntil <= now);
    for (const leaf of settled) {
      leaf.liveUntil = 0;
      this.live.delete(leaf);
    }
    if (settled.length > BULK) return this.grid.reset();
    for (const leaf of settled) {
      if (this.leavesAbove(leaf).length) this.grid.repaint(leaf.bounds);
      else this.grid.append(leaf);
    }
  }

  private stillLeaves(area?: Rectangle): PaintedLeaf[] {
    return this.leaves.values.filter((leaf) => !leaf.isLive && (!area || overlaps(leaf.bounds, area)));
  }

  private leavesAbove({ order, bounds }: PaintedLeaf): PaintedLeaf[] {
    const isAbove = (leaf: PaintedLeaf) => !leaf.isLive && overlaps(leaf.bounds, bounds);
    return this.leaves.values.slice(order + 1).filter(isAbove);
  }

  private paintLive(context: Context2D, viewport: Viewport): void {
    if (!this.live.size) return;
    const live = inOrder([...this.live]);
    const isCovered = live.length <= MAX_LEAVES_ABOVE && live.some((leaf) => this.leavesAbove(leaf).length);
    if (isCovered && this.paintInOrder(context, viewport, live)) return;
    for (const leaf of live) leaf.paint(context, viewport.scale, viewport.left, viewport.top);
  }

  /** Everything around the changing leaves, from the bottom up. False when that would take too long. */
  private paintInOrder(
    context: Context2D,
    { scale, left, top }: Viewport,
    live: readonly PaintedLeaf[],
  ): boolean {
    const region = live.map((leaf) => leaf.bounds).reduce(unionOf);
    const leaves = this.leaves.values.filter((leaf) => overlaps(leaf.bounds, region));
    if (leaves.length > MAX_LEAVES_ABOVE) return false;
    context.save();
    clipTo(context, region, scale, left, top);
    for (const leaf of leaves) leaf.paint(context, scale, left, top);
    context.restore();
    return true;
  }
}
