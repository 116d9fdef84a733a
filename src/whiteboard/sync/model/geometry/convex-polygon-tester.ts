/*
 * Tells how a rectangle and a convex polygon lie to each other. Sample points of the rectangle are
 * tested first, which settles the cases where some of it is inside. If none is, edges are compared
 * for crossings, and last the polygon's own points are looked for in the rectangle. The later
 * answers hold only because the earlier steps have ruled out the rest.
 */
import type { Point } from '../../../primitives';
import { Synced } from '../../engine/index';
import { declare } from '../schema/declare';
import { RectangleTesting, RectangleTestingResult } from './rectangle-testing';
import { difference, dot, perpendicular } from './vectors';

/** Products nearer to zero than this put a crossing on the end of a segment. */
const ON_END = 0.01;

/** Pairs of neighbours; the last one closes the ring. */
const edgesOf = (points: readonly Point[]): [Point, Point][] =>
  points.map((point, i) => [point, points[(i + 1) % points.length]!]);

/** Tests against a convex polygon whose corners are given so that its inside lies to the left of each edge. */
export class ConvexPolygonTester extends Synced {
  declare points: readonly Point[];

  constructor(points: readonly Point[] = []) {
    super();
    this.points = points;
  }

  pushPoint(point: Point): void {
    // concat makes a new array, so one handed to the constructor stays as its caller left it.
    this.points = this.points.concat([point]);
  }

  pointHitTest(x: number, y: number): boolean {
    // A product of 0 means a point on the edge's line, so the border counts as inside. While there
    // are no points, the test is true everywhere.
    return edgesOf(this.points).every(
      ([from, to]) => dot(perpendicular(difference(to, from)), difference({ x, y }, from)) >= 0,
    );
  }

  rectHitTest(x: number, y: number, width: number, height: number): RectangleTestingResult {
    const rectangle = new RectangleTesting();
    const samples: boolean[] = [];
    rectangle.iterate(x, y, width, height, (...point) => samples.push(this.pointHitTest(...point)));
    if (samples.every(Boolean)) return RectangleTestingResult.IncludeRectangle;
    if (samples.some(Boolean)) return RectangleTestingResult.Cross;
    const edges = edgesOf(rectangle.allPoints(x, y, width, height));
    // Needed for a thin polygon that runs right through the rectangle and passes between the
    // samples.
    const crosses = edgesOf(this.points).some(([a, b]) =>
      edges.some(([c, d]) => this.findCrossPoint(a, b, c, d)),
    );
    if (crosses) return RectangleTestingResult.Cross;
    // No edges cross at this stage, so one point inside stands for the whole polygon.
    return this.points.some((point) => rectangle.testPoint(x, y, width, height, point.x, point.y))
      ? RectangleTestingResult.IncludeByRectangle
      : RectangleTestingResult.Disjoint;
  }

  /** Where two segments cross. */
  private findCrossPoint(a: Point, b: Point, c: Point, d: Point): Point | undefined {
    const [along, across] = [difference(b, a), difference(d, c)];
    const determinant = along.x * across.y - along.y * across.x;
    const between = difference(c, a);
    // How far along a to b the lines meet. For 0,0 to 10,0 and 4,-5 to 4,5 it is 40 / 100 = 0.4,
    // which gives the point 4, 0.
    const t = (between.x * across.y - between.y * across.x) / determinant;
    // Parallel segments have a determinant of 0, and the division gives an infinity or NaN.
    if (!Number.isFinite(t)) return undefined;
    const point = { x: a.x + along.x * t, y: a.y + along.y * t };
    return this.isCrossPointBetweenSegment(point, a, b) && this.isCrossPointBetweenSegment(point, c, d)
      ? point
      : undefined;
  }

  private isCrossPointBetweenSegment(point: Point, a: Point, b: Point): boolean {
    // A product is negative when the point lies between the two ends on that axis, and positive
    // when it lies beyond them.
    const products = [(point.x - a.x) * (point.x - b.x), (point.y - a.y) * (point.y - b.y)];
    const onEnd = products.map((product) => Math.abs(product) < ON_END);
    // Near an end on both axes, the tolerance would let in points just outside. For 0,0 to 10,0
    // the point 10.0005, 0 has an x product of about 0.005 and is refused here.
    if (onEnd.every(Boolean)) return products.every((product) => product <= 0);
    // On a level or upright segment one product is about 0, and rounding may make it slightly
    // positive; the tolerance forgives that on one axis.
    return products.every((product, i) => product <= 0 || onEnd[i]);
  }
}

declare({ classId: 9, clazz: ConvexPolygonTester });
