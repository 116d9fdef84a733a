interface Region {
  rtcArea: string;
  rtmArea: string;
  /** Names the region in the REST domain. */
  domainCode: string;
}

const CN: Region = { rtcArea: 'GLOBAL', rtmArea: 'GLOB', domainCode: 'cn' };
const REGIONS = new Map<string | undefined, Region>([
  ['CN', CN],
  ['AP', { rtcArea: 'ASIA', rtmArea: 'AS', domainCode: 'ap' }],
  ['EU', { rtcArea: 'EUROPE', rtmArea: 'EU', domainCode: 'eu' }],
  ['NA', { rtcArea: 'NORTH_AMERICA', rtmArea: 'NA', domainCode: 'na' }],
]);

/** Every other code, "GLOBAL" included, means the same places as "CN". */
const find = (region?: string): Region => REGIONS.get(region) ?? CN;

/** Areas of the media and the messaging service. */
export function getRegion(region?: string): Pick<Region, 'rtcArea' | 'rtmArea'> {
  const { rtcArea, rtmArea } = find(region);
  return { rtcArea, rtmArea };
}

export const getRegionDomainCode = (region?: string): string => find(region).domainCode;

export function getSDKDomain(template: string, region?: string): string {
  const domain = template.replace('%region%', getRegionDomainCode(region));
  console.log('## sdkDomain ', domain);
  return domain;
}

/** Where the whiteboard of a region lives. */
export const regionMap = { AP: 'sg', CN: 'cn-hz', EU: 'gb-lon', NA: 'us-sv' } as const;
const boardRegions = new Map<string | undefined, string>(Object.entries(regionMap));

export const boardRegionOf = (region?: string): string => boardRegions.get(region) ?? regionMap.CN;
