import type { Point } from '../../../../primitives';

/** One stroke of a hand: where the tip is at each share of its time. Pixels from the letter's corner. */
export interface Motion {
  ms: number;
  at(share: number): Point;
}

const TURN = 2 * Math.PI;

/** A hand sets out and arrives slowly. */
const eased = (t: number): number => t * t * (3 - 2 * t);

/** Straight lines with a corner between each two. */
const through = (ms: number, ...corners: [x: number, y: number][]): Motion => ({
  ms,
  at(share) {
    const place = share * (corners.length - 1);
    const i = Math.min(Math.floor(place), corners.length - 2);
    const [[x, y], [toX, toY], t] = [corners[i]!, corners[i + 1]!, eased(place - i)];
    return { x: x + (toX - x) * t, y: y + (toY - y) * t };
  },
});

const circle = (ms: number, radius: number): Motion => ({
  ms,
  at: (t) => ({ x: radius * (1 + Math.sin(-TURN * t)), y: radius * (1 - Math.cos(TURN * t)) }),
});

/** Joined letters, as "eee" or "lll". */
const loops = (ms: number, count: number, height: number): Motion => ({
  ms,
  at: (t) => ({
    x: 11 * count * t + 5 * Math.sin(TURN * count * t),
    y: (height / 2) * (1 + Math.cos(TURN * count * t)),
  }),
});

export const HANDWRITING = {
  dot: through(0, [10, 10], [10, 10]),
  flick: through(8, [0, 30], [40, 0]),
  tick: through(100, [0, 25], [14, 45], [60, 0]),
  'quick circle': circle(250, 28),
  'small o': circle(200, 6),
  'small e': loops(700, 4, 14),
  'small l': loops(600, 3, 36),
  'small w': through(330, [0, 0], [5, 14], [10, 2], [15, 14], [20, 0]),
  'small s': { ms: 250, at: (t) => ({ x: 6 - 6 * Math.sin(TURN * (1.3 * t - 0.15)), y: 18 * eased(t) }) },
  four: through(300, [18, 0], [0, 24], [26, 24]),
} satisfies Record<string, Motion>;

/** What a device tells of a motion, so many times a second. */
export function sampled({ ms, at }: Motion, hertz: number): Point[] {
  const steps = Math.ceil((ms * hertz) / 1000);
  return Array.from({ length: steps + 1 }, (_, i) => at(i / (steps || 1)));
}

/** How far a point is from the line through others. */
export function distanceTo(line: readonly Point[], { x, y }: Point): number {
  const distances = line.map((from, i) => {
    const to = line[i + 1] ?? from;
    const [dx, dy] = [to.x - from.x, to.y - from.y];
    const t = Math.max(0, Math.min(1, ((x - from.x) * dx + (y - from.y) * dy) / (dx * dx + dy * dy || 1)));
    return Math.hypot(x - from.x - t * dx, y - from.y - t * dy);
  });
  return Math.min(...distances);
}
