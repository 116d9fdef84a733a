import {
  AudioSourceEvent,
  checkValidNumber,
  LocalTrackEvent,
  type AudioEncoderConfiguration,
} from '../../foundation';
import type { ApiName } from '../../foundation/reporting/api-names';
import type { AudioSourceState } from '../audio/audio-source-node';
import { reported } from '../reported';
import { LocalAudioTrack } from '../tracks/local-audio-track';
import type { BufferAudioSource, BufferSourceOptions } from './buffer-audio-source';
import type { AudioFileSource } from './load-audio';

const checkTime = (time: number, name: string): void =>
  checkValidNumber(Number.isFinite(time) ? time : -1, name, 0, Infinity, false);

/**
 * The sound of a file. Once it is started it goes to whoever receives the track, and after `play` to the
 * local user too. "source-state-change" tells each new `currentState`.
 */
export class BufferSourceAudioTrack extends LocalAudioTrack {
  constructor(
    readonly source: AudioFileSource,
    private readonly _bufferSource: BufferAudioSource,
    encoderConfig?: AudioEncoderConfiguration,
    trackId?: string,
  ) {
    super(_bufferSource.createOutputTrack(), encoderConfig, trackId);
    _bufferSource.on(AudioSourceEvent.AUDIO_SOURCE_STATE_CHANGE, (state) =>
      this.emit(LocalTrackEvent.SOURCE_STATE_CHANGE, state),
    );
  }

  get currentState(): AudioSourceState {
    return this._bufferSource.currentState;
  }

  /** Seconds. */
  get duration(): number {
    return this._bufferSource.duration;
  }

  /** Seconds into the sound. */
  get currentTime(): number {
    return this._bufferSource.currentTime;
  }

  /** From the beginning, also when it is playing or paused. Without options the last ones hold. */
  startProcessAudioBuffer(options?: BufferSourceOptions): void {
    this.operate('BUFFER_AUDIO_TRACK_START', [options], (source) => {
      checkTime(options?.startPlayTime ?? 0, 'options.startPlayTime');
      source.stopProcessAudioBuffer();
      if (options) source.updateOptions({ ...options });
      source.startProcessAudioBuffer();
    });
  }

  pauseProcessAudioBuffer(): void {
    this.operate('BUFFER_AUDIO_TRACK_PAUSE', [], (source) => source.pauseProcessAudioBuffer());
  }

  resumeProcessAudioBuffer(): void {
    this.operate('BUFFER_AUDIO_TRACK_RESUME', [], (source) => source.resumeProcessAudioBuffer());
  }

  /** To that many seconds into the sound, while it is playing or paused. */
  seekAudioBuffer(time: number): void {
    this.operate('BUFFER_AUDIO_TRACK_SEEK', [time], (source) => {
      checkTime(time, 'time');
      source.seekAudioBuffer(time);
    });
  }

  stopProcessAudioBuffer(): void {
    reported('BUFFER_AUDIO_TRACK_STOP', [this.getTrackId()], () =>
      this._bufferSource.stopProcessAudioBuffer(),
    );
  }

  override close(): void {
    super.close();
    this._bufferSource.destroy();
  }

  private operate(
    name: keyof typeof ApiName,
    options: unknown[],
    work: (source: BufferAudioSource) => void,
  ): void {
    reported(name, [this.getTrackId(), ...options], () => {
      this._checkOpen();
      work(this._bufferSource);
    });
  }
}
