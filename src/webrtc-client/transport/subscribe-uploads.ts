/*
 * Flattens the receive statistics of one remote stream into records for upload. The first two
 * builders start from ssrcFields and add counters plus values read from the track itself, while
 * the related ones carry a peer id and a freeze flag instead. All four end in uploadRecord, so a
 * figure that is undefined becomes a missing key.
 */
import type { RemoteAudioTrack, RemoteVideoTrack } from '../media';
import type { AudioRecvSsrcStats, VideoRecvSsrcStats } from './core/statistics/result';
import { disabledFlag, percent, ssrcFields, uploadRecord } from './uploads';

/**
 * Undefined passes through so that uploadRecord can drop the field; 41.7 becomes 41.
 */
const floor = (ms: number | undefined) => (ms === undefined ? undefined : Math.floor(ms));

export function audioRecord(timestamp: number, stats: AudioRecvSsrcStats, track: RemoteAudioTrack) {
  // Also stands in for A_aol when outputLevel is zero or missing. A level of 0.256 becomes 26.
  const averageLevel = percent(track._source.getAudioAvgLevel());
  return uploadRecord({
    ...ssrcFields(timestamp, 'audio', stats.ssrc),
    bytesReceived: stats.bytes,
    packetsLost: stats.packetsLost,
    packetsReceived: stats.packets,
    A_aol: stats.outputLevel ? percent(stats.outputLevel) : averageLevel,
    A_apol: averageLevel,
    A_artd: disabledFlag(track),
    A_jr: stats.jitterMs,
    A_jbm: floor(stats.jitterBufferMs),
    A_cdm: floor(stats.jitterBufferMs),
  });
}

/**
 * Building a record changes the track's player: shift takes the oldest entry off its freeze list,
 * so a second call reports the next one. For A_frr a received rate of 0 is kept, but a
 * framesRateFirefox of 0 is left out.
 */
export function videoRecord(timestamp: number, stats: VideoRecvSsrcStats, track: RemoteVideoTrack) {
  return uploadRecord({
    ...ssrcFields(timestamp, 'video', stats.ssrc),
    bytesReceived: stats.bytes,
    packetsLost: stats.packetsLost,
    packetsReceived: stats.packets,
    A_frr: stats.receivedFrame?.frameRate ?? (stats.framesRateFirefox || undefined),
    A_frd: stats.decodeFrameRate,
    A_fro: stats.outputFrame?.frameRate,
    A_jbm: floor(stats.jitterBufferMs),
    A_cdm: floor(stats.currentDelayMs),
    A_fs: stats.firsCount,
    A_ns: stats.nacksCount,
    A_ps: stats.plisCount,
    A_vrtd: disabledFlag(track),
    A_vrft: track._player?.freezeTimeCounterList.shift(),
  });
}

export const relatedAudioRecord = (peerId: string, stats: AudioRecvSsrcStats, isFreeze: boolean) =>
  uploadRecord({
    mediaType: 'audio',
    isAudioMute: false,
    peerId,
    googJitterReceived: stats.jitterMs,
    isFreeze,
    bytesReceived: stats.bytes,
    packetsReceived: stats.packets,
    packetsLost: stats.packetsLost,
    frameReceived: stats.receivedFrames,
    frameDropped: stats.droppedFrames,
  });

/**
 * Unlike in videoRecord, framesRateFirefox wins here for both rates, and 0 falls through to the
 * frame's own rate.
 */
export const relatedVideoRecord = (peerId: string, stats: VideoRecvSsrcStats, isFreeze: boolean) =>
  uploadRecord({
    mediaType: 'video',
    isVideoMute: false,
    peerId,
    frameRateReceived: stats.framesRateFirefox || stats.receivedFrame?.frameRate,
    frameRateDecoded: stats.framesRateFirefox || stats.decodedFrame?.frameRate,
    isFreeze,
    bytesReceived: stats.bytes,
    packetsReceived: stats.packets,
    packetsLost: stats.packetsLost,
  });
