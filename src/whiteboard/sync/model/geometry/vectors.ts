import type { Point } from '../../../primitives';

/** Coordinates nearer to zero than this count as zero. */
const TOLERANCE = 1e-6;

export const isZero = (value: number): boolean => Math.abs(value) < TOLERANCE;

export const difference = (a: Point, b: Point): Point => ({ x: a.x - b.x, y: a.y - b.y });

export const dot = (a: Point, b: Point): number => a.x * b.x + a.y * b.y;

export const perpendicular = ({ x, y }: Point): Point => ({ x: -y, y: x });

export const length = (vector: Point): number => Math.sqrt(dot(vector, vector));

/** (1, 0) for a vector without length. */
export function unit(vector: Point): Point {
  const size = length(vector);
  return size ? { x: vector.x / size, y: vector.y / size } : { x: 1, y: 0 };
}

/** `point` moved along `vector`, `factor` times. */
export const moved = (point: Point, vector: Point, factor: number): Point => ({
  x: point.x + vector.x * factor,
  y: point.y + vector.y * factor,
});

/** The band of half-width `radius` around a segment, its corners in the order of a convex polygon. */
export function bandAround(begin: Point, end: Point, radius: number): Point[] {
  const normal = perpendicular(unit(difference(end, begin)));
  return [
    moved(begin, normal, -radius),
    moved(end, normal, -radius),
    moved(end, normal, radius),
    moved(begin, normal, radius),
  ];
}

/** Whether a point lies in a circle around one of the model's own points, or on it. */
export function inCircle(center: Point, radius: number, x: number, y: number): boolean {
  const dx = x - center.x;
  const dy = y - center.y;
  return dx * dx + dy * dy <= radius * radius;
}
