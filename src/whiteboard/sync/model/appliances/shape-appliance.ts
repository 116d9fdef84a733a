/*
 * Supplies the box appliance with the shape to paint. The kind is read from the member state when
 * the shape is made, so a later change of that state does not reach a shape already made here.
 */
import { Shape } from '../components/shape';
import type { StrokeState } from '../components/stroke';
import { declare } from '../schema/declare';
import { ShapeType } from './appliance-names';
import { BoxAppliance } from './box-appliance';
import { Gesture } from './gesture';

/** Draws what the member's `shapeType` says. */
export class ShapeAppliance extends BoxAppliance<Shape> {
  declare protected paintingShape: Shape | undefined;

  protected override get painting(): Shape | undefined {
    return this.paintingShape;
  }
  protected override set painting(shape: Shape | undefined) {
    this.paintingShape = shape;
  }

  protected override createShape(x: number, y: number, stroke: StrokeState): Shape {
    // The default covers a member state that has no shape type yet.
    const { shapeType = ShapeType.Triangle } = this.context.getMemberState();
    return new Shape(this.context, x, y, stroke, shapeType);
  }
}

declare({ classId: 29, clazz: ShapeAppliance, superClass: Gesture });
