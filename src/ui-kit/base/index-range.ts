/** 0, 1, … up to below `n`. Nothing for what isn't above 0; a fraction counts as its whole part. */
export const indexRange = (n: number): number[] => Array.from({ length: n }, (_, index) => index);
