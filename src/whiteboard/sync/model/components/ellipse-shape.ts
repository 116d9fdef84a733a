/*
 * Decides whether a selection rectangle meets the line of the ellipse. Two testers share the
 * centre, one grown and one shrunk by the margin: the rectangle must reach the outer ellipse
 * without lying wholly in the inner one.
 */
import { EllipseTester } from '../geometry/ellipse-tester';
import { declare } from '../schema/declare';
import { Editable } from './editable';
import { StrokedShape } from './stroked-shape';

export class EllipseShape extends StrokedShape {
  /** The ellipse is hollow: a selection must reach its line. */
  protected override rectHitTestContent(x: number, y: number, width: number, height: number): boolean {
    const inner = this.innerEllipseTester(this.hitTestingBoxMargin);
    // An ellipse is convex, so four corners inside mean that the whole rectangle is inside.
    const isInside = [x, x + width].every((px) => [y, y + height].every((py) => inner.pointHitTest(px, py)));
    return !isInside && this.outerEllipseTester(this.hitTestingBoxMargin).rectHitTest(x, y, width, height);
  }

  private outerEllipseTester(margin: number): EllipseTester {
    const { width, height } = this;
    return new EllipseTester(width / 2, height / 2, width + 2 * margin, height + 2 * margin);
  }

  private innerEllipseTester(margin: number): EllipseTester {
    const { width, height } = this;
    // 100 by 60 with a margin of 5 leaves 90 by 50; a thick line on a small shape stops at 0.
    return new EllipseTester(
      width / 2,
      height / 2,
      Math.max(0, width - 2 * margin),
      Math.max(0, height - 2 * margin),
    );
  }
}

declare({ classId: 17, clazz: EllipseShape, superClass: Editable });
