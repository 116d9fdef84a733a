interface Growth {
  first: number;
  longest: number;
}

/**
 * Ms to wait after so many failures: twice as long each time. Chance takes up to half of it away, so that
 * a whole class doesn't ask in step.
 */
export function growingPause(failures: number, { first, longest }: Growth): number {
  const whole = Math.min(first * 2 ** (failures - 1), longest);
  return whole * (1 - Math.random() / 2);
}
