import { AudioSourceEvent, logger } from '../../foundation';
import { AudioSourceNode, type AudioSourceState } from '../audio/audio-source-node';

export interface BufferSourceOptions {
  /** Without end. */
  loop?: boolean;
  /** How many times the sound is played in all; once when absent. */
  cycle?: number;
  /** Seconds into the sound at which the first play begins. */
  startPlayTime?: number;
}

/** Plays decoded audio into a graph. A node can be started once only, so each stretch has a new one. */
export class BufferAudioSource extends AudioSourceNode {
  declare protected sourceNode?: AudioBufferSourceNode;
  private _currentState: AudioSourceState = 'stopped';
  /** Plays that were completed since the start. */
  private currentLoopCount = 0;
  /** Seconds into the sound: where it is paused, and where the current node began. */
  private pausePlayTime = 0;
  private startPlayOffset = 0;
  /** When the current node began, by the clock of the context. */
  private startPlayTime = 0;

  constructor(
    readonly audioBuffer: AudioBuffer,
    private options: BufferSourceOptions = {},
  ) {
    super();
    this.connect();
  }

  get currentState(): AudioSourceState {
    return this._currentState;
  }

  /** Seconds. */
  get duration(): number {
    return this.audioBuffer.duration;
  }

  /** Seconds into the sound. */
  get currentTime(): number {
    if (this.currentState === 'stopped') return 0;
    if (this.currentState === 'paused') return this.pausePlayTime;
    return (this.context.currentTime - this.startPlayTime + this.startPlayOffset) % this.duration;
  }

  updateOptions(options: BufferSourceOptions): void {
    if (this.currentState === 'stopped') this.options = options;
    else logger.warning('can not set audio source options');
  }

  startProcessAudioBuffer(): void {
    this.stopProcessAudioBuffer();
    this.playFrom(this.options.startPlayTime ?? 0);
  }

  pauseProcessAudioBuffer(): void {
    if (this.currentState !== 'playing') return;
    this.pausePlayTime = this.currentTime;
    this.dropSourceNode();
    this.setState('paused');
  }

  resumeProcessAudioBuffer(): void {
    if (this.currentState === 'paused') this.playFrom(this.pausePlayTime);
  }

  seekAudioBuffer(time: number): void {
    if (this.currentState === 'playing') this.playFrom(time);
    else this.pausePlayTime = time;
  }

  stopProcessAudioBuffer(): void {
    this.dropSourceNode();
    this.currentLoopCount = 0;
    this.setState('stopped');
  }

  override destroy(): void {
    this.stopProcessAudioBuffer();
    super.destroy();
  }

  /** The last step of each operation: a listener may begin the next one at once. */
  private setState(state: AudioSourceState): void {
    if (state === this._currentState) return;
    this._currentState = state;
    this.emit(AudioSourceEvent.AUDIO_SOURCE_STATE_CHANGE, state);
  }

  private playFrom(offset: number): void {
    if (this.isDestroyed) return;
    const node = this.context.createBufferSource();
    node.buffer = this.audioBuffer;
    node.loop = Boolean(this.options.loop);
    node.start(0, offset);
    this.dropSourceNode();
    node.connect(this.outputNode);
    node.onended = () => this.handleSourceNodeEnded();
    this.sourceNode = node;
    this.startPlayOffset = offset;
    this.startPlayTime = this.context.currentTime;
    this.setState('playing');
  }

  private dropSourceNode(): void {
    const node = this.sourceNode;
    if (!node) return;
    this.sourceNode = undefined;
    node.onended = null;
    node.stop();
    node.disconnect();
  }

  private handleSourceNodeEnded(): void {
    if (++this.currentLoopCount < (this.options.cycle ?? 0)) this.playFrom(0);
    else this.stopProcessAudioBuffer();
  }
}
