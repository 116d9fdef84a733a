import type { Point } from '../../../primitives';
import { Synced } from '../../engine/index';
import { declare } from '../schema/declare';

/** How a shape lies to a rectangle. */
export enum RectangleTestingResult {
  /** The shape's outline crosses the rectangle. */
  Cross = 'cross',
  IncludeRectangle = 'includeRectangle',
  IncludeByRectangle = 'includeByRectangle',
  Disjoint = 'disjoint',
}

/** Whether two stretches of one axis share a place; their ends count. */
export const overlaps = (from: number, to: number, otherFrom: number, otherTo: number): boolean =>
  from <= otherTo && otherFrom <= to;

/** Rectangle tests; edges count as inside. */
export class RectangleTesting extends Synced {
  testPoint(originX: number, originY: number, width: number, height: number, x: number, y: number): boolean {
    return x >= originX && x <= originX + width && y >= originY && y <= originY + height;
  }

  /** The corners and the centre. */
  iterate(
    originX: number,
    originY: number,
    width: number,
    height: number,
    visit: (x: number, y: number) => void,
  ): void {
    for (const { x, y } of this.allPoints(originX, originY, width, height)) visit(x, y);
    visit(originX + width / 2, originY + height / 2);
  }

  /** The corners, in order around the rectangle. */
  allPoints(originX: number, originY: number, width: number, height: number): Point[] {
    return [
      { x: originX, y: originY },
      { x: originX + width, y: originY },
      { x: originX + width, y: originY + height },
      { x: originX, y: originY + height },
    ];
  }

  /** How the first rectangle lies to the second. */
  testRect(
    x: number,
    y: number,
    width: number,
    height: number,
    otherX: number,
    otherY: number,
    otherWidth: number,
    otherHeight: number,
  ): RectangleTestingResult {
    const touches =
      this.testSegment(x, x + width, otherX, otherX + otherWidth) &&
      this.testSegment(y, y + height, otherY, otherY + otherHeight);
    if (!touches) return RectangleTestingResult.Disjoint;
    const holds = (a: Point[], box: [number, number, number, number]) =>
      a.every((point) => this.testPoint(...box, point.x, point.y));
    if (holds(this.allPoints(otherX, otherY, otherWidth, otherHeight), [x, y, width, height]))
      return RectangleTestingResult.IncludeRectangle;
    if (holds(this.allPoints(x, y, width, height), [otherX, otherY, otherWidth, otherHeight]))
      return RectangleTestingResult.IncludeByRectangle;
    return RectangleTestingResult.Cross;
  }

  private testSegment(from: number, to: number, otherFrom: number, otherTo: number): boolean {
    return overlaps(from, to, otherFrom, otherTo);
  }
}

declare({ classId: 12, clazz: RectangleTesting });
