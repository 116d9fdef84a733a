/*
 * Plays received audio through a shared media element player and measures it through an audio
 * source of its own. Both work on the same media track, but the player knows it by track id, while
 * `_source` belongs to this object and is destroyed with it. When the base class is given another
 * media track, both are moved over to it and the track object stays the same.
 */
import { defaultRemoteAudioStats, logger, type RemoteAudioTrackStats, type Uid } from '../../foundation';
import { getAudioElementPlayer } from '../audio/audio-element-player';
import { TrackAudioSource } from '../audio/track-audio-source';
import { reported } from '../reported';
import { FRAME_SIZE, UNCHANGED_VOLUME, VOLUME_REPORT_INTERVAL } from './audio-defaults';
import { RemoteTrack } from './remote-track';
import { warnOfOldStats } from './old-stats';

export class RemoteAudioTrack extends RemoteTrack {
  readonly trackMediaType = 'audio';
  _volume = UNCHANGED_VOLUME;
  /** For levels and frames only: what the user hears comes from a media element. */
  readonly _source: TrackAudioSource;

  constructor(track: MediaStreamTrack, userId: Uid, uintId: number) {
    super(track, userId, uintId);
    this._source = new TrackAudioSource(track, true);
  }

  get isPlaying(): boolean {
    return getAudioElementPlayer().isPlaying(this.getTrackId());
  }

  play(): void {
    const trackId = this.getTrackId();
    reported('REMOTE_AUDIO_TRACK_PLAY', [trackId], () => {
      logger.debug(`[${trackId}] start audio playback`);
      logger.debug(`[track-${trackId}] use audio element to play`);
      // The stored volume goes along, so a level set before playback, or before a stop, holds
      // again: after `setVolume(30)` the next `play` passes 30.
      getAudioElementPlayer().play(this._mediaStreamTrack, trackId, this._volume);
    });
  }

  stop(): void {
    const trackId = this.getTrackId();
    reported('REMOTE_AUDIO_TRACK_STOP', [trackId], () => {
      logger.debug(`[${trackId}] stop audio playback`);
      getAudioElementPlayer().stop(trackId);
    });
  }

  /** 100 is the loudest: a received track isn't amplified. */
  setVolume(volume: number): void {
    const trackId = this.getTrackId();
    // The value is kept here as well as given to the player, because `play` reads it from the
    // track.
    const change = () => {
      this._volume = volume;
      getAudioElementPlayer().setVolume(trackId, volume);
    };
    reported('REMOTE_AUDIO_SET_VOLUME', [trackId, volume], change, VOLUME_REPORT_INTERVAL);
  }

  /** Asked before `play`, it holds from then on. */
  async setPlaybackDevice(deviceId: string): Promise<void> {
    const trackId = this.getTrackId();
    await reported('REMOTE_AUDIO_SET_OUTPUT_DEVICE', [trackId, deviceId], () =>
      getAudioElementPlayer().setSinkID(trackId, deviceId),
    );
  }

  setAudioFrameCallback(callback: ((frame: AudioBuffer) => void) | null, frameSize = FRAME_SIZE): void {
    this._source.setFrameCallback(callback, frameSize);
  }

  /** 0 to 1. */
  getVolumeLevel(): number {
    return this._source.getAudioLevel();
  }

  /** @deprecated The client has them. */
  getStats(): RemoteAudioTrackStats {
    warnOfOldStats('RemoteAudioTrack');
    const stats = this._askForStats();
    // Null or figures of another kind lead to the defaults, so callers get a complete object even
    // without a connection.
    return stats && 'receiveLevel' in stats ? stats : defaultRemoteAudioStats();
  }

  _isFreeze(): boolean {
    return this._source.isFreeze;
  }

  override _destroy(): void {
    // The base class marks the track as destroyed and stops playback, which goes by the track id
    // and doesn't need `_source`; the source can go last.
    super._destroy();
    this._source.destroy();
  }

  protected _updatePlayerSource(): void {
    logger.debug(`[track-${this.getTrackId()}] update player source track`);
    // Sound and levels take separate paths. If either call were left out, that side would stay on
    // the former media track.
    this._source.updateTrack(this._mediaStreamTrack);
    getAudioElementPlayer().updateTrack(this.getTrackId(), this._mediaStreamTrack);
  }
}
