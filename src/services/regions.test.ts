/*
 * Checks that a region's code picks its media area, REST domain and board, and that unknown codes
 * get those of CN.
 */
import { expect, test, vi } from 'vitest';
import { boardRegionOf, getRegion, getSDKDomain } from './regions';

// Lookup is exact, so lower-case `ap` is unknown.
test.each([
  ['EU', 'EUROPE', 'h/eu/%region%', 'gb-lon'],
  ['GLOBAL', 'GLOBAL', 'h/cn/%region%', 'cn-hz'],
  ['ap', 'GLOBAL', 'h/cn/%region%', 'cn-hz'],
  [undefined, 'GLOBAL', 'h/cn/%region%', 'cn-hz'],
])('region %s', (region, rtcArea, domain, board) => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  expect(getRegion(region).rtcArea).toBe(rtcArea);
  // Only the first marker is replaced; the second stays.
  expect(getSDKDomain('h/%region%/%region%', region)).toBe(domain);
  expect(boardRegionOf(region)).toBe(board);
});
