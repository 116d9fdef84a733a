import { actionBound, computed, makeObservable, observable, runInAction } from 'mobx';
import { readDeviceLabel } from '../../services/storage';
import type { AppStore } from '../root/app-store';
import { RoomDevices } from './room-devices';

type Verdict = 'error' | 'default' | 'success';

/**
 * The user's devices: the test before the class, and the change of a device in the class.
 * It is one class cut into files; each link extends the one above it.
 *
 *     DeviceLists   device-lists.ts  which devices there are, and which were chosen
 *     DeviceTest    device-test.ts   camera and microphone while nobody else sees or hears them
 *     RoomDevices   room-devices.ts  another camera or microphone for the class
 *     PretestStore  here             speaker, volumes and the test's verdicts
 */
export class PretestStore extends RoomDevices {
  static readonly resolutions = [
    { name: '480p', value: '480p_1' },
    { name: '720p', value: '720p_1' },
    { name: '1080p', value: '1080p_1' },
  ];

  _playbackVolume = 0;
  settingVisible = false;
  activeDeviceItem = 'video';
  /** Nothing counts as working before it was tried. */
  cameraTestResult: Verdict = 'error';
  microphoneTestResult: Verdict = 'error';
  speakerTestResult: Verdict = 'error';

  constructor(appStore: AppStore) {
    super(appStore);
    makeObservable(this, {
      _playbackVolume: observable,
      settingVisible: observable,
      activeDeviceItem: observable,
      cameraTestResult: observable,
      microphoneTestResult: observable,
      speakerTestResult: observable,
      deviceTestSuccess: computed,
      showSetting: actionBound,
      hideSetting: actionBound,
      setActiveItem: actionBound,
      setCameraTestResult: actionBound,
      setMicrophoneTestResult: actionBound,
      setSpeakerTestResult: actionBound,
      changePlaybackVolume: actionBound,
      changeTestSpeaker: actionBound,
      changeTestSpeakerVolume: actionBound,
      changeTestMicrophoneVolume: actionBound,
      changeDesktopTestSpeaker: actionBound,
      reset: actionBound,
    });
  }

  /** 0 to 100. */
  get microphoneLevel(): number {
    return this.appStore.mediaStore.totalVolume;
  }

  get totalVolume(): number {
    return this.appStore.mediaStore.totalVolume;
  }

  get playbackVolume(): number {
    return this._playbackVolume || this.mediaService.getPlaybackVolume();
  }

  get isCameraOpen(): boolean {
    return Boolean(this.appStore.sceneStore.cameraRenderer);
  }

  get deviceTestSuccess(): boolean {
    return ![this.cameraTestResult, this.microphoneTestResult, this.speakerTestResult].includes('error');
  }

  showSetting(): void {
    this.settingVisible = true;
  }

  hideSetting(): void {
    this.settingVisible = false;
  }

  setActiveItem(item: string): void {
    this.activeDeviceItem = item;
  }

  setCameraTestResult(verdict: Verdict): void {
    this.cameraTestResult = verdict;
  }

  setMicrophoneTestResult(verdict: Verdict): void {
    this.microphoneTestResult = verdict;
  }

  setSpeakerTestResult(verdict: Verdict): void {
    this.speakerTestResult = verdict;
  }

  async changePlaybackVolume(volume: number): Promise<void> {
    await this.mediaService.changePlaybackVolume(volume);
    runInAction(() => (this._playbackVolume = volume));
  }

  /** A page plays where the browser does, and the desktop engine follows the system. */
  changeTestSpeaker(deviceId: string): void {
    if (this.isDesktopShell) this.changeDesktopTestSpeaker(deviceId);
  }

  changeDesktopTestSpeaker(deviceId: string): void {
    console.log('device id', deviceId);
  }

  /** There is one speaker to choose from. */
  async switchSpeaker(_deviceId: string): Promise<void> {}

  async changeSpeaker(_deviceId: string): Promise<void> {
    throw new Error('Method not implemented.');
  }

  changeSpeakerVolume(volume: number): void {
    this.mediaService.engine?.adjustPlaybackSignalVolume(volume);
  }

  changeMicrophoneVolume(volume: number): void {
    this.mediaService.engine?.adjustRecordingSignalVolume(volume);
  }

  async changeTestSpeakerVolume(_volume: number): Promise<void> {
    throw new Error('Method not implemented.');
  }

  async changeTestMicrophoneVolume(_volume: number): Promise<void> {
    throw new Error('Method not implemented.');
  }

  reset(): void {
    this.cameraLabel = readDeviceLabel('cameraLabel') ?? '';
    this.microphoneLabel = readDeviceLabel('microphoneLabel') ?? '';
    this.mediaService.reset();
    this.resetCameraTrack();
    this.resetMicrophoneTrack();
    this.activeDeviceItem = 'video';
    this.cameraTestResult = this.microphoneTestResult = this.speakerTestResult = 'default';
  }
}
