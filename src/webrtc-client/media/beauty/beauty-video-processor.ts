import { CapabilityFlags, checkValidEnum, checkValidNumber, errorText, logger } from '../../foundation';
import { TrackProcessor } from '../tracks/track-processor';
import { BeautyEffectManager } from './beauty-effect-manager';
import { startFrameLoop } from './frame-loop';
import { hiddenVideoOf, play, processorError, untilPlaying } from './hidden-video';
import { BeautyEffectOverloadDetector } from './overload-detector';

/** What isn't given keeps its last value. */
export interface BeautyEffectOptions {
  /** 0 to 1; at first 0.5. */
  smoothnessLevel?: number;
  /** 0 to 1; at first 0.7. */
  lighteningLevel?: number;
  /** 0 to 1; at first 0.5. */
  rednessLevel?: number;
  /** Which tone curve lightens: 0 keeps the shadows dark, 2 lifts them most; at first 1. */
  lighteningContrastLevel?: 0 | 1 | 2;
}

function checkOptions(options: BeautyEffectOptions): void {
  for (const name of ['smoothnessLevel', 'lighteningLevel', 'rednessLevel'] as const) {
    const level = options[name];
    // What is no number lies in no range; in a shader it would blacken the picture.
    if (level !== undefined)
      checkValidNumber(Number.isFinite(level) ? level : -1, `options.${name}`, 0, 1, false);
  }
  const contrast = options.lighteningContrastLevel;
  if (contrast !== undefined) checkValidEnum(contrast, 'options.lighteningContrastLevel', [0, 1, 2]);
}

/** Plays its input in a hidden video, draws that through the filters, and gives the canvas as its output. */
export class BeautyVideoProcessor extends TrackProcessor {
  readonly kind = 'video';
  readonly manager = new BeautyEffectManager();
  readonly overloadDetector = new BeautyEffectOverloadDetector();
  /** Follows the input, where that names its rate. */
  fps = 30;
  enabled = false;
  video?: HTMLVideoElement;
  canvas?: HTMLCanvasElement;
  onOverload?: () => void;
  /** All that one run of the effect has made ends with this. */
  private run = new AbortController();
  private starting?: Promise<void>;

  /** Without an input the effect starts with the first one. A start that has failed is tried again. */
  async setBeautyEffectOptions(enabled: boolean, options: BeautyEffectOptions): Promise<void> {
    checkOptions(options);
    this.setLevels(options);
    const wasEnabled = this.enabled;
    this.enabled = enabled;
    this.manager.setEnableBeauty(enabled);
    if (enabled && this.input && !this.output) await this.startEffect();
    else if (!enabled && wasEnabled) await this.stopEffect();
  }

  /** Who comes during a start learns how that ends. */
  async startEffect(): Promise<void> {
    if (!this.input) return logger.warning('video track is null, fail to start video effect!');
    if (this.output) return logger.warning('video effect is already enabled');
    await (this.starting ??= this.start());
  }

  async stopEffect(): Promise<void> {
    logger.info('stop video effect');
    this.endRun();
    const { output } = this;
    try {
      await this.updateOutput(undefined);
    } finally {
      output?.stop();
    }
  }

  /** Gives the track of the canvas; none when the effect was stopped meanwhile. */
  async renderWithWebGL(): Promise<MediaStreamTrack | undefined> {
    const { input } = this;
    if (!input) throw processorError('can not renderWithWebGL, no input');
    const { signal } = this.run;
    const video = hiddenVideoOf(input, signal);
    this.video = video;
    await untilPlaying(video, signal);
    if (signal.aborted) return undefined;
    const { width, height } = this.measure(input, video);
    const canvas = document.createElement('canvas');
    this.canvas = canvas;
    for (const element of [canvas, video]) Object.assign(element, { width, height });
    this.manager.init(width, height, canvas);
    const [output] = canvas
      .captureStream(CapabilityFlags.supportRequestFrame ? 0 : this.fps)
      .getVideoTracks();
    output!.contentHint = input.contentHint;
    return output;
  }

  destroy(): void {
    this.onOutputChange = undefined;
    this.enabled = false;
    this.stopUnawaited();
  }

  protected async _setInput(): Promise<void> {
    if (this.enabled) await this.startEffect();
  }

  protected _removeInput(): void {
    this.stopUnawaited();
  }

  private setLevels(options: BeautyEffectOptions): void {
    const { manager } = this;
    const { smoothnessLevel, lighteningLevel, rednessLevel, lighteningContrastLevel } = options;
    if (smoothnessLevel !== undefined) manager.setDenoiseLevel(Math.max(0.1, 10 * smoothnessLevel));
    if (lighteningLevel !== undefined) manager.setLightLevel(Math.max(0.1, lighteningLevel / 2));
    if (rednessLevel !== undefined) manager.setRednessLevel(Math.max(0.01, rednessLevel));
    if (lighteningContrastLevel !== undefined) manager.setContrastLevel(lighteningContrastLevel);
  }

  private measure(input: MediaStreamTrack, video: HTMLVideoElement): { width: number; height: number } {
    const settings = input.getSettings();
    const [width, height] = [settings.width || video.videoWidth, settings.height || video.videoHeight];
    if (settings.frameRate && settings.frameRate !== this.fps) {
      this.fps = settings.frameRate;
      logger.debug('beauty video processor: set fps to', this.fps);
    }
    logger.debug(`beauty video processor: width ${width} height ${height}`);
    if (!width || !height) throw processorError('can not get track resolution');
    return { width, height };
  }

  private async start(): Promise<void> {
    const { signal } = this.run;
    try {
      const output = await this.renderWithWebGL();
      if (signal.aborted) return output?.stop();
      await this.updateOutput(output);
      if (signal.aborted) return;
      logger.info('start video effect, output:', output);
      this.keepDrawing(signal);
    } catch (error) {
      if (!signal.aborted) this.stopUnawaited();
      throw error;
    }
  }

  private keepDrawing(signal: AbortSignal): void {
    void this.overloadDetector.startRecordBeautyEffectOutput(this.fps).then((keepsUp) => {
      if (!keepsUp) this.onOverload?.();
    });
    // A page whose GPU was reset may never get it back; a plain picture is better than a frozen one.
    this.canvas?.addEventListener('webglcontextlost', () => this.giveUp('webgl context lost'), { signal });
    startFrameLoop(() => this.drawFrame(), this.fps, signal);
    this.drawFrame();
  }

  private drawFrame(): void {
    const { video, input, output } = this;
    this.overloadDetector.addFrame();
    // A camera that is switched off has nothing new.
    if (!video || input?.readyState !== 'live') return;
    if (video.paused) play(video);
    try {
      this.manager.render(video);
      (output as Partial<CanvasCaptureMediaStreamTrack> | undefined)?.requestFrame?.();
    } catch (error) {
      this.giveUp(errorText(error));
    }
  }

  private giveUp(reason: string): void {
    logger.error('video effect failed', reason);
    this.stopUnawaited();
  }

  private stopUnawaited(): void {
    this.stopEffect().catch((error) => logger.warning('stop video effect error', errorText(error)));
  }

  private endRun(): void {
    this.run.abort();
    this.run = new AbortController();
    this.overloadDetector.stopRecordBeautyEffectOutput();
    const { gl } = this.manager;
    this.manager.release();
    // A page has room for few contexts: left to the collector, ours would push out those of the host.
    gl?.getExtension('WEBGL_lose_context')?.loseContext();
    this.starting = this.video = this.canvas = undefined;
  }
}
