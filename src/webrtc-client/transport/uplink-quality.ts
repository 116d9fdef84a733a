import { meanOf, qualityOf } from './core/statistics/quality';
import type { StatsFilterResult } from './core/statistics/result';

const BITS_PER_KBIT = 1000;

/** Parts of the wanted bitrate that may be missing before the next worse band begins. */
const SHORTFALL_BANDS = [0.15, 0.3, 0.45, 0.6];

/** Quality by band of the bitrate's shortfall (row) and by delay and loss (column). */
const SHORTFALL_QUALITY_TABLE = [
  [0, 1, 2, 3, 4, 5, 5],
  [0, 2, 2, 3, 4, 5, 5],
  [0, 3, 3, 3, 4, 5, 5],
  [0, 4, 4, 4, 4, 5, 5],
  [0, 5, 5, 5, 5, 5, 5],
];

/** `bitrateMax` in kbps: what the video was meant to have, if it was told. */
export function uplinkQuality(
  stats: StatsFilterResult,
  signalRtt: number | null,
  bitrateMax?: number,
): number {
  const {
    audioSend: [audio],
    videoSend: [video],
    bitrate,
    sendPacketLossRate,
  } = stats;
  if (!audio && !video) return 1;
  const rtt = meanOf(meanOf(video?.rttMs, audio?.rttMs), signalRtt);
  const quality = qualityOf((70 * sendPacketLossRate) / 50 + (0.3 * rtt) / 1500);
  if (!bitrateMax || !bitrate.actualEncoded) return quality;
  const wanted = BITS_PER_KBIT * bitrateMax;
  const shortfall = (wanted - bitrate.actualEncoded) / wanted;
  const band = SHORTFALL_BANDS.filter((limit) => shortfall >= limit).length;
  return SHORTFALL_QUALITY_TABLE[band]?.[quality] ?? quality;
}
