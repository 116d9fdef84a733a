/*
 * Turns one snapshot of sending statistics into records for the upload. The functions keep no
 * state, so a caller that wants differences has to bring the earlier snapshot itself. The audio
 * and video records also read the local track for what the statistics don't hold.
 */
import type { LocalAudioTrack, LocalVideoTrack } from '../media';
import type { AudioSendSsrcStats, StatsFilterResult, VideoSendSsrcStats } from './core/statistics/result';
import { disabledFlag, percent, ssrcFields, uploadRecord } from './uploads';

/**
 * `none` is a non-empty string, so `videoRecord` sends it as 0, while a missing reason stays
 * undefined.
 */
const ADAPTION_CODES = { none: 0, cpu: 1, bandwidth: 2, other: 3 };

/**
 * An input level of 0 or none falls back on the track's average, so both level fields are then
 * equal.
 */
export function audioRecord(timestamp: number, stats: AudioSendSsrcStats, track: LocalAudioTrack) {
  const averageLevel = percent(track._source.getAudioAvgLevel());
  return uploadRecord({
    ...ssrcFields(timestamp, 'audio', stats.ssrc),
    A_astd: disabledFlag(track),
    A_ail: stats.inputLevel ? percent(stats.inputLevel) : averageLevel,
    A_apil: averageLevel,
  });
}

/**
 * The last three fields are differences and need `previous`: 840 frames before and 900 now give
 * 60. An average encoding time of 7.6 becomes the string "8"; one of 0 is left undefined.
 */
export function videoRecord(
  timestamp: number,
  stats: VideoSendSsrcStats,
  track: LocalVideoTrack,
  previous?: VideoSendSsrcStats,
) {
  const { sentFrame, adaptionChangeReason: reason } = stats;
  return uploadRecord({
    ...ssrcFields(timestamp, 'video', stats.ssrc),
    A_vstd: disabledFlag(track),
    A_fhs: sentFrame?.height,
    A_frs: sentFrame?.frameRate,
    A_fws: sentFrame?.width,
    A_ac: reason && ADAPTION_CODES[reason],
    A_nr: stats.nacksCount,
    A_aem: stats.avgEncodeMs ? stats.avgEncodeMs.toFixed(0) : undefined,
    ...(previous && {
      framesEncoded: stats.frameCount - previous.frameCount,
      packetsSent: stats.packets - previous.packets,
      packetsLost: stats.packetsLost - previous.packetsLost,
    }),
  });
}

/**
 * A retransmission or target rate of 0 becomes undefined; an actual or transmitted rate of 0 stays
 * 0.
 */
export const bandwidthRecord = ({ timestamp, bitrate, sendBandwidth }: StatsFilterResult) =>
  uploadRecord({
    id: 'bweforvideo',
    timestamp: new Date(timestamp).toISOString(),
    type: 'VideoBwe',
    A_rb: bitrate.retransmit || undefined,
    A_teb: bitrate.targetEncoded || undefined,
    A_aeb: bitrate.actualEncoded,
    A_tb: bitrate.transmit,
    A_asb: sendBandwidth,
  });

/** What hardly ever changes: the codecs in use. */
export const codecRecord = ({ timestamp, audioSend: [audio], videoSend: [video] }: StatsFilterResult) =>
  uploadRecord({
    id: 'codecs',
    timestamp: new Date(timestamp).toISOString(),
    type: 'codec',
    audio: audio?.codec,
    video: video?.codec,
  });

export const relatedRecord = ({ inputFrame, sentFrame, rttMs }: VideoSendSsrcStats) =>
  uploadRecord({
    mediaType: 'video',
    isVideoMute: false,
    frameRateInput: inputFrame?.frameRate,
    frameRateSent: sentFrame?.frameRate,
    googRtt: rttMs,
  });
