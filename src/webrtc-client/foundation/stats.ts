/**
 * The statistics that the client hands out. Bitrates are in bits per second, delays in ms,
 * durations and freeze times in seconds, loss rates fractions from 0 to 1.
 */

export interface LocalAudioTrackStats {
  /**
   * Missing until a codec is known: the defaults below leave it out, so readers must expect
   * undefined.
   */
  codecType?: 'opus' | 'aac';
  /** 0 to 32767. */
  sendVolumeLevel: number;
  sendBitrate: number;
  sendBytes: number;
  sendPackets: number;
  sendPacketsLost: number;
}

/**
 * Upper-case names, unlike the 'vp8' that `createClient` takes: the two don't compare equal as
 * they are.
 */
type VideoCodecType = 'H264' | 'VP8' | 'VP9' | 'AV1X';

export interface LocalVideoTrackStats {
  codecType?: VideoCodecType;
  sendBytes: number;
  sendBitrate: number;
  sendPackets: number;
  sendPacketsLost: number;
  /**
   * The optional fields have no default, so they read undefined and not 0; arithmetic on them
   * gives NaN.
   */
  sendFrameRate?: number;
  /**
   * 0 in the defaults, as is the width: an aspect ratio taken from them would be 0 / 0, which is
   * NaN.
   */
  sendResolutionHeight: number;
  sendResolutionWidth: number;
  captureFrameRate?: number;
  captureResolutionHeight: number;
  captureResolutionWidth: number;
  encodeDelay?: number;
  targetSendBitrate: number;
  totalDuration: number;
  totalFreezeTime: number;
}

/**
 * Common to both remote kinds. A required field added here must also get a start value in
 * `defaultRemoteStats`, or that function no longer compiles.
 */
interface RemoteTrackStats {
  transportDelay: number;
  end2EndDelay: number;
  receiveBitrate: number;
  receiveBytes: number;
  receiveDelay: number;
  receivePackets: number;
  receivePacketsLost: number;
  /**
   * 5 lost packets in 100 are 0.05, not 5.
   */
  packetLossRate: number;
  totalDuration: number;
  totalFreezeTime: number;
  freezeRate: number;
  /** Ms since the user began to send this kind; -1 while unknown. */
  publishDuration: number;
}

export interface RemoteAudioTrackStats extends RemoteTrackStats {
  codecType?: 'opus' | 'aac';
  /** 0 to 32767. */
  receiveLevel: number;
}

export interface RemoteVideoTrackStats extends RemoteTrackStats {
  codecType?: VideoCodecType;
  decodeFrameRate?: number;
  renderFrameRate?: number;
  receiveFrameRate?: number;
  receiveResolutionHeight: number;
  receiveResolutionWidth: number;
}

/** 0 not measured, 1 best to 5 worst, 6 no network. */
export interface NetworkQualityStats {
  uplinkNetworkQuality: number;
  downlinkNetworkQuality: number;
}

/** The whole call. */
export interface RTCStats {
  /**
   * In seconds, whereas `RTT` is a delay and so in ms.
   */
  Duration: number;
  UserCount: number;
  SendBytes: number;
  SendBitrate: number;
  RecvBytes: number;
  RecvBitrate: number;
  OutgoingAvailableBandwidth: number;
  RTT: number;
}

/**
 * A function and not a constant: each caller gets an object of its own and may fill it in without
 * changing another's.
 */
export const defaultLocalAudioStats = (): LocalAudioTrackStats => ({
  sendVolumeLevel: 0,
  sendBitrate: 0,
  sendBytes: 0,
  sendPackets: 0,
  sendPacketsLost: 0,
});

export const defaultLocalVideoStats = (): LocalVideoTrackStats => ({
  sendBytes: 0,
  sendBitrate: 0,
  sendPackets: 0,
  sendPacketsLost: 0,
  sendResolutionHeight: 0,
  sendResolutionWidth: 0,
  captureResolutionHeight: 0,
  captureResolutionWidth: 0,
  targetSendBitrate: 0,
  totalDuration: 0,
  totalFreezeTime: 0,
});

/**
 * `publishDuration` starts at -1, since 0 would say that the user has begun to send just now.
 */
const defaultRemoteStats = (): RemoteTrackStats => ({
  transportDelay: 0,
  end2EndDelay: 0,
  receiveBitrate: 0,
  receiveBytes: 0,
  receiveDelay: 0,
  receivePackets: 0,
  receivePacketsLost: 0,
  packetLossRate: 0,
  totalDuration: 0,
  totalFreezeTime: 0,
  freezeRate: 0,
  publishDuration: -1,
});

/**
 * The spread copies the common start values, the -1 included, into a new object.
 */
export const defaultRemoteAudioStats = (): RemoteAudioTrackStats => ({
  ...defaultRemoteStats(),
  receiveLevel: 0,
});

export const defaultRemoteVideoStats = (): RemoteVideoTrackStats => ({
  ...defaultRemoteStats(),
  receiveResolutionHeight: 0,
  receiveResolutionWidth: 0,
});

/**
 * 0 here means not measured; it is not a grade better than 1.
 */
export const defaultNetworkQuality = (): NetworkQualityStats => ({
  uplinkNetworkQuality: 0,
  downlinkNetworkQuality: 0,
});
