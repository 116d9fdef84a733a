import { actionBound, makeObservable, runInAction } from 'mobx';
import { DeviceDefault } from '../../services/enums';
import { EduLogger, GenericErrorWrapper } from '../../session-core';
import type { AppStore } from '../root/app-store';
import { DeviceTest } from './device-test';

/** Another camera or microphone for the class, from its settings. */
export abstract class RoomDevices extends DeviceTest {
  constructor(appStore: AppStore) {
    super(appStore);
    makeObservable(this, {
      openCamera: actionBound,
      closeCamera: actionBound,
      openMicrophone: actionBound,
      closeMicrophone: actionBound,
      changeCamera: actionBound,
      changeMicrophone: actionBound,
      changeNativeCamera: actionBound,
      changeNativeMicrophone: actionBound,
    });
  }

  async openCamera(): Promise<void> {
    const { mediaService, listedCameraId: deviceId } = this;
    await mediaService.openCamera({ deviceId, encoderConfig: this.encoding });
    runInAction(() => (this._cameraRenderer = mediaService.cameraRenderer));
    this.updateCameraLabel(mediaService.getCameraLabel());
  }

  async closeCamera(): Promise<void> {
    this.resetCameraTrack();
    await this.mediaService.closeCamera();
  }

  async openMicrophone(): Promise<void> {
    const { mediaService, listedMicrophoneId: deviceId } = this;
    await mediaService.openMicrophone({ deviceId });
    if (this.isWeb) runInAction(() => (this._microphoneTrack = mediaService.microphoneTrack));
    this.updateMicrophoneLabel(mediaService.getMicrophoneLabel());
  }

  async closeMicrophone(): Promise<void> {
    this.resetMicrophoneTrack();
    await this.mediaService.closeMicrophone();
  }

  /** An empty id closes the camera. Outside a class nobody can have muted it, so any other opens it. */
  async changeCamera(deviceId: string): Promise<void> {
    const { sceneStore } = this.appStore;
    if (deviceId !== DeviceDefault.Default)
      return sceneStore.joiningRTC ? this.changeWebCamera(deviceId) : this.takeCamera(deviceId);
    await sceneStore.closeCamera();
    this.resetCameraTrack();
    this.updateCameraLabel('');
  }

  async changeMicrophone(deviceId: string): Promise<void> {
    const { sceneStore } = this.appStore;
    if (deviceId === DeviceDefault.Default) {
      await sceneStore.closeMicrophone();
      this.resetMicrophoneTrack();
      return this.updateMicrophoneLabel('');
    }
    await (sceneStore.joiningRTC ? this.changeWebMicrophone(deviceId) : this.takeMicrophone(deviceId));
    if (this.isWeb) runInAction(() => (this._microphoneTrack = this.mediaService.microphoneTrack));
    const { deviceInfo } = this.appStore;
    this.appStore.updateDeviceInfo({ ...deviceInfo, microphoneName: this.microphoneLabel });
  }

  /** The chosen device was unplugged, another took its place, and now it is back. */
  async returnToChosen(): Promise<void> {
    const { mediaService, cameraId, microphoneId } = this;
    const { cameraRenderer, _microphoneTrack } = this.appStore.sceneStore;
    const isOtherSeen = cameraRenderer && mediaService.getCameraLabel() !== this.cameraLabel;
    const isOtherHeard = _microphoneTrack && mediaService.getMicrophoneLabel() !== this.microphoneLabel;
    await Promise.all([
      cameraId && isOtherSeen && this.takeCamera(cameraId),
      microphoneId && isOtherHeard && this.takeMicrophone(microphoneId),
    ]);
  }

  /** A failure becomes a toast. */
  async switchCamera(deviceId: string): Promise<void> {
    await this.orTellOfSwitch(() =>
      this.isNative ? this.changeNativeCamera(deviceId) : this.changeWebCamera(deviceId),
    );
  }

  async switchMicrophone(deviceId: string): Promise<void> {
    await this.orTellOfSwitch(() =>
      this.isNative ? this.changeNativeMicrophone(deviceId) : this.changeWebMicrophone(deviceId),
    );
  }

  /** The engine takes the choice whether the camera is on or off, and moves the picture by itself. */
  async changeNativeCamera(deviceId: string): Promise<void> {
    EduLogger.info('changeNativeCamera ', deviceId);
    await this.mediaService.changeCamera(deviceId);
    this.updateCameraLabel(this.mediaService.getTestCameraLabel());
    const { cameraId, cameraLabel } = this;
    EduLogger.info('changeNativeCamera#cameraLabel get camera id: ', cameraId, ' cameraLabel ', cameraLabel);
  }

  async changeNativeMicrophone(deviceId: string): Promise<void> {
    const step = 'changeNativeMicrophone#changeMicrophone ';
    EduLogger.info('changeNativeMicrophone ', deviceId);
    await this.mediaService.changeMicrophone(deviceId);
    EduLogger.info(step, deviceId);
    this.updateMicrophoneLabel(this.mediaService.getTestMicrophoneLabel());
    EduLogger.info(`${step}_microphoneId: `, this.microphoneId, ' microphoneLabel ', this.microphoneLabel);
  }

  /** Unless the room says that the camera is on it stays off, and the choice holds for later. */
  async changeWebCamera(deviceId: string): Promise<void> {
    const { cameraRenderer, cameraEduStream } = this.appStore.sceneStore;
    if (cameraRenderer || cameraEduStream?.hasVideo) return this.takeCamera(deviceId);
    EduLogger.info('userStream has been muted video');
    this.updateCameraLabel(this.getVideoDeviceLabelBy(deviceId));
  }

  async changeWebMicrophone(deviceId: string): Promise<void> {
    const { _microphoneTrack, cameraEduStream } = this.appStore.sceneStore;
    if (_microphoneTrack || cameraEduStream?.hasAudio) return this.takeMicrophone(deviceId);
    EduLogger.info('userStream has been muted audio');
    this.updateMicrophoneLabel(this.getAudioDeviceLabelBy(deviceId));
  }

  private async takeCamera(deviceId: string): Promise<void> {
    const { mediaService, appStore } = this;
    const { sceneStore } = appStore;
    if (sceneStore.cameraRenderer) await mediaService.changeCamera(deviceId);
    else {
      await mediaService.openCamera({ deviceId, encoderConfig: this.encoding });
      runInAction(() => (sceneStore._cameraRenderer = mediaService.cameraRenderer));
    }
    // Switched off before it had opened: the choice holds for the next time.
    this.updateCameraLabel(mediaService.getCameraLabel() || this.getVideoDeviceLabelBy(deviceId));
  }

  private async takeMicrophone(deviceId: string): Promise<void> {
    const { mediaService, appStore } = this;
    const { sceneStore } = appStore;
    if (sceneStore._microphoneTrack) await mediaService.changeMicrophone(deviceId);
    else {
      await mediaService.openMicrophone({ deviceId });
      runInAction(() => (sceneStore._microphoneTrack = mediaService.microphoneTrack));
      if (sceneStore._microphoneTrack) sceneStore.missMicrophone(false);
    }
    this.updateMicrophoneLabel(mediaService.getMicrophoneLabel() || this.getAudioDeviceLabelBy(deviceId));
  }

  private get encoding() {
    return { ...this.appStore.sceneStore.videoEncoderConfiguration };
  }

  private async orTellOfSwitch(change: () => Promise<void>): Promise<void> {
    try {
      await change();
    } catch (error) {
      const reason = GenericErrorWrapper(error);
      this.appStore.uiStore.fireToast('toast.switch_camera_failed', { reason });
    }
  }
}
