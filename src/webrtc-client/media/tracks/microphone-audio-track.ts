/*
 * Ties an audio track to the microphone it was captured from, and releases, reopens or exchanges
 * that device. Device changes and switches take turns under the base class's lock, so neither
 * meets the other half done. They share the device name and the constraints: a device change
 * writes them, and a later reopening reads them.
 */
import { errorText, logger, resolveAudioEncoderConfig } from '../../foundation';
import type { AudioConstraints, MicrophoneOptions } from '../capture/constraints';
import { getDeviceManager } from '../devices/device-manager';
import { reported } from '../reported';
import { captureTrack, constraintsToReopen, reopenCapture, switchCapture } from './capture-device';
import { LocalAudioTrack } from './local-audio-track';

export class MicrophoneAudioTrack extends LocalAudioTrack {
  private _deviceName: string;

  constructor(
    track: MediaStreamTrack,
    override readonly _config: MicrophoneOptions,
    private readonly _constraints: AudioConstraints,
    trackId?: string,
  ) {
    super(track, resolveAudioEncoderConfig(_config.encoderConfig ?? {}), trackId);
    this._deviceName = track.label;
  }

  /** A disabled track opens the device when it is enabled again. */
  async setDevice(deviceId: string): Promise<void> {
    const trackId = this.getTrackId();
    await reported('MIC_AUDIO_TRACK_SET_DEVICE', [trackId, deviceId], async () => {
      logger.info(`[${trackId}] start set device to ${deviceId}`);
      try {
        // `changeDevice` reads `_enabled` to choose its way, so it has to wait until a switch
        // under way has finished.
        await this._inTurn(() => this.changeDevice(deviceId));
      } catch (error) {
        logger.error(`[track-${trackId}] setDevice error`, errorText(error));
        throw error;
      }
    });
    logger.info(`[${trackId}] set device to ${deviceId} success`);
  }

  /**
   * A disabled track releases the microphone, unless it is to be kept open: then it is back without
   * delay, and the browser goes on showing that it is in use.
   */
  override async setEnabled(enabled: boolean, keepMicrophoneOpen = false): Promise<void> {
    // A capture that has ended can't come back to life. After a plain `setEnabled(false)` has
    // released the microphone, `setEnabled(true, true)` therefore still takes the path that opens
    // it anew.
    const canKeepOpen = this._originMediaStreamTrack.readyState === 'live';
    if (keepMicrophoneOpen && canKeepOpen) {
      logger.debug(`[${this.getTrackId()}] setEnabled false (do not close microphone)`);
      return super.setEnabled(enabled);
    }
    await this._switchDevice(enabled, () => this.reopen(), {
      success: 'setEnabled success',
      error: `setEnabled ${enabled} failed`,
    });
  }

  private async reopen(): Promise<void> {
    const constraints = await constraintsToReopen(this._constraints, this._deviceName);
    await reopenCapture(this, () => this.capture(constraints));
  }

  private async changeDevice(deviceId: string): Promise<void> {
    // Looked up before anything is touched: if this fails, the current capture and the stored
    // choice stay as they are.
    const { label } = await getDeviceManager().getDeviceById(deviceId);
    const constraints = { ...this._constraints, deviceId: { exact: deviceId } };
    // `_constraints` still names the former device here, which lets the second callback capture
    // from that one.
    if (this._enabled)
      await switchCapture(
        this,
        () => this.capture(constraints),
        () => this.capture(this._constraints),
      );
    // Kept open, it would come back in place of the new one.
    else this._originMediaStreamTrack.stop();
    // Reached only when the steps above succeeded, so after a failure the name, options and
    // constraints still describe the former device. Both objects are changed in place, which
    // anyone who shares them will see.
    this._deviceName = label;
    this._config.microphoneId = deviceId;
    this._constraints.deviceId = constraints.deviceId;
  }

  private capture(constraints: AudioConstraints): Promise<MediaStreamTrack> {
    return captureTrack('audio', constraints, this.getTrackId());
  }
}
