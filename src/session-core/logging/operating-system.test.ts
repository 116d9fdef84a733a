import { expect, test } from 'vitest';
import { operatingSystem } from './operating-system';

test.each([
  ['Windows NT 10.0; Win64; x64', 'Windows', '10'],
  ['Linux; Android 14; Pixel 8', 'Android', '14'],
  ['iPhone; CPU iPhone OS 17_4 like Mac OS X', 'iOS', '17.4'],
  ['Macintosh; Intel Mac OS X 10_15_7', 'Mac OS', '10.15.7'],
  ['X11; Linux x86_64', 'Linux', ''],
  ['a toaster', '', ''],
])('%s', (text, name, version) => {
  expect(operatingSystem(`Mozilla/5.0 (${text}) Gecko`)).toEqual({ name, version });
});
