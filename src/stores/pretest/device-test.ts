import { actionBound, makeObservable, observable, observableRef, runInAction } from 'mobx';
import { BehaviorSubject } from 'rxjs';
import { BizLogger } from '../../services/biz-logger';
import { devicePermission } from '../../services/device-permission';
import { DeviceDefault } from '../../services/enums';
import { GenericErrorWrapper } from '../../session-core';
import type { MediaService } from '../../session-core/media/media-service';
import type { LocalUserRenderer } from '../../session-core/media/renderers';
import type { AppStore } from '../root/app-store';
import { type Device, isUserRefusal } from '../scene/device-error';
import { DeviceLists, getDeviceItem } from './device-lists';

/** The first one a handler gets is empty. */
export interface DeviceTestError {
  type?: 'video' | 'audio';
  error?: boolean;
  /** The browser's permission is missing. */
  refused?: boolean;
}

/** Ms between two levels of the desktop engine's microphone test. */
const NATIVE_LEVEL_INTERVAL = 300;

/** Camera and microphone before the class, or beside it: nobody else sees or hears them. */
export abstract class DeviceTest extends DeviceLists {
  _cameraRenderer?: LocalUserRenderer = undefined;
  _microphoneTrack?: MediaService['microphoneTrack'] = undefined;
  resolution = '480p_1';
  error$?: BehaviorSubject<DeviceTestError>;
  /** Tried last without success. */
  private readonly failed = new Set<Device>();

  constructor(appStore: AppStore) {
    super(appStore);
    makeObservable(this, {
      _cameraRenderer: observableRef,
      _microphoneTrack: observableRef,
      resolution: observable,
      resetCameraTrack: actionBound,
      resetMicrophoneTrack: actionBound,
      openTestCamera: actionBound,
      closeTestCamera: actionBound,
      changeTestCamera: actionBound,
      changeTestResolution: actionBound,
      openTestMicrophone: actionBound,
      closeTestMicrophone: actionBound,
      changeTestMicrophone: actionBound,
    });
  }

  get cameraRenderer(): LocalUserRenderer | undefined {
    return this._cameraRenderer;
  }

  /** The handler gets an empty record first. Returns the end of the registration. */
  onDeviceTestError(handler: (error: DeviceTestError) => void): () => void {
    const errors = new BehaviorSubject<DeviceTestError>({});
    this.error$ = errors;
    errors.subscribe(handler);
    return () => {
      errors.complete();
      if (this.error$ === errors) this.error$ = undefined;
    };
  }

  /**
   * A device that is plugged in, or allowed in the browser's own settings, is tried at once. Returns the
   * end of that.
   */
  followDevices(): () => void {
    const end = new AbortController();
    const { signal } = end;
    for (const device of ['camera', 'microphone'] as const)
      void devicePermission(device).then((status) => {
        const follow = () =>
          status?.state === 'denied' ? this.loseTest(device, true) : this.tryAgain(device);
        status?.addEventListener('change', follow, { signal });
      });
    const tryAll = () =>
      ['camera' as const, 'microphone' as const].forEach((device) => this.tryAgain(device));
    (navigator.mediaDevices as MediaDevices | undefined)?.addEventListener('devicechange', tryAll, {
      signal,
    });
    return () => end.abort();
  }

  async openTestCamera(): Promise<void> {
    await this.orTell('video', () => this.startTestCamera(this.listedCameraId));
  }

  closeTestCamera(): void {
    this.mediaService.closeTestCamera();
    this.resetCameraTrack();
  }

  async changeTestCamera(deviceId: string): Promise<void> {
    if (deviceId === DeviceDefault.Default) {
      this.closeTestCamera();
      return this.updateCameraLabel('');
    }
    await this.orTell('video', async () => {
      if (!this.cameraRenderer) return this.startTestCamera(deviceId);
      await this.mediaService.changeTestCamera(deviceId);
      this.updateTestCameraLabel();
    });
  }

  async changeTestResolution(preset: string): Promise<void> {
    await this.mediaService.changeTestResolution(preset);
    runInAction(() => (this.resolution = preset));
  }

  async openTestMicrophone({ enableRecording = false } = {}): Promise<void> {
    await this.orTell('audio', async () => {
      await this.mediaService.openTestMicrophone({ deviceId: this.listedMicrophoneId });
      if (enableRecording) this.mediaService.engine?.startAudioRecordingDeviceTest(NATIVE_LEVEL_INTERVAL);
      this.updateTestMicrophoneLabel();
    });
  }

  closeTestMicrophone(): void {
    this.mediaService.engine?.stopAudioRecordingDeviceTest();
    this.mediaService.closeTestMicrophone();
    this.resetMicrophoneTrack();
  }

  async changeTestMicrophone(deviceId: string): Promise<void> {
    if (deviceId === DeviceDefault.Default) {
      this.mediaService.closeTestMicrophone();
      this.resetMicrophoneTrack();
      runInAction(() => {
        this.microphoneLabel = this.getAudioDeviceLabelBy(deviceId);
        this._microphoneId = '';
      });
      return;
    }
    await this.orTell('audio', async () => {
      await this.mediaService.changeTestMicrophone(deviceId);
      this.updateTestMicrophoneLabel();
    });
  }

  updateTestCameraLabel(): void {
    const { cameraTestRenderer } = this.mediaService;
    // Closed before the camera had opened: the choice stands as it was.
    if (!cameraTestRenderer) return;
    runInAction(() => (this._cameraRenderer = cameraTestRenderer));
    this.updateCameraLabel(this.mediaService.getTestCameraLabel());
  }

  updateTestMicrophoneLabel(): void {
    if (this.isWeb) {
      const { microphoneTestTrack } = this.mediaService.sdkWrapper;
      // Closed before the microphone had opened: the choice stands as it was.
      if (!microphoneTestTrack) return;
      runInAction(() => (this._microphoneTrack = microphoneTestTrack));
    }
    this.updateMicrophoneLabel(this.mediaService.getTestMicrophoneLabel());
  }

  resetCameraTrack(): void {
    this._cameraRenderer = undefined;
  }

  resetMicrophoneTrack(): void {
    this._microphoneTrack = undefined;
  }

  /** The chosen camera, else the first one. */
  protected get listedCameraId(): string {
    const { cameraList, cameraLabel } = this;
    return getDeviceItem(cameraList, { type: 'label', value: cameraLabel, targetField: 'deviceId' });
  }

  protected get listedMicrophoneId(): string {
    const { microphoneList, microphoneLabel } = this;
    return getDeviceItem(microphoneList, { type: 'label', value: microphoneLabel, targetField: 'deviceId' });
  }

  /** The browser ends the device by itself: it was unplugged, or its permission taken back. */
  loseTest(device: Device, refused = false): void {
    const isCamera = device === 'camera';
    if (isCamera) this.closeTestCamera();
    else this.closeTestMicrophone();
    this.failed.add(device);
    this.error$?.next({ type: isCamera ? 'video' : 'audio', error: true, refused });
  }

  private tryAgain(device: Device): void {
    if (!this.failed.has(device)) return;
    const isCamera = device === 'camera';
    const opening = isCamera ? this.openTestCamera() : this.openTestMicrophone({ enableRecording: true });
    opening
      .then(() => this.init({ video: isCamera, audio: !isCamera }))
      .catch((error: unknown) => BizLogger.warn(GenericErrorWrapper(error).message));
  }

  private async startTestCamera(deviceId: string): Promise<void> {
    const encoderConfig = { ...this.appStore.sceneStore.videoEncoderConfiguration };
    await this.mediaService.openTestCamera({ deviceId, encoderConfig });
    this.updateTestCameraLabel();
  }

  /** The next device that works takes the complaint back. */
  private async orTell(type: 'video' | 'audio', step: () => Promise<void>): Promise<void> {
    const device = type === 'video' ? 'camera' : 'microphone';
    this.failed.delete(device);
    try {
      await step();
      this.error$?.next({ type, error: false });
    } catch (error) {
      this.failed.add(device);
      this.error$?.next({ type, error: true, ...(isUserRefusal(error) && { refused: true }) });
      throw GenericErrorWrapper(error);
    }
  }
}
