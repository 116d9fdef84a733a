/*
 * Feeds runs of packet numbers to Arrivals, some of them over the wrap at 65536, and checks the
 * share reported as lost.
 */
import { RtpHeader, RtpPacket } from 'werift';
import { expect, it } from 'vitest';
import { Arrivals } from './arrivals';

it.each([
  ['nothing', [65_534, 65_535, 0, 1], 0],
  ['one of four', [65_534, 65_535, 1], 0.25],
  ['nothing when the missing packet comes late', [1, 3, 4, 2], 0],
  ['one of three when another comes twice', [1, 3, 3], 1 / 3],
])('measures the loss of %s', (_what, numbers, loss) => {
  const arrivals = new Arrivals();
  for (const sequenceNumber of numbers)
    arrivals.add(new RtpPacket(new RtpHeader({ sequenceNumber, ssrc: 1 }), Buffer.alloc(1)));
  expect(arrivals.takeLoss()).toBeCloseTo(loss);
  // The first call set both counts back to zero.
  expect(arrivals.takeLoss()).toBe(0);
});
