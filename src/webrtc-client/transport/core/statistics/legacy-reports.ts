/*
 * Translates single reports of old Chrome into the same records that the rest of the statistics
 * code uses. Each translation starts from an empty record, so fields the report has no value for
 * keep their defaults, and then lays the converted values over it. Numbers are read through one
 * helper bound to the report, which turns missing and unreadable texts into 0. Nothing is
 * remembered between calls.
 */
import type {
  AudioRecvSsrcStats,
  AudioSendSsrcStats,
  FrameStats,
  VideoRecvSsrcStats,
  VideoSendSsrcStats,
} from './result';
import { emptyAudioRecv, emptyAudioSend, emptyVideoRecv, emptyVideoSend } from './result';

const MAX_AUDIO_LEVEL = 32_767;

/** One report of Chrome before the standard: all its values are texts. */
export interface SsrcReport {
  id: string;
  mediaType?: string;
  /**
   * Allows undefined so that the optional mediaType fits the index signature.
   */
  [value: string]: string | undefined;
}

/** A missing value counts as 0. */
export const numbersOf = (report: SsrcReport) => (name: string) => Number(report[name] ?? 0) || 0;
type Numbers = ReturnType<typeof numbersOf>;

/**
 * The direction becomes part of the name: 'Sent' reads bytesSent and packetsSent. The loss count
 * has the same name both ways.
 */
const streamOf = (report: SsrcReport, n: Numbers, direction: 'Sent' | 'Received') => ({
  codec: report.googCodecName,
  ssrc: n('ssrc'),
  bytes: n(`bytes${direction}`),
  packets: n(`packets${direction}`),
  packetsLost: n('packetsLost'),
});

/**
 * Feedback runs against the media, so a sent stream asks for 'Received' here and a received stream
 * for 'Sent'.
 */
const feedbackOf = (n: Numbers, direction: 'Sent' | 'Received') => ({
  firsCount: n(`googFirs${direction}`),
  nacksCount: n(`googNacks${direction}`),
  plisCount: n(`googPlis${direction}`),
});

/**
 * Scales a level by the maximum, whatever its sign: 32767 gives 1 and 0 stays 0.
 */
const levelOf = (value: number): number => Math.abs(value) / MAX_AUDIO_LEVEL;

/**
 * Compares with the text 'true', because the text 'false' would count as true in a condition.
 * Bandwidth wins when both limits are reported.
 */
function adaptionOf(report: SsrcReport): VideoSendSsrcStats['adaptionChangeReason'] {
  if (report.googBandwidthLimitedResolution === 'true') return 'bandwidth';
  return report.googCpuLimitedResolution === 'true' ? 'cpu' : 'none';
}

export function videoSendOf(report: SsrcReport): VideoSendSsrcStats {
  const n = numbersOf(report);
  // Also stands in for the input size where that is missing or 0. The input frame rate gets no
  // such substitute, so an unknown rate stays 0.
  const sent = { width: n('googFrameWidthSent'), height: n('googFrameHeightSent') };
  // Later entries win, so firsCount has to stay below the feedback counts that it overrides, and
  // all of them below the empty record.
  return {
    ...emptyVideoSend(),
    ...streamOf(report, n, 'Sent'),
    ...feedbackOf(n, 'Received'),
    // The one of the three that is written without its plural.
    firsCount: n('googFirReceived'),
    adaptionChangeReason: adaptionOf(report),
    avgEncodeMs: n('googAvgEncodeMs'),
    inputFrame: {
      width: n('googFrameWidthInput') || sent.width,
      height: n('googFrameHeightInput') || sent.height,
      frameRate: n('googFrameRateInput'),
    },
    sentFrame: { ...sent, frameRate: n('googFrameRateSent') },
    frameCount: n('framesEncoded'),
    rttMs: n('googRtt'),
  };
}

export function videoRecvOf(report: SsrcReport): VideoRecvSsrcStats {
  const n = numbersOf(report);
  // The report has a single received size, so the three frames share it and differ only in their
  // rate.
  const frameAt = (rate: string): FrameStats => ({
    width: n('googFrameWidthReceived'),
    height: n('googFrameHeightReceived'),
    frameRate: n(rate),
  });
  return {
    ...emptyVideoRecv(),
    ...streamOf(report, n, 'Received'),
    ...feedbackOf(n, 'Sent'),
    targetDelayMs: n('googTargetDelayMs'),
    renderDelayMs: n('googRenderDelayMs'),
    currentDelayMs: n('googCurrentDelayMs'),
    minPlayoutDelayMs: n('googMinPlayoutDelayMs'),
    decodeMs: n('googDecodeMs'),
    maxDecodeMs: n('googMaxDecodeMs'),
    receivedFrame: frameAt('googFrameRateReceived'),
    decodedFrame: frameAt('googFrameRateDecoded'),
    outputFrame: frameAt('googFrameRateOutput'),
    decodeFrameRate: n('googFrameRateDecoded'),
    jitterBufferMs: n('googJitterBufferMs'),
    framesDecodeCount: n('framesDecoded'),
  };
}

export function audioRecvOf(report: SsrcReport): AudioRecvSsrcStats {
  const n = numbersOf(report);
  // Kept in a variable because its packet counts are also the fallback for the frame counts below.
  const stream = streamOf(report, n, 'Received');
  // The sum in droppedFrames is formed before the fallback applies: 3 and 2 give 5, and only a sum
  // of 0 takes packetsLost instead. In the same way receivedFrames falls back to the packet count.
  return {
    ...emptyAudioRecv(),
    ...stream,
    outputLevel: levelOf(n('audioOutputLevel')),
    decodingCNG: n('googDecodingCNG'),
    decodingCTN: n('googDecodingCTN'),
    decodingCTSG: n('googDecodingCTSG'),
    decodingNormal: n('googDecodingNormal'),
    decodingPLC: n('googDecodingPLC'),
    decodingPLCCNG: n('googDecodingPLCCNG'),
    expandRate: n('googExpandRate'),
    accelerateRate: n('googAccelerateRate'),
    preemptiveExpandRate: n('googPreemptiveExpandRate'),
    secondaryDecodedRate: n('googSecondaryDecodedRate'),
    speechExpandRate: n('googSpeechExpandRate'),
    preferredJitterBufferMs: n('googPreferredJitterBufferMs'),
    jitterBufferMs: n('googJitterBufferMs'),
    jitterMs: n('googJitterReceived'),
    receivedFrames: n('googDecodingCTN') || stream.packets,
    droppedFrames: n('googDecodingPLC') + n('googDecodingPLCCNG') || stream.packetsLost,
  };
}

/**
 * Unlike the received side, this record carries a round-trip time, which the filter takes over for
 * the whole connection.
 */
export function audioSendOf(report: SsrcReport): AudioSendSsrcStats {
  const n = numbersOf(report);
  return {
    ...emptyAudioSend(),
    ...streamOf(report, n, 'Sent'),
    inputLevel: levelOf(n('audioInputLevel')),
    aecReturnLoss: n('googEchoCancellationReturnLoss'),
    aecReturnLossEnhancement: n('googEchoCancellationReturnLossEnhancement'),
    residualEchoLikelihood: n('googResidualEchoLikelihood'),
    residualEchoLikelihoodRecentMax: n('googResidualEchoLikelihoodRecentMax'),
    rttMs: n('googRtt'),
  };
}
