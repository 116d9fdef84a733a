/*
 * Tests whether a point lies on a thick polyline, by trying a band around each segment and then a
 * circle around each node. The circles round the joins and ends, and they make a single point
 * hittable as a dot. Without points nothing is hit.
 */
import type { Point } from '../../../primitives';
import { Synced } from '../../engine/index';
import { declare } from '../schema/declare';
import { ConvexPolygonTester } from './convex-polygon-tester';
import { bandAround, difference, inCircle, isZero } from './vectors';

/** Tests along a polyline with round joins. */
export class PolylineTester extends Synced {
  declare points: readonly Point[];

  constructor(points: readonly Point[] = []) {
    super();
    this.points = points;
  }

  pushPoint(point: Point): void {
    this.points = this.points.concat([point]);
  }

  hitTest(strokeWidth: number, x: number, y: number): boolean {
    const radius = strokeWidth / 2;
    return this.hitAnySegments(radius, x, y) || this.hitAnyNodeCircles(radius, x, y);
  }

  private hitAnySegments(radius: number, x: number, y: number): boolean {
    // slice(1) shifts the index by one, so `i` is the place of the segment's beginning in points.
    return this.points.slice(1).some((end, i) => {
      const begin = this.points[i]!;
      const vector = difference(end, begin);
      // A segment without length has no direction to lay a band along; the circles of its nodes
      // cover it.
      if (isZero(vector.x) && isZero(vector.y)) return false;
      return new ConvexPolygonTester(bandAround(begin, end, radius)).pointHitTest(x, y);
    });
  }

  private hitAnyNodeCircles(radius: number, x: number, y: number): boolean {
    return this.points.some((point) => inCircle(point, radius, x, y));
  }
}

declare({ classId: 11, clazz: PolylineTester });
