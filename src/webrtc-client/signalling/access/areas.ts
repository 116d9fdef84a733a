import { ErrorCode, OrvanaRTCError } from '../../foundation/errors';
import { hostParameters, SdkParameters, type ServiceHosts, serviceHosts } from '../../foundation/parameters';
import { uniqueItems } from '../../foundation/lists';

/** The codes by which the access points know the areas. */
const AREA_CODES = {
  CHINA: 'CN',
  NORTH_AMERICA: 'NA',
  EUROPE: 'EU',
  ASIA: 'AS',
  JAPAN: 'JP',
  INDIA: 'IN',
  OCEANIA: 'OC',
  SOUTH_AMERICA: 'SA',
  AFRICA: 'AF',
  GLOBAL: 'GLOB',
} as const;

type CodedArea = keyof typeof AREA_CODES;
export type AreaName = CodedArea | 'OVERSEA';

/** Everywhere but China; it has no code of its own. */
const OVERSEA: CodedArea[] = ['ASIA', 'EUROPE', 'AFRICA', 'NORTH_AMERICA', 'SOUTH_AMERICA', 'OCEANIA'];

/** Geographic areas in the order in which the access points want them. */
const AREA_ORDER: AreaName[] = [
  'CHINA',
  'NORTH_AMERICA',
  'EUROPE',
  'ASIA',
  'JAPAN',
  'INDIA',
  'OCEANIA',
  'SOUTH_AMERICA',
  'AFRICA',
];

export const AREA_NAMES: readonly AreaName[] = [...AREA_ORDER, 'GLOBAL', 'OVERSEA'];

/** The areas that can be excluded as a whole, with the parts that go with them. */
const SUB_AREAS: Partial<Record<AreaName, AreaName[]>> = {
  NORTH_AMERICA: [],
  EUROPE: [],
  ASIA: ['JAPAN', 'INDIA'],
  OCEANIA: [],
  SOUTH_AMERICA: [],
  AFRICA: [],
};

/** Hosts by area, read when asked. One group of hosts serves them all. */
const AREA_SERVERS = Object.fromEntries(AREA_NAMES.map((area) => [area, serviceHosts])) as Record<
  AreaName,
  () => ServiceHosts
>;

const parentOf = (area: AreaName): AreaName | undefined =>
  (Object.keys(SUB_AREAS) as AreaName[]).find((parent) => SUB_AREAS[parent]?.includes(area));

function areasWithout(excluded: AreaName, areas: AreaName[]): AreaName[] {
  if (excluded === 'GLOBAL')
    throw new OrvanaRTCError(ErrorCode.INVALID_PARAMS, 'GLOBAL is an invalid excludedArea value');
  if (excluded === 'CHINA') return ['OVERSEA'];
  const left = (...gone: (AreaName | undefined)[]) => AREA_ORDER.filter((area) => !gone.includes(area));
  const subAreas = SUB_AREAS[excluded];
  if (subAreas) return left(excluded, ...subAreas);
  const parent = parentOf(excluded);
  return parent ? left(parent, excluded) : areas;
}

/** Only the whole world can have a part taken out of it; other lists stay as they are. */
export function resolveExcludedArea(areas: AreaName[], excludedArea: AreaName): AreaName[] {
  if (!areas.includes('GLOBAL')) return areas;
  const rest = areasWithout(excludedArea, areas);
  return uniqueItems([...AREA_ORDER.filter((area) => rest.includes(area)), ...rest]);
}

/** Limits the client to these areas: its requests go to their hosts from now on. */
export function applyAreas(areas: AreaName[]): void {
  const servers = areas.map((area) => AREA_SERVERS[area]());
  const joined = serviceHosts();
  for (const key of Object.keys(joined) as (keyof ServiceHosts)[])
    joined[key] = servers.flatMap((area) => area[key]);
  Object.assign(SdkParameters, hostParameters(joined), { AREAS: areas, CODE: '' });
}

const codesOf = (area: AreaName): string | undefined =>
  area === 'OVERSEA' ? OVERSEA.map((part) => AREA_CODES[part]).join(',') : AREA_CODES[area];

/** The areas in force as the access points want them. Without any: the whole world, from now on. */
export function getAreaCodeString(): string {
  const areas = SdkParameters.AREAS as AreaName[];
  if (!areas.length) areas.push('GLOBAL');
  return areas.reduce((text, area, at) => {
    const code = codesOf(area);
    if (!code) return text;
    return at === 0 ? code : `${text},${code}`;
  }, '');
}
