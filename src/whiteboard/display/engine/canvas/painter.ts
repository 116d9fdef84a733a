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

export interface PainterOptions {
  tree: ProtoTree;
  context: ViewScreenContext;
  camera: CameraStateRecord;
  size: Size;
  findRenderer(component: ComponentImplement): CanvasRendererClass | undefined;
  renderMode: CanvasRenderMode;
  requestFrame(): void;
}

/** Paints a scene's shapes: still ones from cached tiles, those that change one by one on top. */
export class Painter {
  private readonly leaves: ShadowList<Leaf, PaintedLeaf>;
  private readonly live = new Set<PaintedLeaf>();
  private readonly pace = new Pace();
  private readonly afterLive = new Delayer(() => this.options.requestFrame());
  /** A tile that is begun while the zoom changes would never be used. */
  private isZooming = false;
  private readonly grid = new TileGrid((area) => this.stillLeaves(area));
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
    this.refreshLeaves(new Set([...frame.updateSet, ...frame.moveSet]));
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
    this.paintLive(context, viewport);
  }

  dispose(): void {
    this.afterLive.cancel();
    for (const leaf of this.leaves.values) leaf.renderer.dispose();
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
  }

  private createLeaf(component: ComponentImplement): PaintedLeaf {
    return new PaintedLeaf(component, this.options.findRenderer(component)!, this.context);
  }

  private updateContext(context: ViewScreenContext): void {
    this.context = context;
    for (const leaf of this.leaves.values) leaf.renderer.updateContext(context);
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
    for (const leaf of removed) leaf.renderer.dispose();
    if (added.length + removed.length > BULK || !isSameOrder) return this.reset();
    for (const leaf of removed) if (!this.live.delete(leaf)) this.grid.repaint(leaf.bounds);
    for (const leaf of added) this.enliven(leaf);
  }

  private reset(): void {
    for (const leaf of this.live) leaf.liveUntil = 0;
    this.live.clear();
    this.grid.reset();
  }

  private refreshLeaves(components: ReadonlySet<ComponentImplement>): void {
    const leaves = [...components].flatMap((component) => this.leaves.find(component.treeNode) ?? []);
    const still = leaves.filter((leaf) => !leaf.isLive);
    for (const leaf of leaves) this.enliven(leaf);
    if (still.length > BULK) this.grid.reset();
    else for (const leaf of still) this.grid.repaint(leaf.bounds);
    for (const leaf of leaves) leaf.refresh();
  }

  private enliven(leaf: PaintedLeaf): void {
    leaf.liveUntil = performance.now() + LIVE_MS;
    this.live.add(leaf);
    this.afterLive.refreshAndInvokeAfterInterval(LIVE_MS);
  }

  /** What has come to rest goes into the tiles. */
  private settle(): void {
    const now = performance.now();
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
    const live = [...this.live].toSorted((a, b) => a.order - b.order);
    const isCovered = live.some((leaf) => this.leavesAbove(leaf).length);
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
