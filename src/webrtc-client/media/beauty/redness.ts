const radians = (degrees: number): number => (degrees / 180) * Math.PI;

/** How much of its way to the axis a hue goes at full redness. */
const FULL_TURN = 0.8;
/** From this level on the axis itself moves towards red, by up to `AXIS_SHIFT` degrees. */
const STRONG = 0.8;
const AXIS_SHIFT = 4;

/**
 * The uniforms that redden skin. A hue is an angle in the plane of Cb and Cr, where red lies at 109°
 * and yellow at 171°. Hues of the core ("hc") turn towards the axis; between core and edge ("he") the
 * turn fades out, so that no seam shows where skin ends.
 */
export function rednessFigures(level: number) {
  const redness = Math.min(1, Math.max(0, level));
  const turn = FULL_TURN * redness;
  const shift = redness < STRONG ? 0 : AXIS_SHIFT * redness;
  const [edgeMin, coreMin, axis, coreMax, edgeMax] = [115 - shift, 116 - shift, 117 - shift, 173, 175];
  return {
    skin_he_min: radians(edgeMin),
    skin_hc_min: radians(coreMin),
    skin_hc_axis: radians(axis),
    skin_hc_max: radians(coreMax),
    skin_he_max: radians(edgeMax),
    facts_rotate_c: turn,
    facts_rotate_le: (turn * (axis - coreMin)) / (coreMin - edgeMin),
    facts_rotate_ge: (turn * (coreMax - axis)) / (edgeMax - coreMax),
  };
}
