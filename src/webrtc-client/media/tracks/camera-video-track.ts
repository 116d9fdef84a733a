/*
 * Lets a camera track change its device, its encoding and whether it is on while it may be played
 * and sent. Device and encoding changes go through `_inTurn`, so that each starts from the
 * constraints that the one before it left. `_config`, `_constraints` and `_deviceName` describe
 * the camera to open next and are written only after a change has succeeded. A failed change
 * therefore leaves the values that can bring the earlier camera back.
 */
import {
  ErrorCode,
  errorText,
  logger,
  OrvanaRTCError,
  resolveVideoEncoderConfig,
  safeEmitAsPromise,
  TrackInternalEvent,
  type OptimizationMode,
  type SvcConfig,
  type VideoEncoderConfiguration,
} from '../../foundation';
import { buildCameraConstraints, type CameraOptions, type VideoConstraints } from '../capture/constraints';
import { getDeviceManager } from '../devices/device-manager';
import { reported } from '../reported';
import type { VideoPlayOptions } from '../video/video-player';
import { imposeBitrates } from './bitrate-limit';
import { captureTrack, constraintsToReopen, reopenCapture, switchCapture } from './capture-device';
import { LocalVideoTrack } from './local-video-track';

export class CameraVideoTrack extends LocalVideoTrack {
  /**
   * Label of the camera in use. When the constraints name no exact device, reopening finds the
   * camera by this label.
   */
  private _deviceName: string;

  constructor(
    track: MediaStreamTrack,
    private _config: CameraOptions,
    private _constraints: VideoConstraints,
    scalabiltyMode?: SvcConfig,
    optimizationMode?: OptimizationMode,
    trackId?: string,
  ) {
    const encoderConfig = resolveVideoEncoderConfig(_config.encoderConfig ?? {});
    super(track, encoderConfig, scalabiltyMode, optimizationMode, trackId);
    this._deviceName = track.label;
  }

  /** A disabled track opens the camera when it is enabled again. */
  async setDevice(deviceId: string): Promise<void> {
    const trackId = this.getTrackId();
    await reported('CAM_VIDEO_TRACK_SET_DEVICE', [trackId, deviceId], async () => {
      logger.info(`[track-${trackId}] set device to ${deviceId}`);
      try {
        await this._inTurn(() => this.changeDevice(deviceId));
      } catch (error) {
        logger.error(`[track-${trackId}] setDevice error`, errorText(error));
        throw error;
      }
      logger.info(`[${trackId}] setDevice success`);
    });
  }

  /** The camera is off, its light too, as long as the track is disabled. */
  override setEnabled(enabled: boolean): Promise<void> {
    return this._switchDevice(enabled, () => this.reopen(), {
      success: `setEnabled to ${enabled} success`,
      error: enabled ? 'setEnabled true error' : 'setEnabled to false error',
    });
  }

  /** Changes size, frame rate and bitrates while the camera runs. */
  async setEncoderConfiguration(encoderConfig: VideoEncoderConfiguration | string): Promise<void> {
    const trackId = this.getTrackId();
    await reported('CAM_VIDEO_TRACK_SET_ENCODER_CONFIG', [trackId, encoderConfig], async () => {
      await this._inTurn(() => this.changeEncoding(encoderConfig));
      // Outside the turn, so a slow answer from the channel doesn't hold up the next change. If it
      // fails, the camera already runs with the new encoding and keeps it.
      await this.renegotiate();
    });
  }

  protected override _getDefaultPlayerConfig(): VideoPlayOptions {
    return { mirror: true, fit: 'cover' };
  }

  private async reopen(): Promise<void> {
    const constraints = await constraintsToReopen(this._constraints, this._deviceName);
    await reopenCapture(this, () => this.capture(constraints));
    // The new capture can differ in size from the one before, above all when another camera had to
    // step in.
    this.updateMediaStreamTrackResolution();
  }

  private async changeDevice(deviceId: string): Promise<void> {
    // Comes first because an unknown id is rejected here, while the running camera is still
    // untouched.
    const { label } = await getDeviceManager().getDeviceById(deviceId);
    // A facing mode asked for earlier could contradict the exact device, and no camera would
    // match.
    const { facingMode: _facing, ...rest } = this._constraints;
    const constraints = { ...rest, deviceId: { exact: deviceId } };
    if (this._enabled) {
      await switchCapture(
        this,
        () => this.capture(constraints),
        () => this.capture(this._constraints),
      );
      this.updateMediaStreamTrackResolution();
    }
    // A disabled track gets no further than noting the choice; `reopen` then opens that camera.
    this._deviceName = label;
    // Later encoding changes build their constraints from `_config`; without the new id they would
    // ask for the earlier camera.
    this._config.cameraId = deviceId;
    this._constraints = constraints;
  }

  private async changeEncoding(encoderConfig: VideoEncoderConfiguration | string): Promise<void> {
    if (!this._enabled)
      throw new OrvanaRTCError(
        ErrorCode.TRACK_IS_DISABLED,
        'can not set encoder configuration when track is disabled',
      );
    const resolved = resolveVideoEncoderConfig(encoderConfig);
    // A limit given earlier outlives the configuration: with a limit of 600, a preset's own
    // maximum gives way to 600.
    imposeBitrates(resolved, this._forceBitrateLimit);
    await this.applyEncoderConfig(resolved);
  }

  private async applyEncoderConfig(encoderConfig: VideoEncoderConfiguration): Promise<void> {
    const trackId = this.getTrackId();
    // A copy, so that the old configuration stays whole if the camera refuses the new constraints.
    const config = { ...this._config, encoderConfig };
    const constraints = buildCameraConstraints(config);
    logger.debug(
      `[${trackId}] setEncoderConfiguration applyConstraints`,
      JSON.stringify(encoderConfig),
      JSON.stringify(constraints),
    );
    try {
      // Changes the running capture in place, so the track that is played or sent needn't be
      // replaced.
      await this._originMediaStreamTrack.applyConstraints(constraints);
    } catch (failure) {
      logger.error(`[track-${trackId}] applyConstraints error`, errorText(failure));
      throw new OrvanaRTCError(ErrorCode.UNEXPECTED_ERROR, errorText(failure));
    }
    // Reached only once the camera has accepted; the fields below then move to the new encoding
    // together.
    this.updateMediaStreamTrackResolution();
    this._config = config;
    this._constraints = constraints;
    this._encoderConfig = encoderConfig;
  }

  private async renegotiate(): Promise<void> {
    try {
      await safeEmitAsPromise(this, TrackInternalEvent.NEED_RENEGOTIATE);
    } catch (error) {
      logger.error(`[${this.getTrackId()}] setEncoderConfiguration error`, errorText(error));
      throw error;
    }
  }

  private capture(constraints: VideoConstraints): Promise<MediaStreamTrack> {
    return captureTrack('video', constraints, this.getTrackId());
  }
}
