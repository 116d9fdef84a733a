import { logger, MediaElementStatus } from '../../foundation';
import { blankFrame, VideoPlayer, type VideoPlayOptions } from './video-player';

/** A local or received video track, as far as playing it goes. */
export interface VideoOwner {
  _player?: VideoPlayer;
  _mediaStreamTrack: MediaStreamTrack;
  getTrackId(): string;
}

/** An element, or the id of one. A wrong id shows the picture somewhere rather than nowhere. */
function findSlot(element: HTMLElement | string, trackId: string): HTMLElement {
  if (typeof element !== 'string') return element;
  const found = document.getElementById(element);
  if (found) return found;
  logger.warning(`[track-${trackId}] can not find "#${element}" element, use document.body`);
  return document.body;
}

export function playVideo(
  owner: VideoOwner,
  element: HTMLElement | string,
  options: VideoPlayOptions,
): VideoPlayer {
  const trackId = owner.getTrackId();
  const slot = findSlot(element, trackId);
  logger.debug(`[track-${trackId}] start video playback`, JSON.stringify(options));
  const config = { ...options, trackId, element: slot };
  if (owner._player) owner._player.updateConfig(config);
  else {
    owner._player = new VideoPlayer(config);
    owner._player.updateVideoTrack(owner._mediaStreamTrack);
  }
  return owner._player;
}

export function stopVideo(owner: VideoOwner): void {
  if (!owner._player) return;
  owner._player.destroy();
  owner._player = undefined;
  logger.debug(`[track-${owner.getTrackId()}] stop video playback`);
}

export const isVideoPlaying = ({ _player }: VideoOwner): boolean =>
  _player?.videoElementStatus === MediaElementStatus.PLAYING;

export const currentFrame = ({ _player }: VideoOwner): ImageData =>
  _player?.getCurrentFrame() ?? blankFrame();

/** How reports name where a video plays. */
export const slotName = (element: HTMLElement | string): string =>
  typeof element === 'string' ? element : 'HTMLElement';
