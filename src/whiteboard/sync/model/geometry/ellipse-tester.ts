import { ApplianceComponent } from '../components/appliance-component';
import { declare } from '../schema/declare';
import { overlaps } from './rectangle-testing';

/** Tests against an ellipse, which is kept as the box around it. */
export class EllipseTester extends ApplianceComponent {
  constructor(centerX: number, centerY: number, width: number, height: number) {
    super();
    this.originX = centerX - width / 2;
    this.originY = centerY - height / 2;
    this.width = width;
    this.height = height;
  }

  pointHitTest(x: number, y: number): boolean {
    const unitX = place(x, this.originX, this.width);
    const unitY = place(y, this.originY, this.height);
    return unitX * unitX + unitY * unitY <= 1;
  }

  /** Whether the rectangle and the ellipse's area share a point. */
  override rectHitTest(x: number, y: number, width: number, height: number): boolean {
    const holdsCenter = overlaps(x, x + width, this.originX + this.width / 2, this.originX + this.width / 2);
    return (
      (holdsCenter &&
        overlaps(y, y + height, this.originY + this.height / 2, this.originY + this.height / 2)) ||
      this.checkCrossVertical(x, y, y + height) ||
      this.checkCrossVertical(x + width, y, y + height) ||
      this.checkCrossHorizontal(y, x, x + width) ||
      this.checkCrossHorizontal(y + height, x, x + width)
    );
  }

  private checkCrossVertical(x: number, top: number, bottom: number): boolean {
    const at = (y: number) => place(y, this.originY, this.height);
    return this.checkCrossGeometrical(place(x, this.originX, this.width), at(top), at(bottom));
  }

  private checkCrossHorizontal(y: number, left: number, right: number): boolean {
    const at = (x: number) => place(x, this.originX, this.width);
    return this.checkCrossGeometrical(place(y, this.originY, this.height), at(left), at(right));
  }

  /** The same on the unit circle, for a segment at `distance` from its centre. */
  private checkCrossGeometrical(distance: number, from: number, to: number): boolean {
    if (Math.abs(distance) > 1) return false;
    const half = Math.sqrt(1 - distance * distance);
    return overlaps(from, to, -half, half);
  }
}

/** From -1 to 1 across the box; what has no extent is a point in its middle. */
function place(value: number, origin: number, extent: number): number {
  const offset = value - origin - extent / 2;
  if (extent > 0) return (2 * offset) / extent;
  return offset === 0 ? 0 : 2 * Math.sign(offset);
}

declare({ classId: 10, clazz: EllipseTester });
