import { afterEach, expect, it, vi } from 'vitest';
import { parseQueryParams } from './query-params';

afterEach(() => vi.unstubAllGlobals());

it.each([
  ['before the fragment', 'http://host/?encryptionMode=1&encryptionKey=Abc#/', 'Abc'],
  ['behind the fragment', 'http://host/#/launch?encryptionKey=Abc', 'Abc'],
  ['twice', 'http://host/?encryptionKey=Abc&encryptionKey=Def', 'Abc'],
  ['nowhere', 'http://host/encryptionKey=Abc', null],
])('finds a parameter %s', (_, href, value) => {
  vi.stubGlobal('location', { href });
  expect(parseQueryParams('encryptionKey')).toBe(value);
  expect(parseQueryParams().encryptionKey ?? null).toBe(value);
});
