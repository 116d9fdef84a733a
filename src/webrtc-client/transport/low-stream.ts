import {
  CapabilityFlags,
  constraintToNumber,
  ErrorCode,
  logger,
  OrvanaRTCError,
  startTimerLoop,
  TrackHint,
} from '../foundation';
import { LocalVideoTrack } from '../media';
import type { PublishPeerConnection } from './core/peer/publish-peer-connection';
import type { VideoEncoding } from './core/peer/sender-encoding';

export interface LowStreamParameter {
  width?: number;
  height?: number;
  framerate?: number;
  /** Kbps. */
  bitrate?: number;
}

const DEFAULTS = { width: 160, height: 120, framerate: 15, bitrate: 50 };
/** How much smaller a picture gets whose size isn't known. */
const UNKNOWN_SIZE_SCALE = 4;
const BITS_PER_KBIT = 1000;

export interface LowStream {
  track: LocalVideoTrack;
  /** Where the browser itself makes the picture smaller. */
  encoding?: VideoEncoding;
}

/** A reduced copy of the published video, for receivers with a narrow line. */
export function lowStreamOf(track: LocalVideoTrack, wanted: LowStreamParameter = {}): LowStream {
  const given = Object.entries(wanted).filter(([, value]) => value !== undefined);
  const parameters = { ...DEFAULTS, ...Object.fromEntries(given) };
  const encoderConfig = { bitrateMax: parameters.bitrate, bitrateMin: parameters.bitrate };
  const low = CapabilityFlags.supportDualStreamEncoding
    ? { track: track.clone(encoderConfig), encoding: computeLowStreamEncoding(parameters, track) }
    : { track: new LocalVideoTrack(createCanvasLowStreamTrack(track, parameters), encoderConfig) };
  logger.debug(`creating low stream using ${low.encoding ? 'rtp encoding' : 'canvas'}.`);
  low.track._hints.push(TrackHint.LOW_STREAM);
  return low;
}

function computeLowStreamEncoding(
  { width, height, framerate, bitrate }: LowStreamParameter,
  track: LocalVideoTrack,
): VideoEncoding {
  const source = track._videoHeight || track.getMediaStreamTrack(true).getSettings().height;
  const wanted = constraintToNumber(height);
  const scale = source && wanted ? source / wanted : UNKNOWN_SIZE_SCALE;
  return {
    ...(width && height && { scaleResolutionDownBy: scale }),
    ...(framerate && { maxFramerate: constraintToNumber(framerate) }),
    ...(bitrate && { maxBitrate: BITS_PER_KBIT * bitrate }),
  };
}

/**
 * Draws the published video into a canvas, as large as fits into the low stream's size. A hidden page
 * goes on sending, so the drawing can't wait for the page's own timers. It ends when the result is
 * stopped.
 */
function createCanvasLowStreamTrack(
  track: LocalVideoTrack,
  parameters: Required<LowStreamParameter>,
): MediaStreamTrack {
  const [width = 0, height = 0] = [
    constraintToNumber(parameters.width),
    constraintToNumber(parameters.height),
  ];
  const framerate = constraintToNumber(parameters.framerate) || DEFAULTS.framerate;
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  const context = canvas.getContext('2d');
  const [copy] = canvas.captureStream(framerate).getVideoTracks();
  if (!context || !copy) throw new OrvanaRTCError(ErrorCode.NOT_SUPPORTED, 'no canvas for the low stream');
  const source = new MirroredSource(track, { width, height });
  const stop = startTimerLoop(() => {
    if (copy.readyState === 'live') return source.drawInto(context);
    stop();
    source.release();
  }, framerate);
  return copy;
}

/** Encoders work on blocks of two by two pixels. */
const even = (pixels: number): number => 2 * Math.max(1, Math.round(pixels / 2));

/** A video element that shows what a track sends now: a switch of the camera changes that. */
class MirroredSource {
  private readonly element = Object.assign(document.createElement('video'), {
    muted: true,
    playsInline: true,
  });
  private shown?: MediaStreamTrack;

  constructor(
    private readonly track: LocalVideoTrack,
    private readonly limits: { width: number; height: number },
  ) {}

  drawInto(context: CanvasRenderingContext2D): void {
    const sent = this.track.getMediaStreamTrack(true);
    if (sent !== this.shown) this.show(sent);
    const { canvas } = context;
    this.fit(canvas);
    context.drawImage(this.element, 0, 0, canvas.width, canvas.height);
  }

  release(): void {
    this.element.srcObject = null;
  }

  /** A wide picture stays wide. Writing a canvas's size clears it, so only a new size is written. */
  private fit(canvas: HTMLCanvasElement): void {
    const { videoWidth, videoHeight } = this.element;
    if (!videoWidth || !videoHeight) return;
    const scale = Math.min(this.limits.width / videoWidth, this.limits.height / videoHeight);
    const [width, height] = [even(videoWidth * scale), even(videoHeight * scale)];
    if (canvas.width !== width || canvas.height !== height) Object.assign(canvas, { width, height });
  }

  private show(track: MediaStreamTrack): void {
    this.shown = track;
    this.element.srcObject = new MediaStream([track]);
    // Muted video may always play; a play that the next switch interrupts is begun again by it.
    this.element.play().catch(() => {});
  }
}

/** Tells the browser to reduce the picture, and does it by constraints where the browser didn't. */
export async function setLowStreamEncoding(
  pc: PublishPeerConnection,
  encoding: VideoEncoding,
  track: LocalVideoTrack,
): Promise<void> {
  try {
    const { encodings } = await pc.setVideoRtpEncodingParameters(encoding);
    await constrain(track, encoding, encodings[0] ?? {});
  } catch (error) {
    if (error instanceof OrvanaRTCError) throw error;
    throw new OrvanaRTCError(ErrorCode.LOW_STREAM_ENCODING_ERROR, (error as Error).message);
  }
}

async function constrain(
  track: LocalVideoTrack,
  { scaleResolutionDownBy: scale, maxFramerate }: VideoEncoding,
  accepted: RTCRtpEncodingParameters,
): Promise<void> {
  const media = track.getMediaStreamTrack();
  const settings = media.getSettings();
  const height = track._videoHeight || settings.height;
  const width = track._videoWidth || settings.width;
  if (scale && accepted.scaleResolutionDownBy !== scale && height && width)
    await media.applyConstraints({ height: height / scale, width: width / scale });
  if (maxFramerate && accepted.maxFramerate !== maxFramerate)
    await media.applyConstraints({ frameRate: maxFramerate });
}
