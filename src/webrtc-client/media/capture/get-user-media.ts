import { ErrorCode, isChromeEngine, logger, OrvanaRTCError, sleep } from '../../foundation';
import { toCaptureError } from './capture-error';
import { withoutFormat, type AudioConstraints, type VideoConstraints } from './constraints';
import { mediaDevices } from './media-devices';

/** ms; a device that has just been released refuses a new capture for a moment. */
const RETRY_DELAY = 500;
const ATTEMPTS = 2;

export interface CaptureRequest {
  audio?: AudioConstraints;
  video?: VideoConstraints;
}

const onlookers = new Set<HTMLVideoElement>();

/**
 * Chromium pauses a camera that nobody looks at, and a page that opens it just then never gets a picture.
 * An element that doesn't even play counts as somebody who looks. It goes with the track.
 */
function keepAwake(track: MediaStreamTrack): void {
  if (!isChromeEngine()) return;
  const stream = new MediaStream([track]);
  const onlooker = document.createElement('video');
  onlooker.srcObject = stream;
  onlookers.add(onlooker);
  const leave = () => {
    onlooker.srcObject = null;
    onlookers.delete(onlooker);
  };
  // A listener that stays would keep both in memory.
  stream.addEventListener('inactive', leave, { once: true });
}

/** One capture. A second attempt asks for the device alone: size, rate and channels made the first one fail. */
async function captureLocalMedia(request: CaptureRequest, tag: string, retry: boolean) {
  const asked = retry
    ? {
        ...(request.audio && { audio: withoutFormat(request.audio) }),
        ...(request.video && { video: withoutFormat(request.video) }),
      }
    : request;
  logger.debug(`[${tag}] getUserMedia`, JSON.stringify(asked));
  const stream = await mediaDevices().getUserMedia(asked);
  stream.getVideoTracks().forEach(keepAwake);
  return stream;
}

function isWorthARetry(failure: unknown, error: OrvanaRTCError): boolean {
  return failure !== error && error.code === ErrorCode.MEDIA_OPTION_INVALID;
}

/** Opens devices. `tag` names the track in the log. */
export async function getUserMediaWithRetry(request: CaptureRequest, tag: string): Promise<MediaStream> {
  for (let attempt = 0; attempt < ATTEMPTS; attempt++) {
    try {
      return await captureLocalMedia(request, tag, attempt > 0);
    } catch (failure) {
      const error = toCaptureError(failure);
      if (!isWorthARetry(failure, error)) {
        logger.error(`[${tag}] ${error.toString()}`);
        throw error;
      }
      logger.debug(`[${tag}] detect media option invalid, retry`);
      await sleep(RETRY_DELAY);
    }
  }
  throw new OrvanaRTCError(ErrorCode.UNEXPECTED_ERROR, 'can not find stream after getUserMedia');
}
