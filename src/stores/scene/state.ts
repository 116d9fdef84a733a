import { action, computed, makeObservable, observable, observableRef } from 'mobx';
import { ClassState } from '../../services/enums';
import { EduRoleType, EduRoleTypeEnum, EduVideoSourceType } from '../../session-core';
import type { MediaService } from '../../session-core/media/media-service';
import type { EncoderConfig } from '../../session-core/media/options';
import type { LocalUserRenderer, RemoteUserRenderer } from '../../session-core/media/renderers';
import type { EduClassroomManager } from '../../session-core/room/classroom-manager';
import type { EduStream, EduUser } from '../../session-core/room/records';
import { AsyncMutex } from '../async-mutex';
import { IntervalHost } from '../interval-host';
import type { AppStore } from '../root/app-store';
import type { RoomInfo } from '../root/params';
import type { ShareWindowItem } from './native-sharing';

/** Small enough for a class of tiles. */
const CAMERA_ENCODING: EncoderConfig = { width: 320, height: 240, frameRate: 15 };

const NOT_BUSY = {
  openingTeacherCamera: false,
  closingTeacherCamera: false,
  loadingTeacherMicrophone: false,
  openingStudentCamera: false,
  closingStudentCamera: false,
  loadingStudentMicrophone: false,
};

/**
 * Who is in the class and what they send, as the service says it, and the own devices. The room store
 * writes what the service knows; the tiles read it.
 */
export abstract class SceneState extends IntervalHost {
  userList: EduUser[] = [];
  _streamList: EduStream[] = [];
  _cameraEduStream?: EduStream = undefined;
  _screenEduStream?: EduStream = undefined;
  _cameraRenderer?: LocalUserRenderer = undefined;
  _microphoneTrack?: MediaService['microphoneTrack'] = undefined;
  _screenVideoRenderer?: LocalUserRenderer = undefined;
  /** Somebody shares a screen; for a teacher, the teacher does. */
  sharing = false;
  customScreenShareWindowVisible = false;
  customScreenShareItems: ShareWindowItem[] = [];
  classState: ClassState = ClassState.beforeStart;
  recordState = false;
  recording = false;
  /** Whether students may chat. */
  canChatting = true;
  /** True while the local user is in the media channel. */
  joiningRTC = false;
  /** What is being done to somebody's devices; their tiles show it. */
  openingTeacherCamera = false;
  closingTeacherCamera = false;
  loadingTeacherMicrophone = false;
  openingStudentCamera = false;
  closingStudentCamera = false;
  loadingStudentMicrophone = false;

  _roomManager?: EduClassroomManager;
  /** Each device follows the room's changes one at a time. None waits for the other. */
  readonly mutex = { camera: new AsyncMutex(), microphone: new AsyncMutex() };
  /** In ms. */
  startTime = 0;

  constructor(readonly appStore: AppStore) {
    super();
    makeObservable(this, {
      userList: observableRef,
      _streamList: observableRef,
      _cameraEduStream: observableRef,
      _screenEduStream: observableRef,
      _cameraRenderer: observableRef,
      _microphoneTrack: observableRef,
      _screenVideoRenderer: observableRef,
      sharing: observable,
      customScreenShareWindowVisible: observable,
      customScreenShareItems: observableRef,
      classState: observable,
      recordState: observable,
      recording: observable,
      canChatting: observable,
      joiningRTC: observable,
      openingTeacherCamera: observable,
      closingTeacherCamera: observable,
      loadingTeacherMicrophone: observable,
      openingStudentCamera: observable,
      closingStudentCamera: observable,
      loadingStudentMicrophone: observable,
      streamList: computed,
      screenShareStreamList: computed,
      teacherUuid: computed,
      updateStreamList: action,
      resetCameraTrack: action,
      resetMicrophoneTrack: action,
      reset: action,
    });
  }

  get mediaService(): MediaService {
    return this.appStore.eduManager.mediaService;
  }

  get isWeb(): boolean {
    return this.mediaService.isWeb;
  }

  get isDesktopShell(): boolean {
    return this.mediaService.isDesktopShell;
  }

  get videoEncoderConfiguration(): EncoderConfig {
    return CAMERA_ENCODING;
  }

  /** Without screens. */
  get streamList(): EduStream[] {
    return this._streamList.filter(({ videoSourceType }) => videoSourceType !== EduVideoSourceType.screen);
  }

  get screenShareStreamList(): EduStream[] {
    return this._streamList.filter(({ videoSourceType }) => videoSourceType === EduVideoSourceType.screen);
  }

  get cameraEduStream(): EduStream | undefined {
    return this._cameraEduStream;
  }

  get screenEduStream(): EduStream | undefined {
    return this._screenEduStream;
  }

  get cameraRenderer(): LocalUserRenderer | undefined {
    return this._cameraRenderer;
  }

  get screenVideoRenderer(): LocalUserRenderer | undefined {
    return this._screenVideoRenderer;
  }

  get remoteUsersRenderer(): RemoteUserRenderer[] {
    return this.appStore.mediaStore.remoteUsersRenderer;
  }

  get roomManager(): EduClassroomManager | undefined {
    return this._roomManager;
  }

  get roomInfo(): RoomInfo {
    return this.appStore.roomInfo;
  }

  get localUser(): RoomInfo {
    return this.appStore.roomInfo;
  }

  get roomUuid(): string {
    return this.roomInfo.roomUuid;
  }

  get userUuid(): string {
    return this.appStore.userUuid;
  }

  get sceneType(): number {
    return this.roomInfo.roomType;
  }

  get isHost(): boolean {
    const { userRole } = this.roomInfo;
    return userRole === EduRoleTypeEnum.teacher || userRole === EduRoleTypeEnum.assistant;
  }

  get isRecording(): boolean {
    return this.recordState;
  }

  get teacherUuid(): string {
    return this.userList.find(({ role }) => role === EduRoleType.teacher)?.userUuid ?? '';
  }

  updateStreamList(streams: EduStream[]): void {
    this._streamList = streams;
  }

  getUserBy(userUuid: string): EduUser | undefined {
    return this.userList.find((user) => user.userUuid === userUuid);
  }

  /** The user's camera, for screens have streams of their own. */
  getStreamBy(userUuid: string): EduStream | undefined {
    return this.streamList.find(
      ({ userInfo, videoSourceType }) =>
        userInfo.userUuid === userUuid && videoSourceType === EduVideoSourceType.camera,
    );
  }

  isLocalStream({ userInfo }: EduStream): boolean {
    return userInfo.userUuid === this.userUuid;
  }

  resetCameraTrack(): void {
    this._cameraRenderer = undefined;
  }

  resetMicrophoneTrack(): void {
    this._microphoneTrack = undefined;
  }

  /** The room was left. */
  reset(): void {
    this.mediaService.reset();
    Object.assign(this, NOT_BUSY);
    this.customScreenShareWindowVisible = this.sharing = this.recordState = this.recording = false;
    this.joiningRTC = false;
    this._microphoneTrack = this._cameraRenderer = this._screenVideoRenderer = undefined;
    this._cameraEduStream = this._screenEduStream = this._roomManager = undefined;
    this.customScreenShareItems = [];
    this.userList = [];
    this._streamList = [];
    this.classState = ClassState.beforeStart;
    this.startTime = 0;
    this.canChatting = true;
  }
}
