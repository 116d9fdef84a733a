/*
 * Presents the board in one element and outlives the model it shows: everything bound to the model
 * sits in a `ViewContextNode` that `updateContext` replaces. State changes go through `putState`
 * to the node, while size, camera and hand-tool events come back from its screen and cameraman and
 * are passed on to `callbacks`. The mode decides whether the view follows the room's page and
 * camera and whether its user is the writer. Changes of mode or focus run inside
 * `watchingScenePath`, which brings the cursors and the announced path up to date afterwards.
 */
import { reaction } from 'mobx';
import type { Point, Size } from '../../../primitives';
import { textOfPath } from '../../../sync/model/scenes/scene-path';
import { isSameCamera } from '../../engine/camera/camera';
import type {
  CameramanImplement,
  CameraStateRecord,
  CameraTransformation,
  RurorozirEvent,
  ScreenImplement,
} from '../../engine/index';
import type { TargetsMap } from '../registry/whiteboard-render';
import { CallbacksImplement } from './callbacks';
import type { CommonScreenContext } from './screen-context';
import { StateOwner } from './state-owner';
import { ViewContextNode } from './view-context-node';
import { ViewVisionMode, type ViewsContext, type ViewsParams, type ViewStateOptions } from './view-options';

export interface ViewCallbacks {
  onSizeUpdated: [size: Size];
  onCameraUpdated: [camera: CameraStateRecord];
  onScenePathUpdated: [path: string];
  onHandToolActive: [active: boolean];
  onRenderDuration: [microseconds: number];
  onCameraTransform: [phase: CameraTransformation];
}

export interface ViewDelegate {
  /** May refuse by throwing. */
  onIsWriterChanged(isWriter: boolean): void;
  onRelease(): void;
  /**
   * Passed to the cameraman as a bare function, so an implementation can't rely on `this`. It must
   * also stay the same function, since it is read again when the listener is removed.
   */
  onRurorozirEvent(event: RurorozirEvent): void;
}

export interface ViewOptions {
  id: string;
  commonScreenContext: CommonScreenContext;
  viewsParams: ViewsParams;
  context: ViewsContext;
}

/**
 * Freedom follows neither camera nor page, FollowScene the page only, and the other two follow
 * both.
 */
const followsCamera = (mode: ViewVisionMode): boolean =>
  mode === ViewVisionMode.Writable || mode === ViewVisionMode.FollowSceneAndCamera;
const followsScene = (mode: ViewVisionMode): boolean => mode !== ViewVisionMode.Freedom;

/** The board in one page element. */
export class ViewImplement extends StateOwner<ViewStateOptions> {
  readonly id: string;
  readonly callbacks = new CallbacksImplement<ViewCallbacks>();
  private currentMode = ViewVisionMode.FollowSceneAndCamera;
  private currentSize: Size = Object.freeze({ width: 0, height: 0 });
  private currentCamera: CameraStateRecord = Object.freeze({ centerX: 0, centerY: 0, scale: 1 });
  /**
   * Undefined until the first refresh, which happens in the constructor. Listeners added later
   * don't hear that first path and have to read `scenePath`.
   */
  private currentPath: string | undefined;
  private wantedFocusPath: string | undefined;
  private node: ViewContextNode;
  private commonScreenContext: CommonScreenContext;
  private context: ViewsContext;
  private isReleased = false;
  private unregister: () => void;
  private stopWatchingPath: () => void;

  constructor(
    private readonly options: ViewOptions,
    state: ViewStateOptions,
    private readonly delegate: ViewDelegate,
  ) {
    // Only stores the state and doesn't call `onStateUpdate`, which would need the node. The node
    // reads the state itself when it is created.
    super(state);
    this.id = options.id;
    // Both fields must be set before `createNode`, which hands them to the node.
    ({ commonScreenContext: this.commonScreenContext, context: this.context } = options);
    this.node = this.createNode();
    this.unregister = this.register();
    this.stopWatchingPath = this.watchPath();
  }

  get mode(): ViewVisionMode {
    return this.currentMode;
  }
  set mode(mode: ViewVisionMode) {
    this.assertAlive();
    if (mode !== this.currentMode) this.watchingScenePath(() => this.changeMode(mode));
  }

  get focusScenePath(): string | undefined {
    return this.wantedFocusPath;
  }
  set focusScenePath(path: string | undefined) {
    this.assertAlive();
    if (path === this.wantedFocusPath) return;
    // Kept in every mode, but applied only in Freedom. A path set while the view follows the room
    // takes effect on the change to Freedom.
    this.wantedFocusPath = path;
    if (!followsScene(this.mode)) this.watchingScenePath(() => (this.node.focusScenePath = path));
  }

  /**
   * The room's page as last announced, not the page that the view is focused on.
   */
  get scenePath(): string | undefined {
    return this.currentPath;
  }
  get camera(): CameraStateRecord {
    return this.currentCamera;
  }
  get size(): Size {
    return this.currentSize;
  }
  get screen(): ScreenImplement {
    return this.node.screen;
  }
  get cameraman(): CameramanImplement {
    return this.node.cameraman;
  }
  get divElement(): HTMLElement | null {
    return this.state.divElement ?? null;
  }
  set divElement(divElement: HTMLElement | null) {
    this.putState({ divElement });
  }

  /** Identifier to the part of it that the event is on; none when it is on no such part. */
  getTargetsMap(event: RurorozirEvent, point: Point = event.pointOnScene): TargetsMap | undefined {
    return this.node.getTargetsMap(event, point);
  }
  cancelCurrentContinuityEvent(): void {
    this.cameraman.cancelCurrentContinuityEvent();
  }
  setCommonScreenContext(context: CommonScreenContext): void {
    this.commonScreenContext = context;
    this.node.setCommonScreenContext(context);
  }
  updateDisableRurorozirEvent(disable: boolean): void {
    this.cameraman.disableRurorozirEvent = disable;
  }
  updateCursorClass(name: string | null): void {
    this.node.updateCursorClass(name);
  }
  updateCursorStyle(cursor: string | null): void {
    this.node.updateCursorStyle(cursor);
  }
  resizeScreen(): void {
    this.node.resizeScreen();
  }
  /** To be called after each change of the model's scenes. */
  refreshRender(): void {
    this.node.refreshRender();
  }
  /** The size is the element's own unless told otherwise. */
  scenePreview(scenePath: string, element: HTMLElement, width?: number, height?: number): void {
    this.node.scenePreview(scenePath, element, width, height);
  }
  fillSceneSnapshot(scenePath: string, element: HTMLElement, width: number, height: number): void {
    this.node.fillSceneSnapshot(scenePath, element, width, height);
  }
  generateScreenshot(scenePath?: string, width?: number, height?: number): Promise<string> {
    return this.node.generateScreenshot(scenePath, width, height);
  }
  fireRenderDuration(duration: number): void {
    this.callbacks.dispatch('onRenderDuration', (listener) => listener(duration));
  }

  /** Builds the screen anew; the camera's settings carry over. */
  updateContext(context: ViewsContext): void {
    this.assertAlive();
    // Whoever draws would never hear of the end of a press that its screen takes along.
    this.cancelCurrentContinuityEvent();
    const old = this.node;
    this.context = context;
    // Watcher and listeners let go before the old node is released, so no size or camera change
    // from its teardown is reported as one of this view.
    this.stopWatchingPath();
    this.unregister();
    const { floatBarMask } = old;
    old.release();
    // The new node reads the camera, the bound and the cameraman's settings of the old one after
    // its release, so releasing must leave them readable.
    this.node = this.createNode(old);
    // A new node starts with float bar and id masked. The first is carried over from the old node,
    // the second follows from the mode.
    this.node.floatBarMask = floatBarMask;
    this.node.observerIdMask = this.mode !== ViewVisionMode.Writable;
    this.unregister = this.register();
    this.watchingScenePath(() => {
      // A new render has no focus yet, so a view in Freedom gets its wanted page back here.
      if (!followsScene(this.mode)) this.node.focusScenePath = this.wantedFocusPath;
    });
    this.stopWatchingPath = this.watchPath();
  }

  release(): void {
    // A second release throws instead of tearing down twice.
    this.assertAlive();
    this.cancelCurrentContinuityEvent();
    this.stopWatchingPath();
    this.unregister();
    this.node.release();
    // Set before the delegate hears of it, so a delegate that calls `release` again gets an error.
    this.isReleased = true;
    this.delegate.onRelease();
  }

  protected override onStateUpdate(partial: Partial<ViewStateOptions>): void {
    this.assertAlive();
    // A press under way belongs to the element that is about to be left, so it is ended before the
    // node switches. A `putState` that changes nothing doesn't get this far.
    if (partial.divElement !== undefined) this.cancelCurrentContinuityEvent();
    this.node.updateState(partial);
  }

  private assertAlive(): void {
    if (this.isReleased) throw new Error(`view ${this.id} was released`);
  }

  private changeMode(mode: ViewVisionMode): void {
    const before = this.currentMode;
    // First: whoever may not become the writer keeps its mode, and all that goes with it.
    if (mode === ViewVisionMode.Writable) this.delegate.onIsWriterChanged(true);
    if (before === ViewVisionMode.Writable) this.delegate.onIsWriterChanged(false);
    // Going from FollowScene to Writable moves the camera to the shared view. Going from
    // FollowSceneAndCamera to Writable doesn't, as the view was following already.
    if (followsCamera(mode) && !followsCamera(before)) this.node.refreshCameraToFocus();
    // True only when Freedom is entered or left. Entering applies the remembered focus, leaving
    // clears it from the node but not from `wantedFocusPath`.
    if (followsScene(mode) !== followsScene(before))
      this.node.focusScenePath = followsScene(mode) ? undefined : this.wantedFocusPath;
    this.node.observerIdMask = this.node.floatBarMask = mode !== ViewVisionMode.Writable;
    // Assigned last, so a delegate that throws leaves the old mode in force. The refresh that
    // follows in `watchingScenePath` already sees the new one.
    this.currentMode = mode;
  }

  // Which page is shown

  /** Remote cursors belong to the room's page: a view that looks at another one hides them. */
  private get areCursorsHidden(): boolean {
    const focus = this.wantedFocusPath;
    // All three must hold: a view in Freedom without a focus still shows its cursors, and so does
    // one whose focus is the room's own page.
    return focus !== undefined && !followsScene(this.currentMode) && focus !== this.roomPath;
  }

  private get roomPath(): string {
    return textOfPath(this.context.applianceManager.scenes.currentPath);
  }

  private watchPath(): () => void {
    return reaction(
      () => this.roomPath,
      () => this.refreshScenePath(),
      { fireImmediately: true },
    );
  }

  private watchingScenePath(action: () => void): void {
    try {
      action();
    } finally {
      // Also runs when the action throws, for instance on a refused writer; the error still
      // reaches the caller.
      this.refreshScenePath();
    }
  }

  private refreshScenePath(): void {
    // Stands before the early return, because a change of focus or mode can alter it while the
    // room's path stays the same.
    this.node.areCursorsHidden = this.areCursorsHidden;
    const path = this.node.scenePath;
    if (path === this.currentPath) return;
    this.currentPath = path;
    this.callbacks.dispatch('onScenePathUpdated', (listener) => listener(path));
  }

  // The screen

  private createNode(previous?: ViewContextNode): ViewContextNode {
    return new ViewContextNode({
      view: this,
      commonScreenContext: this.commonScreenContext,
      context: this.context,
      viewsParams: this.options.viewsParams,
      areCursorsHidden: this.areCursorsHidden,
      previous,
    });
  }

  private register(): () => void {
    // Held in constants, so the returned function detaches from this very node even after
    // `this.node` has moved on to another.
    const { screen, cameraman } = this.node;
    const onSize = (size: Size) => this.updateSize(size);
    const onCamera = (camera: CameraStateRecord) => this.updateCamera(camera);
    const onHand = (active: boolean) =>
      void this.callbacks.dispatch('onHandToolActive', (listener) => listener(active));
    const onTransform = (phase: CameraTransformation) =>
      void this.callbacks.dispatch('onCameraTransform', (listener) => listener(phase));
    // Takes over the values the screen already has, as listeners hear only of later changes. After
    // a rebuild, only values that really differ are announced.
    this.updateSize(screen);
    this.updateCamera(screen.camera);
    screen.addSizeUpdatedListener(onSize);
    screen.addCameraUpdatedListener(onCamera);
    cameraman.addRurorozirEventListener(this.delegate.onRurorozirEvent);
    cameraman.addHandToolActiveListener(onHand);
    cameraman.addCameraTransformationListener(onTransform);
    return () => {
      screen.removeSizeUpdatedListener(onSize);
      screen.removeCameraUpdatedListener(onCamera);
      cameraman.removeRurorozirEventListener(this.delegate.onRurorozirEvent);
      cameraman.removeHandToolActiveListener(onHand);
      cameraman.removeCameraTransformationListener(onTransform);
    };
  }

  private updateSize({ width, height }: Size): void {
    if (width === this.currentSize.width && height === this.currentSize.height) return;
    // Stored before the dispatch, so a listener that reads `size` finds the value it was given.
    this.currentSize = Object.freeze({ width, height });
    this.callbacks.dispatch('onSizeUpdated', (listener) => listener(this.currentSize));
  }

  private updateCamera(camera: CameraStateRecord): void {
    if (isSameCamera(camera, this.currentCamera)) return;
    // A frozen copy, so what listeners keep doesn't change with the screen's next move.
    this.currentCamera = Object.freeze({ ...camera });
    this.callbacks.dispatch('onCameraUpdated', (listener) => listener(this.currentCamera));
  }
}
