/** From the share of the time that has gone to the share of the way, both 0 to 1. */
export type Curve = (share: number) => number;

export const mix = (from: number, to: number, share: number) => from + (to - from) * share;

/**
 * Speeds up evenly for the share `accel` of the time and slows down for the last share `decel`.
 * `filter` is a curve of the deck's own, applied after that: "0,0; .5,1; 1,1".
 */
export function createCurve(accel = 0, decel = 0, filter = ''): Curve {
  const sum = Math.max(1, accel + decel);
  const eased = ease(accel / sum, decel / sum);
  const points = pointsOf(filter);
  return points.length < 2 ? eased : (share) => along(points, eased(share));
}

function ease(accel: number, decel: number): Curve {
  const top = 1 / (1 - accel / 2 - decel / 2);
  return (share) => {
    if (share >= 1) return 1;
    if (share < accel) return (top * share ** 2) / (2 * accel);
    if (share > 1 - decel) return 1 - (top * (1 - share) ** 2) / (2 * decel);
    return top * (share - accel / 2);
  };
}

interface Stop {
  at: number;
  value: number;
}

const pointsOf = (filter: string): Stop[] =>
  filter
    .split(';')
    .map((pair) => pair.split(',').map(parseFloat))
    .map(([at = NaN, value = NaN]) => ({ at, value }))
    .filter(({ at, value }) => Number.isFinite(at + value));

function along(points: Stop[], at: number): number {
  const [from, to, share] = between(points, at);
  return mix(from.value, to.value, share);
}

/** The two neighbours of `at` in a rising list that isn't empty, and how far it is from the first. */
export function between<T extends { at: number }>(stops: readonly T[], at: number): [T, T, number] {
  const next = stops.findIndex((stop) => stop.at > at);
  const to = stops.at(next)!;
  const from = next > 0 ? stops[next - 1]! : to;
  return [from, to, from === to ? 0 : (at - from.at) / (to.at - from.at)];
}
