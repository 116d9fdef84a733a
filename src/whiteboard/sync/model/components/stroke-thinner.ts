import type { Point } from '../../../primitives';
import { Synced } from '../../engine/index';
import { difference, dot, length, perpendicular, unit } from '../geometry/vectors';
import { declare } from '../schema/declare';

/**
 * Thins a stream of points as it arrives. A plough is a run of points that one straight line stands
 * for: it begins at the last kept point and ends where a point would hump out of the line.
 */
export class StrokeThinner extends Synced {
  /** Points nearer than this to the one before are dropped. */
  declare widthThreshold: number;
  /** How far a point may lie beside the line that replaces it. */
  declare humpThreshold: number;
  declare protected points: readonly Point[];
  declare protected plough: readonly Point[];
  declare protected _pushedCount: number;

  constructor(widthThreshold: number, humpThreshold: number) {
    super();
    this.widthThreshold = widthThreshold;
    this.humpThreshold = humpThreshold;
    this.points = [];
    this.plough = [];
    this._pushedCount = 0;
  }

  /** Whether the stream has left its first spot. */
  get is2DGraphic(): boolean {
    return this.points.length + this.plough.length > 1;
  }
  get pushedCount(): number {
    return this._pushedCount;
  }

  /** The kept points, and the newest one. */
  displayPoints(): readonly Point[] {
    return this.points.concat(this.plough.slice(-1));
  }

  complete(): void {
    this.fillPloughPoints(this.plough.slice(-1));
  }

  pushPoint(x: number, y: number): void {
    this._pushedCount += 1;
    if (this.points.length) this.appendToPlough(x, y);
    else this.createPlough(x, y);
  }

  private createPlough(x: number, y: number): void {
    this.points = this.points.concat([{ x, y }]);
    this.plough = [];
  }

  private appendToPlough(x: number, y: number): void {
    const start = this.points.at(-1)!;
    const previous = this.plough.at(-1);
    if (length(difference({ x, y }, previous ?? start)) < this.widthThreshold) return;
    const normal = perpendicular(unit(difference({ x, y }, start)));
    const isHump = (point: Point) => Math.abs(dot(normal, difference(point, start))) > this.humpThreshold;
    if (previous && this.plough.some(isHump)) this.fillPloughPoints([previous]);
    this.plough = this.plough.concat([{ x, y }]);
  }

  /** Ends the run at the points that stay. */
  private fillPloughPoints(points: readonly Point[]): void {
    this.points = this.points.concat(points);
    this.plough = [];
  }
}

declare({ classId: 38, clazz: StrokeThinner, data: ['points', 'plough'] });
