/** Scores from which on the next worse quality holds, beginning with 2. */
const LIMITS = [0.1, 0.17, 0.36, 0.59];

/** 1 best to 5 worst. */
export const qualityOf = (score: number): number => 1 + LIMITS.filter((limit) => score >= limit).length;

/** The mean of those that are there; 0 stands for none. */
export function meanOf(...values: (number | null | undefined)[]): number {
  const known = values.filter((value) => !!value) as number[];
  return known.length ? known.reduce((sum, value) => sum + value, 0) / known.length : 0;
}
