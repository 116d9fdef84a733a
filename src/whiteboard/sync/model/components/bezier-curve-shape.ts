import type { Point, Size } from '../../../primitives';
import type { AbstractApplianceManager } from '../abstract-appliance-manager';
import { declare } from '../schema/declare';
import { pointBoundary, withCurve, withPoint, type Boundary } from './bezier-bounds';
import type { BezierCurveRecord } from './bezier-curve';
import { asList, endOf, listOf, recordsOf, withoutLast, type StoredCurves } from './curve-list';
import { Editable } from './editable';
import type { StrokeState } from './stroke';

/** What a renderer draws, relative to the shape's origin and in its present size. */
export interface BezierCurveDisplayer {
  headPoint: Point;
  curves: readonly BezierCurveRecord[];
  /** How long the pen has rested, in steps. The ink doesn't go by them: it always ends at the pointer. */
  extraSteups: number;
}

/** A pencil stroke: a chain of cubic curves, each beginning where the one before it ends. */
export class BezierCurveShape extends Editable {
  declare state: StrokeState;
  declare protected headPoint: Point;
  declare protected curves: StoredCurves;
  /** Of the whole stroke as it was drawn. */
  declare protected currentBoundary: Boundary;
  /** Without the last curve, which still changes. */
  declare protected fixedBoundary: Boundary;
  declare protected extraSteups: number;
  /** The size as drawn; none while drawing. */
  declare protected initializedSize: Size | undefined;
  declare protected _originX: number;
  declare protected _originY: number;
  declare protected _width: number;
  declare protected _height: number;

  constructor(context: AbstractApplianceManager, { x, y }: Point, state: StrokeState) {
    super(context);
    this.state = state;
    this.headPoint = { x, y };
    this.curves = [];
    this.extraSteups = 0;
    this.fixedBoundary = pointBoundary(this.headPoint);
    this.cover(this.fixedBoundary);
  }

  override get originX(): number {
    return this._originX;
  }
  override set originX(x: number) {
    this._originX = x;
  }
  override get originY(): number {
    return this._originY;
  }
  override set originY(y: number) {
    this._originY = y;
  }
  override get width(): number {
    return this._width;
  }
  override set width(width: number) {
    this._width = width;
  }
  override get height(): number {
    return this._height;
  }
  override set height(height: number) {
    this._height = height;
  }
  override get selectable(): boolean {
    return this.initializedSize !== undefined;
  }
  override get hitTestingBoxMargin(): number {
    return this.state.strokeWidth / 2;
  }
  override get locked(): boolean {
    return false;
  }

  /** No larger than the tip that draws it. */
  isLikePoint(): boolean {
    return Math.max(this.width, this.height) < this.hitTestingBoxMargin;
  }

  addExtraSteups(): void {
    this.extraSteups += 1;
  }

  updateTail(curve: BezierCurveRecord, extraSteups: number): void {
    this.splitTail([curve], extraSteups);
  }

  /** Only the last of the new curves changes from now on. */
  splitTail(curves: readonly BezierCurveRecord[], extraSteups: number): void {
    const tail = curves.at(-1);
    if (!tail) return;
    this.takeBack(extraSteups);
    const fixed = withoutLast(asList(this.curves));
    this.curves = fixed.concat(listOf(curves));
    let start = endOf(fixed) ?? this.headPoint;
    for (const curve of curves.slice(0, -1)) {
      this.fixedBoundary = this.receiveCurve(this.fixedBoundary, start, curve);
      start = curve.point3;
    }
    this.refreshTailCurve(start, tail);
  }

  completePainting(): void {
    this.extraSteups = 0;
    this.initializedSize = { width: this.width, height: this.height };
  }

  displayer(): BezierCurveDisplayer {
    const { left, top } = this.currentBoundary;
    const size = this.initializedSize;
    const scaleX = size ? ratio(this.width, size.width) : 1;
    const scaleY = size ? ratio(this.height, size.height) : 1;
    const place = (x: number, y: number): Point => ({ x: (x - left) * scaleX, y: (y - top) * scaleY });
    const { x, y } = this.headPoint;
    const curves = recordsOf(asList(this.curves), place);
    return { headPoint: place(x, y), curves, extraSteups: this.extraSteups };
  }

  private takeBack(extraSteups: number): void {
    this.extraSteups = Math.max(0, this.extraSteups - extraSteups);
  }

  private refreshTailCurve(start: Point, curve: BezierCurveRecord): void {
    this.cover(this.receiveCurve(this.fixedBoundary, start, curve));
  }

  private cover(boundary: Boundary): void {
    this.currentBoundary = boundary;
    this._originX = boundary.left;
    this._originY = boundary.top;
    this._width = boundary.right - boundary.left;
    this._height = boundary.bottom - boundary.top;
  }

  private receiveCurve(boundary: Boundary, start: Point, curve: BezierCurveRecord): Boundary {
    return withCurve(this.receivePoint(boundary, curve.point3), start, curve);
  }

  private receivePoint(boundary: Boundary, point: Point): Boundary {
    return withPoint(boundary, point);
  }
}

/** A straight stroke has no extent to one side. */
const ratio = (now: number, before: number): number => (before > 0 ? now / before : 1);

declare({ classId: 37, clazz: BezierCurveShape, superClass: Editable, data: ['curves'] });
