/*
 * Turns a drag into a shape that spans the press point and the pointer. At the start of the drag
 * the subclass creates the shape, which is kept through the painting accessor and added to the
 * scene. Further moves and shift changes recompute its origin and size from beginPoint and the
 * latest position, and the end of the drag completes it and records its creation.
 */
import type { Point } from '../../../primitives';
import type { Editable } from '../components/editable';
import { strokeOf, type StrokeState } from '../components/stroke';
import type { ScenePath } from '../scenes/scene-path';
import { recordCreation } from '../undo/record';
import { Gesture, type ModelKeyEvent, type ModelMouseEvent } from './gesture';

type BoxShape = Editable & { completePainting(): void };

/** What the rectangle, the ellipse and the shape tool share: a shape dragged open from one corner. */
export abstract class BoxAppliance<S extends BoxShape> extends Gesture {
  declare protected beginPoint: Point | undefined;
  /** Keeps both sides alike. */
  declare protected isShiftPress: boolean | undefined;
  /**
   * Kept so that pressing or releasing shift can reshape the box without a new pointer event.
   */
  declare protected latestDragX: number;
  declare protected latestDragY: number;

  protected abstract get painting(): S | undefined;
  protected abstract set painting(shape: S | undefined);
  protected abstract createShape(x: number, y: number, stroke: StrokeState): S;

  override get fixedCursorInScenePoint(): undefined {
    return undefined;
  }

  override onKeyDown({ kind }: ModelKeyEvent): void {
    if (kind === 'lock') this.holdShift(true);
  }

  override onKeyUp({ kind }: ModelKeyEvent): void {
    if (kind === 'lock') this.holdShift(false);
  }

  /** The shape stays on its page; a step of undo would speak of the new one. */
  override onSceneChanged(previousPath: ScenePath): void {
    this.painting?.completePainting();
    this.painting = undefined;
    super.onSceneChanged(previousPath);
  }

  protected override onDraggingStateChanged({ x, y }: ModelMouseEvent): void {
    // Gesture clears the press before it reports the end of a drag, so isDragging is already false
    // then.
    if (!this.isDragging) return this.complete();
    this.beginPoint = { x, y };
    const shape = this.createShape(x, y, strokeOf(this.context.getMemberState()));
    this.painting = shape;
    this.context.scene.addComponent(shape);
  }

  protected override onDrag({ x, y }: ModelMouseEvent): void {
    this.latestDragX = x;
    this.latestDragY = y;
    this.refreshPaintingShape();
  }

  private holdShift(isPressed: boolean): void {
    this.isShiftPress = isPressed;
    if (this.isDragging) this.refreshPaintingShape();
  }

  private refreshPaintingShape(): void {
    const { painting, beginPoint, latestDragX, latestDragY } = this;
    if (!painting || !beginPoint) return;
    let [dx, dy] = [latestDragX - beginPoint.x, latestDragY - beginPoint.y];
    // The longer side wins and each direction keeps its sign: from (10, 10) to (40, -10), the
    // offsets 30 and -20 become 30 and -30, which gives origin (10, -20) and size 30 by 30.
    if (this.isShiftPress) {
      const side = Math.max(Math.abs(dx), Math.abs(dy));
      [dx, dy] = [dx < 0 ? -side : side, dy < 0 ? -side : side];
    }
    painting.originX = beginPoint.x + Math.min(0, dx);
    painting.originY = beginPoint.y + Math.min(0, dy);
    painting.width = Math.abs(dx);
    painting.height = Math.abs(dy);
  }

  private complete(): void {
    const { painting } = this;
    if (!painting) return;
    painting.completePainting();
    this.painting = undefined;
    recordCreation(this.context, painting);
  }
}
