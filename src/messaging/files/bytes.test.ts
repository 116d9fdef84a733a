/*
 * Holds sha1Base64 to one known digest of "abc", first through Web Crypto and then with that
 * digest refused, so that the fallback must agree in value and padding.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { sha1Base64 } from './bytes';

afterEach(() => vi.restoreAllMocks());

test("a chunk's SHA-1 is the same where the platform has given up that digest", async () => {
  // A chunk is a view into its file.
  const chunk = new TextEncoder().encode('..abc..').subarray(2, 5);
  const known = 'qZk+NkcGgWq6PiVxeFDCbJzQ2J0';
  expect(await sha1Base64(chunk)).toBe(known);
  vi.spyOn(crypto.subtle, 'digest').mockRejectedValue(new DOMException('', 'NotSupportedError'));
  expect(await sha1Base64(chunk)).toBe(known);
});
