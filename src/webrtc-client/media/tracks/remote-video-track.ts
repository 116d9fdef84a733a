/*
 * Shows received video in an element of the page, notes the picture's size and tells when the
 * first frame is decoded. The shared playback helpers work on this object and its `_player`. A new
 * media track from the base class goes to the player that is already there, so playback needs no
 * second `play`, while the size is measured again only on request.
 */
import {
  defaultRemoteVideoStats,
  logger,
  RemoteTrackEvent,
  type RemoteVideoTrackStats,
  type Uid,
} from '../../foundation';
import { reported } from '../reported';
import { SizeProbe } from '../video/size-probe';
import { currentFrame, isVideoPlaying, playVideo, slotName, stopVideo } from '../video/video-playback';
import type { VideoPlayer, VideoPlayOptions } from '../video/video-player';
import { RemoteTrack } from './remote-track';
import { warnOfOldStats } from './old-stats';

export class RemoteVideoTrack extends RemoteTrack {
  readonly trackMediaType = 'video';
  /** Frozen ms of each full 6 s of playback, oldest first; whoever reports one takes it off. */
  _player?: VideoPlayer;
  _videoWidth?: number;
  _videoHeight?: number;
  private readonly sizeProbe = new SizeProbe(({ width, height }) => {
    this._videoWidth = width;
    this._videoHeight = height;
  });

  constructor(track: MediaStreamTrack, userId: Uid, uintId: number) {
    super(track, userId, uintId);
    // Has to follow `super`, for the probe is a field and doesn't exist before that.
    this.updateMediaStreamTrackResolution();
  }

  get isPlaying(): boolean {
    return isVideoPlaying(this);
  }

  /** Shows the user in an element of the page, or in the one that has this id. */
  play(element: HTMLElement | string, options: VideoPlayOptions = {}): void {
    reported('REMOTE_VIDEO_TRACK_PLAY', [this.getTrackId(), slotName(element), options], () => {
      const player = playVideo(this, element, { fit: 'cover', ...options });
      // Set before playback starts, so that an early first frame isn't missed.
      player.onFirstVideoFrameDecoded = () => this.emit(RemoteTrackEvent.FIRST_FRAME_DECODED);
      player.play();
    });
  }

  stop(): void {
    reported('REMOTE_VIDEO_TRACK_STOP', [this.getTrackId()], () => stopVideo(this));
  }

  getCurrentFrameData(): ImageData {
    return currentFrame(this);
  }

  updateMediaStreamTrackResolution(): void {
    this.sizeProbe.measure(this._originMediaStreamTrack);
  }

  /** @deprecated The client has them. */
  getStats(): RemoteVideoTrackStats {
    warnOfOldStats('RemoteVideoTrack');
    const stats = this._askForStats();
    // The field is found in video figures only; null or audio figures give the defaults.
    return stats && 'receiveResolutionWidth' in stats ? stats : defaultRemoteVideoStats();
  }

  override _destroy(): void {
    // The base class ends playback but knows nothing of the probe, which would otherwise go on
    // measuring for a destroyed track.
    this.sizeProbe.stop();
    super._destroy();
  }

  protected _updatePlayerSource(): void {
    logger.debug(`[track-${this.getTrackId()}] update player source track`);
    this._player?.updateVideoTrack(this._mediaStreamTrack);
  }
}
