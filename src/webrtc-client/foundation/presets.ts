import { localServices } from '../../wire/settings';

/** One number, or a range as capture constraints take it. */
export type NumberConstraint = number | ConstrainDoubleRange;

/** Encoder settings of a video track. Bitrates are in kbps. */
export interface VideoEncoderConfiguration {
  width?: NumberConstraint;
  height?: NumberConstraint;
  frameRate?: NumberConstraint;
  bitrateMin?: number;
  bitrateMax?: number;
}

/** Encoder settings of an audio track. */
export interface AudioEncoderConfiguration {
  /** Hz. */
  sampleRate?: number;
  stereo?: boolean;
  /** Bits per sample. */
  sampleSize?: number;
  /** Kbps. */
  bitrate?: number;
}

/** How many layers of a layered video stream are sent. */
export interface SvcConfig {
  numSpatialLayers: number;
  numTemporalLayers: number;
}

const video = (width: number, height: number, frameRate: number, bitrateMax?: number) =>
  bitrateMax ? { width, height, frameRate, bitrateMax } : { width, height, frameRate };

/** 5 frames a second do for pages and slides, and leave them sharp. */
export const ScreenEncoderPresets = {
  '480p': video(640, 480, 5),
  '480p_1': video(640, 480, 5),
  '480p_2': video(640, 480, 30),
  '480p_3': video(640, 480, 15),
  '720p': video(1280, 720, 5),
  '720p_1': video(1280, 720, 5),
  '720p_2': video(1280, 720, 30),
  '720p_3': video(1280, 720, 15),
  '1080p': video(1920, 1080, 5),
  '1080p_1': video(1920, 1080, 5),
  '1080p_2': video(1920, 1080, 30),
  '1080p_3': video(1920, 1080, 15),
} satisfies Record<string, VideoEncoderConfiguration>;

export const CameraEncoderPresets = {
  '180p_1': video(320, 180, 15, 140),
  '360p_1': video(640, 360, 15, 400),
  '480p_1': video(640, 480, 15, 500),
  '720p_1': video(1280, 720, 15, 1130),
  '1080p_1': video(1920, 1080, 15, 2080),
} satisfies Record<string, VideoEncoderConfiguration>;

export const AudioEncoderPresets = {
  speech: { sampleRate: 32_000, stereo: false, bitrate: 24 },
  music: { sampleRate: 48_000, stereo: false, bitrate: 64 },
  music_stereo: { sampleRate: 48_000, stereo: true, bitrate: 128 },
} satisfies Record<string, AudioEncoderConfiguration>;

export const SvcPresets = {
  '1SL1TL': { numSpatialLayers: 1, numTemporalLayers: 1 },
  '3SL3TL': { numSpatialLayers: 3, numTemporalLayers: 3 },
  '2SL3TL': { numSpatialLayers: 2, numTemporalLayers: 3 },
} satisfies Record<string, SvcConfig>;

/**
 * A name gives a fresh copy of its preset (an empty record when there is none of that name), a
 * record is the caller's own: a later cap of its bitrate is meant to show there.
 */
const resolver =
  <T extends object>(presets: Record<string, T>) =>
  (config: string | T): T => {
    if (typeof config !== 'string') return config;
    return { ...(Object.hasOwn(presets, config) ? presets[config] : undefined) } as T;
  };

export const resolveVideoEncoderConfig = resolver<VideoEncoderConfiguration>(CameraEncoderPresets);
export const resolveScreenEncoderConfig = resolver<VideoEncoderConfiguration>(ScreenEncoderPresets);
export const resolveAudioEncoderConfig = resolver<AudioEncoderConfiguration>(AudioEncoderPresets);
export const resolveSvcConfig = resolver<SvcConfig>(SvcPresets);

/** One number out of a constraint: what is wanted before what is merely allowed. */
export function constraintToNumber(value: NumberConstraint | undefined): number | undefined {
  if (typeof value !== 'object') return value;
  return value.exact ?? value.ideal ?? value.max ?? value.min;
}

const services = localServices();

/** Fills the gaps of a relay that a server names without port or account. */
export const DEFAULT_TURN_CONFIG = {
  username: services.relayUser ?? '',
  password: services.relayPassword ?? '',
  turnServerURL: '',
  tcpport: 3433,
  udpport: 3478,
  forceturn: false,
};

/**
 * What this browser can do. The capability probe decides every flag before the first client
 * exists; after that only a peer connection that must speak the old SDP dialect clears
 * `supportUnifiedPlan`.
 */
export const CapabilityFlags = {
  getDisplayMedia: false,
  /** Screen capture through a browser extension. */
  getStreamFromExtension: false,
  supportUnifiedPlan: false,
  supportMinBitrate: false,
  supportSetRtpSenderParameters: false,
  supportDualStream: true,
  /** The audio graph can end in a media stream. */
  webAudioMediaStreamDest: false,
  supportReplaceTrack: false,
  supportWebGL: false,
  /** Echo cancellation also covers what the audio graph plays. */
  webAudioWithAEC: false,
  /** Canvas capture gives frames on request. */
  supportRequestFrame: false,
  supportShareAudio: false,
  /** The low stream can be a second encoding of the high one. */
  supportDualStreamEncoding: false,
};

export type OptimizationMode = 'motion' | 'detail' | 'balanced';
