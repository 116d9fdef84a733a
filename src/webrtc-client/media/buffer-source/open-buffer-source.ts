import { logger, resolveAudioEncoderConfig, type AudioEncoderConfiguration } from '../../foundation';
import { holdAudioContext, releaseAudioContext } from '../audio/audio-context';
import { newTrackId } from '../tracks/track';
import { BufferAudioSource } from './buffer-audio-source';
import { BufferSourceAudioTrack } from './buffer-source-audio-track';
import { loadAudio, type AudioFileSource } from './load-audio';

export interface BufferSourceConfig {
  /** Afterwards it holds the decoded sound, so that a second track of this record needs no loading. */
  source: AudioFileSource;
  /** Keeps the sound of an address for later tracks that say the same. */
  cacheOnlineFile?: boolean;
  /** A record, or the name of a preset. */
  encoderConfig?: AudioEncoderConfiguration | string;
}

export async function openBufferSource(config: BufferSourceConfig): Promise<BufferSourceAudioTrack> {
  const { source, cacheOnlineFile, encoderConfig = {} } = config;
  const trackId = newTrackId();
  logger.info(
    'start create buffer source audio track with config',
    JSON.stringify(config),
    'trackId',
    trackId,
  );
  // The last other track may close, and the context with it, while this one is decoded.
  const context = holdAudioContext();
  let player: BufferAudioSource | undefined;
  try {
    player = new BufferAudioSource(await loadAudio(context, source, cacheOnlineFile));
    // A frozen record stays as it is.
    Reflect.set(config, 'source', player.audioBuffer);
    const track = new BufferSourceAudioTrack(
      source,
      player,
      resolveAudioEncoderConfig(encoderConfig),
      trackId,
    );
    logger.info('create buffer source audio track success, trackId:', trackId);
    return track;
  } catch (error) {
    player?.destroy();
    throw error;
  } finally {
    releaseAudioContext();
  }
}
