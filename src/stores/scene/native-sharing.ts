import { actionBound, makeObservable, runInAction } from 'mobx';
import { BizLogger } from '../../services/biz-logger';
import { type GenericError, GenericErrorWrapper } from '../../session-core';
import type { ChannelJoin, ShareableWindow } from '../../session-core/media/contract';
import type { EduUserService } from '../../session-core/room/user-service';
import type { ShareWindowItem } from '../contract';
import { SceneDevices } from './devices';
import type { MediaOwner } from './owner';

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

const asItem = (window: ShareableWindow): ShareWindowItem => ({
  ...window,
  title: window.name,
  id: window.windowId,
});

/** Asking for the displays makes macOS list the application among those that may capture. */
function openPrivacySettings(): void {
  if (!globalThis.openPrivacyForCaptureScreen || !globalThis.isMacOS?.()) return;
  (globalThis.rtcEngine as { getScreenDisplaysInfo(): unknown } | undefined)?.getScreenDisplaysInfo();
  globalThis.openPrivacyForCaptureScreen();
}

/** Sharing in the desktop shell, where the classroom itself shows the windows to choose from. */
export abstract class NativeSharing extends SceneDevices {
  constructor(appStore: MediaOwner) {
    super(appStore);
    makeObservable(this, { startNativeScreenShareBy: actionBound, removeScreenShareWindow: actionBound });
  }

  async showScreenShareWindowWithItems(): Promise<void> {
    if (this.isWeb) return;
    try {
      this.offer((await this.mediaService.prepareScreenShare()) ?? []);
    } catch (cause) {
      const error = GenericErrorWrapper(cause);
      BizLogger.warn('show screen share window with items', error);
      const { uiStore } = this.appStore;
      if (error.code === CAPTURE_REFUSED)
        uiStore.fireToast('toast.failed_to_enable_screen_sharing_permission_denied');
      else uiStore.fireToast('toast.failed_to_enable_screen_sharing', { reason: captureFailure(error) });
    }
  }

  async startNativeScreenShareBy(windowId: number | string): Promise<void> {
    const { mediaService, userService, appStore } = this;
    try {
      await userService.startShareScreen();
      await mediaService.startScreenShare({ windowId, params: this.screenParams });
    } catch (cause) {
      const { message: reason } = GenericErrorWrapper(cause);
      BizLogger.warn(reason);
      return appStore.uiStore.fireToast('toast.failed_to_initiate_screen_sharing', { reason });
    }
    if (!mediaService.screenRenderer) return appStore.uiStore.fireToast('toast.create_screen_share_failed');
    runInAction(() => {
      this._screenVideoRenderer = mediaService.screenRenderer;
      this.removeScreenShareWindow();
      this.sharing = true;
    });
  }

  async stopNativeSharing(): Promise<void> {
    if (this._screenEduStream) await this.userService.stopShareScreen();
    runInAction(() => (this._screenEduStream = undefined));
    if (this._screenVideoRenderer) await this.mediaService.stopScreenShare();
    this._screenVideoRenderer?.stop();
    runInAction(() => {
      this._screenVideoRenderer = undefined;
      this.removeScreenShareWindow();
      this.sharing = false;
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
