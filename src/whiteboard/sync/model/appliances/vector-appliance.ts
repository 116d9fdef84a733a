/*
 * Paints a line by dragging. The start of a drag puts a shape into the scene, the moves set its
 * end point, and the end completes it and records its creation for undo. The shape in progress
 * sits in one field, and an empty field turns moves and the end into no-ops.
 */
import type { AbstractApplianceManager } from '../abstract-appliance-manager';
import { strokeOf } from '../components/stroke';
import { VectorShape, type VectorKind } from '../components/vector-shape';
import type { ScenePath } from '../scenes/scene-path';
import { declare } from '../schema/declare';
import { recordCreation } from '../undo/record';
import { Gesture, type ModelMouseEvent } from './gesture';

/** Base of the straight line and the arrow. */
export class VectorAppliance extends Gesture {
  declare protected kind: VectorKind;
  declare protected paitingVectorShape: VectorShape | undefined;

  constructor(context: AbstractApplianceManager, kind: VectorKind) {
    super(context);
    this.kind = kind;
  }

  override get fixedCursorInScenePoint(): undefined {
    return undefined;
  }

  /** The line stays on its page; a step of undo would speak of the new one. */
  override onSceneChanged(previousPath: ScenePath): void {
    this.paitingVectorShape?.completePainting();
    // With the field empty, a drag that ends after the change of scene records nothing.
    this.paitingVectorShape = undefined;
    super.onSceneChanged(previousPath);
  }

  protected override onDraggingStateChanged({ x, y }: ModelMouseEvent): void {
    // The flag already has its new value here: false means that the drag has just ended.
    if (!this.isDragging) return this.complete();
    const { context, kind } = this;
    const shape = new VectorShape(context, { x, y }, kind, strokeOf(context.getMemberState()));
    this.paitingVectorShape = shape;
    context.scene.addComponent(shape);
  }

  protected override onDrag({ x, y }: ModelMouseEvent): void {
    this.paitingVectorShape?.setEndPoint({ x, y });
  }

  private complete(): void {
    const shape = this.paitingVectorShape;
    if (!shape) return;
    shape.completePainting();
    this.paitingVectorShape = undefined;
    recordCreation(this.context, shape);
  }
}

declare({ classId: 34, clazz: VectorAppliance, superClass: Gesture });
