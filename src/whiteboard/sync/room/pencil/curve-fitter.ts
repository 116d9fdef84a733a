import type { Point } from '../../../contract';

export type Bezier = readonly [Point, Point, Point, Point];

export interface CurveFit {
  curve: Bezier;
  /** Of its first point within the fitted points; neighbours share a point. */
  beginIndex: number;
  count: number;
}

/** How often a curve that nearly fits is tried again with better places on it for its points. */
const REFINEMENTS = 4;
/** Beyond this multiple of the bound a curve can only be split. */
const NEARLY = 16;

const ORIGIN: Point = { x: 0, y: 0 };
const add = (a: Point, b: Point, factor = 1): Point => ({ x: a.x + b.x * factor, y: a.y + b.y * factor });
const minus = (a: Point, b: Point): Point => add(a, b, -1);
const dot = (a: Point, b: Point): number => a.x * b.x + a.y * b.y;
const lengthOf = (a: Point): number => Math.hypot(a.x, a.y);

const unit = (a: Point): Point => {
  const length = lengthOf(a);
  return length > 0 ? { x: a.x / length, y: a.y / length } : ORIGIN;
};

/** Weights of the four control points at t. */
const weights = (t: number): readonly [number, number, number, number] => {
  const s = 1 - t;
  return [s * s * s, 3 * s * s * t, 3 * s * t * t, t * t * t];
};

const pointAt = (curve: Bezier, t: number): Point => {
  const w = weights(t);
  return curve.reduce((sum, point, i) => add(sum, point, w[i]!), ORIGIN);
};

/** Direction from one end of the points to the first one that lies elsewhere. */
function tangentAt(points: readonly Point[], from: number, step: 1 | -1, last: number): Point {
  for (let i = from + step; step > 0 ? i <= last : i >= last; i += step) {
    const direction = minus(points[i]!, points[from]!);
    if (direction.x || direction.y) return unit(direction);
  }
  return ORIGIN;
}

/** Where on the curve each point lies, by the length of the way to it. */
function chordLengths(points: readonly Point[], begin: number, end: number): number[] {
  const lengths = [0];
  for (let i = begin + 1; i <= end; i++)
    lengths.push(lengths.at(-1)! + lengthOf(minus(points[i]!, points[i - 1]!)));
  const total = lengths.at(-1)! || 1;
  return lengths.map((length) => length / total);
}

/** One step of Newton's method toward the place on the curve that is nearest to the point. */
function refine(curve: Bezier, point: Point, t: number): number {
  const [a, b, c, d] = curve;
  const [ab, bc, cd] = [minus(b, a), minus(c, b), minus(d, c)];
  const s = 1 - t;
  const velocity = add(add(add(ORIGIN, ab, 3 * s * s), bc, 6 * s * t), cd, 3 * t * t);
  const bend = add(add(ORIGIN, minus(bc, ab), 6 * s), minus(cd, bc), 6 * t);
  const off = minus(pointAt(curve, t), point);
  const slope = dot(velocity, velocity) + dot(off, bend);
  return slope > 0 ? Math.min(Math.max(t - dot(off, velocity) / slope, 0), 1) : t;
}

/**
 * Fits digitised points with a chain of cubic curves: one curve by least squares, with given directions
 * at its ends; where it strays too far, two, that part at the worst point.
 */
export class CurveFitter {
  private readonly fits: CurveFit[] = [];

  private constructor(
    private readonly points: readonly Point[],
    /** Largest squared distance of a point from its curve. */
    private readonly bound: number,
  ) {}

  /** `direction`: of the stroke before the first point, so that no corner shows there. */
  static fit(points: readonly Point[], bound: number, direction?: Point): CurveFit[] {
    const fitter = new CurveFitter(points, bound);
    const last = points.length - 1;
    fitter.fitRange(0, last, direction ?? tangentAt(points, 0, 1, last), tangentAt(points, last, -1, 0));
    return fitter.fits;
  }

  private fitRange(begin: number, end: number, head: Point, tail: Point): void {
    let places = chordLengths(this.points, begin, end);
    let curve = this.curveOver(begin, end, places, head, tail);
    let worst = this.worstOf(begin, end, curve, places);
    for (let i = 0; i < REFINEMENTS && worst.error > this.bound && worst.error < this.bound * NEARLY; i++) {
      const before = curve;
      places = places.map((t, k) => refine(before, this.points[begin + k]!, t));
      curve = this.curveOver(begin, end, places, head, tail);
      worst = this.worstOf(begin, end, curve, places);
    }
    if (worst.error <= this.bound || end - begin < 2) {
      this.fits.push({ curve, beginIndex: begin, count: end - begin + 1 });
      return;
    }
    const { index } = worst;
    const through = unit(minus(this.points[index - 1]!, this.points[index + 1]!));
    const back = through.x || through.y ? through : tangentAt(this.points, index, -1, begin);
    this.fitRange(begin, index, head, back);
    this.fitRange(index, end, { x: -back.x, y: -back.y }, tail);
  }

  private worstOf(begin: number, end: number, curve: Bezier, places: readonly number[]) {
    const worst = { error: 0, index: (begin + end) >> 1 };
    for (let i = begin + 1; i < end; i++) {
      const off = minus(pointAt(curve, places[i - begin]!), this.points[i]!);
      const error = dot(off, off);
      if (error > worst.error) Object.assign(worst, { error, index: i });
    }
    return worst;
  }

  /** The control points lie on the two directions; least squares says how far out. */
  private curveOver(begin: number, end: number, places: readonly number[], head: Point, tail: Point): Bezier {
    const [first, last] = [this.points[begin]!, this.points[end]!];
    let [hh, ht, tt, h, t] = [0, 0, 0, 0, 0];
    places.forEach((place, i) => {
      const [w0, w1, w2, w3] = weights(place);
      const rest = minus(this.points[begin + i]!, add(add(ORIGIN, first, w0 + w1), last, w2 + w3));
      hh += w1 * w1 * dot(head, head);
      ht += w1 * w2 * dot(head, tail);
      tt += w2 * w2 * dot(tail, tail);
      h += w1 * dot(head, rest);
      t += w2 * dot(tail, rest);
    });
    const determinant = hh * tt - ht * ht;
    const chord = lengthOf(minus(last, first));
    const [toHead, toTail] = [(h * tt - t * ht) / determinant, (t * hh - h * ht) / determinant];
    const isSound = [toHead, toTail].every((way) => way > chord * 1e-6 && way < chord * 3);
    const [outHead, outTail] = isSound ? [toHead, toTail] : [chord / 3, chord / 3];
    return [first, add(first, head, outHead), add(last, tail, outTail), last];
  }
}
