/** The engine takes the parts of the world as one bit each. */
const AREA_BITS = [
  ['CHINA', 1],
  ['NORTH_AMERICA', 2],
  ['EUROPE', 4],
  ['ASIA', 8],
  ['JAPAN', 16],
  ['INDIA', 32],
] as const;

export const GLOBAL_AREA = 0xff_ff_ff_ff;

export const areaCodeOf = (name: unknown): number =>
  AREA_BITS.find(([area]) => area === name)?.[1] ?? GLOBAL_AREA;

export function areaNamesOf(code: number): ((typeof AREA_BITS)[number][0] | 'GLOBAL')[] {
  const names = AREA_BITS.filter(([, bit]) => code & bit).map(([area]) => area);
  return code === GLOBAL_AREA || !names.length ? ['GLOBAL'] : names;
}
