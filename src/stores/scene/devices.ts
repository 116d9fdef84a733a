import { actionBound, makeObservable, runInAction } from 'mobx';
import { BizLogger } from '../../services/biz-logger';
import { EduRoleType, EduRoleTypeEnum, GenericErrorWrapper } from '../../session-core';
import type { EncoderConfig } from '../../session-core/media/options';
import type { AppStore } from '../root/app-store';
import { inTime, waitFor } from '../wait';
import { DeviceWish } from './device-wish';
import { StreamWish } from './stream-wish';
import { SceneTiles } from './tiles';

/** Ms. The browser may ask the user first. Whoever answers later still gets the device. */
const DEVICE_PATIENCE = 30_000;
/** Ms. Some cameras take seconds to deliver their first picture. */
const PICTURE_PATIENCE = 10_000;
const PICTURE_INTERVAL = 100;
/** Ms. The service tells everybody of a change, the one who asked for it too. */
const SERVICE_PATIENCE = 10_000;
const SERVICE_INTERVAL = 200;

type Work = 'openingCamera' | 'closingCamera' | 'loadingMicrophone';

const FLAGS = {
  openingCamera: { teacher: 'openingTeacherCamera', student: 'openingStudentCamera' },
  closingCamera: { teacher: 'closingTeacherCamera', student: 'closingStudentCamera' },
  loadingMicrophone: { teacher: 'loadingTeacherMicrophone', student: 'loadingStudentMicrophone' },
} as const;

/**
 * The own camera and microphone. What the user and the teacher want stands in the main stream's
 * record at the service; the room store opens and closes the devices after it. One that is open
 * already stays as it is.
 */
export abstract class SceneDevices extends SceneTiles {
  cameraLock = false;
  microphoneLock = false;
  _hasCamera?: boolean;
  _hasMicrophone?: boolean;
  private readonly cameraWish = new DeviceWish();
  private readonly microphoneWish = new DeviceWish();
  private cameraOpening?: Promise<void>;
  private microphoneOpening?: Promise<void>;
  private readonly streamWish = new StreamWish(() => this.roomManager?.userService);

  constructor(appStore: AppStore) {
    super(appStore);
    makeObservable(this, {
      muteLocalCamera: actionBound,
      unmuteLocalCamera: actionBound,
      muteLocalMicrophone: actionBound,
      unmuteLocalMicrophone: actionBound,
    });
  }

  /**
   * Resolves when pictures flow. Whoever comes while the camera opens learns how that ends. Who comes
   * because the room still says "on" after an unheard mute doesn't get the camera: the mute is repeated.
   */
  async openCamera(encoderConfig: Partial<EncoderConfig> = {}): Promise<void> {
    if (this.streamWish.isMutedUnheard('videoState')) return this.muteLocalCamera();
    this.cameraWish.want();
    if (this._cameraRenderer) return BizLogger.warn('[demo] Camera already exists');
    if (this.cameraLock) BizLogger.warn('[demo] openCamera locking');
    else this.cameraOpening = this.startCamera({ ...encoderConfig });
    await this.cameraOpening;
    // The desktop engine tells only later that the camera has failed.
    const isSettled = () => this.showsPicture || !this.appStore.mediaStore.device;
    await this.waitFor(isSettled, PICTURE_PATIENCE, PICTURE_INTERVAL);
  }

  async closeCamera(): Promise<void> {
    this.cameraWish.drop();
    if (!this.cameraEduStream?.hasVideo) this.streamWish.forgetMute('videoState');
    try {
      await this.mediaService.closeCamera();
    } finally {
      this.resetCameraTrack();
    }
    BizLogger.info('close camera in scene store');
  }

  async openMicrophone(): Promise<void> {
    if (this.streamWish.isMutedUnheard('audioState')) return this.muteLocalMicrophone();
    this.microphoneWish.want();
    if (this._microphoneTrack) return BizLogger.warn('[demo] Microphone already exists');
    if (this.microphoneLock) BizLogger.warn('[demo] openMicrophone locking 1');
    else this.microphoneOpening = this.startMicrophone();
    await this.microphoneOpening;
  }

  /** Also while it opens: the teacher may have switched it off by then. */
  async closeMicrophone(): Promise<void> {
    this.microphoneWish.drop();
    if (!this.cameraEduStream?.hasAudio) this.streamWish.forgetMute('audioState');
    try {
      await this.mediaService.closeMicrophone();
    } finally {
      this.resetMicrophoneTrack();
    }
  }

  async muteLocalCamera(): Promise<void> {
    if (this.cameraLock || this.closingCamera) return BizLogger.warn('[demo] [camera lock] muteLocalCamera');
    BizLogger.info('[demo] [local] muteLocalCamera');
    await this.switchOwn('muteLocalCamera', 'closingCamera', async () => {
      try {
        await this.closeCamera();
      } finally {
        await this.streamWish.off('videoState');
      }
      await this.untilService(() => !this.cameraEduStream?.hasVideo);
    });
  }

  async unmuteLocalCamera(): Promise<void> {
    BizLogger.info('[demo] [local] unmuteLocalCamera');
    if (this.cameraLock) return BizLogger.warn('[demo] [camera lock] unmuteLocalCamera');
    this.streamWish.forgetMute('videoState');
    await this.switchOwn('unmuteLocalCamera', 'openingCamera', async () => {
      const opening = this.openCamera(this.videoEncoderConfiguration);
      const steps = await Promise.allSettled([opening, this.streamWish.on('videoState')]);
      const failure = steps.find((step) => step.status === 'rejected');
      if (!failure) return;
      // The room must not say "camera on" without a picture, nor the camera run when the room says "off".
      const closing = this.closeCamera();
      this.streamWish.sayOff('videoState');
      await Promise.allSettled([closing]);
      throw failure.reason;
    });
  }

  async muteLocalMicrophone(): Promise<void> {
    BizLogger.info('[demo] [local] muteLocalMicrophone');
    if (this.microphoneLock) return BizLogger.warn('[demo] [mic lock] muteLocalMicrophone');
    await this.switchOwn('muteLocalmicrophone', 'loadingMicrophone', async () => {
      try {
        await this.closeMicrophone();
      } finally {
        await this.streamWish.off('audioState');
      }
      await this.untilService(() => !this.cameraEduStream?.hasAudio);
    });
  }

  async unmuteLocalMicrophone(): Promise<void> {
    BizLogger.info('[demo] [local] unmuteLocalMicrophone');
    if (this.microphoneLock) return BizLogger.warn('[demo] [mic lock] unmuteLocalMicrophone');
    this.streamWish.forgetMute('audioState');
    await this.switchOwn('unmuteLocalMicrophone', 'loadingMicrophone', async () => {
      try {
        await this.openMicrophone();
        await this.streamWish.on('audioState');
      } catch (error) {
        // Nobody is to be heard whom the room shows as muted, not even after a late answer to the browser.
        await Promise.allSettled([this.closeMicrophone()]);
        throw error;
      }
      await this.untilService(() => Boolean(this.cameraEduStream?.hasAudio));
    });
  }

  setOpeningCamera(isBusy: boolean, userUuid: string): void {
    this.setBusy('openingCamera', isBusy, userUuid);
  }

  setClosingCamera(isBusy: boolean, userUuid: string): void {
    this.setBusy('closingCamera', isBusy, userUuid);
  }

  setLoadingMicrophone(isBusy: boolean, userUuid: string): void {
    this.setBusy('loadingMicrophone', isBusy, userUuid);
  }

  lockCamera(): void {
    this.cameraLock = true;
    BizLogger.info('[demo] lockCamera ');
  }

  unLockCamera(): void {
    this.cameraLock = false;
    BizLogger.info('[demo] unlockCamera ');
  }

  lockMicrophone(): void {
    this.microphoneLock = true;
    BizLogger.info('[demo] lockMicrophone ');
  }

  unLockMicrophone(): void {
    this.microphoneLock = false;
    BizLogger.info('[demo] unLockMicrophone ');
  }

  async prepareCamera(): Promise<void> {
    if (this._hasCamera !== undefined) return;
    this._hasCamera = (await this.mediaService.getCameras()).length > 0;
    if (this._hasCamera && this.isWeb) this.mediaService.web.publishedVideo = true;
  }

  async prepareMicrophone(): Promise<void> {
    if (this._hasMicrophone !== undefined) return;
    this._hasMicrophone = (await this.mediaService.getMicrophones()).length > 0;
    if (this._hasMicrophone && this.isWeb) this.mediaService.web.publishedAudio = true;
  }

  /** Resolves also when the time is up. */
  waitFor(test: () => boolean, timeoutMs: number, intervalMs: number): Promise<void> {
    return waitFor(test, timeoutMs, intervalMs);
  }

  override reset(): void {
    super.reset();
    this.cameraLock = this.microphoneLock = false;
    this._hasCamera = this._hasMicrophone = undefined;
  }

  /** Resolves when the room shows it, or when that takes too long. */
  protected untilService(isSo: () => boolean): Promise<void> {
    return this.waitFor(isSo, SERVICE_PATIENCE, SERVICE_INTERVAL);
  }

  /** The user's tile shows it meanwhile. */
  protected async whileBusy(work: Work, step: () => Promise<unknown>, userUuid: string): Promise<void> {
    this.setBusy(work, true, userUuid);
    try {
      await step();
    } finally {
      this.setBusy(work, false, userUuid);
    }
  }

  /** A failure is logged under the name, and wrapped. */
  private async switchOwn(name: string, work: Work, step: () => Promise<void>): Promise<void> {
    try {
      await this.whileBusy(work, step, this.userUuid);
    } catch (cause) {
      const error = GenericErrorWrapper(cause);
      BizLogger.info(`[demo] [local] ${name}, ${String(error)}`);
      throw error;
    }
  }

  /** Frame rates are reported every two seconds only; a tile that plays the camera knows it earlier. */
  private get showsPicture(): boolean {
    const { renderFrameRate, videoTrack } = this._cameraRenderer ?? {};
    return renderFrameRate !== 0 || Boolean(videoTrack?.isPlaying);
  }

  private async startCamera(encoderConfig: Partial<EncoderConfig>): Promise<void> {
    const { mediaService, appStore } = this;
    const options = () => ({ deviceId: appStore.pretestStore.cameraId, encoderConfig });
    const open = () => mediaService.openCamera(options());
    const take = () =>
      runInAction(() => {
        this._cameraRenderer = mediaService.cameraRenderer;
        appStore.mediaStore.forgetLocalVideo();
      });
    this.lockCamera();
    try {
      const opening = this.cameraWish.fulfil(open).then(take);
      this.streamWish.admitRefusal('videoState', opening);
      await inTime(opening, DEVICE_PATIENCE, 'the camera does not answer');
      BizLogger.info(`[demo] action in openCamera >>> openCamera, ${JSON.stringify(options())}`);
      this.listOnce({ video: true });
    } catch (cause) {
      const error = GenericErrorWrapper(cause);
      BizLogger.warn('[demo] action in openCamera >>> openCamera', error);
      throw error;
    } finally {
      this.unLockCamera();
    }
  }

  private async startMicrophone(): Promise<void> {
    const { mediaService, appStore } = this;
    const open = () => mediaService.openMicrophone({ deviceId: appStore.pretestStore.microphoneId });
    const take = () => runInAction(() => (this._microphoneTrack = mediaService.microphoneTrack));
    this.lockMicrophone();
    try {
      const opening = this.microphoneWish.fulfil(open).then(take);
      this.streamWish.admitRefusal('audioState', opening);
      await inTime(opening, DEVICE_PATIENCE, 'the microphone does not answer');
      this.listOnce({ audio: true });
    } catch (error) {
      BizLogger.warn(GenericErrorWrapper(error).message);
      throw error;
    } finally {
      BizLogger.info('[demo] action in openMicrophone >>> openMicrophone');
      this.unLockMicrophone();
    }
  }

  /**
   * For the settings of the class. Before a device is open the browser would ask for permission, only
   * to name the others.
   */
  private listOnce(kind: { video?: true; audio?: true }): void {
    const { pretestStore } = this.appStore;
    const known = kind.video ? pretestStore.cameraList : pretestStore.microphoneList;
    if (!known.length) pretestStore.init(kind);
  }

  private setBusy(work: Work, isBusy: boolean, userUuid: string): void {
    const side = this.sideOf(userUuid);
    if (side) runInAction(() => (this[FLAGS[work][side]] = isBusy));
  }

  private sideOf(userUuid: string): 'teacher' | 'student' | undefined {
    if (userUuid === this.userUuid)
      return this.localUser.userRole === EduRoleTypeEnum.teacher ? 'teacher' : 'student';
    const role = this.getUserBy(userUuid)?.role;
    if (!role) return undefined;
    return role === EduRoleType.student || role === EduRoleType.audience ? 'student' : 'teacher';
  }
}
