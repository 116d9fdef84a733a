/*
 * Checks how a user agent is turned into browser, version and system, which ones count as Chrome
 * or its engine, and how version texts are normalized. Several user agents are one Chrome text
 * with a word added or replaced, so a row shows what that word changes.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { getBrowserInfo, isChrome, isChromeEngine } from './browser';
import { normalizeVersion } from './version';

const CHROME_WIN =
  'Mozilla/5.0 (Windows NT 10.0; Win64; x64) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/128.0.0.0 Safari/537.36';
const ANDROID = CHROME_WIN.replace('Windows NT 10.0; Win64; x64', 'Linux; Android 14');
const IPHONE =
  'Mozilla/5.0 (iPhone; CPU iPhone OS 17_4 like Mac OS X) AppleWebKit/605.1.15 (KHTML, like Gecko) Version/17.4 Mobile/15E148 Safari/604.1';

// Removes the navigator stub, which would otherwise last into later tests.
afterEach(() => void vi.unstubAllGlobals());

// `Edg/128.0` doesn't fit the pattern for `Edge/`, so that row stays Chrome, while `Edge/18.1`
// replaces both name and version.
test.each([
  [CHROME_WIN, 'Chrome', '128', 'Windows 10'],
  [`${CHROME_WIN} Edg/128.0`, 'Chrome', '128', 'Windows 10'],
  [`${CHROME_WIN} Edge/18.1`, 'Edge', '18', 'Windows 10'],
  [`${CHROME_WIN} OPR/110.0`, 'OPR', '110', 'Windows 10'],
  [`${ANDROID} MicroMessenger/8.0`, 'MicroMessenger', '8', 'Android'],
  [`${CHROME_WIN} QQBrowser/11.5`, 'QQBrowser', '11', 'Windows 10'],
  [IPHONE, 'Safari', '17', 'iOS'],
  [
    'Mozilla/5.0 (Macintosh; Intel Mac OS X 14.4; rv:125.0) Gecko/20100101 Firefox/125.0',
    'Firefox',
    '125',
    'Mac OS X',
  ],
  ['Mozilla/5.0 (Windows NT 6.1; Trident/7.0; rv:11.0) like Gecko', 'IE', '11', 'Windows 7'],
  ['curl/8', undefined, undefined, undefined],
])('%s', (userAgent, name, version, os) => {
  expect(getBrowserInfo(userAgent)).toEqual({ name, version, os });
});

// Opera parts the two answers: its name is OPR, yet its engine is Chromium.
test.each([
  [CHROME_WIN, true, true],
  [CHROME_WIN.replace('Chrome', 'HeadlessChrome'), true, true],
  [`${CHROME_WIN} OPR/110.0`, false, true],
  [`${CHROME_WIN} Edge/18.1`, false, false],
  [IPHONE, false, false],
])('engine of %s', (userAgent, chrome, engine) => {
  // Both functions read the page's user agent and take no argument.
  vi.stubGlobal('navigator', { userAgent });
  expect([isChrome(), isChromeEngine()]).toEqual([chrome, engine]);
});

test.each([
  ['v4.5.0', 'v4.5.0'],
  ['4.5.0-alpha.3', '4.5.0.3'],
  ['4.5.0-special.2', '4.5.0.300'],
  ['beta', '4.0.0.999'],
])('version %s is reported as %s', (text, version) => expect(normalizeVersion(text)).toBe(version));
