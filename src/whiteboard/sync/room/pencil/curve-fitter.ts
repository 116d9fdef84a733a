import type { Point } from '../../../primitives';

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

/** Cosine between the ways back and forth from which on a turn is meant as a corner: 45 degrees. */
const CORNER = -0.7;
/** Radians from which on a single turn says nothing of how round the way beside it is. */
const ROUND = 1;
/** Nearer points than this multiple of the allowed error say nothing about a direction: hands tremble. */
const REACH = 3;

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

/** The same ends and directions, with control points that lie less far out. */
const tightened = ([a, b, c, d]: Bezier, share: number): Bezier => [
  a,
  add(a, minus(b, a), share),
  add(d, minus(c, d), share),
  d,
];

function distanceToLine(point: Point, from: Point, to: Point): number {
  const [way, off] = [minus(to, from), minus(point, from)];
  const share = Math.min(Math.max(dot(off, way) / (dot(way, way) || 1), 0), 1);
  return lengthOf(add(off, way, -share));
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
    fitter.fitRange(0, last, direction ?? fitter.endDirection(last, 0), fitter.endDirection(0, last));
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
      if (worst.error > this.bound) curve = tightened(curve, Math.sqrt(this.bound / worst.error));
      this.fits.push({ curve, beginIndex: begin, count: end - begin + 1 });
      return;
    }
    const { index } = worst;
    const back = this.directionTo(begin, index);
    const forth = this.directionTo(end, index);
    const through = unit(minus(back, forth));
    const isCorner = dot(back, forth) > CORNER;
    this.fitRange(begin, index, head, isCorner ? back : through);
    this.fitRange(index, end, isCorner ? forth : { x: -through.x, y: -through.y }, tail);
  }

  /** A quick arc is turning already in its first step: along that step, a circle would get a tip. */
  private endDirection(end: number, from: number): Point {
    const step = Math.sign(end - from);
    const [point, next, third] = [0, step, 2 * step].map((offset) => this.points[from + offset]);
    const direction = this.directionTo(end, from);
    if (!third || this.turnAt(from + step) > ROUND) return direction;
    const [a, b] = [minus(next!, point!), minus(third, next!)];
    if (Math.min(dot(a, a), dot(b, b)) < this.bound * REACH * REACH) return direction;
    const share = lengthOf(a) / (lengthOf(a) + lengthOf(b));
    return unit(add(direction, minus(direction, unit(b)), share));
  }

  /** Where the points lead from one of them, on the side of `end`. */
  private directionTo(end: number, from: number): Point {
    const step = Math.sign(end - from);
    let way = ORIGIN;
    for (let i = from; i !== end && dot(way, way) < this.bound * REACH * REACH;) {
      i += step;
      way = minus(this.points[i]!, this.points[from]!);
    }
    return unit(way);
  }

  private worstOf(begin: number, end: number, curve: Bezier, places: readonly number[]) {
    const worst = { error: 0, index: (begin + end) >> 1 };
    for (let i = begin + 1; i < end; i++) {
      const off = minus(pointAt(curve, places[i - begin]!), this.points[i]!);
      const error = dot(off, off);
      if (error > worst.error) Object.assign(worst, { error, index: i });
    }
    if (worst.error > this.bound) return worst;
    for (let i = begin; i < end; i++) {
      const error = this.bulgeAfter(i, curve, places[i - begin]!, places[i + 1 - begin]!) ** 2;
      if (error <= worst.error) continue;
      const isAtNext = i === begin || (i + 1 < end && this.turnAt(i + 1) > this.turnAt(i));
      Object.assign(worst, { error, index: isAtNext ? i + 1 : i });
    }
    return worst;
  }

  /** A quick hand leaves its points far apart: how much further than its turns explain a curve strays between two. */
  private bulgeAfter(i: number, curve: Bezier, place: number, nextPlace: number): number {
    const [from, to] = [this.points[i]!, this.points[i + 1]!];
    const length = lengthOf(minus(to, from));
    if (length * length < this.bound * REACH * REACH) return 0;
    const turn = Math.min(this.turnAt(i), this.turnAt(i + 1));
    const arch = turn < ROUND ? (length * turn) / 8 : 0;
    const between = [0.25, 0.5, 0.75].map((share) => pointAt(curve, place + (nextPlace - place) * share));
    return Math.max(0, ...between.map((point) => distanceToLine(point, from, to) - arch));
  }

  /** In radians; nothing is known of it at the two ends. */
  private turnAt(i: number): number {
    const [before, point, after] = [this.points[i - 1], this.points[i]!, this.points[i + 1]];
    if (!before || !after) return Infinity;
    const [a, b] = [minus(point, before), minus(after, point)];
    return Math.abs(Math.atan2(a.x * b.y - a.y * b.x, dot(a, b)));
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
    // Further out than the chord is long, the curve could throw a spur between two points.
    const isSound = [toHead, toTail].every((way) => way > chord * 1e-6 && way < chord);
    const [outHead, outTail] = isSound ? [toHead, toTail] : [chord / 3, chord / 3];
    return [first, add(first, head, outHead), add(last, tail, outTail), last];
  }
}
