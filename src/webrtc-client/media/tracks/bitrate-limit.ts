import type { VideoEncoderConfiguration } from '../../foundation';

export interface UplinkLimit {
  max_bitrate: number;
  min_bitrate: number;
}

/** A limit may be given in part. */
export type BitrateLimitInput = Partial<UplinkLimit>;

const smaller = (a: number | undefined, b: number | undefined) =>
  a === undefined || b === undefined ? (a ?? b) : Math.min(a, b);

/**
 * Caps the track's own bitrates, in the record that its creator gave. A limit's minimum can lie
 * above what the track sends at most: the maximum holds.
 */
export function capBitrates(config: VideoEncoderConfiguration, limit: BitrateLimitInput): void {
  config.bitrateMax = smaller(config.bitrateMax, limit.max_bitrate);
  const { min_bitrate: min } = limit;
  config.bitrateMin = min === undefined ? undefined : smaller(min, config.bitrateMax);
}

/** For a new configuration a limit given earlier stands in place of the configuration's own bitrates. */
export function imposeBitrates(config: VideoEncoderConfiguration, limit?: BitrateLimitInput): void {
  config.bitrateMax = limit?.max_bitrate ?? config.bitrateMax;
  config.bitrateMin = limit?.min_bitrate ?? config.bitrateMin;
}
