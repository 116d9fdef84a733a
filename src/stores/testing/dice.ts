import { randomFrom } from '../../base/testing/random';

/** The same throws for the same seed. */
export function dice(seed: number): (sides: number) => number {
  const random = randomFrom(seed);
  return (sides) => Math.floor(random() * sides);
}
