import { actionBound, makeObservable, runInAction } from 'mobx';
import { BizLogger } from '../../services/biz-logger';
import { GenericErrorWrapper } from '../../session-core';
import type { ChannelJoin } from '../../session-core/media/options';
import type { AppStore } from '../root/app-store';
import { isUserRefusal } from './device-error';
import { captureFailure, NativeSharing, orWarn } from './native-sharing';

const CAPTURE = { shareAudio: 'auto', encoderConfig: '720p' } as const;

/** The way into the media channel and out of it, and the shared screen. */
export abstract class SceneRtc extends NativeSharing {
  constructor(appStore: AppStore) {
    super(appStore);
    makeObservable(this, { startOrStopSharing: actionBound });
  }

  prepareRTC(): void {
    this.mediaService.prepare();
  }

  async joinRTC(options: ChannelJoin): Promise<void> {
    try {
      await this.mediaService.join(options);
    } catch (error) {
      BizLogger.warn(GenericErrorWrapper(error).message);
      throw error;
    }
    runInAction(() => (this.joiningRTC = true));
  }

  /** Never rejects: whatever fails, the next step runs. */
  async leaveRtc(): Promise<void> {
    runInAction(() => (this.joiningRTC = false));
    // Every capture ends at once. What follows takes its time on a dead line.
    const endOfShare = orWarn(() => this.mediaService.stopScreenShare());
    await Promise.all([orWarn(() => this.closeCamera()), orWarn(() => this.closeMicrophone())]);
    await orWarn(() => this.mediaService.leave());
    await endOfShare;
    try {
      console.log('toast.leave_rtc_channel');
      this.appStore.reset();
    } catch (error) {
      console.log('toast.failed_to_leave_rtc');
      BizLogger.warn(String(GenericErrorWrapper(error)));
    }
  }

  async startOrStopSharing(): Promise<void> {
    if (this.isWeb) await (this.sharing ? this.stopWebSharing() : this.startWebSharing());
    else if (this.sharing) await this.stopNativeSharing();
    else void this.showScreenShareWindowWithItems();
  }

  /** A second click while the browser still asks for the screen would open a second dialog. */
  async startWebSharing(): Promise<void> {
    if (this.isStartingShare) return;
    this.isStartingShare = true;
    try {
      await this.shareScreen();
    } catch (cause) {
      await this.explainFailedShare(cause);
    } finally {
      this.isStartingShare = false;
    }
  }

  /** Also when the user ended the share in the browser's own control, or the channel is still taking it up. */
  async stopWebSharing(): Promise<void> {
    try {
      await this.endSharing();
    } catch (cause) {
      const { message: reason } = GenericErrorWrapper(cause);
      this.appStore.uiStore.fireToast('toast.failed_to_end_screen_sharing', { reason });
    }
  }

  private async shareScreen(): Promise<void> {
    const { mediaService, userService } = this;
    await mediaService.prepareScreenShare(CAPTURE);
    await this.ending;
    // Nothing is captured: the room was left while the user was choosing, or he has thought better of it.
    if (!mediaService.screenRenderer) return;
    try {
      await userService.startShareScreen();
      await mediaService.startScreenShare({ params: this.screenParams });
    } catch (error) {
      if (mediaService.screenRenderer) throw error;
    }
    // The user thought better of it meanwhile, which is no failure.
    if (!mediaService.screenRenderer) return this.undoShare();
    runInAction(() => {
      this._screenEduStream = userService.screenStream?.stream;
      this._screenVideoRenderer = mediaService.screenRenderer;
      this.sharing = true;
    });
  }

  private async explainFailedShare(cause: unknown): Promise<void> {
    const { uiStore } = this.appStore;
    const error = GenericErrorWrapper(cause);
    BizLogger.info('SCREEN-SHARE ERROR ', error);
    BizLogger.warn(String(error));
    if (this.mediaService.screenRenderer) {
      await this.undoShare();
      uiStore.fireToast('toast.failed_to_initiate_screen_sharing_to_remote', { reason: error.message });
    } else if (isUserRefusal(error))
      uiStore.fireToast('toast.failed_to_enable_screen_sharing_permission_denied');
    else uiStore.fireToast('toast.failed_to_enable_screen_sharing', { reason: captureFailure(error) });
  }
}
