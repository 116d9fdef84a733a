/*
 * Keeps the box, stroke and type of a drawn shape through two phases. It starts as a box of no
 * size at the point where it was begun and can't be selected; completePainting ends that phase.
 * Colour and width are copied into fields of its own, unlike in StrokedShape, which keeps the
 * stroke as one object.
 */
import type { Color } from '../../../primitives';
import type { AbstractApplianceManager } from '../abstract-appliance-manager';
import { declare } from '../schema/declare';
import { Editable } from './editable';
import type { StrokeState } from './stroke';

/** What the shape tool draws: a triangle, a star and the like, by its type. */
export class Shape extends Editable {
  declare strokeColor: Color;
  declare strokeWidth: number;
  declare shapeType: string;
  declare protected isPainting: boolean;

  constructor(
    context: AbstractApplianceManager,
    x: number,
    y: number,
    stroke: StrokeState,
    shapeType: string,
  ) {
    super(context);
    this.originX = x;
    this.originY = y;
    this.width = 0;
    this.height = 0;
    this.strokeColor = stroke.strokeColor;
    this.strokeWidth = stroke.strokeWidth;
    this.shapeType = shapeType;
    this.isPainting = true;
  }

  override get selectable(): boolean {
    // Follows from isPainting, so an unfinished shape can't be taken while it is still being
    // drawn.
    return !this.isPainting;
  }
  override get hitTestingBoxMargin(): number {
    // Half the stroke lies on either side of the outline: a width of 6 gives a margin of 3.
    return this.strokeWidth / 2;
  }
  override get locked(): boolean {
    return false;
  }

  completePainting(): void {
    this.isPainting = false;
  }
}

declare({ classId: 28, clazz: Shape, superClass: Editable });
