/*
 * Draws freehand strokes along two separate paths. Pointer events arrive through the Gesture
 * callbacks, which open a CurveShape when a drag begins, push points to it and commit it when the
 * drag ends. The Bezier path is driven by direct calls instead: createBezierCurve opens a shape,
 * the tail methods change it, and completePainting or cancelPainting closes it. Each path keeps
 * its unfinished shape in its own field, which is undefined while nothing is being drawn.
 */
import type { Point } from '../../../primitives';
import type { BezierCurveRecord } from '../components/bezier-curve';
import { BezierCurveShape } from '../components/bezier-curve-shape';
import { CurveShape } from '../components/curve-shape';
import { strokeOf } from '../components/stroke';
import type { PencilOptionsRecord } from '../members/member-state';
import type { ScenePath } from '../scenes/scene-path';
import { declare } from '../schema/declare';
import { recordCreation } from '../undo/record';
import { Gesture, type ModelMouseEvent } from './gesture';

export const defaultPencilOptions: PencilOptionsRecord = {
  disableBezier: false,
  enableDrawPoint: false,
  sparseHump: 3,
  sparseWidth: 4,
};

/**
 * Two pencils: one draws a list of points from the member's pointer events, the other a chain of
 * curves that the member's own client has fitted.
 */
export class PencilAppliance extends Gesture {
  declare protected paintingCurveShape: CurveShape | undefined;
  declare protected paintingBezierCurveShape: BezierCurveShape | undefined;

  override get fixedCursorInScenePoint(): undefined {
    return undefined;
  }
  /** A stroke begins where the press did. */
  protected override get needBufferDragEvent(): boolean {
    return true;
  }

  createPencilOptions(): PencilOptionsRecord {
    return defaultPencilOptions;
  }

  createBezierCurve(point: Point): BezierCurveShape {
    // A curve that is still open is committed first; otherwise overwriting the field would leave
    // it in the scene without being completed or recorded.
    this.completePainting();
    const { context } = this;
    const shape = new BezierCurveShape(context, point, strokeOf(context.getMemberState()));
    this.paintingBezierCurveShape = shape;
    context.scene.addComponent(shape);
    return shape;
  }

  updateBezierCurveTail(curve: BezierCurveRecord, extraSteups: number): void {
    // Without an open curve this does nothing, so an update that comes after completing or
    // cancelling is ignored.
    this.paintingBezierCurveShape?.updateTail(curve, extraSteups);
  }

  splitBezierCurveTail(curves: readonly BezierCurveRecord[], extraSteups: number): void {
    this.paintingBezierCurveShape?.splitTail(curves, extraSteups);
  }

  addBezierCurveExtraSteups(): void {
    this.paintingBezierCurveShape?.addExtraSteups();
  }

  completePainting(): void {
    const shape = this.paintingBezierCurveShape;
    this.paintingBezierCurveShape = undefined;
    if (shape) this.commitCreateShape(shape);
  }

  /**
   * Unlike completePainting, this takes the shape out of the scene and records no creation.
   */
  cancelPainting(): void {
    const shape = this.paintingBezierCurveShape;
    this.paintingBezierCurveShape = undefined;
    if (shape) this.context.scene.removeComponent(shape);
  }

  /** What is drawn stays on its page; a step of undo would speak of the new one. */
  override onSceneChanged(previousPath: ScenePath): void {
    this.paintingCurveShape?.completePainting();
    this.paintingBezierCurveShape?.completePainting();
    this.paintingCurveShape = undefined;
    this.paintingBezierCurveShape = undefined;
    super.onSceneChanged(previousPath);
  }

  override onDestroy(): void {
    // Ending the press commits a pointer curve through onDraggingStateChanged; the Bezier curve
    // doesn't depend on a press and needs the separate call below.
    super.onDestroy();
    this.completePainting();
  }

  protected override onClick({ x, y }: ModelMouseEvent): void {
    // With the default options a click leaves no mark, as enableDrawPoint is false there.
    if (!this.options.enableDrawPoint) return;
    const shape = this.createCurveShape();
    this.pushPointToCurveShape(shape, x, y);
    this.commitCreateLegacyShape(shape);
  }

  /**
   * Runs at both ends of a drag. A curve still open is committed first, and at the end isDragging
   * is already false, so no new one is opened.
   */
  protected override onDraggingStateChanged({ x, y }: ModelMouseEvent): void {
    const shape = this.paintingCurveShape;
    this.paintingCurveShape = undefined;
    if (shape) this.commitCreateLegacyShape(shape);
    if (!this.isDragging) return;
    this.paintingCurveShape = this.createCurveShape();
    this.pushPointToCurveShape(this.paintingCurveShape, x, y);
  }

  protected override onDrag({ x, y }: ModelMouseEvent): void {
    if (this.paintingCurveShape) this.pushPointToCurveShape(this.paintingCurveShape, x, y);
  }

  private get options(): PencilOptionsRecord {
    return this.context.getMemberState().pencilOptions ?? defaultPencilOptions;
  }

  private createCurveShape(): CurveShape {
    const { context, options } = this;
    const shape = new CurveShape(context, { ...strokeOf(context.getMemberState()), pencilOptions: options });
    context.scene.addComponent(shape);
    return shape;
  }

  private pushPointToCurveShape(shape: CurveShape, x: number, y: number): void {
    // The options are looked up for each point, so changed sparse settings apply to the next
    // points of a curve already begun.
    shape.pushPoint(x, y, this.options.sparseWidth, this.options.sparseHump);
  }

  private commitCreateLegacyShape(shape: CurveShape): void {
    shape.completePainting();
    recordCreation(this.context, shape);
  }

  private commitCreateShape(shape: BezierCurveShape): void {
    shape.completePainting();
    recordCreation(this.context, shape);
  }
}

declare({ classId: 23, clazz: PencilAppliance, superClass: Gesture });
