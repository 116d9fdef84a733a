/*
 * Answers whether a point lies on a drawing, without a graphics engine. `hitShapesOf` traces each
 * figure once into straight pieces, and `isOnDrawing` tests points against these, so the result
 * can serve many points but has to be made anew when the drawing changes. Points count from the
 * shape's top left corner, as figures do.
 */
import type { Drawing, Figure, PathSink } from './figure';

/** Pieces that a curve is taken for: at most a pixel or two off in a stroke as wide as a hand. */
const PIECES = 8;

/**
 * The four weights add up to 1: t = 0 gives `a`, t = 1 gives `d`, and halfway they are 1/8, 3/8,
 * 3/8 and 1/8.
 */
const cubicAt = (t: number, a: number, b: number, c: number, d: number): number => {
  const s = 1 - t;
  return s * s * s * a + 3 * s * s * t * b + 3 * s * t * t * c + t * t * t * d;
};

/** A path as a line of straight pieces: x, y, x, y … */
class Outline implements PathSink {
  readonly points: number[] = [];

  /**
   * Kept like any other point, so a second `moveTo` would be joined to the path by a piece. A
   * figure has to be one unbroken path that begins with its only `moveTo`.
   */
  moveTo(x: number, y: number): void {
    this.points.push(x, y);
  }
  lineTo(x: number, y: number): void {
    this.points.push(x, y);
  }
  quadraticCurveTo(cx: number, cy: number, x: number, y: number): void {
    const [fromX, fromY] = this.end;
    // A quadratic curve is a cubic one whose controls lie two thirds of the way to its own
    // control: from 0 by 3 to 6 gives 2 and 4.
    const toward = (from: number, control: number) => from + ((control - from) * 2) / 3;
    this.bezierCurveTo(toward(fromX, cx), toward(fromY, cy), toward(x, cx), toward(y, cy), x, y);
  }
  bezierCurveTo(ax: number, ay: number, bx: number, by: number, x: number, y: number): void {
    // Read before the loop, since every push moves the end.
    const [fromX, fromY] = this.end;
    for (let i = 1; i <= PIECES; i++) {
      const t = i / PIECES;
      this.points.push(cubicAt(t, fromX, ax, bx, x), cubicAt(t, fromY, ay, by, y));
    }
  }
  closePath(): void {
    this.points.push(this.points[0]!, this.points[1]!);
  }

  private get end(): [number, number] {
    return [this.points.at(-2)!, this.points.at(-1)!];
  }
}

interface HitShape {
  figure: Figure;
  points: readonly number[];
}

const squareTo = (px: number, py: number, ax: number, ay: number, bx: number, by: number): number => {
  const [dx, dy] = [bx - ax, by - ay];
  // The `|| 1` is for a piece of no length: the share becomes 0 and the distance is that to its
  // one point. From (0, 0) to (10, 0), the point (12, 5) has share 1.2, cut to 1, and the square 4
  // + 25 = 29.
  const share = ((px - ax) * dx + (py - ay) * dy) / (dx * dx + dy * dy || 1);
  const t = share < 0 ? 0 : share > 1 ? 1 : share;
  const [x, y] = [px - ax - t * dx, py - ay - t * dy];
  return x * x + y * y;
};

function isNear(points: readonly number[], x: number, y: number, reach: number): boolean {
  const square = reach * reach;
  // Pieces overlap by one point, hence steps of two numbers. A path of a single point has no piece
  // and is never near.
  for (let i = 0; i + 3 < points.length; i += 2)
    if (squareTo(x, y, points[i]!, points[i + 1]!, points[i + 2]!, points[i + 3]!) <= square) return true;
  return false;
}

/** Counts the edges to the right of the point. */
function isInside(points: readonly number[], x: number, y: number): boolean {
  let inside = false;
  // An edge counts if just one of its ends is below `y`. That skips level edges, which would
  // divide by zero, and counts a corner shared by two edges once when the path passes through it.
  // The path has to be closed, for the gap is not bridged here.
  for (let i = 0; i + 3 < points.length; i += 2) {
    const [ax, ay, bx, by] = [points[i]!, points[i + 1]!, points[i + 2]!, points[i + 3]!];
    if (ay > y !== by > y && x < ((bx - ax) * (y - ay)) / (by - ay) + ax) inside = !inside;
  }
  return inside;
}

export function hitShapesOf({ figures }: Drawing): HitShape[] {
  return figures.map((figure) => {
    const outline = new Outline();
    figure.trace(outline);
    return { figure, points: outline.points };
  });
}

/** Whether a point lies on what is drawn, or within `reach` of it. */
export const isOnDrawing = (shapes: readonly HitShape[], x: number, y: number, reach: number): boolean =>
  shapes.some(
    ({ figure, points }) =>
      isNear(points, x, y, (figure.strokeWidth ?? 0) / 2 + reach) ||
      (figure.strokeWidth === undefined && isInside(points, x, y)),
  );
