import {
  constraintToNumber,
  SdkEventEmitter,
  type LocalAudioTrackStats,
  type LocalVideoTrackStats,
  type RemoteAudioTrackStats,
  type RemoteVideoTrackStats,
  type Uid,
} from '../../../foundation';
import type { LocalVideoTrack } from '../../../media';

const MediaExceptionCode = {
  FRAMERATE_INPUT_TOO_LOW: 1001,
  FRAMERATE_SENT_TOO_LOW: 1002,
  SEND_VIDEO_BITRATE_TOO_LOW: 1003,
  RECV_VIDEO_DECODE_FAILED: 1005,
  AUDIO_INPUT_LEVEL_TOO_LOW: 2001,
  AUDIO_OUTPUT_LEVEL_TOO_LOW: 2002,
  SEND_AUDIO_BITRATE_TOO_LOW: 2003,
} as const;
type Check = keyof typeof MediaExceptionCode;

/** Added to a check's code when the trouble is over. */
const RECOVERY = 2000;
/** Samples that are judged together, one a second: a short glitch stays silent. */
const BLOCK = 5;

interface DetectorEvents {
  exception: [code: number, msg: string, uid: Uid];
}

/** The camera gives far fewer frames than were asked of it. */
function isInputNormal(track: LocalVideoTrack, { captureFrameRate: captured }: LocalVideoTrackStats) {
  const wanted = constraintToNumber(track._encoderConfig?.frameRate);
  if (!wanted || !captured) return true;
  return !((wanted > 10 && captured < 5) || (wanted >= 5 && wanted < 10 && captured <= 1));
}

/** The camera gives frames, and next to none of them leave. */
const isSendingNormal = ({ captureFrameRate: captured, sendFrameRate: sent }: LocalVideoTrackStats) =>
  !captured || !sent || captured <= 5 || sent > 1;

/**
 * Tells when media trouble begins and when it ends. Each check has one state for the whole client:
 * one user who can be heard and seen is enough for a normal block.
 */
export class StatsExceptionDetector extends SdkEventEmitter<DetectorEvents> {
  private readonly resultStorage = new Map<Check, { result: boolean[]; isPrevNormal: boolean }>();

  setLocalAudioStats(uid: Uid, stats: LocalAudioTrackStats): void {
    this.record('AUDIO_INPUT_LEVEL_TOO_LOW', uid, stats.sendVolumeLevel !== 0);
    this.record('SEND_AUDIO_BITRATE_TOO_LOW', uid, stats.sendBitrate !== 0);
  }

  setLocalVideoStats(uid: Uid, track: LocalVideoTrack, stats: LocalVideoTrackStats): void {
    this.record('SEND_VIDEO_BITRATE_TOO_LOW', uid, stats.sendBitrate !== 0);
    this.record('FRAMERATE_INPUT_TOO_LOW', uid, isInputNormal(track, stats));
    this.record('FRAMERATE_SENT_TOO_LOW', uid, isSendingNormal(stats));
  }

  setRemoteAudioStats(uid: Uid, { receiveBitrate, receiveLevel }: RemoteAudioTrackStats): void {
    this.record('AUDIO_OUTPUT_LEVEL_TOO_LOW', uid, receiveBitrate <= 0 || receiveLevel !== 0);
  }

  setRemoteVideoStats(uid: Uid, { receiveBitrate, decodeFrameRate }: RemoteVideoTrackStats): void {
    this.record('RECV_VIDEO_DECODE_FAILED', uid, receiveBitrate === 0 || decodeFrameRate !== 0);
  }

  private record(check: Check, uid: Uid, isNormal: boolean): void {
    const state = this.resultStorage.get(check) ?? { result: [], isPrevNormal: true };
    this.resultStorage.set(check, state);
    state.result.push(isNormal);
    if (state.result.length < BLOCK) return;
    const isBlockNormal = state.result.includes(true);
    const hasChanged = isBlockNormal !== state.isPrevNormal;
    this.resultStorage.set(check, { result: [], isPrevNormal: isBlockNormal });
    if (!hasChanged) return;
    const code = MediaExceptionCode[check];
    if (isBlockNormal) this.emit('exception', code + RECOVERY, `${check}_RECOVER`, uid);
    else this.emit('exception', code, check, uid);
  }
}
