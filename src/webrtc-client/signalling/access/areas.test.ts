/*
 * Checks how area lists are narrowed, turned into codes and applied to `SdkParameters`. The
 * settings are global, so they are put back after each test.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { SdkParameters } from '../../foundation/parameters';
import { type AreaName, applyAreas, getAreaCodeString, resolveExcludedArea } from './areas';

/**
 * A shallow copy: the arrays in it are the very ones in `SdkParameters`, so tests assign new
 * arrays instead of changing these.
 */
const defaults = { ...SdkParameters };
afterEach(() => {
  vi.unstubAllGlobals();
  Object.assign(SdkParameters, defaults);
});

// Excluding ASIA takes JAPAN and INDIA along, while excluding JAPAN takes its parent ASIA but
// leaves INDIA. OVERSEA has neither parts nor a parent, so the last list is merely sorted, with
// GLOBAL after the geographic areas.
test.each<[areas: AreaName[], excluded: AreaName, result: AreaName[]]>([
  [['ASIA'], 'CHINA', ['ASIA']],
  [['GLOBAL'], 'CHINA', ['OVERSEA']],
  [['GLOBAL'], 'ASIA', ['CHINA', 'NORTH_AMERICA', 'EUROPE', 'OCEANIA', 'SOUTH_AMERICA', 'AFRICA']],
  [['GLOBAL'], 'JAPAN', ['CHINA', 'NORTH_AMERICA', 'EUROPE', 'INDIA', 'OCEANIA', 'SOUTH_AMERICA', 'AFRICA']],
  [
    ['GLOBAL'],
    'EUROPE',
    'CHINA NORTH_AMERICA ASIA JAPAN INDIA OCEANIA SOUTH_AMERICA AFRICA'.split(' ') as AreaName[],
  ],
  [['GLOBAL', 'EUROPE', 'CHINA'], 'OVERSEA', ['CHINA', 'EUROPE', 'GLOBAL']],
])('%j without %s', (areas, excluded, result) => {
  expect(resolveExcludedArea(areas, excluded)).toEqual(result);
});

test('the world without itself is refused', () => {
  expect(() => resolveExcludedArea(['GLOBAL'], 'GLOBAL')).toThrow('GLOBAL is an invalid excludedArea value');
});

test('areas in force as codes', () => {
  // A fresh array, because `getAreaCodeString` pushes 'GLOBAL' into the one it finds.
  SdkParameters.AREAS = [];
  expect(getAreaCodeString()).toBe('GLOB');
  expect(SdkParameters.AREAS).toEqual(['GLOBAL']);
  SdkParameters.AREAS = ['OVERSEA', 'JAPAN'];
  expect(getAreaCodeString()).toBe('AS,EU,AF,NA,SA,OC,JP');
  SdkParameters.AREAS = ['ATLANTIS', 'JAPAN'];
  expect(getAreaCodeString()).toBe(',JP');
});

test('an area brings its hosts, as the settings name them now', () => {
  vi.stubGlobal('LOCAL_SERVICES', { host: 'class.example', port: 9000 });
  applyAreas(['CHINA', 'EUROPE']);
  // Hosts are joined per area without removing repeats, so two areas served by one host list it
  // twice.
  expect(SdkParameters).toMatchObject({
    AREAS: ['CHINA', 'EUROPE'],
    WEBCS_DOMAIN: ['class.example:9000', 'class.example:9000'],
    LOG_UPLOAD_SERVER: 'class.example:9000',
    EVENT_REPORT_DOMAIN: 'class.example',
  });
});
