import {
  AudioSourceEvent,
  CapabilityFlags,
  ErrorCode,
  OrvanaRTCError,
  runMicrotask,
  SdkEventEmitter,
  SdkParameters,
} from '../../foundation';
import { audioContextEvents, holdAudioContext, releaseAudioContext } from './audio-context';
import { FrameTap } from './frame-tap';
import { LevelMeter } from './level-meter';
import { SilenceCounter } from './silence-counter';
import { checkAudioNodeSupport } from './single-disconnect';

/** ms between two measurements when the parameter is unset. */
const MEASURE_INTERVAL = 400;
/** Levels kept when the parameters give no number. */
const HISTORY_LENGTH = 15;
/** Samples that a browser keeps at most: two thirds of a second. */
const WINDOW = 32_768;
/** Byte samples: silence, and the factor that brings them to -1 to 1. */
const BYTE_SILENCE = 128;
const BYTE_SCALE = 1 / 128;

/** Every graph measures at once and keeps nothing of it. */
const samples = new Float32Array(WINDOW);

const historyLength = () =>
  SdkParameters.AUDIO_SOURCE_AVG_VOLUME_DURATION / SdkParameters.AUDIO_SOURCE_VOLUME_UPDATE_INTERVAL ||
  HISTORY_LENGTH;

export type AudioSourceState = 'stopped' | 'playing' | 'paused';

export interface AudioSourceEvents {
  /** Only of a graph that plays a file. */
  [AudioSourceEvent.AUDIO_SOURCE_STATE_CHANGE]: [state: AudioSourceState];
  [AudioSourceEvent.ON_AUDIO_BUFFER]: [block: AudioBuffer];
}

/**
 * The audio graph of one track: source → gain (the volume) → analyser (the level), and from the
 * gain to the speakers, to a sent track and to the frame tap as each is asked for.
 */
export class AudioSourceNode extends SdkEventEmitter<AudioSourceEvents> {
  readonly context = holdAudioContext();
  isPlayed = false;
  isDestroyed = false;
  protected sourceNode?: AudioNode;
  protected outputNode = checkAudioNodeSupport(this.context.createGain());
  protected analyserNode = this.createAnalyser();
  protected playNode: AudioNode = this.context.destination;
  protected readonly silence = new SilenceCounter();
  private readonly meter = new LevelMeter(historyLength());
  private updateAudioOutputLevelInterval?: ReturnType<typeof setInterval>;
  private frameTap?: FrameTap;
  private destNode?: MediaStreamAudioDestinationNode;
  /** Seconds on the context's clock. */
  private measuredAt = 0;

  /** Where other graphs take this one's sound, its volume applied. */
  get output(): AudioNode {
    return this.outputNode;
  }

  get outputTrack(): MediaStreamTrack | undefined {
    return this.destNode?.stream.getAudioTracks()[0];
  }

  connect(): void {
    this.sourceNode?.connect(this.outputNode);
    this.outputNode.connect(this.analyserNode);
    clearInterval(this.updateAudioOutputLevelInterval);
    this.updateAudioOutputLevelInterval = setInterval(
      () => this.measure(),
      SdkParameters.AUDIO_SOURCE_VOLUME_UPDATE_INTERVAL || MEASURE_INTERVAL,
    );
  }

  disconnect(): void {
    this.sourceNode?.disconnect();
    this.outputNode.disconnect();
    clearInterval(this.updateAudioOutputLevelInterval);
  }

  play(destination: AudioNode = this.context.destination): void {
    if (this.context.state !== 'running') runMicrotask(() => audioContextEvents.emit('autoplay-failed'));
    this.isPlayed = true;
    this.playNode = destination;
    this.outputNode.connect(destination);
  }

  stop(): void {
    if (!this.isPlayed) return;
    this.isPlayed = false;
    try {
      this.outputNode.disconnect(this.playNode);
    } catch {
      // Muted: nothing is connected.
    }
  }

  getAudioLevel(): number {
    return this.meter.audioOutputLevel;
  }

  /** 0 to 1. */
  getAudioAvgLevel(): number {
    return this.meter.average();
  }

  /** The mean of the frequency magnitudes, 0 to 255. */
  getAccurateVolumeLevel(): number {
    const magnitudes = new Uint8Array(this.analyserNode.frequencyBinCount);
    this.analyserNode.getByteFrequencyData(magnitudes);
    return magnitudes.reduce((sum, magnitude) => sum + magnitude, 0) / magnitudes.length;
  }

  getAudioVolume(): number {
    return this.outputNode.gain.value;
  }

  /** 1 leaves the sound as it is. */
  setVolume(gain: number): void {
    this.outputNode.gain.setValueAtTime(gain, this.context.currentTime);
  }

  setMute(muted: boolean): void {
    if (!muted) return this.connect();
    this.disconnect();
    this.meter.reset();
  }

  /** Block sizes are powers of two, 256 to 16384 samples. A running tap keeps its size. */
  startGetAudioBuffer(blockSize: number): void {
    this.frameTap ??= new FrameTap(this.outputNode, blockSize, (block) =>
      this.emit(AudioSourceEvent.ON_AUDIO_BUFFER, block),
    );
  }

  stopGetAudioBuffer(): void {
    this.frameTap?.stop();
    this.frameTap = undefined;
  }

  /** Hands each block to the one callback that counts, the last; none ends it. */
  setFrameCallback(callback: ((block: AudioBuffer) => void) | null, blockSize: number): void {
    this.removeAllListeners(AudioSourceEvent.ON_AUDIO_BUFFER);
    if (!callback) return this.stopGetAudioBuffer();
    this.on(AudioSourceEvent.ON_AUDIO_BUFFER, callback);
    this.startGetAudioBuffer(blockSize);
  }

  /** A media track with this graph's sound; always the same one. */
  createOutputTrack(): MediaStreamTrack {
    if (!CapabilityFlags.webAudioMediaStreamDest)
      throw new OrvanaRTCError(ErrorCode.NOT_SUPPORTED, 'your browser is not support audio processor');
    if (!this.destNode) {
      this.destNode = this.context.createMediaStreamDestination();
      this.outputNode.connect(this.destNode);
    }
    const [track] = this.destNode.stream.getAudioTracks();
    if (!track) throw new OrvanaRTCError(ErrorCode.UNEXPECTED_ERROR, 'the audio graph gives no track');
    return track;
  }

  destroy(): void {
    if (this.isDestroyed) return;
    this.stopGetAudioBuffer();
    this.disconnect();
    this.stop();
    this.isDestroyed = true;
    this.silence.onNoAudioInput = undefined;
    releaseAudioContext();
  }

  private measure(): void {
    if (this.context.state !== 'running') this.context.resume().catch(() => {});
    this.meter.measure(this.readSamples());
  }

  protected createAnalyser(): AnalyserNode {
    const analyser = this.context.createAnalyser();
    analyser.fftSize = WINDOW;
    return analyser;
  }

  /** All that has sounded since the last look: between two short looks a short word would get lost. */
  private readSamples(): Float32Array {
    const { currentTime, sampleRate } = this.context;
    const fresh = Math.round((currentTime - this.measuredAt) * sampleRate);
    this.measuredAt = currentTime;
    if ('getFloatTimeDomainData' in this.analyserNode) this.analyserNode.getFloatTimeDomainData(samples);
    else this.readBytes();
    return samples.subarray(Math.max(WINDOW - fresh, 0));
  }

  /** Old Safari has no other form, and tells its loss of a source by digital silence only. */
  private readBytes(): void {
    const bytes = new Uint8Array(WINDOW);
    (this.analyserNode as AnalyserNode).getByteTimeDomainData(bytes);
    const isSilent = bytes.every((byte) => byte === BYTE_SILENCE);
    this.silence.noAudioInputCount = isSilent ? this.silence.noAudioInputCount + 1 : 0;
    for (const [i, byte] of bytes.entries()) samples[i] = (byte - BYTE_SILENCE) * BYTE_SCALE;
  }
}
