/*
 * Hit-tests a hollow rectangle by asking whether the tested box reaches past the area left inside
 * the stroke.
 */
import type { Rectangle } from '../../../primitives';
import { declare } from '../schema/declare';
import { Editable } from './editable';
import { StrokedShape } from './stroked-shape';

export class RectangleShape extends StrokedShape {
  /** The rectangle is hollow: a selection inside it takes nothing. */
  protected override rectHitTestContent(x: number, y: number, width: number, height: number): boolean {
    const inner = this.innerRectangleTester(this.hitTestingBoxMargin);
    const [right, bottom] = [inner.originX + inner.width, inner.originY + inner.height];
    // At 100 by 50 with a stroke of 4, the inside spans 2 to 98 and 2 to 48: a box of size 20 at
    // 10, 10 gives false, one at 0, 10 gives true.
    return x < inner.originX || y < inner.originY || x + width > right || y + height > bottom;
  }

  /** Relative to the shape's own place. */
  private innerRectangleTester(margin: number): Rectangle {
    // A side shorter than twice the margin gives a negative extent; no box fits inside then, and
    // the whole shape can be hit.
    return {
      originX: margin,
      originY: margin,
      width: this.width - 2 * margin,
      height: this.height - 2 * margin,
    };
  }
}

declare({ classId: 25, clazz: RectangleShape, superClass: Editable });
