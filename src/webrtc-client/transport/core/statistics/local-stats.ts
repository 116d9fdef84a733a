/*
 * Builds the public statistics of the local tracks from one sent stream each, with the previous
 * statistics for what runs on over time and the track for what the browser doesn't report. Without
 * a stream the defaults are returned, so the running totals begin again at 0.
 */
import {
  defaultLocalAudioStats,
  defaultLocalVideoStats,
  type LocalAudioTrackStats,
  type LocalVideoTrackStats,
} from '../../../foundation';
import type { LocalAudioTrack, LocalVideoTrack } from '../../../media';
import { isLocalVideoFreeze } from './freeze';
import type { AudioSendSsrcStats, FrameStats, VideoSendSsrcStats } from './result';
import { audioCodecType, sentCounts, videoCodecType, volumeLevel } from './track-stats';

const BITS_PER_KBIT = 1000;

export function localAudioStats(
  sent: AudioSendSsrcStats | undefined,
  before?: LocalAudioTrackStats,
  track?: LocalAudioTrack,
): LocalAudioTrackStats {
  // Nothing of before is carried over here.
  if (!sent) return defaultLocalAudioStats();
  return {
    ...audioCodecType(sent.codec),
    ...sentCounts(sent, before),
    sendVolumeLevel: volumeLevel(sent.inputLevel, track),
  };
}

/** The browser's measure of a frame, or at least the size that the track has. */
const sizeOf = (frame: FrameStats | undefined, track?: LocalVideoTrack) => ({
  width: frame?.width ?? track?._videoWidth ?? 0,
  height: frame?.height ?? track?._videoHeight ?? 0,
});

export function localVideoStats(
  sent: VideoSendSsrcStats | undefined,
  before?: LocalVideoTrackStats,
  track?: LocalVideoTrack,
): LocalVideoTrackStats {
  if (!sent) return defaultLocalVideoStats();
  const [input, output] = [sizeOf(sent.inputFrame, track), sizeOf(sent.sentFrame, track)];
  // A missing frame or an encode time of 0 leaves its key out altogether, so readers must expect
  // undefined. The totals count calls: 9 and 2 become 10 and 3 when this sample is frozen. A
  // bitrateMax of 1500 gives a target of 1500000.
  return {
    ...videoCodecType(sent.codec),
    ...sentCounts(sent, before),
    captureResolutionWidth: input.width,
    captureResolutionHeight: input.height,
    ...(sent.inputFrame && { captureFrameRate: sent.inputFrame.frameRate }),
    sendResolutionWidth: output.width,
    sendResolutionHeight: output.height,
    ...(sent.sentFrame && { sendFrameRate: sent.sentFrame.frameRate }),
    ...(sent.avgEncodeMs && { encodeDelay: sent.avgEncodeMs }),
    targetSendBitrate: BITS_PER_KBIT * (track?._encoderConfig?.bitrateMax ?? 0),
    totalDuration: (before?.totalDuration ?? 0) + 1,
    totalFreezeTime: (before?.totalFreezeTime ?? 0) + Number(isLocalVideoFreeze(sent)),
  };
}
