import type { Point } from '../../../primitives';
import { Synced } from '../../engine/index';
import { declare } from '../schema/declare';
import { difference, dot, inCircle, moved } from './vectors';

/** Tests against the drop between two circles: each end is a centre, and the radius runs from one to the other. */
export class VectorTester extends Synced {
  declare beginVector: Point & { radius: number };
  declare endVector: Point & { radius: number };

  constructor(begin: Point & { radius: number }, end: Point & { radius: number }) {
    super();
    this.beginVector = begin;
    this.endVector = end;
  }

  hitTest(x: number, y: number): boolean {
    const { beginVector: begin, endVector: end } = this;
    const along = difference(end, begin);
    const share = dot(difference({ x, y }, begin), along) / (dot(along, along) || 1);
    const t = Math.min(1, Math.max(0, share));
    return inCircle(moved(begin, along, t), begin.radius + this.radiusIncrement(t, 1), x, y);
  }

  /** How much the radius has grown at `part` of `whole`. */
  private radiusIncrement(part: number, whole: number): number {
    return ((this.endVector.radius - this.beginVector.radius) * part) / whole;
  }
}

declare({ classId: 13, clazz: VectorTester });
