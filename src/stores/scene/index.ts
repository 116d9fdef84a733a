import { actionBound, makeObservable, runInAction } from 'mobx';
import { BizLogger } from '../../services/biz-logger';
import { eduSDKApi } from '../../services/edu-sdk-api';
import { ClassState } from '../../services/enums';
import { GenericErrorWrapper } from '../../session-core';
import type { EduStream } from '../../session-core/room/records';
import type { AppStore } from '../root/app-store';
import { orExplain } from '../ui/error-toast';
import { allOf } from '../wait';
import type { Device } from './device-error';
import { SceneRtc } from './rtc';

/** `cmd` and actions of the request to switch a device on. */
const UNMUTE_REQUEST = 10;
const UNMUTE_ACTION = { audio: 0, video: 1 };

/** Ms. By then the owner's page has tried the device, and told what came of it. */
const OWNER_PATIENCE = 5000;
const OWNER_INTERVAL = 200;
/** Ms. A headset without a cable takes that long to open. */
const SLOW_DEVICE = 2000;

/**
 * One class as it is seen, heard and led. What is changed here shows when the service tells everybody.
 * It is one class cut into files; each link extends the one above it.
 *
 *     IntervalHost   ../interval-host   periodic timers by name
 *     SceneState     state.ts           users, streams and the state of the class
 *     SceneSending   sending.ts         what people really send, where a device may be missing
 *     SceneTiles     tiles.ts           what each video tile shows
 *     SceneWork      work.ts            what is being done to somebody's devices
 *     SceneDevices   devices.ts         the own camera and microphone; holds their wishes
 *     NativeSharing  native-sharing.ts  sharing a window in the desktop shell
 *     SceneRtc       rtc.ts             into the media channel and out of it; sharing in a page
 *     SceneStore     here               start and stop, recording, muting, taking off the podium
 */
export class SceneStore extends SceneRtc {
  constructor(appStore: AppStore) {
    super(appStore);
    makeObservable(this, {
      startClass: actionBound,
      stopClass: actionBound,
      startRecording: actionBound,
      stopRecording: actionBound,
      muteChat: actionBound,
      unmuteChat: actionBound,
      muteVideo: actionBound,
      unmuteVideo: actionBound,
      muteAudio: actionBound,
      unmuteAudio: actionBound,
      revokeCoVideo: actionBound,
      revokeAllCoVideo: actionBound,
    });
  }

  async startClass(): Promise<void> {
    const { uiStore } = this.appStore;
    try {
      await eduSDKApi.updateClassState({ roomUuid: this.roomUuid, state: ClassState.start });
      uiStore.fireToast('toast.course_started_successfully');
    } catch (error) {
      BizLogger.info(GenericErrorWrapper(error).message);
      uiStore.fireToast('toast.setting_start_failed');
    }
  }

  async stopClass(): Promise<void> {
    const { uiStore } = this.appStore;
    try {
      await eduSDKApi.updateClassState({ roomUuid: this.roomUuid, state: ClassState.end });
      uiStore.fireToast('toast.the_course_ends_successfully');
    } catch (error) {
      BizLogger.info(GenericErrorWrapper(error).message);
      uiStore.fireToast('toast.setting_ended_failed');
    }
  }

  async startRecording(): Promise<void> {
    const { uiStore, params } = this.appStore;
    const { recordUrl: url } = params.config;
    try {
      await eduSDKApi.updateRecordingState({ roomUuid: this.roomUuid, state: 1, url });
      uiStore.fireToast('toast.start_recording_successfully');
    } catch (error) {
      uiStore.fireToast('toast.start_recording_failed', { reason: GenericErrorWrapper(error).message });
    }
  }

  async stopRecording(): Promise<void> {
    const { uiStore } = this.appStore;
    try {
      await eduSDKApi.updateRecordingState({ roomUuid: this.roomUuid, state: 0 });
      uiStore.fireToast('toast.successfully_ended_recording');
    } catch (error) {
      uiStore.fireToast('toast.failed_to_end_recording', { reason: String(GenericErrorWrapper(error)) });
    }
  }

  async startOrStopRecording(): Promise<void> {
    if (this.recording) return;
    runInAction(() => (this.recording = true));
    try {
      await (this.isRecording ? this.stopRecording() : this.startRecording());
    } finally {
      runInAction(() => (this.recording = false));
    }
  }

  async muteChat(): Promise<void> {
    await this.allowChat(false);
  }

  async unmuteChat(): Promise<void> {
    await this.allowChat(true);
  }

  async muteVideo(userUuid: string): Promise<void> {
    const stream = this.deviceOf(userUuid, 'muteVideo');
    if (!stream) return;
    if (this.isLocalStream(stream))
      return this.loggingLock('muteLocalCamera', 'cameraLock', () => this.muteLocalCamera());
    const request = () => this.userService.remoteStopStudentCamera(stream);
    await this.whileBusy('closingCamera', () => this.switchVideo(userUuid, false, request), userUuid);
  }

  async unmuteVideo(userUuid: string): Promise<void> {
    const stream = this.deviceOf(userUuid, 'unmuteVideo');
    if (!stream) return;
    if (this.isLocalStream(stream))
      return this.loggingLock('unmuteLocalCamera', 'cameraLock', () => this.unmuteLocalCamera());
    // The desktop engine stops receiving on its own, and has to be told to begin again.
    if (this.isDesktopShell) await this.mediaService.muteRemoteVideo(Number(stream.streamUuid), false);
    const request = () => this.userService.remoteStartStudentCamera(stream);
    await this.whileBusy('openingCamera', () => this.switchVideo(userUuid, true, request), userUuid);
    void this.tellIfMissing(userUuid, 'camera');
  }

  async muteAudio(userUuid: string): Promise<void> {
    const stream = this.deviceOf(userUuid, 'muteAudio');
    if (!stream) return;
    if (this.isLocalStream(stream))
      return this.loggingLock('muteLocalAudio', 'microphoneLock', () => this.muteLocalMicrophone());
    const request = () => this.userService.remoteStopStudentMicrophone(stream);
    await this.whileBusy('loadingMicrophone', request, userUuid);
  }

  async unmuteAudio(userUuid: string): Promise<void> {
    const stream = this.deviceOf(userUuid, 'unmuteAudio');
    if (!stream) return;
    if (this.isLocalStream(stream)) return this.unmuteLocalMicrophone();
    if (this.isDesktopShell) await this.mediaService.muteRemoteAudio(Number(stream.streamUuid), false);
    const request = () => this.userService.remoteStartStudentMicrophone(stream);
    await this.whileBusy('loadingMicrophone', request, userUuid);
    void this.tellIfMissing(userUuid, 'microphone');
  }

  /** Takes the student off the podium. Like the next, it resolves after a failure, which becomes a toast. */
  async revokeCoVideo(toUserUuid: string): Promise<void> {
    await this.attempt(eduSDKApi.revokeCoVideo({ roomUuid: this.roomUuid, toUserUuid }));
  }

  async revokeAllCoVideo(): Promise<void> {
    await this.attempt(eduSDKApi.revokeAllCoVideo({ roomUuid: this.roomUuid }));
  }

  async closeStream(userUuid: string, isLocal: boolean): Promise<void> {
    BizLogger.info('closeStream', userUuid, isLocal);
    await (isLocal ? this.closeOwnStream(userUuid) : this.closeStudentStream(userUuid));
  }

  async sendUnmuteApply(kind: string, userUuid: string): Promise<void> {
    const { userUuid: uuid, userRole: role, userName: name, roomUuid, roomName } = this.roomInfo;
    const payload = {
      action: kind === 'video' ? UNMUTE_ACTION.video : UNMUTE_ACTION.audio,
      fromUser: { uuid, role, name },
      fromRoom: { uuid: roomUuid, name: roomName },
    };
    await this.userService.sendUserChatMessage(JSON.stringify({ cmd: UNMUTE_REQUEST, payload }), {
      userUuid,
    });
  }

  private deviceOf(userUuid: string, operation: string): EduStream | undefined {
    const stream = this.getStreamBy(userUuid);
    if (stream) BizLogger.info(operation, userUuid, this.isLocalStream(stream));
    else BizLogger.info('stream not found');
    return stream;
  }

  /** A held lock refuses the step without a failure, so the log is where that shows. */
  private async loggingLock(
    name: string,
    lock: 'cameraLock' | 'microphoneLock',
    step: () => Promise<void>,
  ): Promise<void> {
    BizLogger.info(`before ${name}`, this[lock]);
    await step();
    BizLogger.info(`after ${name}`, this[lock]);
  }

  /** A stream that went away meanwhile shows nothing either. */
  private async switchVideo(userUuid: string, isOn: boolean, request: () => Promise<unknown>): Promise<void> {
    const isSo = (): boolean => Boolean(this.getStreamBy(userUuid)?.hasVideo) === isOn;
    await Promise.all([request(), this.untilService(isSo)]);
  }

  /** Whoever has switched it on for somebody reads why nothing comes. */
  private async tellIfMissing(userUuid: string, device: Device): Promise<void> {
    const isMissing = () => this.isMissing(userUuid, device);
    await this.waitFor(isMissing, OWNER_PATIENCE, OWNER_INTERVAL);
    // Or is it only slow?
    await this.waitFor(() => !isMissing(), SLOW_DEVICE, OWNER_INTERVAL);
    const reason = this.getUserBy(userUuid)?.userName;
    if (reason && isMissing()) this.appStore.uiStore.fireToast(`toast.student_${device}_missing`, { reason });
  }

  private async allowChat(allowed: boolean): Promise<void> {
    const request = eduSDKApi.muteChat({ roomUuid: this.roomUuid, muteChat: allowed ? 0 : 1 });
    await orExplain(this.appStore.uiStore, request);
    runInAction(() => (this.appStore.roomStore.record.canChatting = allowed));
  }

  private async attempt(request: Promise<unknown>): Promise<void> {
    await orExplain(this.appStore.uiStore, request).catch(() => {});
  }

  /** Dark and silent at once, however long the service takes. */
  private async closeOwnStream(userUuid: string): Promise<void> {
    const { cameraEduStream, mediaService } = this;
    if (!cameraEduStream) return;
    const removal = this.userService.unpublishStream(cameraEduStream);
    if (userUuid !== this.userUuid) return removal;
    await allOf(this.closeCamera(), this.closeMicrophone(), mediaService.unpublish(), removal);
    runInAction(() => (this._cameraEduStream = undefined));
  }

  private async closeStudentStream(userUuid: string): Promise<void> {
    const owner = this.getUserBy(userUuid);
    const stream = this.streamList.find(({ userInfo }) => userInfo.userUuid === userUuid);
    if (!owner || !stream) return;
    await this.userService.teacherCloseStream(owner);
    await this.userService.remoteCloseStudentStream(stream);
  }
}
