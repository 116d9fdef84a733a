import { v1 as uuid } from 'uuid';
import type { CameraMove, RectangleMove } from '../../display/index';
import { copy } from '../engine/index';
import type { GlobalState, SceneDefinition } from '../model/index';
import { beginning, ViewMode } from '../model/members/view-state';
import { pathOfText } from '../model/scenes/scene-path';
import { ScenePathType } from './displayer/scenes';
import { RoomConnection } from './room-connection';

const named = (definition: SceneDefinition): SceneDefinition =>
  definition.name ? definition : { name: uuid().replaceAll('-', ''), ppt: definition.ppt };

/** Where a room is, what it shares besides drawings, and whose view is shown. */
export abstract class RoomPages extends RoomConnection {
  setViewMode(mode: ViewMode): void {
    this.assertRoomIsConnected();
    const { viewStateObserver: observer, applianceManager } = this;
    if (this.isWritable) {
      this.stateTrigger.activeUpdate(() => applianceManager.setViewState(beginning(mode)));
      // Whoever begins to broadcast may have been shown something else until now.
      if (mode !== ViewMode.Follower) this.shareCamera();
    } else if (mode === ViewMode.Broadcaster)
      throw new Error('cannot be broadcaster when room.isWritable is false');
    else this.stateTrigger.activeUpdate(() => observer.overrideWithFreedom(mode === ViewMode.Freedom));
    if (mode === ViewMode.Follower) observer.refreshCameraRectangle();
  }

  /** A directory stands for its first page. */
  setScenePath(path: string): void {
    if (!this.isRoomEnableModify()) return;
    const isDirectory = this.scenePathType(path) === ScenePathType.Dir;
    const directory = pathOfText(path);
    const first = isDirectory && this.applianceManager.getSceneNames(directory)[0];
    this.changeScene(first ? [...directory, first] : directory);
  }

  setSceneIndex(index: number): void {
    if (!this.isRoomEnableModify()) return;
    const { scenes, contextPath } = this.getCurrentSceneState();
    const scene = scenes[index];
    if (!scene) throw new Error(`index ${index} is out of range`);
    this.changeScene([...pathOfText(contextPath), scene.name]);
  }

  putScenes(directory: string, scenes: readonly SceneDefinition[], index?: number): void {
    if (!this.isRoomEnableModify()) return;
    this.stateTrigger.activeUpdate(() =>
      this.applianceManager.putScenes(pathOfText(directory), scenes.map(named), index),
    );
  }

  removeScenes(path: string): void {
    if (!this.isRoomEnableModify()) return;
    this.changePlace(() => this.applianceManager.removeScenes(pathOfText(path)));
  }

  moveScene(from: string, to: string): void {
    if (!this.isRoomEnableModify()) return;
    this.changePlace(() => this.applianceManager.moveScene(pathOfText(from), pathOfText(to)));
  }

  cleanCurrentScene(keepPpt = true): void {
    if (this.isRoomEnableModify()) this.commit(this.applianceManager.cleanCurrentScene(keepPpt));
  }

  setGlobalState(partial: GlobalState): GlobalState {
    if (!this.isRoomEnableModify()) return this.state.globalState;
    const state = copy(this.stateTrigger.activeUpdate(() => this.applianceManager.setGlobalState(partial)));
    this.dynamicPpt?.setGlobalState(state);
    return state;
  }

  override moveCamera(camera: CameraMove): void {
    this.assertRoomIsConnected();
    const { scale } = camera;
    if (!this.isWritable || typeof scale !== 'number') return super.moveCamera(camera);
    this.stateTrigger.activeUpdate(() => this.cameraObserver.expectScale(scale));
    super.moveCamera(camera);
  }

  override moveCameraToContain(rectangle: RectangleMove): void {
    this.assertRoomIsConnected();
    const view = this.viewsHub?.writableView;
    if (!this.isWritable || !view) return super.moveCameraToContain(rectangle);
    this.stateTrigger.activeUpdate(() => {
      super.moveCameraToContain(rectangle);
      this.cameraObserver.expectScale(view.screen.targetCamera.scale);
    });
  }

  /** The whole deck that a page belongs to begins anew. */
  restartSlides(scenePath: string): void {
    if (!this.isRoomEnableModify()) return;
    const scene = this.applianceManager.getScene(pathOfText(scenePath));
    const slide = this.dynamicPpt?.getSlideUrl(scene?.ppt?.src ?? '');
    if (slide) this.dynamicPpt!.restartDeck(slide.uuid);
  }

  pptNextStep(): void {
    this.movePptStep(1);
  }

  pptPreviousStep(): void {
    this.movePptStep(-1);
  }

  /** What a slide asks for that runs past its steps, or whose link is followed. */
  protected slideHandler() {
    return {
      onPageToNext: () => this.moveSceneIndex(1),
      onPageToPrev: () => this.moveSceneIndex(-1),
      onPageJumpTo: (uuid: string, slide: number) => {
        const isWanted = `${uuid}/${slide}.slide`;
        const index = this.getCurrentSceneState().scenes.findIndex(({ ppt }) => ppt?.src.endsWith(isWanted));
        if (index >= 0) this.setSceneIndex(index);
      },
    };
  }

  /** Ends all texts in the making on the shown page, whoever types. */
  protected releaseTextareas(): void {
    this.commit(this.applianceManager.releaseAllTextarea());
  }

  private changeScene(path: readonly string[]): void {
    this.releaseTextareas();
    this.changePlace(() => this.applianceManager.changeScene(path));
    this.updateSlidePage();
  }

  /** The room's state may keep quiet about own changes, but undo and the next slide go by the shown page. */
  private changePlace(change: () => void): void {
    this.stateTrigger.activeUpdate(change);
    this.followPage(this.getCurrentSceneState());
  }

  private get shownSlide() {
    return this.dynamicPpt?.getSlideUrl(this.applianceManager.getScene()?.ppt?.src ?? '');
  }

  /** Every member then shows the same page of the deck. */
  private updateSlidePage(): void {
    const slide = this.shownSlide;
    if (!slide) return;
    const page = { uuid: slide.uuid, pageIndex: slide.index, disableAutoPlay: false };
    this.setGlobalState(this.dynamicPpt!.globalStateWith(page));
  }

  private movePptStep(delta: 1 | -1): void {
    if (!this.isRoomEnableModify()) return;
    const { shownSlide: slide, dynamicPpt } = this;
    if (!slide || !dynamicPpt) return this.moveSceneIndex(delta);
    // Another member's write may have crossed the page turn, and no step would reach the slide.
    const { uuid, pageIndex } = dynamicPpt.getPptState() ?? {};
    if (uuid !== slide.uuid || pageIndex !== slide.index) this.updateSlidePage();
    dynamicPpt.moveStep(delta);
  }

  /** Nothing happens at the ends, nor without a current page. */
  private moveSceneIndex(delta: 1 | -1): void {
    const { scenes, index } = this.getCurrentSceneState();
    if (scenes[index + delta]) this.setSceneIndex(index + delta);
  }
}
