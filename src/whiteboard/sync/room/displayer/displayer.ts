/*
 * Builds and holds the views, slides, camera and events around a replicated board, while
 * subclasses supply the model itself. Until updateLibraryNode runs there are no views, and what
 * callers ask of the main view waits in a state proxy. That method makes slides, painter and
 * context from the loaded modules, then the hub and, unless the application makes its own views,
 * the main view, which starts from the waiting state. A later call keeps the hub and hands it a
 * new context. After dispose, changes to the main view's state are dropped.
 */
import {
  AnimationMode,
  CallbacksImplement,
  EraserRadiusCursor,
  PluginManager,
  StateProxy,
  ViewsHub,
  ViewsImplement,
  ViewVisionMode,
  type BezierCurvePainter,
  type ViewsParams,
  type CallbackTable,
  type CameraBound,
  type CameraMove,
  type CursorAdapter,
  type PluginOperator,
  type RectangleMove,
  type RenderEngine,
  type Rurorozir,
  type ScreenType,
  type ViewImplement,
  type ViewsHubState,
  type ViewStateOptions,
  type WrappedComponent,
} from '../../../display/index';
import type { DynamicPptImplement, DynamicPptOptions } from '../../../ppt/bridge/index';
import type { Point } from '../../../primitives';
import {
  AdminObserverId,
  type EventWithDescription,
  type LibraryNode,
  type Logger,
} from '../../engine/index';
import type { ApplianceManager, PluginDescription } from '../../model/index';
import type { DrawingModules } from '../drawing-node';
import { InvisiblePluginNode } from '../plugins/invisible-plugin-node';
import type { InvisiblePluginClass } from '../plugins/invisible-plugin';
import type { PluginsImplement } from '../plugins/plugins';
import { CameraObserver } from './camera-observer';
import { provideDisplayer } from './consumers';
import {
  readEntireScenes,
  readSceneState,
  typeOfPath,
  type ScenePathType,
  type SceneRecord,
  type SceneStateRecord,
} from './scenes';
import { VennorEvents, type VennorEventListener, type VennorEventsListener } from './vennor-events';

/** What both a room and a player tell their caller. */
export interface DisplayerCallbacks {
  onHandToolActive: [active: boolean];
  onRenderDuration: [microseconds: number];
  onPPTLoadProgress: [uuid: string, progress: number];
}

/** A resting pen takes one extra step for each. */
const SAMPLE_RATIOS = [0.1, 0.3, 0.5, 0.7, 0.9, 1];

/** What rooms and players take from the package and from their caller. */
export interface DisplayerOptions {
  logger: Logger;
  rurorozir: Rurorozir;
  screenType: ScreenType;
  renderEngine: RenderEngine;
  autoResize: boolean;
  plugins: PluginsImplement;
  invisiblePlugins: readonly InvisiblePluginClass[];
  wrappedComponents: readonly WrappedComponent[];
  preloadDynamicPPT: boolean;
  userFonts?: Readonly<Record<string, string>>;
  pptParams?: Readonly<Record<string, unknown>>;
  userPayload?: unknown;
  handToolKey?: string;
  fontFamily?: string;
  cameraBound: CameraBound;
  disableCameraTransform?: boolean;
  disableOthersSelectingBox?: boolean;
  /** The application makes its own views, and none is made for it. */
  useMultiViews?: boolean;
  cursorAdapter?: CursorAdapter;
  useObservableState: boolean;
  onlyCallbackRemoteStateModify: boolean;
  urlInterrupter(url: string): string;
}

/** What a room and a player give their views and slides differently. */
export type RoomHooks = Partial<
  Pick<
    ViewsParams,
    | 'textareaHub'
    | 'floatBarClass'
    | 'eventInterrupter'
    | 'onTextareaUpdate'
    | 'onScreenSizeUpdated'
    | 'disableOperations'
    | 'willHideSelfCursor'
  >
> & { slides?: Partial<DynamicPptOptions> };

/** Whatever shows a replicated board, live or recorded: its views, its pages and its camera. */
export abstract class DisplayerImplement<Callbacks extends DisplayerCallbacks = DisplayerCallbacks> {
  /**
   * It must be in place before updateLibraryNode runs, which puts it into the context of the
   * views.
   */
  abstract readonly applianceManager: ApplianceManager;
  readonly callbacks: CallbacksImplement<Callbacks>;
  readonly useObservableState: boolean;
  readonly logger: Logger;
  protected readonly cameraObserver = new CameraObserver();
  protected readonly eraserRadiusCursor: EraserRadiusCursor;
  protected readonly invisiblePluginNode: InvisiblePluginNode;
  protected readonly vennorEvents: VennorEvents;
  /**
   * Undefined until the first updateLibraryNode, and replaced by each later one.
   */
  protected libraryNode: LibraryNode<DrawingModules> | undefined;
  protected dynamicPpt: DynamicPptImplement | null = null;
  protected bezierCurvePainter: BezierCurvePainter | null = null;
  /** Both keep what they are told until the model is loaded. */
  protected readonly hubState: StateProxy<ViewsHubState, ViewsHub>;
  protected readonly mainViewState: StateProxy<ViewStateOptions, ViewImplement>;
  /**
   * Set once and never cleared: a disposed displayer can't be used again.
   */
  private isDisposed = false;

  constructor(
    protected readonly displayerOptions: DisplayerOptions,
    callbacks: CallbackTable<Callbacks>,
  ) {
    const { logger, useObservableState, invisiblePlugins, disableCameraTransform } = displayerOptions;
    this.logger = logger;
    this.useObservableState = useObservableState;
    this.callbacks = new CallbacksImplement(callbacks);
    this.eraserRadiusCursor = new EraserRadiusCursor(logger);
    // The node receives this displayer while the subclass's own fields are not yet initialised,
    // since their constructor code runs after this one.
    this.invisiblePluginNode = new InvisiblePluginNode(this, logger, invisiblePlugins);
    this.vennorEvents = new VennorEvents(logger);
    this.mainViewState = new StateProxy<ViewStateOptions, ViewImplement>({ disableCameraTransform });
    this.hubState = new StateProxy<ViewsHubState, ViewsHub>({
      observerId: AdminObserverId,
      forcePPTLandscape: false,
      disalbeImageHit: false,
      disableOthersSelectingBox: displayerOptions.disableOthersSelectingBox ?? false,
      disableRurorozirEvent: false,
      cursorClass: null,
      cursorStyle: null,
    });
  }

  get hasLibraryNode(): boolean {
    return this.libraryNode !== undefined;
  }

  /** For views besides the main one. None until the model is loaded. */
  get views(): ViewsImplement | undefined {
    // Every read wraps the same hub in a new object, so two reads don't compare as equal.
    return this.viewsHub && new ViewsImplement(this.viewsHub);
  }

  get disableCameraTransform(): boolean {
    return this.mainViewState.state.disableCameraTransform ?? false;
  }
  set disableCameraTransform(disableCameraTransform: boolean) {
    this.putMainViewState({ disableCameraTransform });
  }

  getCurrentSceneState(): SceneStateRecord {
    return readSceneState(this.applianceManager);
  }

  scenePathType(path: string): ScenePathType {
    // Needs the loaded modules: before that libraryNode is undefined and this throws, so
    // hasLibraryNode should be asked first.
    return typeOfPath(this.applianceManager, this.libraryNode!.modules.TavlaModel, path);
  }

  /** Directory path to its scenes. */
  entireScenes(): Record<string, SceneRecord[]> {
    return readEntireScenes(this.applianceManager);
  }

  /** Null unbinds. */
  bindHtmlElement(divElement: HTMLElement | null): void {
    // An element bound before the model is loaded is kept in the state, and the main view is
    // created with it.
    this.putMainViewState({ divElement });
  }

  refreshViewSize(): void {
    // Without a main view, or after disposal, nothing happens.
    if (!this.isDisposed) this.mainView?.resizeScreen();
  }

  moveCamera(camera: CameraMove): void {
    this.putMainViewState({ cameraMoving: { camera } });
  }

  moveCameraToContain(rectangle: RectangleMove): void {
    this.putMainViewState({ cameraMoving: { toContaint: rectangle } });
  }

  /** Does nothing on a page without a slide. */
  scalePptToFit(): void {
    // The empty object covers both a missing scene and a scene without a slide; a width or height
    // of 0 also ends here.
    const { width, height } = this.applianceManager.getScene()?.ppt ?? {};
    if (!width || !height) return;
    const animationMode = AnimationMode.Continuous;
    // A slide is centred on the origin of the world: one of 1280 by 720 reaches from -640, -360 to
    // 640, 360.
    this.moveCameraToContain({ originX: -width / 2, originY: -height / 2, width, height, animationMode });
  }

  convertToPointInWorld({ x, y }: Point): Point {
    // Without a main view there is no camera to convert by, and the point comes back with its
    // coordinates unchanged.
    return this.mainView?.screen.convertPointToScene(x, y) ?? { x, y };
  }

  /** Object address of the picture. */
  async generateScreenshot(scenePath?: string, width?: number, height?: number): Promise<string> {
    // As the method is async, the caller gets a rejected promise and not a direct throw.
    if (!this.mainView) throw new Error('there is no main view');
    return this.mainView.generateScreenshot(scenePath, width, height);
  }

  /** With an interval, the events of that time, ms, come together. */
  addVennorEventListener(event: string, listener: VennorEventListener): void;
  addVennorEventListener(event: string, listener: VennorEventsListener, fireInterval: number): void;
  addVennorEventListener(
    event: string,
    listener: VennorEventListener | VennorEventsListener,
    fireInterval?: number,
  ): void {
    // The test is for undefined and not for a falsy value, so an interval of 0 still registers a
    // listener for groups of events.
    if (fireInterval === undefined)
      this.vennorEvents.addVennorEventListener(event, listener as VennorEventListener);
    else this.vennorEvents.addVennorEventsListener(event, listener as VennorEventsListener, fireInterval);
  }

  dispose(): void {
    if (this.isDisposed) return;
    // Marked before the releases, so that a state change or a resize which they may cause is
    // already ignored.
    this.isDisposed = true;
    this.viewsHub?.forEach((view) => view.release());
    this.eraserRadiusCursor.release();
    this.invisiblePluginNode.dispose();
    this.vennorEvents.dispose();
    this.cameraObserver.dispose();
  }

  protected get viewsHub(): ViewsHub | undefined {
    return this.hubState.owner;
  }

  protected get mainView(): ViewImplement | undefined {
    return this.mainViewState.owner;
  }

  protected fireVennorEvent(event: EventWithDescription): void {
    this.vennorEvents.fire(event);
  }

  /** The application's components around the board, and around those who they may ask: the last is outermost. */
  protected createWrappedComponents(): readonly WrappedComponent[] {
    return [
      ...this.displayerOptions.wrappedComponents,
      provideDisplayer(this as unknown as DisplayerImplement),
    ];
  }

  /** What a new plugin of a kind begins with. */
  protected assignAttributes(
    kind: string,
    attributes: PluginDescription['attributes'],
  ): PluginDescription['attributes'] {
    // A kind that isn't registered has no defaults, and its attributes pass through unchanged.
    const { defaultAttributes } = this.displayerOptions.plugins.findPlugin(kind) ?? {};
    // Given attributes win over the defaults: { a: 1, b: 2 } with { b: 3 } gives { a: 1, b: 3 }.
    // Nested objects are replaced whole, not merged.
    return defaultAttributes ? { ...defaultAttributes, ...attributes } : attributes;
  }

  /**
   * This operator is read-only: plugins can ask the time, but removing or updating throws. A
   * subclass with a writable board has to override it.
   */
  protected createPluginOperator(): PluginOperator {
    const refuse = (): never => {
      throw new Error('it is not a writable room');
    };
    return { isWritable: () => false, now: () => Date.now(), remove: refuse, update: refuse };
  }

  createBezierCurvePainter(painterClass?: typeof BezierCurvePainter): BezierCurvePainter | null {
    // Without a painter class in the loaded modules there is no painter, and whoever uses the
    // result must accept null.
    return painterClass ? new painterClass(SAMPLE_RATIOS) : null;
  }

  /** A second node comes after a reconnection to a newer model: the views and their cameras stay. */
  protected updateLibraryNode(libraryNode: LibraryNode, hooks: RoomHooks): void {
    this.libraryNode = libraryNode as LibraryNode<DrawingModules>;
    const { modules, appVersion } = this.libraryNode;
    const { plugins, renderEngine } = this.displayerOptions;
    // Slides and painter are made anew on every call, since they come from the modules of the node
    // just given.
    this.dynamicPpt = modules.TavlaRender.createDynamicPpt(this.slideOptions(hooks));
    this.bezierCurvePainter = this.createBezierCurvePainter(modules.TavlaRender.BezierCurvePainter);
    // Views get all that depends on the loaded modules in this one frozen object, so a newer model
    // means a new context and not a changed one.
    const context = Object.freeze({
      appVersion,
      applianceManager: this.applianceManager,
      pluginManager: new PluginManager(this.createPluginOperator(), plugins),
      dynamicPpt: this.dynamicPpt,
      bezierCurvePainter: this.bezierCurvePainter,
      engines: new modules.TavlaRender.EnginesHub(renderEngine),
    });
    // A hub that exists keeps the parameters it was made with: on a second call the hooks reach
    // the slides, but viewsParams isn't built again.
    if (this.viewsHub) this.viewsHub.updateContext(context);
    else {
      // The hub must be the owner before createMainView runs, which reads it through viewsHub.
      this.hubState.updateOwner(new ViewsHub(this.viewsParams(hooks), this.hubState.state, context));
      if (!this.displayerOptions.useMultiViews) this.createMainView();
    }
    // Reaches the main view in both cases, the one just created and the one that stayed.
    this.refreshViewSize();
  }

  /** Asks for the next page's slide before it is shown. */
  protected fetchNextPptSlideIfNeeded({ scenes, index }: SceneStateRecord): void {
    // On the last page this is undefined and nothing is fetched: with 3 scenes and index 2,
    // scenes[3] doesn't exist.
    const next = scenes[index + 1];
    if (this.displayerOptions.preloadDynamicPPT && next)
      this.dynamicPpt?.getPptSildeDefinition(next.ppt?.src ?? '');
  }

  private putMainViewState(state: ViewStateOptions): void {
    // Both camera moves, the element binding and the camera lock pass through here, so this one
    // check stops them all after disposal.
    if (!this.isDisposed) this.mainViewState.putState(state);
  }

  private createMainView(): void {
    // The view starts from whatever was collected so far, such as an element bound early.
    const view = this.viewsHub!.createView(this.mainViewState.state);
    view.mode = ViewVisionMode.Writable;
    this.mainViewState.updateOwner(view);
    // Following also reads the view's present camera at once, so cameraState is right before the
    // first movement.
    this.cameraObserver.follow(view);
    const callbacks = this.callbacks as unknown as CallbacksImplement<DisplayerCallbacks>;
    view.callbacks.forwardTo('onHandToolActive', callbacks);
    view.callbacks.forwardTo('onRenderDuration', callbacks);
  }

  /**
   * The slides' options are taken out here because they belong to slideOptions; the other hooks
   * are view parameters.
   */
  private viewsParams({ slides: _slides, ...hooks }: RoomHooks): ViewsParams {
    const { rurorozir, logger, renderEngine, screenType, autoResize, cameraBound } = this.displayerOptions;
    const { fontFamily, handToolKey, cursorAdapter, urlInterrupter } = this.displayerOptions;
    // Hooks are spread last, so a room or player can replace the defaults for disableOperations
    // and willHideSelfCursor, or the logging of render errors.
    return {
      rurorozir,
      logger,
      renderEngine,
      screenType,
      autoResize,
      cameraBound,
      fontFamily,
      handToolKey,
      cursorAdapter,
      urlInterrupter,
      disableOperations: false,
      willHideSelfCursor: true,
      wrappedComponents: this.createWrappedComponents(),
      onCatchErrorWhenRender: (error) => logger.error(error),
      ...hooks,
    };
  }

  private slideOptions({ slides }: RoomHooks): DynamicPptOptions {
    const { logger, preloadDynamicPPT: preload, userFonts, pptParams, userPayload } = this.displayerOptions;
    const callbacks = this.callbacks as unknown as CallbacksImplement<DisplayerCallbacks>;
    // As with the views, the hooks' own slide options come last and override these. The observerId
    // is read once, when the slides are made.
    return {
      logger,
      preload,
      userFonts,
      pptParams,
      userPayload,
      observerId: this.hubState.state.observerId,
      // These are functions and not values, because the page, the members and the broadcaster
      // change while the slides live on.
      getShownAddress: () => this.applianceManager.getScene()?.ppt?.src,
      getMembers: () => this.applianceManager.getMemberDisplayers(),
      getBroadcasterId: () => this.applianceManager.getBroadcasterId(),
      now: this.createPluginOperator().now,
      onPPTLoadProgress: (uuid: string, progress: number) =>
        void callbacks.dispatch('onPPTLoadProgress', (listener) => listener(uuid, progress)),
      ...slides,
    };
  }
}
