/** The loudest that a tile's meter shows in a page. */
const FULL_METER = 0.8;
const FULL_NATIVE_LEVEL = 255;

const twoDecimals = (value: number): number => Math.round(value * 100) / 100;

/** The desktop engine's levels run from 0 to 255. */
export const fixNativeVolume = (level: number): number => Math.max(twoDecimals(level / FULL_NATIVE_LEVEL), 0);

/** A page gets levels up to 100, and fractions from a soft voice: those are shown ten times as loud. */
export const fixWebVolume = (level: number): number =>
  Math.min(level > 0.01 && level < 1 ? 10 * level : twoDecimals(level / 100), FULL_METER);
