import {
  getBrowserInfo,
  isChrome,
  OsName,
  resolveAudioEncoderConfig,
  resolveVideoEncoderConfig,
  type AudioEncoderConfiguration,
  type OptimizationMode,
  type SvcConfig,
  type VideoEncoderConfiguration,
} from '../../foundation';

export interface MicrophoneOptions {
  microphoneId?: string;
  /** Automatic gain control, echo cancellation, noise suppression; the browser decides what is left out. */
  AGC?: boolean;
  AEC?: boolean;
  ANS?: boolean;
  /** A record, or the name of an audio encoder preset. */
  encoderConfig?: AudioEncoderConfiguration | string;
  /** Send nothing while nobody speaks; asked of the gateway when the track is published. */
  DTX?: boolean;
}

export interface CameraOptions {
  cameraId?: string;
  /** Which camera of a phone to take when no `cameraId` is given. */
  facingMode?: 'user' | 'environment';
  /** A record, or the name of a camera encoder preset. */
  encoderConfig?: VideoEncoderConfiguration | string;
  optimizationMode?: OptimizationMode;
  scalabiltyMode?: SvcConfig | string;
}

export interface AudioConstraints extends MediaTrackConstraints {
  googAutoGainControl?: boolean;
  googAutoGainControl2?: boolean;
  googNoiseSuppression?: boolean;
}

export type VideoConstraints = MediaTrackConstraints;

/** iOS has one switch for all voice processing: turning any part off makes the capture very quiet. */
const hasProcessingSwitches = () => getBrowserInfo().os !== OsName.IOS;

function processingSwitches({ AGC, AEC, ANS }: MicrophoneOptions): AudioConstraints {
  const chrome = isChrome();
  return {
    ...(AGC !== undefined && { autoGainControl: AGC }),
    ...(AGC !== undefined && chrome && { googAutoGainControl: AGC, googAutoGainControl2: AGC }),
    ...(AEC !== undefined && { echoCancellation: AEC }),
    ...(ANS !== undefined && { noiseSuppression: ANS }),
    ...(ANS !== undefined && chrome && { googNoiseSuppression: ANS }),
  };
}

function channelConstraints(encoderConfig: AudioEncoderConfiguration | string): AudioConstraints {
  const { stereo, sampleRate, sampleSize } = resolveAudioEncoderConfig(encoderConfig);
  return {
    channelCount: stereo ? 2 : 1,
    ...(sampleRate && { sampleRate }),
    ...(sampleSize && { sampleSize }),
  };
}

/** Chrome captures one channel only as long as any of these is on. */
const CHROME_STEREO: AudioConstraints = {
  googAutoGainControl: false,
  googAutoGainControl2: false,
  echoCancellation: false,
  googNoiseSuppression: false,
};

export function buildMicrophoneConstraints(options: MicrophoneOptions): AudioConstraints {
  const { encoderConfig, microphoneId } = options;
  const constraints: AudioConstraints = {
    ...(hasProcessingSwitches() && processingSwitches(options)),
    ...(encoderConfig && channelConstraints(encoderConfig)),
    ...(microphoneId && { deviceId: { exact: microphoneId } }),
  };
  if (constraints.channelCount === 2 && isChrome()) Object.assign(constraints, CHROME_STEREO);
  return constraints;
}

/** A plain number is a wish: a camera that lacks the size gives its nearest instead of failing. */
const wish = (value: ConstrainULong) => (typeof value === 'number' ? { ideal: value } : value);

function pictureConstraints(encoderConfig: VideoEncoderConfiguration | string): VideoConstraints {
  const { width, height, frameRate } = resolveVideoEncoderConfig(encoderConfig);
  return {
    ...(width && { width: wish(width) }),
    ...(height && { height: wish(height) }),
    ...(frameRate && { frameRate: wish(frameRate) }),
  };
}

/** Fit for opening a camera and for changing one that runs. */
export function buildCameraConstraints(options: CameraOptions): VideoConstraints {
  const { cameraId, facingMode, encoderConfig } = options;
  return {
    ...(encoderConfig && pictureConstraints(encoderConfig)),
    ...(cameraId ? { deviceId: { exact: cameraId } } : facingMode && { facingMode }),
  };
}

/** The same device and processing, in whatever format the device likes. */
export function withoutFormat<C extends AudioConstraints>(constraints: C): C {
  const relaxed = { ...constraints };
  for (const key of ['width', 'height', 'frameRate', 'channelCount', 'sampleRate', 'sampleSize'] as const)
    delete relaxed[key];
  return relaxed;
}
