/*
 * Builds the once-a-second record of a received audio or video track from one stream's raw
 * numbers. Both functions keep no state: the running totals come in with the previous record and
 * go out with the new one, so the caller must pass back what it got last time. Values that the
 * browser leaves out come from the track or from the defaults.
 */
import type { PeerDelay } from '../../../../wire/rtc';
import {
  defaultRemoteAudioStats,
  defaultRemoteVideoStats,
  type RemoteAudioTrackStats,
  type RemoteVideoTrackStats,
} from '../../../foundation';
import type { RemoteAudioTrack, RemoteVideoTrack } from '../../../media';
import { isRemoteAudioFreeze } from './freeze';
import type { AudioRecvSsrcStats, VideoRecvSsrcStats } from './result';
import { audioCodecType, receivedCounts, videoCodecType, volumeLevel } from './track-stats';

/** Seconds in which sound may still settle. */
const AUDIO_SETTLES = 10;

export function remoteAudioStats(
  received: AudioRecvSsrcStats | undefined,
  before?: RemoteAudioTrackStats,
  track?: RemoteAudioTrack,
  delays?: PeerDelay,
): RemoteAudioTrackStats {
  // Without a stream the earlier record isn't read, so its totals aren't carried on.
  if (!received) return defaultRemoteAudioStats();
  // Counts calls, so it equals seconds only while the caller asks once a second.
  const totalDuration = (before?.totalDuration ?? 0) + 1;
  const frozen = before?.totalFreezeTime ?? 0;
  // The 11th record is the first that can be frozen; until then the track isn't even asked.
  const isFrozen = totalDuration > AUDIO_SETTLES && isRemoteAudioFreeze(track);
  return {
    ...defaultRemoteAudioStats(),
    ...audioCodecType(received.codec),
    ...receivedCounts(received, before),
    receiveLevel: volumeLevel(received.outputLevel, track),
    receiveDelay: received.jitterBufferMs,
    totalDuration,
    totalFreezeTime: frozen + Number(isFrozen),
    // This second counts from the next record on.
    freezeRate: frozen / totalDuration,
    ...(delays && { end2EndDelay: delays.B_ad, transportDelay: delays.B_ed }),
  };
}

export function remoteVideoStats(
  received: VideoRecvSsrcStats | undefined,
  isFrozen: boolean,
  before?: RemoteVideoTrackStats,
  track?: RemoteVideoTrack,
  delays?: PeerDelay,
): RemoteVideoTrackStats {
  if (!received) return defaultRemoteVideoStats();
  // A `framesRateFirefox` of 0 or undefined gives way to the received frame's rate, and if that is
  // missing too the default stays.
  const { receivedFrame, outputFrame, decodeFrameRate, framesRateFirefox } = received;
  const receiveFrameRate = framesRateFirefox ? Math.round(framesRateFirefox) : receivedFrame?.frameRate;
  const totalDuration = (before?.totalDuration ?? 0) + 1;
  // Unlike sound, the current second is already in the rate: 3 frozen of 21 give 3 / 21.
  const totalFreezeTime = (before?.totalFreezeTime ?? 0) + Number(isFrozen);
  return {
    ...defaultRemoteVideoStats(),
    ...videoCodecType(received.codec),
    ...receivedCounts(received, before),
    decodeFrameRate,
    renderFrameRate: outputFrame?.frameRate ?? decodeFrameRate,
    ...(receiveFrameRate !== undefined && { receiveFrameRate }),
    receiveResolutionWidth: receivedFrame?.width ?? track?._videoWidth ?? 0,
    receiveResolutionHeight: receivedFrame?.height ?? track?._videoHeight ?? 0,
    receiveDelay: received.jitterBufferMs ?? 0,
    totalDuration,
    totalFreezeTime,
    freezeRate: totalFreezeTime / totalDuration,
    ...(delays && { end2EndDelay: delays.B_vd, transportDelay: delays.B_ed }),
  };
}
