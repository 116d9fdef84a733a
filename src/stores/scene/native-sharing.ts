import { actionBound, makeObservable, runInAction } from 'mobx';
import { BizLogger } from '../../services/biz-logger';
import { type GenericError, GenericErrorWrapper } from '../../session-core';
import type { ChannelJoin, ShareableWindow } from '../../session-core/media/options';
import type { EduStream } from '../../session-core/room/records';
import type { EduUserService } from '../../session-core/room/user-service';
import type { AppStore } from '../root/app-store';
import { untilHeard } from '../until-heard';
import { allOf } from '../wait';
import { SceneDevices } from './devices';

/** A window that the desktop setting can share. */
export interface ShareWindowItem {
  title: string;
  id: number | string;
  /** Base64 text. */
  image: string;
}

declare global {
  /** Set by the desktop shell: whether it runs on macOS, and the way to that system's privacy settings. */
  // eslint-disable-next-line no-var
  var isMacOS: (() => boolean) | undefined;
  // eslint-disable-next-line no-var
  var openPrivacyForCaptureScreen: (() => void) | undefined;
}

/** The media service's code for windows without a picture: the system keeps screens from being captured. */
const CAPTURE_REFUSED = 'DESKTOP_PERMISSION_DENIED';

export const captureFailure = ({ code, message }: GenericError): string => ` code: ${code}, msg: ${message}`;

export async function orWarn(step: () => Promise<void>): Promise<void> {
  try {
    await step();
  } catch (error) {
    BizLogger.warn(GenericErrorWrapper(error).message);
  }
}

const asItem = (window: ShareableWindow): ShareWindowItem => ({
  ...window,
  title: window.name,
  id: window.windowId,
});

/** Asking for the displays makes macOS list the application among those that may capture. */
function openPrivacySettings(): void {
  if (!globalThis.openPrivacyForCaptureScreen || !globalThis.isMacOS?.()) return;
  globalThis.rtcEngine?.getScreenDisplaysInfo();
  globalThis.openPrivacyForCaptureScreen();
}

/** Sharing in the desktop shell, where the classroom itself shows the windows to choose from. */
export abstract class NativeSharing extends SceneDevices {
  /** The user is choosing a screen, or the channel is taking it up. */
  protected isStartingShare = false;
  /** What still ends of earlier shares, in the channel and at the service. The next one begins after it. */
  protected ending: Promise<unknown> = Promise.resolve();
  private isListingWindows = false;

  constructor(appStore: AppStore) {
    super(appStore);
    makeObservable(this, { startNativeScreenShareBy: actionBound, removeScreenShareWindow: actionBound });
  }

  /** The list takes its time. A second click meanwhile would open a second dialog. */
  async showScreenShareWindowWithItems(): Promise<void> {
    if (this.isWeb || this.isListingWindows) return;
    this.isListingWindows = true;
    try {
      const windows = await this.mediaService.prepareScreenShare();
      if (this.joiningRTC) this.offer(windows ?? []);
    } catch (cause) {
      const error = GenericErrorWrapper(cause);
      BizLogger.warn('show screen share window with items', error);
      const { uiStore } = this.appStore;
      if (error.code === CAPTURE_REFUSED)
        uiStore.fireToast('toast.failed_to_enable_screen_sharing_permission_denied');
      else uiStore.fireToast('toast.failed_to_enable_screen_sharing', { reason: captureFailure(error) });
    } finally {
      this.isListingWindows = false;
    }
  }

  async startNativeScreenShareBy(windowId: number | string): Promise<void> {
    if (this.isStartingShare || (this.sharing && this._screenVideoRenderer)) return;
    this.isStartingShare = true;
    try {
      await this.ending;
      if (this.joiningRTC) await this.shareWindow(windowId);
    } catch (cause) {
      const { message: reason } = GenericErrorWrapper(cause);
      BizLogger.warn(reason);
      this.appStore.uiStore.fireToast('toast.failed_to_initiate_screen_sharing', { reason });
    } finally {
      this.isStartingShare = false;
    }
  }

  async stopNativeSharing(): Promise<void> {
    this.removeScreenShareWindow();
    await this.endSharing();
  }

  /** The own screen as the service has it, which may take up a share only after it was given up here. */
  takeScreen(stream: EduStream | undefined): void {
    if (stream && this.isNothingShared) void this.endShare();
    else
      runInAction(() => {
        this._screenEduStream = stream;
        this.sharing = Boolean(stream);
      });
  }

  removeScreenShareWindow(): void {
    if (!this.isDesktopShell) return;
    this.customScreenShareWindowVisible = false;
    this.customScreenShareItems = [];
  }

  protected get userService(): EduUserService {
    const { userService } = this.roomManager ?? {};
    if (!userService) throw GenericErrorWrapper('the classroom was left');
    return userService;
  }

  /** The shared screen enters the channel as a user of its own. */
  protected get screenParams(): ChannelJoin {
    const { stream, token } = this.userService.screenStream ?? {};
    return { channel: this.roomUuid, uid: Number(stream?.streamUuid), token: token ?? '' };
  }

  /** For the user it is over at once. The others see that when the service hears of it, and it is told until then. */
  protected async endSharing(): Promise<void> {
    const steps = this.isNothingShared ? [] : [this.endCapture()];
    if (this._screenEduStream) steps.push(this.tellEnd());
    this.forgetShare();
    try {
      await allOf(...steps);
    } catch (error) {
      if (this.isNothingShared) void this.endShare();
      throw error;
    }
  }

  /** Otherwise the screen stays captured here, and everybody else sees an empty share. */
  protected async undoShare(): Promise<void> {
    this.forgetShare();
    await orWarn(() => this.endCapture());
    void this.endShare();
  }

  private get isNothingShared(): boolean {
    return !this.isStartingShare && !this.mediaService.screenRenderer;
  }

  private forgetShare(): void {
    runInAction(() => {
      this._screenEduStream = undefined;
      this.sharing = false;
    });
  }

  private endCapture(): Promise<void> {
    const { mediaService } = this;
    mediaService.screenRenderer?.stop();
    mediaService.screenRenderer = undefined;
    runInAction(() => (this._screenVideoRenderer = undefined));
    return this.ends(mediaService.stopScreenShare());
  }

  private async tellEnd(): Promise<void> {
    await this.ends(this.userService.stopShareScreen());
  }

  private ends(step: Promise<void>): Promise<void> {
    this.ending = Promise.allSettled([this.ending, step]);
    return step;
  }

  /** Tells the service until it has heard, or something is shared again. */
  private endShare(): Promise<void> {
    return untilHeard(
      () => this.tellEnd(),
      () => this.joiningRTC && this.isNothingShared,
    );
  }

  private async shareWindow(windowId: number | string): Promise<void> {
    const { mediaService, userService, appStore } = this;
    await userService.startShareScreen();
    // The room was left meanwhile: nobody would end this share.
    if (!this.joiningRTC) return;
    try {
      await mediaService.startScreenShare({ windowId, params: this.screenParams });
    } catch (error) {
      await this.undoShare();
      throw error;
    }
    if (!mediaService.screenRenderer) return appStore.uiStore.fireToast('toast.create_screen_share_failed');
    runInAction(() => {
      this._screenVideoRenderer = mediaService.screenRenderer;
      this.removeScreenShareWindow();
      this.sharing = true;
    });
  }

  private offer(windows: ShareableWindow[]): void {
    const { uiStore } = this.appStore;
    const customScreenShareItems = windows.map(asItem);
    runInAction(() => {
      this.customScreenShareWindowVisible = true;
      this.customScreenShareItems = customScreenShareItems;
    });
    if (windows.length)
      return uiStore.fireDialog('screen-share', {
        customScreenShareWindowVisible: true,
        customScreenShareItems,
      });
    uiStore.fireToast('toast.failed_to_enable_screen_sharing_permission_denied');
    openPrivacySettings();
  }
}
