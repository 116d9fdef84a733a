import { between, mix } from './curve';
import type { Point } from './values';

/** Straight pieces for one curve: enough that no corner shows across a whole slide. */
const CURVE_PIECES = 32;

/** The points that one use of a command takes. */
const POINTS: Record<string, number> = { m: 1, l: 1, c: 3 };

/**
 * The place on a path such as "M 0 0 L .25 0 E" after a share of its length. Its numbers are shares
 * of the slide's width and height, so `aspect` (width to height) is needed for an even speed.
 */
export function parseMotionPath(path: string, aspect: number): ((share: number) => Point) | undefined {
  let length = 0;
  const stops = flatten(path).map((point, index, points) => {
    const [x, y] = points[index - 1] ?? point;
    length += Math.hypot((point[0] - x) * aspect, point[1] - y);
    return { at: length, point };
  });
  if (stops.length === 0 || !Number.isFinite(length)) return undefined;
  return (share) => {
    const [from, to, part] = between(stops, share * length);
    return towards(from.point, to.point, part);
  };
}

function flatten(path: string): Point[] {
  const points: Point[] = [];
  // An "E" ends the path, but the one in "4.1E-7" belongs to its number.
  for (const [, command = '', rest = ''] of path.matchAll(/([mlcz])([^mlcz]*)/gi)) {
    const numbers = (rest.match(/[-+]?(?:\d+\.?\d*|\.\d+)(?:e[-+]?\d+)?/gi) ?? []).map(Number);
    const count = POINTS[command.toLowerCase()];
    if (!count) points.push(...points.slice(0, 1));
    else
      for (let at = 0; at + 2 * count <= numbers.length; at += 2 * count)
        points.push(...piece(command, numbers.slice(at, at + 2 * count), points.at(-1) ?? [0, 0]));
  }
  return points;
}

function piece(command: string, numbers: number[], start: Point): Point[] {
  const [x, y] = command === command.toLowerCase() ? start : [0, 0];
  const point = (index: number): Point => [x + numbers[2 * index]!, y + numbers[2 * index + 1]!];
  if (numbers.length === 2) return [point(0)];
  const controls = [start, point(0), point(1), point(2)];
  return Array.from({ length: CURVE_PIECES }, (_, n) => onCurve(controls, (n + 1) / CURVE_PIECES));
}

function onCurve(controls: Point[], share: number): Point {
  if (controls.length === 1) return controls[0]!;
  const fewer = controls.slice(1).map((next, index) => towards(controls[index]!, next, share));
  return onCurve(fewer, share);
}

const towards = (from: Point, to: Point, share: number): Point => [
  mix(from[0], to[0], share),
  mix(from[1], to[1], share),
];
