import type { RemoteAudioTrack, RemoteVideoTrack } from '../../../media';
import type { VideoRecvSsrcStats, VideoSendSsrcStats } from './result';

/** The camera gives frames, and hardly any of them are sent. */
export const isLocalVideoFreeze = ({ inputFrame, sentFrame }: VideoSendSsrcStats): boolean =>
  !!inputFrame && !!sentFrame && inputFrame.frameRate > 5 && sentFrame.frameRate < 3;

/** Nothing was decoded since the previous record, or a stall has just ended. */
export const isRemoteVideoFreeze = (
  track: RemoteVideoTrack | undefined,
  stats: VideoRecvSsrcStats,
  previous: VideoRecvSsrcStats | undefined,
): boolean =>
  !!track &&
  !!previous &&
  (stats.framesDecodeFreezeTime > previous.framesDecodeFreezeTime ||
    stats.framesDecodeCount <= previous.framesDecodeCount);

export const isRemoteAudioFreeze = (track: RemoteAudioTrack | undefined): boolean =>
  track?._isFreeze() ?? false;
