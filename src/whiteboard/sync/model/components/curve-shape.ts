/*
 * Holds a pencil stroke as points and keeps its box fitted to them. While drawing, scene points
 * pass through a thinner and the box is computed anew after each push. Completing stores the
 * points relative to the origin and drops the thinner; from then on a resize leaves the points
 * alone and shows as a scale.
 */
import type { Point } from '../../../primitives';
import type { AbstractApplianceManager } from '../abstract-appliance-manager';
import { declare } from '../schema/declare';
import { pointBoundary, withPoint } from './bezier-bounds';
import { Editable } from './editable';
import type { PencilState } from './stroke';
import { StrokedShape } from './stroked-shape';
import { StrokeThinner } from './stroke-thinner';

/** A stroke of the point-list pencil. */
export class CurveShape extends StrokedShape {
  declare state: PencilState;
  declare protected _width: number;
  declare protected _height: number;
  declare protected initializedWidth: number;
  declare protected initializedHeight: number;
  /** Relative to the origin, in the size as drawn; none while drawing. */
  declare protected points: readonly Point[];
  /** Scene points as they come in while drawing. */
  declare protected sparsePoints: StrokeThinner | undefined;

  constructor(context: AbstractApplianceManager, state: PencilState) {
    super(context, 0, 0, state);
    this.points = [];
    // Gives the box a size before there is a point; the first push replaces it, so the zero point
    // does not stay in the box.
    this.cover([{ x: 0, y: 0 }]);
  }

  override get width(): number {
    return this._width;
  }
  /**
   * Leaves initializedWidth as it is, since the difference between the two is the scale.
   */
  override set width(width: number) {
    this._width = width;
  }
  override get height(): number {
    return this._height;
  }
  override set height(height: number) {
    this._height = height;
  }

  pushPoint(x: number, y: number, sparseWidth: number, sparseHump: number): void {
    // The thinning values count with the first point of a stroke; those passed later have no
    // effect.
    this.sparsePoints ??= new StrokeThinner(sparseWidth, sparseHump);
    this.sparsePoints.pushPoint(x, y);
    this.cover(this.sparsePoints.displayPoints());
  }

  override completePainting(): void {
    this.sparsePoints?.complete();
    // Must come before the thinner is dropped, as its points are the source here.
    this.points = this.displayPoints();
    this.sparsePoints = undefined;
    super.completePainting();
  }

  /** Relative to the origin, in the present size. */
  displayPoints(): readonly Point[] {
    if (this.sparsePoints)
      return this.sparsePoints
        .displayPoints()
        .map(({ x, y }) => ({ x: x - this.originX, y: y - this.originY }));
    // Drawn 100 wide and now 150, a point at x = 40 shows at 60. A stroke without width falls back
    // to its present width, or to 1, which avoids a division by zero.
    const scaleX = this.width / (this.initializedWidth || this.width || 1);
    const scaleY = this.height / (this.initializedHeight || this.height || 1);
    return this.points.map(({ x, y }) => ({ x: x * scaleX, y: y * scaleY }));
  }

  enableBezier(): boolean {
    return !this.state.pencilOptions?.disableBezier;
  }

  private cover(points: readonly Point[]): void {
    // Needs at least one point.
    const { left, top, right, bottom } = points.reduce(withPoint, pointBoundary(points[0]!));
    this.originX = left;
    this.originY = top;
    this._width = this.initializedWidth = right - left;
    this._height = this.initializedHeight = bottom - top;
  }
}

declare({ classId: 22, clazz: CurveShape, superClass: Editable, data: ['points'] });
