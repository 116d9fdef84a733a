import {
  checkValidNumber,
  defaultLocalAudioStats,
  ErrorCode,
  errorText,
  logger,
  OrvanaRTCError,
  safeEmitAsPromise,
  TrackInternalEvent,
  type AudioEncoderConfiguration,
  type LocalAudioTrackStats,
} from '../../foundation';
import { getAudioElementPlayer } from '../audio/audio-element-player';
import { TrackAudioSource } from '../audio/track-audio-source';
import type { MicrophoneOptions } from '../capture/constraints';
import { reported } from '../reported';
import { FRAME_SIZE, UNCHANGED_VOLUME, VOLUME_REPORT_INTERVAL } from './audio-defaults';
import { LocalTrack } from './local-track';
import { warnOfOldStats } from './old-stats';

const MAX_VOLUME = 1000;

/** Any audio that can be published. */
export class LocalAudioTrack extends LocalTrack {
  /** Only of a microphone track. */
  declare readonly _config?: MicrophoneOptions;
  readonly trackMediaType = 'audio';
  _volume = UNCHANGED_VOLUME;
  /** Played by a media element, which can choose its output device; else from the graph. */
  _useAudioElement = true;
  readonly _source: TrackAudioSource;

  constructor(
    track: MediaStreamTrack,
    public _encoderConfig?: AudioEncoderConfiguration,
    trackId?: string,
  ) {
    super(track, trackId);
    this._source = new TrackAudioSource(track);
  }

  get isPlaying(): boolean {
    return this._useAudioElement
      ? getAudioElementPlayer().isPlaying(this.getTrackId())
      : this._source.isPlayed;
  }

  /** Lets the local user hear the track. */
  play(): void {
    const trackId = this.getTrackId();
    reported('LOCAL_AUDIO_TRACK_PLAY', [trackId], () => {
      logger.debug(`[${trackId}] start audio playback`);
      if (!this._useAudioElement) return this._source.play();
      logger.debug(`[${trackId}] start audio playback in element`);
      getAudioElementPlayer().play(this._mediaStreamTrack, trackId, this._volume);
    });
  }

  stop(): void {
    const trackId = this.getTrackId();
    reported('LOCAL_AUDIO_TRACK_STOP', [trackId], () => {
      logger.debug(`[${trackId}] stop audio playback`);
      if (this._useAudioElement) getAudioElementPlayer().stop(trackId);
      else this._source.stop();
    });
  }

  override close(): void {
    if (this._isClosed) return;
    super.close();
    this._source.destroy();
  }

  /** 0 to 1000, for everybody who hears the track; 100 leaves the sound as it is. */
  setVolume(volume: number): void {
    const trackId = this.getTrackId();
    const change = () => {
      checkValidNumber(volume, 'volume', 0, MAX_VOLUME);
      this._volume = volume;
      this._source.setVolume(volume / UNCHANGED_VOLUME);
      getAudioElementPlayer().setVolume(trackId, volume);
      this.sendFromGraph();
    };
    reported('LOCAL_AUDIO_TRACK_SET_VOLUME', [trackId, volume], change, VOLUME_REPORT_INTERVAL);
  }

  /** 0 to 1. */
  getVolumeLevel(): number {
    return this._source.getAudioLevel();
  }

  /** Where the local user hears the track. Asked before `play`, it holds from then on. */
  async setPlaybackDevice(deviceId: string): Promise<void> {
    const trackId = this.getTrackId();
    await reported('REMOTE_AUDIO_SET_OUTPUT_DEVICE', [trackId, deviceId], async () => {
      if (!this._useAudioElement)
        throw new OrvanaRTCError(
          ErrorCode.NOT_SUPPORTED,
          'your browser does not support setting the audio output device',
        );
      await getAudioElementPlayer().setSinkID(trackId, deviceId);
    });
  }

  setAudioFrameCallback(callback: ((frame: AudioBuffer) => void) | null, frameSize = FRAME_SIZE): void {
    this._source.setFrameCallback(callback, frameSize);
  }

  /** @deprecated The client has them. */
  getStats(): LocalAudioTrackStats {
    warnOfOldStats('LocalAudioTrack');
    const stats = this._askForStats();
    return stats && 'sendVolumeLevel' in stats ? stats : defaultLocalAudioStats();
  }

  /** Once the graph's output is sent, a new capture goes into the graph and what is sent stays. */
  override async _updateOriginMediaStreamTrack(track: MediaStreamTrack, stopOld: boolean): Promise<void> {
    if (!this._replaceOrigin(track, stopOld)) return;
    if (this._mediaStreamTrack !== this._source.outputTrack) return this._sendAndPlay(track);
    this._source.updateTrack(track);
    // An element that began before the graph took over still holds the old capture.
    getAudioElementPlayer().updateTrack(this.getTrackId(), this._mediaStreamTrack);
  }

  protected _updatePlayerSource(): void {
    logger.debug(`[track-${this.getTrackId()}] update player source track`);
    this._source.updateTrack(this._mediaStreamTrack);
    getAudioElementPlayer().updateTrack(this.getTrackId(), this._mediaStreamTrack);
  }

  /** The capture itself has no volume: from the first change on, the graph's output is sent. */
  private sendFromGraph(): void {
    const track = this._graphOutput();
    if (!track || track === this._mediaStreamTrack) return;
    this._mediaStreamTrack = track;
    safeEmitAsPromise(this, TrackInternalEvent.NEED_REPLACE_TRACK, track).then(
      () => logger.debug(`[${this.getTrackId()}] replace web audio track success`),
      (error) => logger.warning(`[${this.getTrackId()}] replace web audio track failed`, errorText(error)),
    );
  }

  /** None on browsers whose graph can't end in a media track: they send the capture as it is. */
  protected _graphOutput(): MediaStreamTrack | undefined {
    try {
      return this._source.createOutputTrack();
    } catch (error) {
      if (error instanceof OrvanaRTCError && error.code === ErrorCode.NOT_SUPPORTED) return undefined;
      throw error;
    }
  }
}
