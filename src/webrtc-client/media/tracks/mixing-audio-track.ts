import { logger, removeItem, type AudioEncoderConfiguration } from '../../foundation';
import { getAudioContext } from '../audio/audio-context';
import { LocalAudioTrack } from './local-audio-track';

type EncoderNumber = 'bitrate' | 'sampleRate' | 'sampleSize';

/** The largest value that any configuration has, if one has it. */
function largest(configs: AudioEncoderConfiguration[], field: EncoderNumber) {
  const values = configs.map((config) => config[field]).filter((value) => value !== undefined);
  return values.length ? { [field]: Math.max(...values) } : {};
}

/** Several published audio tracks, sent as one. Each keeps its own volume. */
export class MixingAudioTrack extends LocalAudioTrack {
  readonly trackList: LocalAudioTrack[] = [];
  private readonly destNode: MediaStreamAudioDestinationNode;

  constructor() {
    const destNode = getAudioContext().createMediaStreamDestination();
    super(destNode.stream.getAudioTracks()[0] as MediaStreamTrack);
    this.destNode = destNode;
    this._mediaStreamTrack = this._graphOutput() ?? this._mediaStreamTrack;
  }

  hasAudioTrack(track: LocalAudioTrack): boolean {
    return this.trackList.includes(track);
  }

  addAudioTrack(track: LocalAudioTrack): void {
    if (this.hasAudioTrack(track)) return logger.warning('track is already added');
    logger.debug(`add ${track.getTrackId()} to mixing track`);
    // A closed track is silent, and its graph may belong to an audio context that ended with it.
    if (!track._isClosed) track._source.output.connect(this.destNode);
    this.trackList.push(track);
    this.updateEncoderConfig();
  }

  removeAudioTrack(track: LocalAudioTrack): void {
    if (!this.hasAudioTrack(track)) return;
    logger.debug(`remove ${track.getTrackId()} from mixing track`);
    try {
      track._source.output.disconnect(this.destNode);
    } catch {
      // The track was closed before it was unpublished.
    }
    removeItem(this.trackList, track);
    this.updateEncoderConfig();
    // Whoever sends the mix forgets it now, and nobody else knows of it.
    if (!this.trackList.length) this.close();
  }

  /** Good enough for the most demanding member. */
  updateEncoderConfig(): void {
    const configs = this.trackList.flatMap((track) => track._encoderConfig ?? []);
    this._encoderConfig = {
      ...largest(configs, 'bitrate'),
      ...largest(configs, 'sampleRate'),
      ...largest(configs, 'sampleSize'),
      ...(configs.some((config) => config.stereo) && { stereo: true }),
    };
  }
}
