/*
 * Keeps a box around a member's selected components and turns drags of its handles into new
 * positions and sizes for them. A refresh measures the box and stores each component's place as
 * fractions of it. tryToStartEdit then notes the pointer and the starting box, and dragToPoint
 * derives a new box from that start and writes the components back through their fractions.
 * completeEdit ends the drag and measures again. Undo is separate: the caller hands the earlier
 * placements to commitUpdateRectangle.
 */
import type { Point, Rectangle } from '../../../primitives';
import type { AbstractApplianceManager } from '../abstract-appliance-manager';
import { ApplianceComponent } from '../components/appliance-component';
import type { Editable } from '../components/editable';
import { ImageShape } from '../components/image-shape';
import { shellOf } from '../components/scene-node';
import { TextareaShape } from '../components/textarea-shape';
import { declare } from '../schema/declare';
import { recordRectangles, rectangleOf, type PlacedComponent } from './placed-component';

/** A handle by its corner or edge: left, top, right, bottom. */
export type OperationPoint = 'LT' | 'RT' | 'LB' | 'RB' | 'T' | 'R' | 'B' | 'L';

const OPERATION_POINTS: readonly string[] = ['LT', 'RT', 'LB', 'RB', 'T', 'R', 'B', 'L'];

/** Scene units: what has been squeezed to nothing could never be caught again. */
const SMALLEST_SIDE = 1;

interface DraggingContext {
  /** Handle that is held; the screen's cursor follows it. */
  target: OperationPoint;
  /**
   * Pointer position and box as the drag began. Later points are measured against these, so steps
   * don't add up errors.
   */
  begin: Point;
  rectangle: Rectangle;
}

/** A component with its place in the box, from 0 to 1 across it. */
interface ComponentNode {
  component: Editable;
  place: Rectangle;
}

/**
 * One component that may stretch freely is enough to free the whole selection, since the box asks
 * this of all of them.
 */
const isUniform = (component: Editable): boolean =>
  component instanceof TextareaShape || (component instanceof ImageShape && component.uniformScale);

/** The box around what one member has selected. Its handles resize everything in it together. */
export class EditorRectangleSpace extends ApplianceComponent {
  /** Member number. */
  declare belongsToUserId: number;
  declare isShiftPress: boolean;
  /**
   * Undefined between drags; dragToPoint then does nothing.
   */
  declare draggingContext: DraggingContext | undefined;
  declare context: AbstractApplianceManager;
  declare protected rectangle: Rectangle;
  declare protected rectangleWithHitMargin: Rectangle;
  /** Scene point of the held handle. */
  declare operatePoint: Point | undefined;
  declare protected _isLocked: boolean;
  declare protected isOnlyHasUniformScaleShape: boolean;
  /**
   * Rebuilt by a refresh but not during a drag, so a component squeezed small gets its proportions
   * back when the box grows again.
   */
  declare protected includeComponentNodes: readonly ComponentNode[];

  constructor(context: AbstractApplianceManager, memberId: number, components: readonly Editable[]) {
    super();
    this.context = context;
    this.belongsToUserId = memberId;
    this.isShiftPress = false;
    this.refreshWithIncludesComponents(components);
  }

  /** A member that holds something locked can't change any of it. */
  get isLocked(): boolean {
    return this._isLocked;
  }
  /**
   * Read back from the gap between the two boxes, which is the largest margin among the
   * components.
   */
  override get hitTestingBoxMargin(): number {
    return this.rectangle.originX - this.rectangleWithHitMargin.originX;
  }
  override get originX(): number {
    return this.rectangle.originX;
  }
  override get originY(): number {
    return this.rectangle.originY;
  }
  override get width(): number {
    return this.rectangle.width;
  }
  override get height(): number {
    return this.rectangle.height;
  }
  get isUniformScale(): boolean {
    return this.isOnlyHasUniformScaleShape;
  }
  get includeComponents(): readonly Editable[] {
    return this.includeComponentNodes.map((node) => node.component);
  }

  /** False when no handle of this box lies under the pointer. */
  tryToStartEdit(x: number, y: number, targetsMap: Readonly<Record<string, string>> = {}): boolean {
    // The map is keyed by box identifier, so a handle of another member's box doesn't start a drag
    // here.
    const target = this.findOperationPointWithTargetId(targetsMap[this.identifier]);
    if (!target || this.isLocked) return false;
    this.draggingContext = { target, begin: { x, y }, rectangle: this.rectangle };
    this.operatePoint = { x, y };
    return true;
  }

  /** Whether the pointer lies on the box, inside or on a handle. */
  hitTest(x: number, y: number, targetsMap: Readonly<Record<string, string>> = {}): boolean {
    const { originX, originY, width, height } = this.rectangleWithHitMargin;
    const isInside = x >= originX && y >= originY && x <= originX + width && y <= originY + height;
    return isInside || this.findOperationPointWithTargetId(targetsMap[this.identifier]) !== undefined;
  }

  dragToPoint(x: number, y: number): void {
    if (!this.draggingContext) return;
    this.operatePoint = { x, y };
    this.updateRectangleWithDraggingTargetPoint(this.findDraggingTargetPoint(x, y));
    this.refreshIncludesComponentsPositionAndSize();
  }

  completeEdit(): void {
    this.draggingContext = undefined;
    this.operatePoint = undefined;
    this.refreshRectangleByIncludesComponents();
  }

  /** One undoable step for what has changed since. */
  commitUpdateRectangle(before: readonly PlacedComponent[]): void {
    recordRectangles(this.context, before);
  }

  refreshRectangleByIncludesComponents(): void {
    this.refreshWithIncludesComponents(this.includeComponents);
  }

  /**
   * Where shellOf finds no box, an empty one at the origin stands in. An empty list counts as
   * unlocked and uniform.
   */
  refreshWithIncludesComponents(components: readonly Editable[]): void {
    const box = shellOf(components) ?? { originX: 0, originY: 0, width: 0, height: 0 };
    this.rectangle = box;
    this._isLocked = this.findLockedComponent(components) !== undefined;
    this.isOnlyHasUniformScaleShape = components.every(isUniform);
    this.includeComponentNodes = components.map((component) => ({
      component,
      place: placeIn(box, component),
    }));
    // Has to come last, as it reads both the new rectangle and the new nodes.
    this.refreshRectangleWithHitMargin();
  }

  private findOperationPointWithTargetId(target: string | undefined): OperationPoint | undefined {
    return target !== undefined && OPERATION_POINTS.includes(target) ? (target as OperationPoint) : undefined;
  }

  /** How far the held handle has gone from where it was. */
  private findDraggingTargetPoint(x: number, y: number): Point {
    const { begin } = this.draggingContext!;
    return { x: x - begin.x, y: y - begin.y };
  }

  /** The opposite corner or edge stays where it is. */
  private updateRectangleWithDraggingTargetPoint({ x, y }: Point): void {
    const { target, rectangle: start } = this.draggingContext!;
    const [isLeft, isTop] = [target.includes('L'), target.includes('T')];
    // An edge handle leaves the other axis at 0: "T" changes only the height. Left and top handles
    // grow the box when they move in the negative direction, hence the minus.
    const growX = isLeft ? -x : target.includes('R') ? x : 0;
    const growY = isTop ? -y : target.includes('B') ? y : 0;
    // A handle dragged past the opposite side stops at the smallest side; the box never flips
    // over.
    let width = Math.max(SMALLEST_SIDE, start.width + growX);
    let height = Math.max(SMALLEST_SIDE, start.height + growY);
    // A box with a zero side, such as one around a flat line, has no ratio to keep and would
    // divide by zero, so it resizes freely.
    if (this.isEnableProportionalScaling(target) && start.width > 0 && start.height > 0) {
      // The larger scale wins: a 100 by 50 box dragged by 20 and 30 wants 1.2 and 1.6, and becomes
      // 160 by 80.
      const scale = Math.max(width / start.width, height / start.height);
      [width, height] = [start.width * scale, start.height * scale];
    }
    // Replaces the rectangle instead of changing it, so the starting box of the drag stays intact.
    // Pulling the left side of a 100 wide box at 0 by 10 gives width 90 and originX 10, with the
    // right side still at 100.
    this.rectangle = {
      originX: isLeft ? start.originX + start.width - width : start.originX,
      originY: isTop ? start.originY + start.height - height : start.originY,
      width,
      height,
    };
  }

  private refreshIncludesComponentsPositionAndSize(): void {
    const { originX, originY, width, height } = this.rectangle;
    for (const { component, place } of this.includeComponentNodes) {
      // With the box at 10 and 200 wide, a place of 0.25 and width 0.5 puts the component at 60,
      // 100 wide.
      component.originX = originX + place.originX * width;
      component.originY = originY + place.originY * height;
      component.width = place.width * width;
      component.height = place.height * height;
      // These may settle on a size other than the one just given. The box follows the pointer
      // regardless until completeEdit measures them.
      if (component instanceof TextareaShape || component instanceof ImageShape)
        component.adjustToKeepUniformScale();
    }
    this.refreshRectangleWithHitMargin();
  }

  private findLockedComponent(components: readonly Editable[]): Editable | undefined {
    return components.find((component) => component.locked);
  }

  private refreshRectangleWithHitMargin(): void {
    const { originX, originY, width, height } = this.rectangle;
    // The widest margin applies on all four sides, so the outer box grows by twice that in each
    // direction.
    const margin = this.includeComponentNodes.reduce(
      (most, { component }) => Math.max(most, component.hitTestingBoxMargin),
      0,
    );
    this.rectangleWithHitMargin = {
      originX: originX - margin,
      originY: originY - margin,
      width: width + 2 * margin,
      height: height + 2 * margin,
    };
  }

  /**
   * Two letters mean a corner. Edge handles stretch a single axis, even with shift held or a
   * uniform selection.
   */
  private isEnableProportionalScaling(target: OperationPoint): boolean {
    return target.length === 2 && (this.isShiftPress || this.isUniformScale);
  }
}

function placeIn(box: Rectangle, component: Editable): Rectangle {
  const { originX, originY, width, height } = rectangleOf(component);
  // In a box without width each place becomes 0 instead of NaN, so a vertical line stays a line
  // however wide the box is dragged.
  const [scaleX, scaleY] = [box.width || 1, box.height || 1];
  return {
    originX: (originX - box.originX) / scaleX,
    originY: (originY - box.originY) / scaleY,
    width: width / scaleX,
    height: height / scaleY,
  };
}

declare({ classId: 15, clazz: EditorRectangleSpace, superClass: ApplianceComponent });
