import {
  logger,
  safeEmitAsInvoker,
  TrackInternalEvent,
  type Question,
  type RemoteAudioTrackStats,
  type RemoteVideoTrackStats,
  type Uid,
} from '../../foundation';
import { Track } from './track';

export interface RemoteTrackEvents {
  'first-frame-decoded': [];
  '@get_stats': Question<[], RemoteAudioTrackStats | RemoteVideoTrackStats>;
}

/** Media received from one user. It stays the same object while connections come and go. */
export abstract class RemoteTrack extends Track<RemoteTrackEvents> {
  _isDestroyed = false;

  constructor(
    track: MediaStreamTrack,
    private readonly _userId: Uid,
    readonly _uintId: number,
  ) {
    super(track);
  }

  /** Ends playback; the media goes on arriving. */
  abstract stop(): void;
  protected abstract _updatePlayerSource(): void;

  getUserId(): Uid {
    return this._userId;
  }

  _updateOriginMediaStreamTrack(track: MediaStreamTrack): void {
    this._originMediaStreamTrack = track;
    this._mediaStreamTrack = track;
    this._updatePlayerSource();
  }

  /** Null once the track belongs to no connection. */
  protected _askForStats() {
    return safeEmitAsInvoker(this, TrackInternalEvent.GET_STATS);
  }

  _destroy(): void {
    this._isDestroyed = true;
    logger.info(`[track-${this.getTrackId()}] is destroyed`);
    this.stop();
  }
}
