// Now, not when the whiteboard comes: by then all stores have observables.
import '../../base/own-mobx';
import { actionBound, compareStructural, makeObservable, observableRef, reaction, runInAction } from 'mobx';
import { BizLogger } from '../../services/biz-logger';
import { reportService } from '../../services/report-service';
import { EduRoleTypeEnum, GenericErrorWrapper } from '../../session-core';
import { isHostRole } from '../../session-core/enums';
import {
  RoomPhase,
  ViewMode,
  type GlobalState,
  type JoinRoomOptions,
  type RoomStateRecord,
  type SceneStateRecord,
} from '../../whiteboard/types';
import type { AppStore } from '../root/app-store';
import type { BoardClient } from './board-client';
import { CursorTool } from './cursor-tool';
import { type BoardAccess, FIRST_COLOR, JOINING, leftWhileJoining, withoutToken } from './join-options';
import { PageViews } from './page-views';
import { BoardPermissions, usersOf } from './permissions';

/** Without what is written on them. */
const pagesOf = ({ scenePath, scenes }: SceneStateRecord) => ({
  scenePath,
  scenes: scenes.map(({ name, ppt }) => ({ name, ppt })),
});

/**
 * The classroom's whiteboard, from the check-in to the end of the class.
 * It is one class cut into files; each link extends the one above it.
 *
 *     ZoomRuleController  zoom-rule.ts    the steps of the zoom buttons
 *     BoardState          board-state.ts  what the screens read; holds the `BoardClient`
 *     BoardPages          pages.ts        turning pages, zoom and full screen; holds `PageViews`
 *     BoardTools          tools.ts        what the toolbar does
 *     BoardCourseware     courseware.ts   files and tabs; holds `CoursewareDownloads`, `CoursewareUpload`
 *     BoardOpening        opening.ts      files onto the board
 *     BoardPermissions    permissions.ts  who may write
 *     BoardStore          here            join and leave, the element, whose view is shown
 *
 * Its life:
 *
 *     init ─▶ online ─▶ ready ─▶ leave
 *               └─ the service ends the room: online is false, the picture stays
 */
export class BoardStore extends BoardPermissions {
  resizeObserver?: ResizeObserver = undefined;
  boardRegion = '';
  /** Ends a join that still waits for the whiteboard's code. */
  private leaving = new AbortController();
  private pages?: ReturnType<typeof pagesOf>;
  /** What the class was last told. */
  private isClassFullScreen = false;

  constructor(appStore: AppStore) {
    super(appStore);
    makeObservable(this, {
      resizeObserver: observableRef,
      mount: actionBound,
      unmount: actionBound,
      reset: actionBound,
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
      this.takeFullScreen(globalState);
    });
    await this.setWritable(this.hasPermission);
  }

  async join({ boardId, boardToken }: Omit<BoardAccess, 'boardRegion'>): Promise<void> {
    const options = { ...JOINING, uuid: boardId, roomToken: boardToken, role: this.userRole };
    await this.reported(this.aClassJoinBoard(options));
    const room = this.room!;
    if (this.userRole === EduRoleTypeEnum.teacher) {
      console.log('setView Mode', this.userRole);
      room.setViewMode(ViewMode.Broadcaster);
    }
    const isHost = isHostRole(this.userRole);
    room.disableCameraTransform = !isHost;
    if (isHost) {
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
    console.log('boardRegion : ', region, ' region ', region);
    const { roomInfo, isAssistant } = this.appStore.roomStore;
    const cursorAdapter = new CursorTool();
    await client.join({
      ...options,
      cursorAdapter,
      userPayload: {
        userId: roomInfo.userUuid,
        avatar: '',
        cursorName: roomInfo.userName,
        disappearCursor: isAssistant,
      },
      floatBar: true,
      isAssistant,
      region,
      disableNewPencil: false,
      // A decimal point is a tap.
      enableDrawPoint: true,
    });
    cursorAdapter.setRoom(client.room!);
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
    this.views = undefined;
    this.isClassFullScreen = false;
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
      // The room tells first what has changed: another page, for one.
      if (phase === RoomPhase.Connected) queueMicrotask(() => this.makeUp());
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
    const room = client.room!;
    room.bindHtmlElement(null);
    this.views = new PageViews(room);
    this.pages = pagesOf(room.state.sceneState);
  }

  private onRoomState(changed: Partial<RoomStateRecord>): void {
    const { globalState, broadcastState, memberState, zoomScale, sceneState } = changed;
    // The rest of the join reads the whole state.
    if (!this.room) return;
    const pages = sceneState && pagesOf(sceneState);
    // The room also tells of each stroke.
    const isPageTurn = pages !== undefined && !compareStructural(pages, this.pages);
    if (isPageTurn) this.pages = pages;
    runInAction(() => {
      if (globalState) this.takeFullScreen(globalState);
      if (globalState) this.updateBoardState(globalState);
      if (broadcastState) this.onBroadcast(broadcastState);
      if (memberState) this.currentStrokeWidth = memberState.strokeWidth;
      if (zoomScale) this.scale = zoomScale;
      // Before the tabs and the download, which look their file up in the lists.
      if (globalState) this.updateCourseWareList();
      if (isPageTurn) this.onPageTurn();
      if (!isPageTurn && !globalState) return;
      this.updateLocalResourceList();
      this.updateLocalSceneState();
    });
  }

  /** Without a teacher, those who followed her see all of a slide and not the detail that she showed last. */
  private onBroadcast({ mode, broadcasterId }: RoomStateRecord['broadcastState']): void {
    const isFree = this.hasPermission && mode === ViewMode.Freedom;
    if (broadcasterId === undefined && !isFree) this.room!.scalePptToFit();
  }

  private onPageTurn(): void {
    this.updatePageHistory();
    this.autoFetchDynamicTask().catch((error: unknown) => BizLogger.warn('[board] download', error));
    this.views?.turnTo(this.room!.state.sceneState.scenePath);
  }

  /** Until the teacher chooses anew, everybody may choose for himself. */
  private takeFullScreen({ isFullScreen }: GlobalState): void {
    if (Boolean(isFullScreen) === this.isClassFullScreen) return;
    this.isFullScreen = this.isClassFullScreen = Boolean(isFullScreen);
  }

  private chooseView(): void {
    const { room, hasPermission } = this;
    if (!this.ready || !room || this.userRole !== EduRoleTypeEnum.student) return;
    room.setViewMode(hasPermission ? ViewMode.Freedom : ViewMode.Follower);
    room.disableCameraTransform = !hasPermission;
  }

  private fitElement({ clientWidth: width, clientHeight: height }: HTMLElement): void {
    if (!this.online) return;
    this.room?.refreshViewSize();
    if (width && height) this.views?.resize({ width, height });
  }
}
