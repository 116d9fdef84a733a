/** Brightnesses at which the curves are fixed, and what each of the three makes of them. */
const INPUTS = [0, 32, 64, 128, 192, 224, 255];
const OUTPUTS = [
  [0, 33, 76, 156, 230, 244, 255],
  [1, 35, 72, 160, 213, 234, 255],
  [0, 64, 101, 175, 233, 244, 255],
];

export const CURVE_LENGTH = 256;

/**
 * A smooth line through the points. Its slope at each is the harmonic mean of the two stretches that
 * meet there: with that a cubic never overshoots, so a brighter pixel never comes out darker.
 */
function curveThrough(outputs: number[]): Uint8Array {
  const widths = INPUTS.slice(1).map((input, i) => input - INPUTS[i]!);
  const rises = widths.map((width, i) => (outputs[i + 1]! - outputs[i]!) / width);
  const slopes = INPUTS.map(
    (_, i) => 2 / (1 / (rises[i - 1] ?? rises[i]!) + 1 / (rises[i] ?? rises[i - 1]!)),
  );
  return Uint8Array.from({ length: CURVE_LENGTH }, (_, input) => {
    const i = widths.findIndex((width, k) => input <= INPUTS[k]! + width);
    const [width, rise] = [widths[i]!, rises[i]!];
    const t = (input - INPUTS[i]!) / width;
    const bend = (1 - t) * (slopes[i]! - rise) - t * (slopes[i + 1]! - rise);
    return Math.round(outputs[i]! + width * t * (rise + (1 - t) * bend));
  });
}

/** For each contrast level the new brightness of each old one. */
export const beautyToneCurves: readonly Uint8Array[] = OUTPUTS.map(curveThrough);
