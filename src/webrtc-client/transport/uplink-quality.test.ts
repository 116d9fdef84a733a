/*
 * Checks uplinkQuality against a table whose rows hold a name, the expected quality and then the
 * arguments for the call. The sending helper builds statistics with one video stream, where unset
 * figures are zero.
 */
import { expect, test } from 'vitest';
import { emptyResult, emptyVideoSend, type StatsFilterResult } from './core/statistics/result';
import { uplinkQuality } from './uplink-quality';

const sending = (rttMs = 0, actualEncoded = 0, sendPacketLossRate = 0): StatsFilterResult => ({
  ...emptyResult(),
  bitrate: { actualEncoded, transmit: 0 },
  sendPacketLossRate,
  videoSend: [{ ...emptyVideoSend(), rttMs }],
});

// For half of the wanted bitrate, 1000 kbps against 500,000 bps is a shortfall of 0.5. That passes
// three limits, and row 3 turns quality 1 into 4.
test.each<[string, number, ...Parameters<typeof uplinkQuality>]>([
  ['nothing is sent', 1, emptyResult(), 3000],
  ['all is well', 1, sending(), null],
  ['1500 ms to the gateway and back', 3, sending(1500), null],
  ['half of it by the socket', 3, sending(2000), 1000],
  ['a tenth of the packets lost', 2, sending(0, 0, 0.1), null],
  ['half of them lost', 5, sending(0, 0, 0.5), null],
  ['half of the wanted bitrate', 4, sending(0, 500_000), null, 1000],
  ['less than a third of it', 5, sending(0, 300_000), null, 1000],
  ['more than was wanted', 1, sending(0, 1_200_000), null, 1000],
])('%s: quality %i', (_case, quality, ...measured) => {
  expect(uplinkQuality(...measured)).toBe(quality);
});
