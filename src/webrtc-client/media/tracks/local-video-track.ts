/*
 * Keeps a video track together with its encoder, scalability and optimization settings, and turns
 * calls on it into playback, processing or requests to the sender. Playback goes through shared
 * helpers that work on the track object and its `_player`. A setting is stored on the track first;
 * where the sender has to follow, an event then asks for it, and a refusal is logged and passed to
 * the caller. The beauty effect is loaded on first use and joins the base class's processor chain,
 * whose output becomes the media track that is played and sent.
 */
import {
  defaultLocalVideoStats,
  ErrorCode,
  errorText,
  getBrowserInfo,
  LocalTrackEvent,
  logger,
  OrvanaRTCError,
  OsName,
  runMicrotask,
  safeEmitAsPromise,
  TrackInternalEvent,
  type LocalVideoTrackStats,
  type OptimizationMode,
  type SvcConfig,
  type VideoEncoderConfiguration,
} from '../../foundation';
import type { BeautyEffectOptions, BeautyVideoProcessor } from '../beauty/beauty-video-processor';
import { onDemand } from '../on-demand';
import { reported } from '../reported';
import { SizeProbe } from '../video/size-probe';
import { currentFrame, isVideoPlaying, playVideo, slotName, stopVideo } from '../video/video-playback';
import type { VideoPlayer, VideoPlayOptions } from '../video/video-player';
import { capBitrates, type BitrateLimitInput } from './bitrate-limit';
import { LocalTrack } from './local-track';
import { warnOfOldStats } from './old-stats';

const OPTIMIZATION_MODES: readonly OptimizationMode[] = ['motion', 'detail', 'balanced'];

/** Any video that can be published: a screen, or what the application hands in. */
export class LocalVideoTrack extends LocalTrack {
  readonly trackMediaType = 'video';
  _player?: VideoPlayer;
  /** Size of the captured picture; 0 or none while unknown. */
  _videoWidth?: number;
  _videoHeight?: number;
  protected _forceBitrateLimit?: BitrateLimitInput;
  /** From the first use on. All calls wait for this one promise, and so keep their order. */
  private _videoBeautyProcessor?: Promise<BeautyVideoProcessor>;
  /**
   * Width and height are written together, so both come from the same measurement.
   */
  private readonly sizeProbe = new SizeProbe(({ width, height }) => {
    this._videoWidth = width;
    this._videoHeight = height;
  });

  constructor(
    track: MediaStreamTrack,
    public _encoderConfig?: VideoEncoderConfiguration,
    public _scalabiltyMode?: SvcConfig,
    public _optimizationMode?: OptimizationMode,
    trackId?: string,
  ) {
    super(track, trackId);
    // The probe is created by a field initializer, which runs once `super` has returned, so the
    // first measurement can't be started any earlier.
    this.updateMediaStreamTrackResolution();
  }

  get isPlaying(): boolean {
    return isVideoPlaying(this);
  }

  /** Shows the track in an element of the page, or in the one that has this id. */
  play(element: HTMLElement | string, options: VideoPlayOptions = {}): void {
    // The caller's options are spread last and win over the defaults: `{ fit: 'cover' }` replaces
    // `contain`, while an empty object keeps it. A subclass changes the defaults through
    // `_getDefaultPlayerConfig`.
    reported('LOCAL_VIDEO_TRACK_PLAY', [this.getTrackId(), slotName(element), options], () =>
      playVideo(this, element, { ...this._getDefaultPlayerConfig(), ...options }).play(),
    );
  }

  stop(): void {
    reported('LOCAL_VIDEO_TRACK_STOP', [this.getTrackId()], () => stopVideo(this));
  }

  override close(): void {
    // This runs on a repeated close too, since the guard against that sits in the base class, so
    // stopping the probe twice has to be harmless.
    this.sizeProbe.stop();
    super.close();
  }

  getCurrentFrameData(): ImageData {
    return currentFrame(this);
  }

  /** @deprecated The client has them. */
  getStats(): LocalVideoTrackStats {
    warnOfOldStats('LocalVideoTrack');
    const stats = this._askForStats();
    // The answer is null while nobody sends the track, and its type allows audio figures as well.
    // Checking for a field of the video figures narrows it, and everything else ends in the
    // defaults.
    return stats && 'targetSendBitrate' in stats ? stats : defaultLocalVideoStats();
  }

  /** Smooths, lightens and reddens what is played and sent. While it is on, a call changes the levels. */
  async setBeautyEffect(enabled: boolean, options: BeautyEffectOptions = {}): Promise<void> {
    const trackId = this.getTrackId();
    await reported('LOCAL_VIDEO_TRACK_BEAUTY', [trackId, enabled, options], async () => {
      // Switching off an effect that was never asked for ends here, so it neither loads the module
      // nor throws on a mobile system, where the check below refuses both on and off.
      if (!enabled && !this._videoBeautyProcessor) return;
      this.checkBeautyAllowed(enabled);
      logger.info(`[${trackId}] start setBeautyEffect`, enabled, JSON.stringify(options));
      try {
        // The promise is stored before it settles, so a second call made during loading waits for
        // the same processor and doesn't add another to the chain.
        const processor = await (this._videoBeautyProcessor ??= this.addBeautyProcessor());
        // The track may have been closed while the module was loading. Switching on is refused
        // then, but switching off still reaches the processor.
        if (enabled) this._checkOpen();
        await processor.setBeautyEffectOptions(enabled, options);
      } catch (error) {
        logger.error(`[${trackId}] setBeautyEffect error`, errorText(error));
        throw error;
      }
      logger.info(`[${trackId}] setBeautyEffect success`);
    });
  }

  /** The same picture with settings of its own. */
  clone(
    encoderConfig?: VideoEncoderConfiguration,
    scalabiltyMode?: SvcConfig,
    optimizationMode?: OptimizationMode,
    trackId?: string,
  ): LocalVideoTrack {
    // The copy is taken from the processed media track, not from the capture, so an effect that is
    // on becomes part of the copy's picture. The copy has no processor for it and can't switch it
    // off. It also has to be closed on its own.
    const copy = this._mediaStreamTrack.clone();
    return new LocalVideoTrack(copy, encoderConfig, scalabiltyMode, optimizationMode, trackId);
  }

  async setBitrateLimit(limit?: BitrateLimitInput): Promise<void> {
    logger.debug(`[${this.getTrackId()}] set bitrate limit, ${JSON.stringify(limit)}`);
    // Without a limit nothing changes: one that was set earlier stays in force.
    if (!limit) return;
    // The limit is in place before the event goes out, so whoever answers finds it on the track.
    // It stays there if the request fails.
    this._forceBitrateLimit = limit;
    if (this._encoderConfig) capBitrates(this._encoderConfig, limit);
    try {
      await safeEmitAsPromise(this, TrackInternalEvent.NEED_RESET_REMOTE_SDP);
    } catch (error) {
      logger.error(`[${this.getTrackId()}] set bitrate limit failed`, errorText(error));
      throw error;
    }
  }

  /** What to keep when the line is too narrow for both: the frame rate, the sharpness, or some of each. */
  async setOptimizationMode(mode: OptimizationMode): Promise<void> {
    // An unknown mode is logged and the former one kept; the promise still resolves, so the caller
    // sees no error.
    if (!OPTIMIZATION_MODES.includes(mode))
      return logger.error(ErrorCode.INVALID_PARAMS, 'optimization mode must be motion, detail or balanced');
    this._optimizationMode = mode;
    try {
      await safeEmitAsPromise(this, TrackInternalEvent.SET_OPTIMIZATION_MODE, mode);
    } catch (error) {
      logger.error(`[${this.getTrackId()}] set optimization mode failed`, errorText(error));
      throw error;
    }
    logger.info(`[${this.getTrackId()}] set optimization mode success (${mode})`);
  }

  /** Holds from the next negotiation on. */
  setScalabiltyMode(mode: SvcConfig): void {
    // One spatial layer with several temporal ones is refused without throwing. Asking for 1 and 3
    // stores 1 and 1, not the mode that was set before; 3 and 3 is stored as given.
    if (mode.numSpatialLayers === 1 && mode.numTemporalLayers !== 1) {
      logger.error(ErrorCode.INVALID_PARAMS, 'scalability mode currently not supported, no SVC.');
      this._scalabiltyMode = { numSpatialLayers: 1, numTemporalLayers: 1 };
      return;
    }
    this._scalabiltyMode = mode;
    logger.info(`[${this.getTrackId()}] set scalability mode success (${JSON.stringify(mode)})`);
  }

  updateMediaStreamTrackResolution(): void {
    // The probe is handed the capture of this moment, so a later replacement of the origin needs
    // another call.
    this.sizeProbe.measure(this._originMediaStreamTrack);
  }

  protected _getDefaultPlayerConfig(): VideoPlayOptions {
    return { fit: 'contain' };
  }

  protected _updatePlayerSource(): void {
    this._player?.updateVideoTrack(this._mediaStreamTrack);
  }

  private checkBeautyAllowed(enabled: boolean): void {
    const { os } = getBrowserInfo();
    if (os === OsName.IOS || os === OsName.ANDROID)
      throw new OrvanaRTCError(ErrorCode.INVALID_OPERATION, 'can not enable beauty effect on mobile device');
    if (enabled && !this._enabled)
      throw new OrvanaRTCError(
        ErrorCode.TRACK_IS_DISABLED,
        'can not enable beauty effect when track is disabled',
      );
  }

  /** It joins the chain switched off, before any option can be refused. */
  private async addBeautyProcessor(): Promise<BeautyVideoProcessor> {
    try {
      const beauty = await onDemand(import('../beauty/beauty-video-processor'));
      const processor = new beauty.BeautyVideoProcessor();
      // The event goes out from a microtask, so the application's listeners don't run inside the
      // processor's own callback.
      processor.onOverload = () => runMicrotask(() => this.emit(LocalTrackEvent.BEAUTY_EFFECT_OVERLOAD));
      await this._registerTrackProcessor(processor);
      return processor;
    } catch (error) {
      // Without this, later calls would all be given the same rejected promise; now the next one
      // loads the module again.
      this._videoBeautyProcessor = undefined;
      throw error;
    }
  }
}
