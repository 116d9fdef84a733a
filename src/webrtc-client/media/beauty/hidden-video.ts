import { ErrorCode, OrvanaRTCError } from '../../foundation';

/** Ms. Some cameras take seconds to deliver their first picture; a source that has ended gives none. */
const FIRST_PICTURE_PATIENCE = 15_000;

export const processorError = (message: string) =>
  new OrvanaRTCError(ErrorCode.BEAUTY_PROCESSOR_INTERNAL_ERROR, message);

/** WebGL reads frames from elements only. This one is never in the page, and lets go at the signal. */
export function hiddenVideoOf(track: MediaStreamTrack, signal: AbortSignal): HTMLVideoElement {
  const video = document.createElement('video');
  Object.assign(video, { autoplay: true, defaultMuted: true, muted: true, playsInline: true });
  video.style.display = 'none';
  video.srcObject = new MediaStream([track]);
  signal.addEventListener('abort', () => (video.srcObject = null));
  return video;
}

/** A refusal needs no word: the wait for the first picture, or the next frame, deals with it. */
export const play = (video: HTMLVideoElement): void => void video.play().catch(() => {});

/** Resolves also when the signal comes first. */
export function untilPlaying(video: HTMLVideoElement, signal: AbortSignal): Promise<void> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(
      () => reject(processorError('the track gives no picture')),
      FIRST_PICTURE_PATIENCE,
    );
    const end = () => {
      clearTimeout(timer);
      resolve();
    };
    video.addEventListener('playing', end, { once: true, signal });
    signal.addEventListener('abort', end);
    play(video);
  });
}
