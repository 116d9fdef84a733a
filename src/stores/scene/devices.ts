import { actionBound, makeObservable, runInAction } from 'mobx';
import { BizLogger } from '../../services/biz-logger';
import { devicePermission } from '../../services/device-permission';
import { GenericErrorWrapper } from '../../session-core';
import type { EncoderConfig } from '../../session-core/media/options';
import type { EduStream } from '../../session-core/room/records';
import type { EduUserService } from '../../session-core/room/user-service';
import type { AppStore } from '../root/app-store';
import { allOf, inTime, TooLate } from '../wait';
import { type Device, deviceFailure, isAwaited } from './device-error';
import { DeviceWish } from './device-wish';
import { SceneWork, type Work } from './work';

/** Ms. The browser may ask the user first. Whoever answers later still gets the device. */
const DEVICE_PATIENCE = 30_000;
/** Ms. Who hasn't answered the browser by then isn't heard yet, and the others shall see that. */
const UNHEARD_MS = 1500;
/** Ms. Some cameras take seconds to deliver their first picture. */
const PICTURE_PATIENCE = 10_000;
const PICTURE_INTERVAL = 100;
/** Ms. A dead line answers nothing. */
const SERVICE_PATIENCE = 10_000;

/**
 * The own camera and microphone. What the user and the teacher want stands in the main stream's
 * record at the service; the room store opens and closes the devices after it. One that is open
 * already stays as it is. The last click counts: it may come while the device still opens.
 */
export abstract class SceneDevices extends SceneWork {
  cameraLock = false;
  microphoneLock = false;
  _hasCamera?: boolean;
  _hasMicrophone?: boolean;
  private readonly wishes = {
    camera: new DeviceWish((videoState) => this.updateStream({ videoState })),
    microphone: new DeviceWish((audioState) => this.updateStream({ audioState })),
  };
  private cameraOpening?: Promise<void>;
  private microphoneOpening?: Promise<void>;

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
    if (this.wishes.camera.isSwitchedOff) return this.muteLocalCamera();
    this.wishes.camera.want();
    if (this._cameraRenderer) return BizLogger.warn('[demo] Camera already exists');
    if (this.cameraLock) BizLogger.warn('[demo] openCamera locking');
    else this.cameraOpening = this.startCamera({ ...encoderConfig });
    await this.cameraOpening;
    // The desktop engine tells only later that the camera has failed.
    const isSettled = () => this.showsPicture || !this.appStore.mediaStore.device;
    await this.waitFor(isSettled, PICTURE_PATIENCE, PICTURE_INTERVAL);
  }

  /** Also while it opens: it may be that the user hasn't answered the browser yet. */
  async closeCamera(): Promise<void> {
    this.forgetHeardMute('camera', this.cameraEduStream?.hasVideo);
    this.resetCameraTrack();
    this.appStore.mediaStore.forgetLocalVideo();
    await this.wishes.camera.drop(() => this.mediaService.closeCamera());
    BizLogger.info('close camera in scene store');
  }

  async openMicrophone(): Promise<void> {
    if (this.wishes.microphone.isSwitchedOff) return this.muteLocalMicrophone();
    this.wishes.microphone.want();
    if (this._microphoneTrack) return BizLogger.warn('[demo] Microphone already exists');
    if (this.microphoneLock) BizLogger.warn('[demo] openMicrophone locking 1');
    else this.microphoneOpening = this.startMicrophone();
    await this.microphoneOpening;
  }

  /** Also while it opens: the teacher may have switched it off by then. */
  async closeMicrophone(): Promise<void> {
    this.forgetHeardMute('microphone', this.cameraEduStream?.hasAudio);
    this.resetMicrophoneTrack();
    this.missMicrophone(false);
    await this.wishes.microphone.drop(() => this.mediaService.closeMicrophone());
  }

  async muteLocalCamera(): Promise<void> {
    BizLogger.info('[demo] [local] muteLocalCamera');
    await this.switchOwn('muteLocalCamera', 'closingCamera', async () => {
      // Both begin at the click: whatever is clicked next comes after them.
      await allOf(this.closeCamera(), this.wishes.camera.switchOff());
      if (this.wishes.camera.isWanted) return;
      // An opening that the user hasn't answered yet is no longer worth a sign.
      this.setOpeningCamera(false, this.userUuid);
      await this.untilService(() => !this.cameraEduStream?.hasVideo || this.wishes.camera.isWanted);
    });
  }

  async unmuteLocalCamera(): Promise<void> {
    BizLogger.info('[demo] [local] unmuteLocalCamera');
    await this.switchOwn('unmuteLocalCamera', 'openingCamera', () =>
      this.wishes.camera.switchOn((isOnAgain) => this.turnCameraOn(isOnAgain)),
    );
  }

  async muteLocalMicrophone(): Promise<void> {
    BizLogger.info('[demo] [local] muteLocalMicrophone');
    await this.switchOwn('muteLocalmicrophone', 'loadingMicrophone', async () => {
      await allOf(this.closeMicrophone(), this.wishes.microphone.switchOff());
      await this.untilService(() => !this.cameraEduStream?.hasAudio || this.wishes.microphone.isWanted);
    });
  }

  async unmuteLocalMicrophone(): Promise<void> {
    BizLogger.info('[demo] [local] unmuteLocalMicrophone');
    await this.switchOwn('unmuteLocalMicrophone', 'loadingMicrophone', () =>
      this.wishes.microphone.switchOn((isOnAgain) => this.turnMicrophoneOn(isOnAgain)),
    );
  }

  /** The user has just clicked it on: a room that still says "off" is behind. */
  isSwitchedOn(device: Device): boolean {
    return this.wishes[device].isSwitchedOn;
  }

  /** What the room says. By the time that the devices follow it may have said more. */
  hearMutes({ hasVideo, hasAudio }: EduStream): void {
    this.forgetHeardMute('camera', hasVideo);
    this.forgetHeardMute('microphone', hasAudio);
  }

  /** Somebody else has switched it off after the user's click, which may still be at work. */
  obeySwitchOff(device: Device): void {
    this.wishes[device].forget();
  }

  /** Its track has ended by itself. Who takes the browser's permission back wants to be off. */
  async loseDevice(device: Device): Promise<void> {
    if (device === 'microphone') {
      this.resetMicrophoneTrack();
      this.missMicrophone(true);
    } else this.resetCameraTrack();
    if ((await devicePermission(device))?.state !== 'denied') return;
    this.wishes[device].giveUp();
    this.appStore.uiStore.fireToast('toast.device_permission_missing');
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
    if (this._hasCamera && this.isWeb) this.mediaService.sdkWrapper.publishedVideo = true;
  }

  async prepareMicrophone(): Promise<void> {
    if (this._hasMicrophone !== undefined) return;
    this._hasMicrophone = (await this.mediaService.getMicrophones()).length > 0;
    if (this._hasMicrophone && this.isWeb) this.mediaService.sdkWrapper.publishedAudio = true;
  }

  override reset(): void {
    super.reset();
    this.cameraLock = this.microphoneLock = false;
    this._hasCamera = this._hasMicrophone = undefined;
  }

  /** Without a stream the room says nothing: after an outage it comes back as it was, and "on" perhaps. */
  private forgetHeardMute(device: Device, isOn?: EduStream['hasVideo']): void {
    const wish = this.wishes[device];
    if (isOn !== undefined && !isOn && wish.isSwitchedOff) wish.forget();
  }

  private async updateStream(state: Parameters<EduUserService['updateMainStreamState']>[0]): Promise<void> {
    const update = this.roomManager?.userService?.updateMainStreamState(state);
    if (update) await inTime(update, SERVICE_PATIENCE, 'the classroom service does not answer');
  }

  private async turnCameraOn(isOnAgain: () => boolean): Promise<void> {
    // The desktop engine says yes before it knows that the device is busy: the next click tries it anew.
    if (!this.isWeb && !this.appStore.mediaStore.device) this.resetCameraTrack();
    const opening = this.openCamera(this.videoEncoderConfiguration);
    const steps = await Promise.allSettled([opening, this.wishes.camera.tell(true)]);
    const failure = steps.find((step) => step.status === 'rejected');
    if (!failure) return;
    if (!isOnAgain() && (steps[1].status === 'rejected' || !isAwaited(failure.reason)))
      await this.backOut('camera', this.closeCamera());
    throw failure.reason;
  }

  private async turnMicrophoneOn(isOnAgain: () => boolean): Promise<void> {
    if (!this.isWeb && this.isMicrophoneMissing) this.resetMicrophoneTrack();
    let absence: unknown;
    try {
      await this.openMicrophone().catch((error: unknown) => {
        if (!isAwaited(error)) throw error;
        absence = error;
      });
      // Switched off again while it opened.
      if (!this.wishes.microphone.isWanted) return;
      await this.wishes.microphone.tell(true);
    } catch (error) {
      if (!isOnAgain()) await this.backOut('microphone', this.closeMicrophone());
      throw error;
    }
    if (absence) throw absence;
    await this.untilService(
      () => Boolean(this.cameraEduStream?.hasAudio) || !this.wishes.microphone.isWanted,
    );
  }

  /**
   * The room must not say "on" when nothing is sent, nor a device run when the room says "off". The service
   * may have heard of the click all the same, and only its answer was lost. The click is over, and must not
   * open the device once more.
   */
  private async backOut(device: Device, closing: Promise<void>): Promise<void> {
    this.wishes[device].giveUp();
    await Promise.allSettled([closing]);
  }

  /** A failure is logged under the name, and wrapped. */
  private async switchOwn(name: string, work: Work, step: () => Promise<void>): Promise<void> {
    try {
      await this.whileBusy(work, step, this.userUuid);
    } catch (cause) {
      const error = deviceFailure(work === 'loadingMicrophone' ? 'microphone' : 'camera', cause);
      BizLogger.info(`[demo] [local] ${name}, ${String(error)}`);
      throw error;
    }
  }

  /** Frame rates are reported every two seconds only; a tile that plays the camera knows it earlier. */
  private get showsPicture(): boolean {
    const { renderFrameRate, videoTrack } = this._cameraRenderer ?? {};
    return renderFrameRate !== 0 || Boolean(videoTrack?.isPlaying);
  }

  /** A device that waits for a network to be sent over did its part. The status line says what is missing. */
  private async answerOf(device: Device, opening: Promise<void>): Promise<void> {
    try {
      await inTime(opening, DEVICE_PATIENCE, `the ${device} does not answer`);
    } catch (error) {
      if (!(error instanceof TooLate && this.appStore.mediaStore.isBlocked)) throw error;
    }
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
      const opening = this.wishes.camera.fulfil(open).then(take);
      await this.answerOf('camera', opening);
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
    const take = () =>
      runInAction(() => {
        this._microphoneTrack = mediaService.microphoneTrack;
        this.isMicrophoneMissing = false;
      });
    // Meanwhile the user may have chosen another one that works.
    const miss = () => this.missMicrophone(this.wishes.microphone.isWanted && !this._microphoneTrack);
    const unheard = setTimeout(miss, UNHEARD_MS);
    this.lockMicrophone();
    try {
      const opening = this.wishes.microphone.fulfil(open).then(take);
      await this.answerOf('microphone', opening);
      this.listOnce({ audio: true });
    } catch (error) {
      BizLogger.warn(GenericErrorWrapper(error).message);
      miss();
      throw error;
    } finally {
      clearTimeout(unheard);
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
    if (!known.length) void pretestStore.init(kind);
  }
}
