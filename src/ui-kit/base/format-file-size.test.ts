import { expect, it } from 'vitest';
import { formatFileSize } from './format-file-size';

it.each([
  [0, undefined, '0 Bytes'],
  [999, undefined, '999 Bytes'],
  [1000, undefined, '1 KB'],
  [1536, undefined, '1.54 KB'],
  [1536, 0, '1.54 KB'],
  [1536, 3, '1.536 KB'],
  [999_999, undefined, '1000 KB'],
  [1e15, undefined, '1 PB'],
])('writes %d bytes with %s decimals as %s', (size, decimals, text) => {
  expect(formatFileSize(size, decimals)).toBe(text);
});
