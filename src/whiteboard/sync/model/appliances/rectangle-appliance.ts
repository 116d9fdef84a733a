/*
 * Supplies the rectangle for the drag logic of BoxAppliance, keeping the unfinished shape in a
 * field of its own behind the painting accessor. As BoxAppliance has no declare call itself, the
 * one here names Gesture as superclass.
 */
import { RectangleShape } from '../components/rectangle-shape';
import type { StrokeState } from '../components/stroke';
import { declare } from '../schema/declare';
import { BoxAppliance } from './box-appliance';
import { Gesture } from './gesture';

export class RectangleAppliance extends BoxAppliance<RectangleShape> {
  declare protected paintingRectangleShape: RectangleShape | undefined;

  protected override get painting(): RectangleShape | undefined {
    return this.paintingRectangleShape;
  }
  protected override set painting(shape: RectangleShape | undefined) {
    this.paintingRectangleShape = shape;
  }

  protected override createShape(x: number, y: number, stroke: StrokeState): RectangleShape {
    return new RectangleShape(this.context, x, y, stroke);
  }
}

declare({ classId: 24, clazz: RectangleAppliance, superClass: Gesture });
