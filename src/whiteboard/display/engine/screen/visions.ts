/*
 * Works out which components of a scene a screen can see, and where. `visionOf` turns one
 * component and a viewer into a rectangle on the screen, with its margins, and gives nothing if
 * that lies outside. The iterate functions apply it to a node or to the whole tree and sort the
 * components into visible and hidden, and `VisionsHub` holds the visible ones by id. The hub
 * calculates nothing itself, so its visions are as old as the last binding.
 */
import type { Rectangle, Size } from '../../../primitives';
import { pointOnScreen } from '../camera/camera';
import type { CameraStateRecord } from '../camera/camera-state';
import type { Margin } from '../geometry';
import { isComponentLeaf, type ComponentImplement } from '../tree/component';
import { visitLeaves, type TreeLeafNode, type TreeNode } from '../tree/proto-tree';
import type { SceneImplement } from '../tree/scene';

/** How a screen sees a component. */
export interface Vision {
  /** In screen pixels. */
  margin: Margin;
  /**
   * The camera's scale, or 1 for a component with absolute coordinates.
   */
  scale: number;
  /** How far the screen's edge cuts into it on each side; negative where it doesn't. */
  tailor: Margin;
  /** With its margin, in scene units. */
  sceneRect: Rectangle;
  /** With its margin, in screen pixels. */
  screenRect: Rectangle;
}

type Leaf = TreeLeafNode<ComponentImplement>;

/** The components that one screen sees now. */
export class VisionsHub {
  /**
   * Runs in the order of first binding, which need not be the paint order once components have
   * come and gone.
   */
  private readonly entries = new Map<string, { leaf: Leaf; vision: Vision }>();

  includes(id: string): boolean {
    return this.entries.has(id);
  }
  leaf(id: string): Leaf | undefined {
    return this.entries.get(id)?.leaf;
  }
  vision(id: string): Vision | undefined {
    return this.entries.get(id)?.vision;
  }
  bindVision(leaf: Leaf, vision: Vision): void {
    const known = this.entries.get(leaf.id);
    // A known id keeps its leaf and its place in the order; only the vision is replaced.
    if (known) known.vision = vision;
    else this.entries.set(leaf.id, { leaf, vision });
  }
  unbindVision(id: string): boolean {
    // True if the component was in view until now, so a caller can tell a real change from none.
    return this.entries.delete(id);
  }
  forEach(visit: (leaf: Leaf, vision: Vision) => void): void {
    for (const { leaf, vision } of this.entries.values()) visit(leaf, vision);
  }
  clean(): void {
    this.entries.clear();
  }
}

/**
 * The two kinds of margin are measured in different units, so each gets its own factor before they
 * are added.
 */
const grow = (sceneMargin: Margin, sceneFactor: number, parallaxMargin: Margin, factor: number): Margin => ({
  left: sceneMargin.left * sceneFactor + parallaxMargin.left * factor,
  top: sceneMargin.top * sceneFactor + parallaxMargin.top * factor,
  right: sceneMargin.right * sceneFactor + parallaxMargin.right * factor,
  bottom: sceneMargin.bottom * sceneFactor + parallaxMargin.bottom * factor,
});

/**
 * With a scene margin of 10 and a parallax margin of 4, scale 2 gives 10 * 2 + 4 = 24 pixels.
 */
export const marginOnScreen = (component: ComponentImplement, scale: number): Margin =>
  grow(component.sceneMargin, scale, component.parallaxMargin, 1);

/**
 * The same margin in scene units: 10 + 4 / 2 = 12, which is 24 pixels at scale 2. The scale must
 * not be 0.
 */
export const marginOnScene = (component: ComponentImplement, scale: number): Margin =>
  grow(component.sceneMargin, 1, component.parallaxMargin, 1 / scale);

const withMargin = (x: number, y: number, width: number, height: number, margin: Margin): Rectangle => ({
  originX: x - margin.left,
  originY: y - margin.top,
  width: width + margin.left + margin.right,
  height: height + margin.top + margin.bottom,
});

/**
 * On a screen 800 wide, a rectangle from -30 with width 100 has left 30, as 30 pixels are cut off,
 * and right -730, as it ends 730 pixels before the edge.
 */
const cutsOf = ({ originX, originY, width, height }: Rectangle, size: Size): Margin => ({
  left: -originX,
  top: -originY,
  right: originX + width - size.width,
  bottom: originY + height - size.height,
});

/**
 * A side that cuts off the full width or height leaves nothing, and merely touching the edge
 * counts as outside. `left + right` equals the rectangle's width less the screen's, so it reaches
 * the full width only when the screen's width is 0: a screen without size sees nothing that is
 * trimmed.
 */
const isCutAway = ({ left, top, right, bottom }: Margin, { width, height }: Rectangle): boolean =>
  Math.max(left, right, left + right) >= width || Math.max(top, bottom, top + bottom) >= height;

/** Who looks at a scene. */
export interface Viewer {
  camera: CameraStateRecord;
  size: Size;
  engines: ReadonlySet<object>;
}

/** Where a screen sees a component; nothing when it doesn't. */
export function visionOf(
  component: ComponentImplement,
  { camera, size, engines }: Viewer,
): Vision | undefined {
  // Comes before the geometry and holds for untrimmed components too: what these engines have
  // nothing to show of has no vision.
  if (!component.isVisible(engines)) return undefined;
  const { originX, originY, width, height } = component;
  const isAbsolute = component.absoluteCoordinates;
  const scale = isAbsolute ? 1 : camera.scale;
  // An absolute origin already is in screen pixels, so the camera neither moves nor zooms such a
  // component.
  const origin = isAbsolute ? { x: originX, y: originY } : pointOnScreen(camera, size, originX, originY);
  const margin = marginOnScreen(component, scale);
  const screenRect = withMargin(origin.x, origin.y, width * scale, height * scale, margin);
  const tailor = cutsOf(screenRect, size);
  // Either the component or its whole kind can ask to be kept when out of view; `tailor` is still
  // calculated for it.
  const isUntrimmed = component.disableVisionTrim || component.definition.disableVisionTrim;
  if (!isUntrimmed && isCutAway(tailor, screenRect)) return undefined;
  // For an absolute component the scale is 1 and the origin is the same, so this equals
  // `screenRect`.
  const sceneRect = withMargin(originX, originY, width, height, marginOnScene(component, scale));
  return { margin, scale, tailor, sceneRect, screenRect };
}

type OnVisible = (component: ComponentImplement, vision: Vision) => void;
type OnHidden = (component: ComponentImplement) => void;

/** One component, or all of a group in paint order. */
export function iterateComponentsWithNode(
  node: TreeNode,
  viewer: Viewer,
  onVisible: OnVisible,
  onHidden?: OnHidden,
): void {
  visitLeaves(node, (leaf) => {
    // Leaves that hold something other than a component are passed over and reported as neither
    // visible nor hidden.
    if (!isComponentLeaf(leaf)) return;
    const vision = visionOf(leaf.value, viewer);
    if (vision) onVisible(leaf.value, vision);
    else onHidden?.(leaf.value);
  });
}

export function iterateComponentsWithScene(
  { tree }: SceneImplement,
  viewer: Viewer,
  onVisible: OnVisible,
  onHidden?: OnHidden,
): void {
  iterateComponentsWithNode(tree.root, viewer, onVisible, onHidden);
}

/** Puts all that is in view into a hub. */
export function initVisions(hub: VisionsHub, scene: SceneImplement, viewer: Viewer): void {
  // Only adds or renews entries. Components out of view are not taken out, so a hub that was used
  // before has to be cleaned first.
  iterateComponentsWithScene(scene, viewer, ({ treeNode }, vision) => hub.bindVision(treeNode, vision));
}
