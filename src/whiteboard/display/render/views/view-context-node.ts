/*
 * Ties one view to one loaded model: it builds the screen, the camera limits, the page render and,
 * a timer turn later, the cursors. Settings come in through `updateState` and the shared screen
 * context, and size changes of the screen go out to the camera bound, the cursors and the render.
 * The observer's id is kept in its real form, while the screen gets a masked one until
 * `observerIdMask` is lifted. When the model is replaced, a new node reads camera and settings
 * from the one before, so nothing here outlives `release` except what that successor reads.
 */
import type { Point, Size } from '../../../primitives';
import { AdminObserverId } from '../../../sync/engine/index';
import { ApplianceNames } from '../../../sync/model/appliances/appliance-names';
import { ApplianceComponent } from '../../../sync/model/index';
import { ViewMode } from '../../../sync/model/members/view-state';
import { pathOfText, textOfPath } from '../../../sync/model/scenes/scene-path';
import {
  AnimationMode,
  CameraBoundState,
  RectangleAdapterMode,
  type CameraBound,
  type CameramanImplement,
  type CameraStateRecord,
  type RurorozirEvent,
  type ScreenImplement,
  type ViewScreenContext,
} from '../../engine/index';
import { CursorsManager } from '../cursors/cursors-manager';
import { mountIn } from '../mount-in';
import { createLayoutDescriptions } from '../registry/register';
import { WhiteboardRender, type TargetsMap } from '../registry/whiteboard-render';
import { ROOT_CLASS } from '../style/inject';
import { screenshot } from './scene-picture';
import type { CommonScreenContext } from './screen-context';
import { takeScreenshot } from './screenshot';
import type { ViewImplement } from './view';
import type { ViewsContext, ViewsParams, ViewStateOptions } from './view-options';

export interface ViewContextNodeOptions {
  view: Pick<ViewImplement, 'state' | 'fireRenderDuration'>;
  commonScreenContext: CommonScreenContext;
  context: ViewsContext;
  viewsParams: ViewsParams;
  areCursorsHidden: boolean;
  /** Of the model before: its camera's settings carry over. */
  previous?: ViewContextNode | undefined;
}

/** The part of a view that depends on the loaded model: its screen, its page and its cursors. */
export class ViewContextNode {
  readonly screen: ScreenImplement;
  private readonly cameraBoundState: CameraBoundState;
  private readonly render: WhiteboardRender;
  private cursors: CursorsManager | undefined;
  /** Holds back the cursors until the page has got its first picture. */
  private readonly cursorsTimer: ReturnType<typeof setTimeout>;
  /** What ends each preview that is still shown. */
  private readonly previews = new Set<() => void>();
  /**
   * Set before the constructor's body runs, so the very first screen context already carries
   * `AdminObserverId`. Lifting the mask is left to the owner of the node.
   */
  private isIdMasked = true;
  private areCursorsOff: boolean;
  private observerId: number;

  /**
   * The order matters: the camera bound needs the screen, and `updateState` needs the cameraman
   * that comes with the bound. The view must already hold its state and callbacks, since its state
   * is read here.
   */
  constructor(private readonly options: ViewContextNodeOptions) {
    this.observerId = options.commonScreenContext.observerId;
    this.areCursorsOff = options.areCursorsHidden;
    this.screen = this.createScreen();
    this.cameraBoundState = this.createCameraBoundState();
    this.screen.adaptRectangle(this.sharedRectangle);
    const { applianceManager, engines } = options.context;
    this.render = new WhiteboardRender(this.screen, applianceManager, engines);
    this.render.floatBarMask = true;
    this.updateState(this.initialState);
    // Comes after the fit to the shared view, so a rebuilt node ends up where the old screen
    // stood, not where the room is.
    if (options.previous) this.screen.transformCamera(options.previous.screen.camera);
    this.cursorsTimer = setTimeout(() => (this.cursors = this.createCursors()));
  }

  get cameraman(): CameramanImplement {
    return this.cameraBoundState.cameraman;
  }

  /** The room's page, whichever one this screen shows. */
  get scenePath(): string {
    return textOfPath(this.options.context.applianceManager.scenes.currentPath);
  }

  get focusScenePath(): string | undefined {
    return this.render.focusScenePath;
  }
  set focusScenePath(path: string | undefined) {
    this.render.focusScenePath = path;
  }
  get floatBarMask(): boolean {
    return this.render.floatBarMask;
  }
  set floatBarMask(isMasked: boolean) {
    this.render.floatBarMask = isMasked;
  }
  get areCursorsHidden(): boolean {
    return this.areCursorsOff;
  }
  set areCursorsHidden(isHidden: boolean) {
    this.areCursorsOff = isHidden;
    // Before the timer has fired there are no cursors to tell; `createCursors` then reads the flag
    // that was stored above.
    this.cursors?.setHidden(isHidden);
  }
  /** Whoever only looks sees the board as nobody's own. */
  set observerIdMask(isMasked: boolean) {
    if (isMasked === this.isIdMasked) return;
    this.isIdMasked = isMasked;
    // The first context is frozen, so a change is made by assigning a new object and not by
    // writing to the old one.
    this.screen.context = { ...this.screen.context, observerId: this.shownObserverId };
    this.refreshFloatBar();
  }

  updateState(partial: ViewStateOptions): void {
    const { cameraman } = this;
    const { cameraBound, cameraMoving, disableCameraTransform, handToolActive, handToolKey } = partial;
    // A missing key leaves its setting alone, while a `divElement` of null detaches the screen.
    // The bound is set before the move, so a move in the same call runs with the new bound in
    // place.
    if (cameraBound) this.setCameraBound(cameraBound);
    if (cameraMoving) this.moveCamera(cameraMoving);
    if (disableCameraTransform !== undefined) cameraman.disableCameraTransform = disableCameraTransform;
    if (handToolKey !== undefined) cameraman.handToolKey = handToolKey;
    if (handToolActive !== undefined) cameraman.handToolActive = handToolActive;
    if (partial.divElement !== undefined) this.screen.divElement = partial.divElement;
  }

  setCommonScreenContext(common: CommonScreenContext): void {
    const isNewId = common.observerId !== this.observerId;
    this.observerId = common.observerId;
    // The id stands after `...common` on purpose: the other way round, the real id would replace
    // the masked one.
    this.screen.context = { ...this.screen.context, ...common, observerId: this.shownObserverId };
    if (!isNewId) return;
    // The cursors get the real id even while the screen shows the masked one.
    this.cursors?.updateObserverId(common.observerId);
    this.refreshFloatBar();
  }

  setCameraBound(bound: CameraBound): void {
    this.cameraBoundState.setCameraBound(bound);
  }
  resizeScreen(): void {
    this.screen.resize();
  }
  refreshRender(): void {
    this.render.refreshSceneComponents();
  }

  refreshCameraToFocus(): void {
    // The spread keeps the centring mode of the shared view and only adds the animation, unlike
    // the fit in the constructor, which names no animation mode.
    this.cameraman.adaptRectangle({ ...this.sharedRectangle, animationMode: AnimationMode.Continuous });
  }

  /** A part that has a page element of its own is known by that: its size doesn't follow the zoom. */
  getTargetsMap({ component, target }: RurorozirEvent, point: Point): TargetsMap | undefined {
    if (!(component?.payload instanceof ApplianceComponent)) return undefined;
    return target ? { [component.id]: target } : this.render.getTargetsMap(component, point);
  }

  updateCursorClass(name: string | null): void {
    this.screen.className = name === null ? ROOT_CLASS : `${ROOT_CLASS} ${name}`;
  }
  updateCursorStyle(cursor: string | null): void {
    this.screen.style = cursor === null ? undefined : { cursor };
  }

  async generateScreenshot(scenePath?: string, width?: number, height?: number): Promise<string> {
    const { scenes } = this.options.context.applianceManager;
    const path = scenePath === undefined ? undefined : pathOfText(scenePath);
    // Without a path the room's current page is taken. A path that leads to no page rejects the
    // promise.
    const scene = path ? scenes.getScene(path) : scenes.currentScene;
    if (!scene) throw new Error(`cannot find scene with path ${JSON.stringify(scenePath)}`);
    return takeScreenshot(scene, this.options.viewsParams.urlInterrupter, width, height);
  }

  /** Shows a page in an element, as this screen would show it if it were as small. */
  scenePreview(
    scenePath: string,
    element: HTMLElement,
    width = element.clientWidth,
    height = element.clientHeight,
  ): void {
    const { screen } = this;
    // The tighter side decides. For a 1600 by 900 screen and a 320 by 240 element the share is
    // 0.2, so a camera scale of 1.5 becomes 0.3 in the preview.
    const share = Math.min(width / screen.width, height / screen.height);
    // A screen without a size would make the share infinite or NaN, so the scale is then 1. The
    // camera's centre is kept in both cases.
    const scale = screen.width && screen.height ? share * screen.camera.scale : 1;
    this.preview(scenePath, element, { width, height, camera: { ...screen.camera, scale } });
  }

  /** Shows all of a page in an element. */
  fillSceneSnapshot(scenePath: string, element: HTMLElement, width: number, height: number): void {
    this.preview(scenePath, element, { width, height });
  }

  release(): void {
    const { onCatchErrorWhenRender } = this.options.viewsParams;
    // An entry may be deleted from the set while this loop runs; iterating over a `Set` allows
    // that.
    for (const end of this.previews) end();
    // A node released before its first timer turn would otherwise still create cursors on a screen
    // that is gone.
    clearTimeout(this.cursorsTimer);
    if (onCatchErrorWhenRender) this.screen.removeRenderErrorCatchedListener(onCatchErrorWhenRender);
    this.screen.removeSizeUpdatedListener(this.onSizeUpdated);
    this.cursors?.release();
    this.screen.divElement = null;
    this.render.release();
    this.cameraman.release();
  }

  private get shownObserverId(): number {
    return this.isIdMasked ? AdminObserverId : this.observerId;
  }

  /** The shared view, as a request to fit it. */
  private get sharedRectangle() {
    const { originX, originY, width, height } = this.options.context.applianceManager.getViewState();
    return { originX, originY, width, height, adapterMode: RectangleAdapterMode.Centering };
  }

  /** A move that the screen before has made is over. */
  private get initialState(): ViewStateOptions {
    const { view, previous } = this.options;
    // The view merges each change into its state, so the last `cameraMoving` is still in there.
    // Applying it to a rebuilt node would start that move again.
    const { cameraMoving, ...settings } = view.state;
    return cameraMoving && !previous ? { ...settings, cameraMoving } : settings;
  }

  /** It follows what belongs to the observer. */
  private refreshFloatBar(): void {
    // While the bar is masked there is nothing of it to redraw. Unmasking the id therefore redraws
    // at once only if the bar was unmasked first.
    if (!this.floatBarMask) this.refreshRender();
  }

  private createScreen(): ScreenImplement {
    const { context, viewsParams, view } = this.options;
    const { rurorozir, logger, autoResize, eventInterrupter, wrappedComponents } = viewsParams;
    const layouts = createLayoutDescriptions(viewsParams.renderEngine);
    const screen = rurorozir.createSceneWithLegacyLayoutDescriptions(layouts, logger).createScreen({
      className: ROOT_CLASS,
      context: this.createContext(),
      engines: context.engines.enginesList,
      autoResize,
      eventInterrupter,
      wrappedComponents,
      onRenderDuration: (duration) => view.fireRenderDuration(duration),
    });
    if (viewsParams.onCatchErrorWhenRender)
      screen.addRenderErrorCatchedListener(viewsParams.onCatchErrorWhenRender);
    // From here on a size may arrive before the constructor has finished, which is why the handler
    // checks for the bound and the render.
    screen.addSizeUpdatedListener(this.onSizeUpdated);
    return screen;
  }

  private preview(
    scenePath: string,
    element: HTMLElement,
    frame: Size & { camera?: CameraStateRecord },
  ): void {
    const { applianceManager, engines } = this.options.context;
    const { logger } = this.options.viewsParams;
    const page = { applianceManager, engines, logger, path: pathOfText(scenePath) };
    // The preview gets the context as it is now. Later changes put a new object on the screen and
    // leave this one alone.
    const picture = screenshot({ ...page, ...frame, screenContext: this.screen.context });
    // The callback uses `end` before `mountIn` has returned it, so it must not be called during
    // the mount: reading the constant that early throws.
    const end = mountIn(element, picture, () => this.previews.delete(end));
    this.previews.add(end);
  }

  private createContext(): ViewScreenContext {
    const { commonScreenContext, context, viewsParams } = this.options;
    return Object.freeze({
      ...commonScreenContext,
      observerId: this.shownObserverId,
      deviceType: viewsParams.rurorozir.deviceType,
      dynamicPpt: context.dynamicPpt,
      pluginManager: context.pluginManager,
      bezierCurvePainter: context.bezierCurvePainter,
      fontFamily: viewsParams.fontFamily,
      convertIdToUrl: viewsParams.urlInterrupter,
      updateTextarea: viewsParams.onTextareaUpdate,
      scrollTo: (place: Parameters<CameramanImplement['scrollTo']>[0]) => {
        const { applianceManager: model } = context;
        // Mode and page are looked up at each call, so a change of either counts at once without a
        // new context.
        const isFollower = model.getViewState().mode === ViewMode.Follower;
        // Beside a slide there is nothing to stay for, and a follower stays with the others.
        if (!model.scene.ppt && !isFollower) this.cameraman.scrollTo(place);
      },
      updateCursorClass: (name: string | null) => this.updateSelectorCursor(name),
      floatBarClass: viewsParams.floatBarClass,
      textareaHub: viewsParams.textareaHub,
    }) as ViewScreenContext;
  }

  private updateSelectorCursor(name: string | null): void {
    const { currentApplianceName } = this.options.context.applianceManager.getMemberState();
    // A cursor name is taken only from a user who draws here and has the selector in hand; any
    // other request is dropped.
    if (!this.isIdMasked && currentApplianceName === ApplianceNames.selector) this.updateCursorClass(name);
  }

  private createCameraBoundState(): CameraBoundState {
    const { previous, viewsParams } = this.options;
    // The old node's bound goes before the displayer's default. A bound in the view's state is
    // applied later by `updateState` and replaces either.
    const bound = previous?.cameraBoundState.cameraBound ?? viewsParams.cameraBound;
    const state = new CameraBoundState(this.screen, bound);
    const { cameraman } = state;
    const settings = previous?.cameraman;
    cameraman.disableRurorozirEvent = settings?.disableRurorozirEvent ?? viewsParams.disableOperations;
    cameraman.disableCameraTransform = settings?.disableCameraTransform ?? false;
    cameraman.handToolKey = settings ? settings.handToolKey : viewsParams.handToolKey;
    return state;
  }

  /**
   * Runs from the timer, so it takes the id and the hidden flag as they are by then, including
   * changes made since the constructor.
   */
  private createCursors(): CursorsManager {
    const { context, viewsParams } = this.options;
    return new CursorsManager({
      appVersion: context.appVersion,
      applianceManager: context.applianceManager,
      screen: this.screen,
      engine: context.engines.engines.mouseCurosrEngine,
      observerId: this.observerId,
      isHidden: this.areCursorsOff,
      willHideObserver: viewsParams.willHideSelfCursor,
      adapter: viewsParams.cursorAdapter,
    });
  }

  private moveCamera(moving: NonNullable<ViewStateOptions['cameraMoving']>): void {
    const animationMode = AnimationMode.Continuous;
    // The animation mode stands before the spread, so the caller's own one wins. Below, the
    // adapter mode stands after it, so a rectangle is centred whatever the caller asked for.
    if ('camera' in moving) this.cameraman.transformCamera({ animationMode, ...moving.camera });
    else
      this.cameraman.adaptRectangle({
        animationMode,
        ...moving.toContaint,
        adapterMode: RectangleAdapterMode.Centering,
      });
  }

  /**
   * An arrow function in a field, so the same reference serves to add and to remove the listener.
   * It exists before the constructor's body runs, although it is declared last.
   */
  private readonly onSizeUpdated = (size: Size) => {
    this.cameraBoundState?.setScreenSize(size);
    this.cursors?.updateScreenSize();
    this.render?.refreshSceneComponents();
    this.options.viewsParams.onScreenSizeUpdated?.(size);
  };
}
