/*
 * Gives the rest of the scene one place to read the class from. What the service says is read
 * through `record` each time it is asked for, so none of it is copied here. What concerns only
 * this page (own streams, renderers, busy flags, screen sharing) is held in MobX fields, which
 * `reset` clears when the room is left. Streams are split into screens and the rest, and the
 * lookups by user build on that split and on an index of the user list.
 */
import { action, computed, makeObservable, observable, observableRef } from 'mobx';
import { ClassState } from '../../services/enums';
import { EduRoleType, EduVideoSourceType } from '../../session-core';
import { isHostRole } from '../../session-core/enums';
import type { MediaService } from '../../session-core/media/media-service';
import type { EncoderConfig } from '../../session-core/media/options';
import type { LocalUserRenderer, RemoteUserRenderer } from '../../session-core/media/renderers';
import type { EduClassroomManager } from '../../session-core/room/classroom-manager';
import type { EduStream, EduUser } from '../../session-core/room/records';
import { AsyncMutex } from '../async-mutex';
import { IntervalHost } from '../interval-host';
import type { ClassRecord } from '../room/class-record';
import type { AppStore } from '../root/app-store';
import type { RoomInfo } from '../root/params';
import type { ShareWindowItem } from './native-sharing';

/** Small enough for a class of tiles. */
const CAMERA_ENCODING: EncoderConfig = { width: 320, height: 240, frameRate: 15 };

/**
 * `reset` lays this over the instance in one go. A new busy flag has to be added here as well as
 * to the fields and to `makeObservable`, or it would stay set after the room is left.
 */
const NOT_BUSY = {
  openingTeacherCamera: false,
  closingTeacherCamera: false,
  loadingTeacherMicrophone: false,
  openingStudentCamera: false,
  closingStudentCamera: false,
  loadingStudentMicrophone: false,
};

/** The class as the service tells it (`ClassRecord`, which the room store keeps), and the own devices. */
export abstract class SceneState extends IntervalHost {
  /**
   * The explicit `undefined` puts the property on the instance before `makeObservable` runs, for
   * MobX refuses to annotate one that isn't there. It is tracked by reference: changing something
   * inside the stream wakes no observer, assigning another stream does.
   */
  _cameraEduStream?: EduStream = undefined;
  _screenEduStream?: EduStream = undefined;
  _cameraRenderer?: LocalUserRenderer = undefined;
  _microphoneTrack?: MediaService['microphoneTrack'] = undefined;
  _screenVideoRenderer?: LocalUserRenderer = undefined;
  /** Somebody shares a screen; for a teacher, the teacher does. */
  sharing = false;
  customScreenShareWindowVisible = false;
  /**
   * Tracked by reference too, so a `push` would go unnoticed. Assign a new array, as `reset` does.
   */
  customScreenShareItems: ShareWindowItem[] = [];
  recording = false;
  /** True while the local user is in the media channel. */
  joiningRTC = false;
  /** What is being done to somebody's devices; their tiles show it. */
  openingTeacherCamera = false;
  closingTeacherCamera = false;
  loadingTeacherMicrophone = false;
  openingStudentCamera = false;
  closingStudentCamera = false;
  loadingStudentMicrophone = false;

  /** Each device follows the room's changes one at a time. None waits for the other. */
  readonly mutex = { camera: new AsyncMutex(), microphone: new AsyncMutex() };

  /**
   * `usersById` is private, so it has to be named as a type argument before it may be annotated.
   * Getters that aren't listed, such as `userList`, still let an observer track what they read;
   * they are only worked out again at each call. Subclasses annotate their own members after
   * `super`.
   */
  constructor(readonly appStore: AppStore) {
    super();
    makeObservable<this, 'usersById'>(this, {
      usersById: computed,
      _cameraEduStream: observableRef,
      _screenEduStream: observableRef,
      _cameraRenderer: observableRef,
      _microphoneTrack: observableRef,
      _screenVideoRenderer: observableRef,
      sharing: observable,
      customScreenShareWindowVisible: observable,
      customScreenShareItems: observableRef,
      recording: observable,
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

  get userList(): EduUser[] {
    return this.record.userList;
  }

  get classState(): ClassState {
    return this.record.classState;
  }

  /** In ms. */
  get startTime(): number {
    return this.record.startTime;
  }

  /** Whether students may chat. */
  get canChatting(): boolean {
    return this.record.canChatting;
  }

  get recordState(): boolean {
    return this.record.isRecorded;
  }

  /** With screens. */
  get _streamList(): EduStream[] {
    return this.record.streams;
  }

  /**
   * Lets through whatever isn't a screen, which may be more than cameras; `getStreamBy` narrows it
   * down further.
   */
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

  get _roomManager(): EduClassroomManager | undefined {
    return this.record.manager;
  }

  get roomManager(): EduClassroomManager | undefined {
    return this._roomManager;
  }

  get roomInfo(): RoomInfo {
    return this.appStore.roomInfo;
  }

  /**
   * The same object as `roomInfo`, which also carries the local user's name and role.
   */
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
    return isHostRole(this.roomInfo.userRole);
  }

  /**
   * What the service says. The `recording` field is separate and isn't consulted here.
   */
  get isRecording(): boolean {
    return this.recordState;
  }

  /**
   * With several teachers the first in the list counts. With none the id is empty, so callers must
   * be ready for `getUserBy` to find nobody.
   */
  get teacherUuid(): string {
    return this.userList.find(({ role }) => role === EduRoleType.teacher)?.userUuid ?? '';
  }

  /** For the room store, which has the list from the service. */
  updateStreamList(streams: EduStream[]): void {
    this.record.updateStreamList(streams);
  }

  /**
   * Undefined for an id that isn't in the user list, which can also happen to the owner of a
   * listed stream.
   */
  getUserBy(userUuid: string): EduUser | undefined {
    return this.usersById.get(userUuid);
  }

  /** The user's camera, for screens have streams of their own. */
  getStreamBy(userUuid: string): EduStream | undefined {
    return this.streamList.find(
      ({ userInfo, videoSourceType }) =>
        userInfo.userUuid === userUuid && videoSourceType === EduVideoSourceType.camera,
    );
  }

  /**
   * Goes by the owner, so the user's own screen is local as well as the camera.
   */
  isLocalStream({ userInfo }: EduStream): boolean {
    return userInfo.userUuid === this.userUuid;
  }

  /**
   * Lets go of the reference only; nothing is stopped here. While the own stream still has video,
   * the own tile falls back to "loading".
   */
  resetCameraTrack(): void {
    this._cameraRenderer = undefined;
  }

  resetMicrophoneTrack(): void {
    this._microphoneTrack = undefined;
  }

  /** The room was left. */
  reset(): void {
    // The media service clears its own state; the lines below clear only what this object holds.
    // As the whole method is an action, observers run after the last line and never see a
    // half-cleared scene.
    this.mediaService.reset();
    Object.assign(this, NOT_BUSY);
    this.customScreenShareWindowVisible = this.sharing = this.recording = false;
    this.joiningRTC = false;
    this._microphoneTrack = this._cameraRenderer = this._screenVideoRenderer = undefined;
    this._cameraEduStream = this._screenEduStream = undefined;
    this.customScreenShareItems = [];
  }

  /** A hall has a thousand, and each of its tiles and rows asks for its own. */
  private get usersById(): Map<string, EduUser> {
    // If an id is listed twice, the later entry wins. MobX keeps the map only while something
    // observes it: read outside a reaction, it is built anew each time.
    return new Map(this.userList.map((user) => [user.userUuid, user]));
  }

  /**
   * Fetched from the room store at each read, so the getters follow if the store puts another
   * record in place. `Readonly` forbids assigning its properties from here; changes go through its
   * methods, as in `updateStreamList`.
   */
  private get record(): Readonly<ClassRecord> {
    return this.appStore.roomStore.record;
  }
}
