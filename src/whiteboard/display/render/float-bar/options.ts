import type { Color } from '../../../primitives';

/** Those of the board's pen that can be read as text. */
const COLORS: readonly Color[] = [
  [0, 0, 0],
  [74, 74, 74],
  [155, 155, 155],
  [208, 2, 27],
  [245, 166, 35],
  [126, 211, 33],
  [0, 115, 255],
  [144, 19, 254],
];

export interface FloatBarOptions {
  /** What the menu of text colours offers. */
  readonly colors: readonly Color[];
}

/** None for a room without a float bar. */
export function standardizeFloatBarOptions(
  floatBar: boolean | Partial<FloatBarOptions> | undefined,
): FloatBarOptions | undefined {
  if (!floatBar) return undefined;
  const { colors } = floatBar === true ? ({} as Partial<FloatBarOptions>) : floatBar;
  return Object.freeze({ colors: Object.freeze([...(colors?.length ? colors : COLORS)]) });
}
