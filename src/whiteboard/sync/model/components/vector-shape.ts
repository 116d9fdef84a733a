/*
 * Keeps a line as a box plus the corner it runs to. While it is drawn, setEndPoint derives both
 * from the fixed anchor and the moving end. Hit tests go the other way: they rebuild the two ends
 * from box and direction, lay a band as wide as the stroke around them and test that as a convex
 * polygon.
 */
import type { Point } from '../../../primitives';
import type { AbstractApplianceManager } from '../abstract-appliance-manager';
import { ConvexPolygonTester } from '../geometry/convex-polygon-tester';
import { RectangleTestingResult } from '../geometry/rectangle-testing';
import { bandAround } from '../geometry/vectors';
import { declare } from '../schema/declare';
import { Editable } from './editable';
import type { StrokeState } from './stroke';
import { StrokedShape } from './stroked-shape';

export enum VectorKind {
  Straight = 'straight',
  Arrow = 'arrow',
}

/** Where in its rectangle a line ends; it begins in the opposite corner. */
export enum VectorDirection {
  ToLeftTop = 'toLeftTop',
  ToRightTop = 'toRightTop',
  ToLeftBottom = 'toLeftBottom',
  toRightBottom = 'toRightBottom',
}

/**
 * Ties count as right or down: a level line drawn leftward is ToLeftBottom with height 0, and one
 * without extent is toRightBottom.
 */
function directionOf(from: Point, to: Point): VectorDirection {
  if (to.y < from.y) return to.x < from.x ? VectorDirection.ToLeftTop : VectorDirection.ToRightTop;
  return to.x < from.x ? VectorDirection.ToLeftBottom : VectorDirection.toRightBottom;
}

/** A straight line or an arrow. */
export class VectorShape extends StrokedShape {
  declare kind: VectorKind;
  /** Where the line was begun, in scene units. */
  declare protected anchorPoint: Point;
  declare protected _direction: VectorDirection;

  constructor(context: AbstractApplianceManager, anchor: Point, kind: VectorKind, state: StrokeState) {
    super(context, anchor.x, anchor.y, state);
    this.kind = kind;
    this.anchorPoint = { x: anchor.x, y: anchor.y };
    // With the end on the anchor the box has no size, and the direction is set before any drag.
    this.setEndPoint(anchor);
  }

  get direction(): VectorDirection {
    return this._direction;
  }

  setEndPoint(end: Point): void {
    const { anchorPoint: begin } = this;
    // A width can't tell which way the line runs, so the direction is stored beside it. From 50,
    // 40 to 20, 70 the origin is 20, 40, the size 30 by 30 and the direction ToLeftBottom.
    this.originX = Math.min(begin.x, end.x);
    this.originY = Math.min(begin.y, end.y);
    this.width = Math.abs(end.x - begin.x);
    this.height = Math.abs(end.y - begin.y);
    this._direction = directionOf(begin, end);
  }

  protected override rectHitTestContent(x: number, y: number, width: number, height: number): boolean {
    const band = bandAround(this.getBeginPoint(), this.getEndPoint(), this.hitTestingBoxMargin);
    const result = new ConvexPolygonTester(band).rectHitTest(x, y, width, height);
    // Touching the band is enough; the tested rectangle need not hold the whole line.
    return result !== RectangleTestingResult.Disjoint;
  }

  /** Relative to the shape's own place, as the end is. */
  private getBeginPoint(): Point {
    // Uses the box and not anchorPoint, which is in scene units, so the line follows a box that
    // was moved or resized. For the ToLeftBottom box of 30 by 30 this gives 30, 0.
    const { width, height, direction } = this;
    const isLeftward = direction === VectorDirection.ToLeftTop || direction === VectorDirection.ToLeftBottom;
    const isUpward = direction === VectorDirection.ToLeftTop || direction === VectorDirection.ToRightTop;
    return { x: isLeftward ? width : 0, y: isUpward ? height : 0 };
  }

  private getEndPoint(): Point {
    const { x, y } = this.getBeginPoint();
    // The opposite corner: a beginning at 30, 0 in a box of 30 by 30 puts the end at 0, 30.
    return { x: this.width - x, y: this.height - y };
  }
}

declare({ classId: 35, clazz: VectorShape, superClass: Editable });
