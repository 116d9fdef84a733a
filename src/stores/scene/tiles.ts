/*
 * Turns users, streams and media figures into the `StreamInfo` that a tile draws. A tile starts
 * from the empty one and is overlaid with what is sent, with the user's rights and, last, with the
 * placeholder that covers the video or lets it show. That placeholder comes from a chain of checks
 * whose order matters, since the first that applies wins. Nothing is stored here: the input lies
 * in the parent classes and in the media, room, board and UI stores, and MobX works the tiles out
 * again when it changes.
 */
import { computed, makeObservable } from 'mobx';
import { ClassState, LocalVideoStreamState } from '../../services/enums';
import { EduRoleType, EduRoleTypeEnum, EduRoomType } from '../../session-core';
import type { RemoteUserRenderer } from '../../session-core/media/renderers';
import type { EduStream, EduUser } from '../../session-core/room/records';
import type { AppStore } from '../root/app-store';
import { SceneSending } from './sending';
import type { PlaceHolderProps, SceneVideoConfig, StreamInfo } from './stream-info';
import { fixNativeVolume, fixWebVolume } from './volume';

/** Reports without a picture after which a tile says that the camera doesn't work. */
const FROZEN_REPORTS = 3;

/** Nothing comes from the sender's page: its line is cut, or the computer sleeps. */
const LINE_DOWN = 6;

const LOADING: PlaceHolderProps = { holderState: 'loading', text: 'placeholder.loading' };
const MUTED: PlaceHolderProps = { holderState: 'muted', text: 'placeholder.closedCamera' };
/**
 * For a camera known to fail or to be missing: the own one, or somebody else's whose page has said
 * so.
 */
const BROKEN: PlaceHolderProps = { holderState: 'broken', text: 'placeholder.noAvailableCamera' };
/** Of somebody else: his camera may be all right, and the way from it slow. */
const NO_PICTURE: PlaceHolderProps = { holderState: 'broken', text: 'placeholder.no_picture' };
const STOPPED: PlaceHolderProps = { holderState: 'stopped', text: 'placeholder.picture_stopped' };
const PICTURE: PlaceHolderProps = { holderState: 'none', text: '' };

/**
 * Somebody in the audience gets a tile like a student. The own tile in `studentStreams` is
 * stricter and asks for the student role alone.
 */
const STUDENTS: string[] = [EduRoleType.student, EduRoleType.audience];

/** What holds for a tile until something else is known. */
const EMPTY_TILE = {
  local: false,
  userUuid: '',
  streamUuid: '',
  video: false,
  audio: false,
  hideControl: true,
  micVolume: 0,
  stars: 0,
  whiteboardGranted: false,
};

/**
 * Renames `text` to the field a tile has, so that the result can be spread into it. `EMPTY_TILE`
 * leaves both fields out, so the type checker complains of a tile made without a holder.
 */
const holder = ({ holderState, text: placeHolderText }: PlaceHolderProps) => ({
  holderState,
  placeHolderText,
});

/** What each tile of the class shows. Every tile is made here, of `ownTile` or `tileOf`. */
export abstract class SceneTiles extends SceneSending {
  /**
   * `ownTile` and `tileOf` aren't computed values, so each reader gets a fresh object. What they
   * read is tracked all the same.
   */
  constructor(appStore: AppStore) {
    super(appStore);
    makeObservable(this, {
      localVolume: computed,
      teacherStream: computed,
      studentStreams: computed,
      screenShareStream: computed,
      defaultTeacherPlaceholder: computed,
      defaultStudentPlaceholder: computed,
      sceneVideoConfig: computed,
    });
  }

  get teacherStream(): StreamInfo {
    // Placed after the spread, this overrides the board store's answer: a teacher's tile shows the
    // whiteboard as granted in any case.
    if (this.hasTeacherTile) return { ...this.ownTile, whiteboardGranted: true };
    const teacher = this.getUserBy(this.teacherUuid);
    // A teacher who is in the room but has no camera stream gets the placeholder too, under the
    // general name and not his own.
    if (!teacher || !this.getStreamBy(teacher.userUuid))
      return { ...EMPTY_TILE, account: 'teacher', ...holder(this.defaultTeacherPlaceholder) };
    return { ...this.tileOf(teacher, 'teacher'), whiteboardGranted: true };
  }

  get studentStreams(): StreamInfo[] {
    // Goes through streams, not users: a student without a stream has no tile, and a stream whose
    // owner isn't in the user list is skipped. With streams of the teacher, student A, listener B
    // and the local student, this gives A and B, and the own tile is put in front below.
    const others = this.streamList.flatMap((stream) => {
      const owner = this.getUserBy(stream.userInfo.userUuid);
      const isShown = owner && STUDENTS.includes(owner.role) && !this.isLocalStream(stream);
      return isShown ? [this.tileOf(owner, 'student')] : [];
    });
    const isOwnShown = this.cameraEduStream && this.localUser.userRole === EduRoleTypeEnum.student;
    const tiles = isOwnShown ? [this.ownTile, ...others] : others;
    // The list is never empty; a lone placeholder stands in for absent students.
    return tiles.length ? tiles : [this.defaultStudentTile];
  }

  /** Only the teacher's screen is shown. */
  get screenShareStream(): StreamInfo | undefined {
    const { screenEduStream: own, teacherUuid } = this;
    // The own screen comes first. The search leaves out local streams, so an own screen that the
    // room still lists after this page has dropped it isn't shown back to its sender.
    const stream =
      own ??
      this.screenShareStreamList.find(
        (each) => each.userInfo.userUuid === teacherUuid && !this.isLocalStream(each),
      );
    if (!stream) return undefined;
    const renderer = own ? this.screenVideoRenderer : this.rendererOf(stream);
    return {
      ...EMPTY_TILE,
      ...this.sentBy(stream),
      local: Boolean(own),
      account: '',
      renderer,
      hideControl: false,
      ...holder(own ? PICTURE : this.pictureOf(stream)),
    };
  }

  /** The tools that tiles offer in this kind of room. */
  get sceneVideoConfig(): SceneVideoConfig {
    // A big class gets false, true and true for `hideOffPodium`, `hideOffAllPodium` and
    // `hideBoardGranted`; a middle class gets false for all three; other rooms get true, true and
    // false.
    const { sceneType, isHost } = this;
    const isBig = sceneType === EduRoomType.SceneTypeBigClass;
    const isMiddle = sceneType === EduRoomType.SceneTypeMiddleClass;
    return {
      hideOffPodium: !isMiddle && !isBig,
      hideOffAllPodium: !isMiddle,
      hideBoardGranted: isBig,
      isHost,
    };
  }

  /**
   * Once the class is past `beforeStart` the text is "left", even for a teacher who never came.
   * Students are treated alike.
   */
  get defaultTeacherPlaceholder(): PlaceHolderProps {
    if (this.isEntering) return LOADING;
    const isBefore = this.classState === ClassState.beforeStart;
    return {
      holderState: 'noEnter',
      text: isBefore ? 'placeholder.teacher_noEnter' : 'placeholder.teacher_Left',
    };
  }

  get defaultStudentPlaceholder(): PlaceHolderProps {
    if (this.isEntering) return LOADING;
    return this.classState === ClassState.beforeStart
      ? { holderState: 'noEnter', text: 'placeholder.student_noEnter' }
      : { holderState: 'noEnter', text: 'placeholder.student_Left' };
  }

  /** The own voice, for the own tile. */
  get localVolume(): number {
    // The desktop shell's own level is looked up under 0, with or without a stream. In a browser
    // it is under the stream's id, and without a stream the volume is 0.
    const streamUuid = this.cameraEduStream?.streamUuid;
    if (this.isDesktopShell) return this.getFixAudioVolume(0);
    return streamUuid ? this.getFixAudioVolume(streamUuid) : 0;
  }

  /** The number is -1 for a user without a stream. */
  getFixAudioVolume(streamUuid: number | string): number {
    // Levels are keyed by number while records carry ids as strings, so "123" has to become 123
    // first. Somebody with no entry counts as silent.
    const level = this.appStore.mediaStore.speakers.get(Number(streamUuid)) ?? 0;
    return this.isDesktopShell ? fixNativeVolume(level) : fixWebVolume(level);
  }

  /**
   * Inside the method the bare name means the imported function, so this doesn't call itself.
   */
  fixNativeVolume(level: number): number {
    return fixNativeVolume(level);
  }

  fixWebVolume(level: number): number {
    return fixWebVolume(level);
  }

  /** Students have controls on their own tile only. */
  hideControl(userUuid: string): boolean {
    return !this.isHost && userUuid !== this.userUuid;
  }

  /**
   * Keyed by the id as a string, unlike the speakers' levels. Undefined until figures have come
   * in.
   */
  getRemoteVideoStatsBy(streamUuid: string) {
    return this.appStore.mediaStore.remoteVideoStats.get(streamUuid);
  }

  getLocalPlaceHolderProps(): PlaceHolderProps {
    const { cameraEduStream: stream } = this;
    // Switching comes before the other checks, so the tile doesn't flicker between "muted" and a
    // picture while the camera starts or stops.
    if (!stream || this.openingCamera || this.closingCamera) return LOADING;
    // Reads the record as it stands and not `asSent`, so a camera that is wanted but missing isn't
    // passed off as switched off.
    if (!stream.hasVideo) return MUTED;
    // Asked before the renderer is: a camera that failed may have none, and its tile would then go
    // on loading.
    if (!this.queryVideoFrameIsNotFrozen(stream.streamUuid)) return BROKEN;
    return this.cameraRenderer ? PICTURE : LOADING;
  }

  getRemotePlaceHolderProps(userUuid: string, role: 'teacher' | 'student'): PlaceHolderProps {
    const stream = this.getStreamBy(userUuid);
    if (!stream) return role === 'student' ? this.defaultStudentPlaceholder : this.defaultTeacherPlaceholder;
    // A camera that was off from the start never brings figures, nor does one that is missing.
    if (!stream.hasVideo) return MUTED;
    if (this.isMissing(userUuid, 'camera')) return BROKEN;
    return this.pictureOf(stream);
  }

  queryVideoFrameIsNotFrozen(streamUuid: string): boolean {
    const { mediaStore } = this.appStore;
    // Without an own stream the right side is NaN, which equals nothing, so each id is then
    // treated as somebody else's. For others the count alone decides: 2 passes, 3 is frozen, and
    // no figures count as 0.
    if (Number(streamUuid) !== Number(this.cameraEduStream?.streamUuid))
      return (this.getRemoteVideoStatsBy(streamUuid)?.freezeCount ?? 0) < FROZEN_REPORTS;
    if (mediaStore.localVideoState === LocalVideoStreamState.LOCAL_VIDEO_STREAM_STATE_FAILED) return false;
    // Its count is never lowered, so a camera that was slow to start would stay "broken" for good.
    const { freezeCount = 0, renderFrameRate = 0 } = mediaStore.localVideoFigures;
    // With a count of 5, 15 frames a second pass and 0 frames don't. With a count of 2 even 0
    // frames pass, which leaves a camera time to start.
    return renderFrameRate > 0 || freezeCount < FROZEN_REPORTS;
  }

  get ownTile(): StreamInfo {
    const { cameraEduStream: stream, localUser, userUuid } = this;
    return {
      ...EMPTY_TILE,
      ...(stream && this.sentBy(stream)),
      ...this.rightsOf(userUuid),
      local: true,
      account: localUser.userName,
      userUuid,
      renderer: this.cameraRenderer,
      micVolume: this.localVolume,
      ...holder(this.getLocalPlaceHolderProps()),
    };
  }

  /** Somebody else's, whether he sends already or not. */
  tileOf(
    { userUuid, userName }: Pick<EduUser, 'userUuid' | 'userName'>,
    role: 'teacher' | 'student',
  ): StreamInfo {
    // May be undefined. Spreading that adds nothing, so the empty tile's values stay, the renderer
    // is undefined and the holder says that the person is absent or loading.
    const stream = this.getStreamBy(userUuid);
    return {
      ...EMPTY_TILE,
      ...(stream && this.sentBy(stream)),
      ...this.rightsOf(userUuid),
      account: userName,
      userUuid,
      renderer: stream && this.rendererOf(stream),
      micVolume: this.getFixAudioVolume(stream?.streamUuid ?? -1),
      ...holder(this.getRemotePlaceHolderProps(userUuid, role)),
    };
  }

  /**
   * Goes by the local user's role. Whoever isn't the teacher, whatever the role, uses the
   * student's flags.
   */
  get openingCamera(): boolean {
    return this.hasTeacherTile ? this.openingTeacherCamera : this.openingStudentCamera;
  }

  get closingCamera(): boolean {
    return this.hasTeacherTile ? this.closingTeacherCamera : this.closingStudentCamera;
  }

  get loadingMicrophone(): boolean {
    return this.hasTeacherTile ? this.loadingTeacherMicrophone : this.loadingStudentMicrophone;
  }

  private get hasTeacherTile(): boolean {
    return this.localUser.userRole === EduRoleTypeEnum.teacher;
  }

  /** Nobody can be called absent yet. */
  private get isEntering(): boolean {
    const { uiStore, roomStore } = this.appStore;
    return uiStore.loading || roomStore.stage === 'entering';
  }

  private get defaultStudentTile(): StreamInfo {
    return {
      ...EMPTY_TILE,
      account: 'student',
      defaultStream: true,
      ...holder(this.defaultStudentPlaceholder),
    };
  }

  private rightsOf(userUuid: string) {
    const whiteboardGranted = this.appStore.boardStore.checkUserPermission(userUuid);
    return { whiteboardGranted, hideControl: this.hideControl(userUuid) };
  }

  /** Some messages carry numbers where others carry booleans. */
  private sentBy(stream: EduStream) {
    // `asSent` comes first, so a 1 in the record still turns false when the owner lacks the
    // device; otherwise 1 becomes true and 0 false.
    const { streamUuid, hasVideo, hasAudio, userInfo } = this.asSent(stream);
    const [video, audio] = [Boolean(hasVideo), Boolean(hasAudio)];
    return { userUuid: userInfo.userUuid, streamUuid, video, audio };
  }

  /** Of somebody else's camera or screen. */
  private pictureOf(stream: EduStream): PlaceHolderProps {
    const figures = this.getRemoteVideoStatsBy(stream.streamUuid);
    if (!figures || !this.rendererOf(stream)) return LOADING;
    // Both are needed: while frames still arrive, a bad line is no reason to call the picture
    // stopped. It has to come before the freeze check: quality 6, 0 frames and a count of 4 give
    // "stopped", where the next line would blame the camera.
    if (figures.uplinkNetworkQuality === LINE_DOWN && !figures.renderFrameRate) return STOPPED;
    return this.queryVideoFrameIsNotFrozen(stream.streamUuid) ? PICTURE : NO_PICTURE;
  }

  /**
   * Renderers carry numeric ids, hence the conversion. Undefined until one exists for this stream,
   * which `pictureOf` shows as loading.
   */
  private rendererOf({ streamUuid }: EduStream): RemoteUserRenderer | undefined {
    return this.remoteUsersRenderer.find(({ uid }) => uid === Number(streamUuid));
  }
}
