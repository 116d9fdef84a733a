/*
 * Supplies the ellipse for the drag logic of BoxAppliance, keeping the unfinished shape in a field
 * of its own behind the painting accessor. The declare call names Gesture as superclass, since
 * BoxAppliance has no declare call itself.
 */
import { EllipseShape } from '../components/ellipse-shape';
import type { StrokeState } from '../components/stroke';
import { declare } from '../schema/declare';
import { BoxAppliance } from './box-appliance';
import { Gesture } from './gesture';

export class EllipseAppliance extends BoxAppliance<EllipseShape> {
  declare protected paintingEllipseShape: EllipseShape | undefined;

  protected override get painting(): EllipseShape | undefined {
    return this.paintingEllipseShape;
  }
  protected override set painting(shape: EllipseShape | undefined) {
    this.paintingEllipseShape = shape;
  }

  protected override createShape(x: number, y: number, stroke: StrokeState): EllipseShape {
    return new EllipseShape(this.context, x, y, stroke);
  }
}

declare({ classId: 16, clazz: EllipseAppliance, superClass: Gesture });
