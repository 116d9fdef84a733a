/**
 * One sample of a peer connection's statistics as plain numbers. Bitrates are in bits per second,
 * loss rates fractions from 0 to 1, audio levels run from 0 to 1.
 */

export interface FrameStats {
  width: number;
  height: number;
  frameRate: number;
}

interface SsrcStats {
  ssrc: number;
  codec?: string;
  /**
   * `StandardStatsFilter` fills bytes, packets and lost packets with the browser's running counts,
   * so a reader has to subtract two samples to get a rate.
   */
  bytes: number;
  packets: number;
  packetsLost: number;
  /**
   * In contrast to the counts above, `StandardStatsFilter` takes this over its window of recent
   * samples only.
   */
  packetLostRate: number;
}

interface VideoFeedback {
  firsCount: number;
  nacksCount: number;
  plisCount: number;
}

export interface AudioSendSsrcStats extends SsrcStats {
  /**
   * Stays 0 while the other side has reported no round trip, so 0 can also mean unknown.
   */
  rttMs: number;
  inputLevel?: number;
  aecReturnLoss?: number;
  aecReturnLossEnhancement?: number;
  residualEchoLikelihood?: number;
  residualEchoLikelihoodRecentMax?: number;
}

export interface VideoSendSsrcStats extends SsrcStats, VideoFeedback {
  frameCount: number;
  rttMs: number;
  /** Why less is sent than was asked for. */
  adaptionChangeReason?: 'none' | 'cpu' | 'bandwidth' | 'other';
  avgEncodeMs?: number;
  inputFrame?: FrameStats;
  sentFrame?: FrameStats;
}

export interface AudioRecvSsrcStats extends SsrcStats {
  jitterBufferMs: number;
  jitterMs: number;
  /**
   * `StandardStatsFilter` puts packets received here and packets lost in the next field.
   */
  receivedFrames: number;
  droppedFrames: number;
  outputLevel?: number;
  decodingCNG?: number;
  decodingCTN?: number;
  decodingCTSG?: number;
  decodingNormal?: number;
  decodingPLC?: number;
  decodingPLCCNG?: number;
  expandRate?: number;
  accelerateRate?: number;
  preemptiveExpandRate?: number;
  secondaryDecodedRate?: number;
  speechExpandRate?: number;
  preferredJitterBufferMs?: number;
}

export interface VideoRecvSsrcStats extends SsrcStats, VideoFeedback {
  framesDecodeCount: number;
  /** Ms between the last two samples that showed new frames. */
  framesDecodeInterval: number;
  /** Ms without a new frame, of all stalls that count as frozen. */
  framesDecodeFreezeTime: number;
  decodeFrameRate: number;
  targetDelayMs?: number;
  renderDelayMs?: number;
  currentDelayMs?: number;
  minPlayoutDelayMs?: number;
  decodeMs?: number;
  maxDecodeMs?: number;
  /**
   * `StandardStatsFilter` knows one size and rate per stream and puts the same object in all three
   * frame fields.
   */
  receivedFrame?: FrameStats;
  decodedFrame?: FrameStats;
  outputFrame?: FrameStats;
  /**
   * Optional here but required for audio; `remoteVideoStats` turns a missing value into 0.
   */
  jitterBufferMs?: number;
  /**
   * When it is set and not 0, `remoteVideoStats` prefers it, rounded, to the received frame's
   * rate.
   */
  framesRateFirefox?: number;
}

export interface StatsFilterResult {
  /** Ms since the epoch. */
  timestamp: number;
  /** Of the sent video. */
  bitrate: { actualEncoded: number; transmit: number; retransmit?: number; targetEncoded?: number };
  sendBandwidth?: number;
  /** Ms. */
  rtt?: number;
  /**
   * Both loss rates cover audio and video streams together, unlike `packetLostRate`, which is per
   * stream.
   */
  sendPacketLossRate: number;
  recvPacketLossRate: number;
  videoSend: VideoSendSsrcStats[];
  videoRecv: VideoRecvSsrcStats[];
  audioSend: AudioSendSsrcStats[];
  audioRecv: AudioRecvSsrcStats[];
}

/**
 * A function and not a constant, because filters push into the lists and add to the bitrates; a
 * shared object would carry one sample's numbers into the next.
 */
export const emptyResult = (): StatsFilterResult => ({
  timestamp: 0,
  bitrate: { actualEncoded: 0, transmit: 0 },
  sendPacketLossRate: 0,
  recvPacketLossRate: 0,
  videoSend: [],
  videoRecv: [],
  audioSend: [],
  audioRecv: [],
});

/**
 * Zeros for the required fields, to be spread first so that whatever was read overrides them.
 */
const noPackets = () => ({ ssrc: 0, bytes: 0, packets: 0, packetsLost: 0, packetLostRate: 0 });
const noFeedback = () => ({ firsCount: 0, nacksCount: 0, plisCount: 0 });

export const emptyAudioSend = (): AudioSendSsrcStats => ({ ...noPackets(), rttMs: 0 });
export const emptyVideoSend = (): VideoSendSsrcStats => ({
  ...noPackets(),
  ...noFeedback(),
  frameCount: 0,
  rttMs: 0,
});
export const emptyAudioRecv = (): AudioRecvSsrcStats => ({
  ...noPackets(),
  jitterBufferMs: 0,
  jitterMs: 0,
  receivedFrames: 0,
  droppedFrames: 0,
});
/**
 * Optional fields are left out, so that a reader can tell an unknown value from a 0 and fall back
 * to another source.
 */
export const emptyVideoRecv = (): VideoRecvSsrcStats => ({
  ...noPackets(),
  ...noFeedback(),
  framesDecodeCount: 0,
  framesDecodeInterval: 0,
  framesDecodeFreezeTime: 0,
  decodeFrameRate: 0,
});
