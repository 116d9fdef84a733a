/*
 * Turns each frame of the engine into canvas work in two steps. `update` brings the list of leaves
 * in line with the tree and sorts changes between the cached grid and the moving leaves, which
 * share that one list. `paint` then fills tiles as far as the frame's budget goes and draws tiles,
 * moving leaves and floats, in this order. When the budget runs out it asks for another frame, so
 * a picture can take several frames to get sharp.
 */
import type { Rectangle, Size } from '../../../primitives';
import { visionRectangleOf } from '../camera/camera';
import type { CameraStateRecord } from '../camera/camera-state';
import type { RenderFrame } from '../render-engine';
import type { ViewScreenContext } from '../screen/screen-context';
import { isComponentLeaf, type ComponentImplement } from '../tree/component';
import type { ProtoTree, TreeLeafNode } from '../tree/proto-tree';
import { ShadowList } from '../tree/shadow-list';
import type { Context2D } from './canvas-pool';
import type { CanvasRendererClass } from './canvas-renderer';
import { paintFloats } from './floats';
import { BULK, MovingLeaves } from './moving-leaves';
import { HURRIED, Pace, SMOOTH } from './pace';
import { PaintedLeaf } from './painted-leaf';
import { CanvasRenderMode } from './render-mode';
import { TileGrid } from './tile-grid';

type Leaf = TreeLeafNode<ComponentImplement>;

export interface PainterOptions {
  tree: ProtoTree;
  context: ViewScreenContext;
  camera: CameraStateRecord;
  size: Size;
  /**
   * Undefined keeps the component out of the painter's list altogether.
   */
  findRenderer(component: ComponentImplement): CanvasRendererClass | undefined;
  renderMode: CanvasRenderMode;
  requestFrame(): void;
  /**
   * Called at most once for each leaf, however often it fails.
   */
  onError(error: unknown): void;
}

/** Paints a scene's shapes: still ones from cached tiles, those that change now on top. */
export class Painter {
  private readonly leaves: ShadowList<Leaf, PaintedLeaf>;
  private readonly grid: TileGrid;
  private readonly moving: MovingLeaves;
  private readonly floats = new Set<PaintedLeaf>();
  private readonly smooth = new Pace(SMOOTH);
  private readonly hurried = new Pace(HURRIED);
  private isTransition = false;
  /** All tiles in view were complete in the last frame. */
  private isSharp = false;
  /** A tile that is begun while the zoom changes would never be used. */
  private isZooming = false;
  private context: ViewScreenContext;
  private camera: CameraStateRecord;
  private size: Size;

  constructor(private readonly options: PainterOptions) {
    ({ context: this.context, camera: this.camera, size: this.size } = options);
    const accepts = (leaf: TreeLeafNode): leaf is Leaf =>
      isComponentLeaf(leaf) && options.findRenderer(leaf.value) !== undefined;
    this.leaves = new ShadowList(options.tree, accepts, ({ value }) => this.createLeaf(value));
    // The grid and the moving leaves need each other. This callback reads `this.moving` only when
    // tiles are painted, after the next line has set it.
    this.grid = new TileGrid((area) => this.moving.stillLeaves(area));
    this.moving = new MovingLeaves(() => this.leaves.values, this.grid, options.requestFrame);
    this.number();
  }

  /**
   * The context comes first, so that leaves created from the diff get the new one. Settling
   * follows the refresh: a leaf that changes again in this frame has its time renewed and stays
   * out of the tiles.
   */
  update(frame: RenderFrame): void {
    this.size = frame.screenSize ?? this.size;
    if (frame.context) this.updateContext(frame.context);
    this.updateLeaves(frame);
    this.refreshLeaves(frame);
    this.moving.settle();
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
    // Leaves set their own transform, and the last frame's may still be in force.
    context.resetTransform();
    this.grid.draw(context, vision, viewport);
    this.moving.draw(context, vision, viewport);
    paintFloats(context, this.floats, this.leaves.values, vision, viewport);
  }

  dispose(): void {
    for (const leaf of this.leaves.values) leaf.dispose();
    this.moving.dispose();
    this.grid.dispose();
  }

  private updateCamera({ camera = this.camera, isTransition }: RenderFrame): void {
    this.isTransition = isTransition;
    // Within a transition, a frame without a new camera leaves the flag as it was; a pan at the
    // same scale clears it.
    if (!isTransition) this.isZooming = false;
    else if (camera !== this.camera) this.isZooming = camera.scale !== this.camera.scale;
    this.camera = camera;
  }

  private paintTiles(vision: Rectangle, scale: number): void {
    const isHighQuality = this.options.renderMode === CanvasRenderMode.HighQuality;
    // A blank grid has nothing to stretch, so it is worked on even during a zoom.
    if (this.isZooming && !isHighQuality && !this.grid.isBlank(vision)) return;
    const isAwaited = !this.isTransition && this.moving.isAtRest && !this.isSharp;
    const leaves = isHighQuality ? Infinity : (isAwaited ? this.hurried : this.smooth).next();
    if (!this.grid.work(vision, scale, { leaves })) this.options.requestFrame();
    // Looks at the view alone: it can be true while the overview or the margin around the view
    // still needs frames.
    this.isSharp = this.grid.isComplete(vision, scale);
    if (this.isSharp) this.moving.dropLanded();
  }

  private createLeaf(component: ComponentImplement): PaintedLeaf {
    const { findRenderer, onError } = this.options;
    const leaf = new PaintedLeaf(component, findRenderer(component)!, this.context, onError);
    if (leaf.isFloat) this.floats.add(leaf);
    return leaf;
  }

  private updateContext(context: ViewScreenContext): void {
    this.context = context;
    for (const leaf of this.leaves.values) leaf.updateContext(context);
  }

  /** False when leaves have changed places. */
  private number(): boolean {
    // Old numbers must still rise along the list. With the middle one of 0, 1, 2 removed, 0, 2
    // rises and becomes 0, 1; a swap gives 1, 0 and false.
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
    // NaN must be set before numbering: it compares as false, so a new leaf never counts as moved.
    for (const leaf of added) leaf.order = NaN;
    const isSameOrder = this.number();
    this.moving.forget(removed, isSameOrder);
    for (const leaf of removed) leaf.dispose();
    for (const leaf of removed) this.floats.delete(leaf);
    // 30 added and 11 removed make 41, over the limit of 40: all tiles start anew. So they do
    // after a change of order, since they hold the old stacking.
    if (added.length + removed.length > BULK || !isSameOrder) this.moving.reset();
    else this.moving.enliven(added);
  }

  private refreshLeaves({ updateSet, moveSet }: RenderFrame): void {
    const components = [...new Set([...updateSet, ...moveSet])];
    const changed = components.flatMap((component) => this.leaves.find(component.treeNode) ?? []);
    // A component in both sets counts as updated, so its old picture isn't carried along.
    this.moving.refresh(changed, ({ component }) => !updateSet.has(component));
  }
}
