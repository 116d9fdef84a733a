/*
 * Checks `capBitrates` on the record itself, which it changes in place. In the row with 50 under
 * 600 and 80, the maximum stays 50 and the minimum of 80 comes down to 50.
 */
import { expect, test } from 'vitest';
import { capBitrates } from './bitrate-limit';

test.each([
  [{ bitrateMax: 1000 }, { max_bitrate: 600, min_bitrate: 200 }, { bitrateMax: 600, bitrateMin: 200 }],
  [{ bitrateMax: 400 }, { max_bitrate: 600, min_bitrate: 200 }, { bitrateMax: 400, bitrateMin: 200 }],
  [{}, { max_bitrate: 600, min_bitrate: 0 }, { bitrateMax: 600, bitrateMin: 0 }],
  [{ bitrateMax: 50 }, { max_bitrate: 600, min_bitrate: 80 }, { bitrateMax: 50, bitrateMin: 50 }],
  // A limit in part must not make the largest bitrate the smallest too.
  [{ bitrateMax: 1000 }, { max_bitrate: 600 }, { bitrateMax: 600, bitrateMin: undefined }],
])('%j under %j', (config, limit, capped) => {
  capBitrates(config, limit);
  expect(config).toEqual(capped);
});
