// Now, not when the whiteboard comes: by then all stores have observables.
import '../../base/own-mobx';
import { actionBound, makeObservable, observableRef, reaction, runInAction } from 'mobx';
import { BizLogger } from '../../services/biz-logger';
import { reportService } from '../../services/report-service';
import { EduRoleTypeEnum, GenericErrorWrapper } from '../../session-core';
import {
  ApplianceNames,
  RoomPhase,
  ViewMode,
  type GlobalState,
  type JoinRoomOptions,
  type RoomStateRecord,
} from '../../whiteboard/types';
import type { AppStore } from '../root/app-store';
import type { BoardClient } from './board-client';
import { BoardCourseware } from './courseware';
import { CursorTool } from './cursor-tool';
import { type BoardAccess, FIRST_COLOR, JOINING, leftWhileJoining, withoutToken } from './join-options';

const usersOf = ({ grantUsers }: GlobalState): string[] =>
  Array.isArray(grantUsers) ? (grantUsers as string[]) : [];

/**
 * The classroom's whiteboard, from the check-in to the end of the class.
 * It is one class cut into files; each link extends the one above it.
 *
 *     ZoomRuleController  zoom-rule.ts    the steps of the zoom buttons
 *     BoardState          board-state.ts  what the screens read; holds the `BoardClient`
 *     BoardPages          pages.ts        turning pages, zoom and full screen
 *     BoardTools          tools.ts        what the toolbar does
 *     BoardCourseware     courseware.ts   files and tabs; holds `CoursewareDownloads`, `CoursewareUpload`
 *     BoardStore          here            join and leave, who may write, whose view is shown
 *
 * Its life:
 *
 *     init ─▶ online ─▶ ready ─▶ leave
 *               └─ the service ends the room: online is false, the picture stays
 */
export class BoardStore extends BoardCourseware {
  resizeObserver?: ResizeObserver = undefined;
  boardRegion = '';
  /** What the room was last asked for and hasn't answered yet. */
  private askedWritable?: boolean;
  /** The element, if its size changed while the room could take no camera. */
  private unfitted?: HTMLElement;
  /** Ends a join that still waits for the whiteboard's code. */
  private leaving = new AbortController();

  constructor(appStore: AppStore) {
    super(appStore);
    makeObservable(this, {
      resizeObserver: observableRef,
      mount: actionBound,
      unmount: actionBound,
      reset: actionBound,
      updateBoardState: actionBound,
      setGrantPermission: actionBound,
      setGrantUsers: actionBound,
      grantBoardPermission: actionBound,
      revokeBoardPermission: actionBound,
      grantUserPermission: actionBound,
      revokeUserPermission: actionBound,
    });
    reaction(
      () => [this.ready, this.hasPermission, this.userRole],
      () => this.chooseView(),
    );
  }

  /** Rejects when the board can't be joined. */
  async init({ boardId, boardToken, boardRegion }: BoardAccess): Promise<void> {
    this.boardRegion = boardRegion;
    await this.join({ boardId, boardToken });
    const { globalState } = this;
    const grantUsers = usersOf(globalState);
    runInAction(() => {
      this.grantUsers = grantUsers;
      if (grantUsers.includes(this.localUserUuid)) this._grantPermission = true;
      this.follow = Boolean(globalState.follow);
      this.isFullScreen = Boolean(globalState.isFullScreen);
    });
    await this.setWritable(this.hasPermission);
  }

  async join({ boardId, boardToken }: Omit<BoardAccess, 'boardRegion'>): Promise<void> {
    const { teacher, assistant } = EduRoleTypeEnum;
    const options = { ...JOINING, uuid: boardId, roomToken: boardToken, role: this.userRole };
    await this.reported(this.aClassJoinBoard(options));
    const room = this.room!;
    if (this.userRole === teacher) {
      BizLogger.info('setView Mode', this.userRole);
      room.setViewMode(ViewMode.Broadcaster);
    }
    room.disableCameraTransform = this.userRole !== teacher;
    if (this.userRole === teacher || this.userRole === assistant) {
      await room.setWritable(true);
      room.disableDeviceInputs = false;
    }
    runInAction(() => (this.ready = true));
    this.updateBoardState(room.state.globalState);
    this.updateCourseWareList();
    this.pptAutoFullScreen();
    this.updateLocalResourceList();
    this.updateLocalSceneState();
    this.updatePageHistory();
  }

  /** Whoever was in another room before leaves it. */
  async aClassJoinBoard({ role, ...options }: JoinRoomOptions & { role: number }): Promise<void> {
    const client = await this.makeClient(role);
    const previous = this.boardClient;
    this.follows(client);
    await previous?.destroy().catch((error: unknown) => BizLogger.warn('[board] old room', error));
    BizLogger.info('[breakout board] join', withoutToken(options));
    const { boardRegion: region } = this;
    BizLogger.info('boardRegion : ', region, ' region ', region);
    const { roomInfo, isAssistant } = this.appStore.roomStore;
    await client.join({
      ...options,
      cursorAdapter: new CursorTool(),
      userPayload: {
        userId: roomInfo.userUuid,
        avatar: '',
        cursorName: roomInfo.userName,
        disappearCursor: isAssistant,
      },
      floatBar: true,
      region,
      disableNewPencil: false,
      // A decimal point is a tap.
      enableDrawPoint: true,
    });
    this.takeRoom(client);
    BizLogger.info('[breakout board] after join', withoutToken(options));
  }

  /** Also during a join, which then ends by itself. */
  async leave(): Promise<void> {
    const { boardClient, room } = this;
    this.leaving.abort(leftWhileJoining());
    this.leaving = new AbortController();
    try {
      await boardClient?.destroy();
    } finally {
      boardClient?.removeAllListeners();
      room?.bindHtmlElement(null);
      this.reset();
    }
  }

  reset(): void {
    this.resizeObserver?.disconnect();
    this.resizeObserver = undefined;
    this.unfitted = undefined;
    this.resetCourseware();
    this.resetState();
  }

  mount(element: HTMLElement): void {
    // Not the room itself: the log would copy it with every stroke in it.
    BizLogger.info('mounted', element, this.room?.uuid);
    const { room } = this;
    if (!room) return;
    room.bindHtmlElement(element);
    this.whiteboardContainer = element;
    this.resizeObserver?.disconnect();
    this.resizeObserver = new ResizeObserver(() => this.fitElement(element));
    this.resizeObserver.observe(element);
  }

  unmount(): void {
    this.room?.bindHtmlElement(null);
    this.resizeObserver?.disconnect();
    this.resizeObserver = undefined;
    this.unfitted = undefined;
  }

  /** A student begins to write with the selector, never with a pen that lies where the pointer is. */
  async setWritable(writable: boolean): Promise<void> {
    const { room } = this;
    if (!this.online || !room) return;
    const couldWrite = room.isWritable;
    this.askedWritable = writable;
    if (!writable) runInAction(() => (this.isWritingConfirmed = false));
    try {
      await room.setWritable(writable);
    } finally {
      if (this.askedWritable === writable) this.askedWritable = undefined;
    }
    if (this.userRole === EduRoleTypeEnum.student && !couldWrite && room.isWritable) {
      room.setMemberState({ currentApplianceName: ApplianceNames.selector });
      runInAction(() => (this.selector = 'selection'));
    }
    room.disableDeviceInputs = !room.isWritable;
    runInAction(() => (this.isWritingConfirmed = room.isWritable));
  }

  /** Called for every change of the room's global state: page turns and slide steps among them. */
  updateBoardState(globalState: GlobalState): void {
    const grantUsers = usersOf(globalState);
    const granted = grantUsers.includes(this.localUserUuid);
    const isStudent = this.userRole === EduRoleTypeEnum.student;
    if (isStudent && granted !== this.hasPermission)
      this.appStore.uiStore.fireToast(
        granted ? 'toast.teacher_accept_whiteboard' : 'toast.teacher_cancel_whiteboard',
      );
    this.setGrantUsers(grantUsers);
    if (isStudent) this.setGrantPermission(granted);
  }

  setGrantPermission(granted: boolean): void {
    this._grantPermission = granted;
    if (granted === (this.askedWritable ?? this.room?.isWritable)) return;
    this.setWritable(granted).catch((error: unknown) => BizLogger.warn('[board] set writable', error));
  }

  setGrantUsers(grantUsers: string[]): void {
    this.grantUsers = grantUsers;
  }

  checkUserPermission(userUuid: string): boolean {
    return this.grantUsers.includes(userUuid);
  }

  /** This and `revokeUserPermission` tell nobody. */
  async grantUserPermission(userUuid: string): Promise<void> {
    this.boardClient?.grantPermission(userUuid);
  }

  async revokeUserPermission(userUuid: string): Promise<void> {
    this.boardClient?.revokePermission(userUuid);
  }

  /** This and `revokeBoardPermission` show a toast, also for a failure. */
  async grantBoardPermission(userUuid: string): Promise<void> {
    const { uiStore } = this.appStore;
    try {
      await this.grantUserPermission(userUuid);
      uiStore.fireToast('toast.granted_board_success');
    } catch (error) {
      const { message: reason } = GenericErrorWrapper(error);
      uiStore.fireToast('toast.failed_to_authorize_whiteboard', { reason });
    }
  }

  async revokeBoardPermission(userUuid: string): Promise<void> {
    const { uiStore } = this.appStore;
    try {
      await this.revokeUserPermission(userUuid);
      uiStore.fireToast('toast.revoke_board_success');
    } catch (error) {
      const { message: reason } = GenericErrorWrapper(error);
      uiStore.fireToast('toast.failed_to_deauthorize_whiteboard', { reason });
    }
  }

  private async reported(joining: Promise<void>): Promise<void> {
    const report = (labels: { result: boolean; errCode?: string }): void =>
      void reportService.reportElapse('joinRoom', 'board', { api: 'join', ...labels }).catch(() => {});
    reportService.startTick('joinRoom', 'board', 'join');
    try {
      await joining;
      report({ result: true });
    } catch (error) {
      report({ result: false, errCode: GenericErrorWrapper(error).message });
      throw error;
    }
  }

  /** The whiteboard's code comes apart from the classroom's: the device test doesn't wait for it. */
  private async makeClient(role: number): Promise<BoardClient> {
    const { signal } = this.leaving;
    const { BoardClient } = await import('./board-client');
    signal.throwIfAborted();
    return new BoardClient({
      identity: role === EduRoleTypeEnum.teacher ? 'host' : 'guest',
      appIdentifier: this.appStore.params.config.orvanaPennetAppId,
    });
  }

  private follows(client: BoardClient): void {
    runInAction(() => (this._boardClient = client));
    client.on('onPhaseChanged', (phase) => {
      if (phase === RoomPhase.Connected) this.setLine('fine');
      if (phase === RoomPhase.Connected && this.unfitted) this.fitElement(this.unfitted);
      if (phase === RoomPhase.Reconnecting) this.setLine('reconnecting');
      if (phase === RoomPhase.Disconnected) runInAction(() => (this.online = false));
    });
    for (const end of ['onDisconnectWithError', 'onKickedWithReason'] as const)
      client.on(end, () => this.setLine('ended'));
    client.on('onRoomStateChanged', (changed) => this.onRoomState(changed));
  }

  /** Detached until the screens bring an element. */
  private takeRoom(client: BoardClient): void {
    const [r, g, b] = FIRST_COLOR;
    runInAction(() => {
      this.strokeColor = { r, g, b };
      this.selector = 'selection';
      this.online = true;
      this.line = 'fine';
    });
    client.room!.bindHtmlElement(null);
  }

  private onRoomState(changed: Partial<RoomStateRecord>): void {
    const { globalState, broadcastState, memberState, zoomScale, sceneState } = changed;
    // The rest of the join reads the whole state.
    if (!this.room) return;
    runInAction(() => {
      if (globalState) this.isFullScreen = Boolean(globalState.isFullScreen);
      if (globalState) this.updateBoardState(globalState);
      if (broadcastState && broadcastState.broadcasterId === undefined) this.room!.scalePptToFit();
      if (memberState) this.currentStrokeWidth = memberState.strokeWidth;
      if (zoomScale) this.scale = zoomScale;
      // Before the tabs and the download, which look their file up in the lists.
      if (globalState) this.updateCourseWareList();
      if (sceneState) this.onPageTurn();
      if (!sceneState && !globalState) return;
      this.updateLocalResourceList();
      this.updateLocalSceneState();
    });
  }

  private onPageTurn(): void {
    this.updatePageHistory();
    this.autoFetchDynamicTask().catch((error: unknown) => BizLogger.warn('[board] download', error));
    this.moveCamera();
  }

  private chooseView(): void {
    const { room, hasPermission } = this;
    if (!this.ready || !room || this.userRole !== EduRoleTypeEnum.student) return;
    room.setViewMode(hasPermission ? ViewMode.Freedom : ViewMode.Follower);
    // Who follows nobody must be able to reach all of the board.
    room.disableCameraTransform = !hasPermission;
    // The camera is her own from here on: it no longer fits the teacher's view into each new size.
    if (hasPermission) room.moveCamera({});
  }

  private fitElement(element: HTMLElement): void {
    const { clientWidth: width, clientHeight: height } = element;
    const { room } = this;
    if (!this.online || !room) return;
    room.refreshViewSize();
    // A room that reconnects or is being left takes no new camera.
    this.unfitted = room.phase === RoomPhase.Connected ? undefined : element;
    if (!this.unfitted && width && height) this.fitSize({ width, height });
  }
}
