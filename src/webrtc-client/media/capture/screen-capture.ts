import {
  CapabilityFlags,
  ErrorCode,
  logger,
  OrvanaRTCError,
  type VideoEncoderConfiguration,
} from '../../foundation';
import { toCaptureError } from './capture-error';
import { mediaDevices } from './media-devices';

/** "enable": sound is a must; "auto": sound when browser and user share it; anything else: none. */
export type ScreenAudioChoice = 'enable' | 'auto' | 'disable';

export interface ScreenCapture {
  video: MediaStreamTrack;
  audio?: MediaStreamTrack;
}

/** Screen capture takes wishes and upper limits only; `min` and `exact` make the browser refuse. */
function limit(value: ConstrainULong | ConstrainDouble | undefined) {
  if (typeof value === 'number') return { max: value };
  const max = value?.max ?? value?.exact ?? value?.ideal;
  return max === undefined ? undefined : { max };
}

function pictureLimits({ width, height, frameRate }: VideoEncoderConfiguration): MediaTrackConstraints {
  const limits = { width: limit(width), height: limit(height), frameRate: limit(frameRate) };
  return Object.fromEntries(Object.entries(limits).filter(([, value]) => value));
}

async function askForScreen(config: VideoEncoderConfiguration, audio: boolean): Promise<MediaStream> {
  const devices = mediaDevices();
  if (!('getDisplayMedia' in devices))
    throw new OrvanaRTCError(ErrorCode.NOT_SUPPORTED, 'your browser does not support screen sharing');
  try {
    return await devices.getDisplayMedia({ video: pictureLimits(config), audio });
  } catch (failure) {
    throw toCaptureError(failure);
  }
}

/** The user may share a screen without its sound; a caller that needs the sound gets an error, not silence. */
function tracksOf(stream: MediaStream, choice: ScreenAudioChoice): ScreenCapture {
  const [video] = stream.getVideoTracks();
  const [audio] = stream.getAudioTracks();
  if (video && (audio || choice !== 'enable')) return { video, ...(audio && { audio }) };
  for (const track of stream.getTracks()) track.stop();
  if (!video) throw new OrvanaRTCError(ErrorCode.UNEXPECTED_ERROR, 'can not find track in media stream');
  throw new OrvanaRTCError(ErrorCode.SHARE_AUDIO_NOT_ALLOWED, 'the shared screen has no audio');
}

/** Lets the user pick a screen, window or page. A refusal fails with `PERMISSION_DENIED`. */
export async function captureScreen(
  config: VideoEncoderConfiguration,
  choice: ScreenAudioChoice,
  tag: string,
): Promise<ScreenCapture> {
  const wantsAudio = choice === 'enable' || (choice === 'auto' && CapabilityFlags.supportShareAudio);
  try {
    return tracksOf(await askForScreen(config, wantsAudio), choice);
  } catch (error) {
    logger.error(`[${tag}] ${String(error)}`);
    throw error;
  }
}
