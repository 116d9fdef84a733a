import { action, actionBound, compareStructural, makeObservable } from 'mobx';
import { BizLogger } from '../../services/biz-logger';
import { EduRoleTypeEnum } from '../../session-core';
import { AnimationMode, RoomPhase, type SceneStateRecord } from '../../whiteboard/types';
import type { AppStore } from '../root/app-store';
import { BoardState } from './board-state';
import type { PageViews } from './page-views';
import { getResourcePath } from './resource-path';
import { coursewareOf, placeOf } from './room-courseware';

const shownScene = ({ scenes, index }: SceneStateRecord) => scenes[index] ?? scenes[0];

/** Pages of the board, and how much of one is seen. */
export abstract class BoardPages extends BoardState {
  /** What `changeScenePath` was last given. */
  activeScenePath = '';
  /** From the join on. */
  protected views?: PageViews;

  constructor(appStore: AppStore) {
    super(appStore);
    makeObservable(this, {
      changeFooterMenu: actionBound,
      updatePagination: action,
      pptAutoFullScreen: action,
      setZoomScale: actionBound,
      updateScale: action,
      zoomBoard: actionBound,
    });
  }

  changeFooterMenu(item: string): void {
    this.activeFooterItem = item;
    const room = this.writableRoom;
    if (!room) return this.postpone('page', () => this.changeFooterMenu(item));
    const { sceneState } = room.state;
    const index = sceneState.index || 0;
    const isSlide = shownScene(sceneState)?.ppt !== undefined;
    if (item === 'first_page') this.changePage(0);
    else if (item === 'last_page') this.changePage(this.totalPage - 1);
    else if (item === 'next_page' && isSlide) room.pptNextStep();
    else if (item === 'next_page') this.changePage(index + 1);
    else if (item === 'prev_page' && isSlide) room.pptPreviousStep();
    else if (item === 'prev_page') this.changePage(index - 1);
  }

  changePage(index: number): void {
    const room = this.writableRoom;
    if (!room) return this.postpone('page', () => this.changePage(index));
    const isBeforeFirst = index < 0;
    const isAfterLast = index >= this.totalPage;
    if (isBeforeFirst || isAfterLast) BizLogger.warn('[board] no such page', isBeforeFirst, isAfterLast);
    else room.setSceneIndex(index);
  }

  changeScenePath(path: string): void {
    this.activeScenePath = path;
    if (this.online) this.room?.setScenePath(path);
  }

  updatePagination(): void {
    const { room } = this;
    if (!this.online || !room) return;
    const { index, scenes } = room.state.sceneState;
    this.currentPage = (index || 0) + 1;
    this.totalPage = scenes.length;
  }

  /** Everybody who may write says where the board is; whoever may not only counts the pages. */
  updatePageHistory(): void {
    this.recordPage();
    this.updatePagination();
  }

  /** Only news is written: a late echo of a page turn would open a tab that was closed meanwhile. */
  private recordPage(): void {
    const { sceneState, globalState } = this.room!.state;
    if (!this.writableRoom || !shownScene(sceneState)) return;
    const key = getResourcePath(sceneState.contextPath);
    const { roomScenes, currentSceneInfo: last } = coursewareOf(globalState);
    const { resourceName = 'init' } = roomScenes[key] ?? (last?.resourceUuid === key ? last : {});
    const page = { ...placeOf(sceneState), resourceUuid: key, resourceName };
    const tab = { ...page, show: true };
    if (compareStructural([last, roomScenes[key]], [page, tab])) return;
    this.lists.write([], { currentSceneInfo: page, roomScenes: { ...roomScenes, [key]: tab } });
  }

  /** A slide fills the view; a page of the board's own is shown from its middle. */
  moveCamera(): void {
    this.views?.show();
  }

  pptAutoFullScreen(): void {
    const { room } = this;
    if (!this.online || !room) return;
    const ppt = shownScene(room.state.sceneState)?.ppt;
    if (ppt) {
      const { width, height } = ppt;
      const animationMode = AnimationMode.Immediately;
      room.moveCameraToContain({ originX: -width / 2, originY: -height / 2, width, height, animationMode });
    }
    this.scale = room.state.zoomScale;
  }

  /** "out" zooms out, anything else in. */
  setZoomScale(direction: string): void {
    this.updateScale(this.moveRuleIndex(direction === 'out' ? -1 : 1, this.scale));
  }

  updateScale(scale: number): void {
    const { room } = this;
    if (!this.online || !room) return;
    if (room.phase === RoomPhase.Connected) room.moveCamera({ scale });
    // Nobody needs a line for it.
    else room.views!.views[0]!.cameraman.transformCamera({ scale });
    this.scale = room.state.zoomScale;
  }

  /**
   * "fullscreen" or "fullscreenExit". The teacher's choice is everybody's; others choose for themselves until
   * the teacher does.
   */
  zoomBoard(mode: string): void {
    if (this.userRole === EduRoleTypeEnum.teacher) this.setFullScreen(mode === 'fullscreen');
    if (mode === 'fullscreen') this.isFullScreen = true;
    if (mode === 'fullscreenExit') this.isFullScreen = false;
  }

  setFullScreen(isFullScreen: boolean): void {
    if (this.isWriterAway)
      this.postpone('full screen', () => this.zoomBoard(isFullScreen ? 'fullscreen' : 'fullscreenExit'));
    else this.room?.setGlobalState({ isFullScreen });
  }
}
