import { ErrorCode, isFirefox, OrvanaRTCError } from '../../foundation';

/** ms; a received track shows nothing until its sender's next key frame, one without a sender never does. */
const FIRST_FRAME_TIMEOUT = 10_000;

export interface VideoResolution {
  width: number;
  height: number;
}

/** Some browsers decode only what stands in the page: one pixel is enough for them. */
function hiddenVideo(track: MediaStreamTrack): HTMLVideoElement {
  const video = document.createElement('video');
  Object.assign(video, { autoplay: true, muted: true, playsInline: true });
  Object.assign(video.style, { position: 'absolute', top: '0', left: '0', width: '1px', height: '1px' });
  video.srcObject = new MediaStream([track]);
  document.body.append(video);
  return video;
}

/** Firefox reports "playing" once before it knows the size. */
const isSizeKnown = (video: HTMLVideoElement) => video.videoWidth !== 0 || !isFirefox();

function sizeOncePlaying(video: HTMLVideoElement, signal: AbortSignal): Promise<VideoResolution> {
  return new Promise((resolve, reject) => {
    const look = () => {
      if (isSizeKnown(video)) resolve({ width: video.videoWidth, height: video.videoHeight });
    };
    video.addEventListener('playing', look, { signal });
    signal.addEventListener('abort', () => reject(signal.reason as Error), { once: true });
  });
}

/** The real frame size of a track, read from a video element that plays it. Aborting ends the attempt. */
export async function getVideoTrackResolution(
  track: MediaStreamTrack,
  aborted?: AbortSignal,
): Promise<VideoResolution> {
  const attempt = new AbortController();
  const giveUp = () => attempt.abort(new OrvanaRTCError(ErrorCode.OPERATION_ABORTED, 'no video frame'));
  const timer = setTimeout(giveUp, FIRST_FRAME_TIMEOUT);
  aborted?.addEventListener('abort', giveUp, { signal: attempt.signal });
  const video = hiddenVideo(track);
  try {
    return await sizeOncePlaying(video, attempt.signal);
  } finally {
    clearTimeout(timer);
    attempt.abort();
    video.srcObject = null;
    video.remove();
  }
}
