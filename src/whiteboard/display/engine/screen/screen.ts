/*
 * Keeps one scene, one page element and one camera in step. A camera request is filled up with the
 * values in force and goes, at once or by way of the animation, to `dispatchUpdatedEvent`, which
 * stores the camera, passes the displayed one to the updater and tells the listeners. The
 * rectangle of the latest fit is kept beside the camera, so that a change of size can work the
 * camera out anew. Assigning `divElement` measures, mounts and binds input; assigning null lets go
 * of the element again.
 */
import {
  createElement,
  type ComponentType,
  type CSSProperties,
  type ReactElement,
  type ReactNode,
} from 'react';
import type { DeviceType, Point, Rectangle, Size } from '../../../primitives';
import {
  cameraFitting,
  movedRectangle,
  pointOnScene,
  pointOnScreen,
  visionRectangleOf,
} from '../camera/camera';
import { CameraAnimation } from '../camera/camera-animation';
import {
  AnimationMode,
  RectangleAdapterMode,
  type CameraMove,
  type CameraStateRecord,
  type RectangleMove,
} from '../camera/camera-state';
import { Glance } from '../camera/glance';
import { EventProxyImplement } from '../input/event-proxy';
import { RenderLayoutMode, type AbstractRenderEngine } from '../render-engine';
import type { ComponentImplement } from '../tree/component';
import type { SceneImplement } from '../tree/scene';
import { hitTest } from './hit-test';
import type { ViewScreenContext } from './screen-context';
import type { RootState } from './screen-renderer';
import { ScreenUpdater } from './screen-updater';
import { Screenshoter, type ScreenshotOptions } from './screenshoter';

export interface ScreenOptions {
  className: string;
  context: ViewScreenContext;
  /** Follows the size of its page element. */
  autoResize?: boolean;
  /**
   * A first size, 0 when left out; mounting an element replaces it with the measured one.
   */
  width?: number;
  height?: number;
  engines: readonly AbstractRenderEngine[];
  layoutMode?: RenderLayoutMode;
  /** True keeps the event from the board. */
  eventInterrupter?: ((event: Event) => boolean) | undefined;
  wrappedComponents?: readonly ComponentType<{ children?: ReactNode }>[];
  /** Microseconds. */
  onRenderDuration?: (duration: number) => void;
}

export interface ScreenEvents {
  /**
   * Comes last in a change of size: the `screenUpdated` and `cameraUpdated` sent before it already
   * belong to the new size.
   */
  sizeUpdated: Size;
  cameraUpdated: CameraStateRecord;
  /**
   * Comes before `cameraUpdated` when the camera changes, and alone when only the glance does;
   * `camera` is without the glance in both cases.
   */
  screenUpdated: Size & { camera: CameraStateRecord };
  renderErrorCatched: Error;
}

type Listener<Name extends keyof ScreenEvents> = (value: ScreenEvents[Name]) => void;

/**
 * The latest fit as it was asked for, not the camera that came of it: another size needs another
 * camera for the same rectangle.
 */
interface AdaptedRectangle {
  rectangle: Rectangle;
  mode: RectangleAdapterMode;
}

/** What a caller leaves out, or gives as no number, stays as it is. */
function completed(move: CameraMove, { centerX, centerY, scale }: CameraStateRecord): CameraStateRecord {
  const pick = (value: number | undefined, now: number) => (Number.isFinite(value) ? value! : now);
  // Zero and negative scales are finite and so get through `pick`; the check below turns them
  // down, because margins are divided by the scale. From centre (10, 20) at scale 2, a move of {
  // centerX: 50, scale: 0 } gives centre (50, 20), still at scale 2.
  const nextScale = pick(move.scale, scale);
  return {
    centerX: pick(move.centerX, centerX),
    centerY: pick(move.centerY, centerY),
    scale: nextScale > 0 ? nextScale : scale,
  };
}

/** Shows one scene in one page element through a camera. Points are pixels from its top left corner. */
export class ScreenImplement {
  readonly updater: ScreenUpdater;
  readonly layoutMode: RenderLayoutMode;
  readonly wrappedComponents: readonly ComponentType<{ children?: ReactNode }>[];
  readonly onRenderDuration: ((duration: number) => void) | undefined;
  private readonly autoResize: boolean;
  private readonly eventInterrupter: (event: Event) => boolean;
  /**
   * Being sets, they hold a listener added twice only once, and a single removal is enough.
   */
  private readonly listeners: { [Name in keyof ScreenEvents]: Set<Listener<Name>> } = {
    sizeUpdated: new Set(),
    cameraUpdated: new Set(),
    screenUpdated: new Set(),
    renderErrorCatched: new Set(),
  };
  private size: Size;
  private _camera: CameraStateRecord = Object.freeze({ centerX: 0, centerY: 0, scale: 1 });
  /**
   * Field initialisers run in order, so this has to stay below `_camera`.
   */
  private _shownCamera = this._camera;
  private readonly animation: CameraAnimation;
  readonly glance = new Glance((isTransition) => this.show(isTransition));
  /**
   * Set by `adaptRectangle`, shifted by other camera moves, and put back unchanged after a change
   * of size.
   */
  private adapted: AdaptedRectangle | undefined;
  private proxy: EventProxyImplement | undefined;
  private element: HTMLElement | null = null;
  /**
   * Present only while a size observer runs; calling it disconnects that observer.
   */
  private stopWatchingSize: (() => void) | undefined;
  private _context: ViewScreenContext;
  private _rootState: RootState;

  constructor(
    readonly scene: SceneImplement,
    options: ScreenOptions,
  ) {
    this._context = options.context;
    this._rootState = { className: options.className, style: undefined, takesTouches: true };
    this.layoutMode = options.layoutMode ?? RenderLayoutMode.Normal;
    this.autoResize = Boolean(options.autoResize);
    this.size = { width: options.width ?? 0, height: options.height ?? 0 };
    this.wrappedComponents = Object.freeze([...(options.wrappedComponents ?? [])]);
    this.eventInterrupter = options.eventInterrupter ?? (() => false);
    this.onRenderDuration = options.onRenderDuration;
    // Frames of a glide come back through this callback; an immediate move is dispatched by
    // `updateCameraAnimation` itself.
    this.animation = new CameraAnimation(this._camera, (camera, isTransition) =>
      this.dispatchUpdatedEvent(camera, isTransition),
    );
    // Made last, as it is handed this screen and should find the other fields filled.
    this.updater = new ScreenUpdater(this, options.engines);
  }

  get camera(): CameraStateRecord {
    return this._camera;
  }
  /** By which all is drawn and pointed at: the camera, moved by the glance that nobody else hears of. */
  get shownCamera(): CameraStateRecord {
    return this._shownCamera;
  }
  /** Where a camera that glides will come to rest. */
  get targetCamera(): CameraStateRecord {
    return this.animation.target;
  }
  get width(): number {
    return this.size.width;
  }
  get height(): number {
    return this.size.height;
  }
  get deviceType(): DeviceType {
    return this.scene.deviceType;
  }
  /** What the camera shows, in scene units. */
  get visionRectangle(): Rectangle {
    return visionRectangleOf(this.camera, this.size);
  }
  /** What a screen of another size would show too. None before the first fit. */
  get sight(): Rectangle | undefined {
    return this.adapted?.rectangle;
  }
  /** True while the camera moves and quality may wait. */
  get isTransition(): boolean {
    return this.animation.isMoving;
  }

  get context(): ViewScreenContext {
    return this._context;
  }
  set context(context: ViewScreenContext) {
    // Freezes the caller's own object, not a copy, so a change of context takes a new object.
    this._context = Object.freeze(context);
    this.updater.updateContext();
  }

  get rootState(): RootState {
    return this._rootState;
  }
  get className(): string {
    return this._rootState.className;
  }
  set className(className: string) {
    this.setRootState({ ...this._rootState, className });
  }
  get style(): CSSProperties | undefined {
    return this._rootState.style;
  }
  set style(style: CSSProperties | undefined) {
    this.setRootState({ ...this._rootState, style });
  }

  /** Otherwise fingers scroll and zoom the page, as anywhere else on it. */
  get takesTouches(): boolean {
    return this._rootState.takesTouches;
  }
  set takesTouches(takesTouches: boolean) {
    if (takesTouches !== this.takesTouches) this.setRootState({ ...this._rootState, takesTouches });
  }

  /** Made on first use: a screen without a user needs none. */
  get eventProxy(): EventProxyImplement {
    // Gets the element of the moment, which may be null; later ones reach it through `bind` in the
    // `divElement` setter.
    this.proxy ??= new EventProxyImplement(this, this.eventInterrupter, this.element);
    return this.proxy;
  }

  get divElement(): HTMLElement | null {
    return this.element;
  }
  set divElement(element: HTMLElement | null) {
    // Assigning the same element again must not tear down and rebuild what is drawn in it.
    if (element === this.element) return;
    this.stopWatchingSize?.();
    this.stopWatchingSize = undefined;
    this.updater.unmount();
    this.element = element;
    if (element) {
      // Measured before mounting, so that the first drawing already has the element's size and the
      // camera that fits it. This happens with or without `autoResize`, which only decides whether
      // later changes are followed.
      this.resize();
      this.updater.mount(element);
      if (this.autoResize) this.watchSize(element);
    }
    this.proxy?.bind(element);
  }

  convertPointToScene(x: number, y: number): Point {
    // Uses the displayed camera, so that a point under the pointer leads to what is seen there
    // even while a glance shifts the picture.
    return pointOnScene(this.shownCamera, this.size, x, y);
  }
  convertPointToScreen(x: number, y: number): Point {
    return pointOnScreen(this.shownCamera, this.size, x, y);
  }

  /** Components within `radius` pixels of a point, topmost first; `id` is the model object's identifier. */
  hitTest(x: number, y: number, radius: number): readonly ComponentImplement[] {
    return hitTest(this, x, y, radius);
  }

  transformCamera(move: CameraMove): void {
    // False marks the move as no transition; it may still glide if `move.animationMode` says so.
    this.setCameraTransfrom(move, false);
  }

  /** A new size repeats the latest fit, so the camera takes that along. */
  setCameraTransfrom(move: CameraMove, isTransition: boolean): void {
    // Built on the target and not on the present camera: during a glide to centerX 300, a move
    // that names only a scale still ends at centerX 300.
    const camera = completed(move, this.animation.target);
    if (this.adapted) {
      const { rectangle, mode } = this.adapted;
      // The camera that the stored rectangle would get at this size is the starting point; the
      // rectangle is then moved by the difference between it and the new camera.
      const fitting = this.cameraWithAdaptRectangle(rectangle, mode);
      this.adapted = { rectangle: movedRectangle(rectangle, fitting, camera), mode };
    }
    this.updateCameraAnimation(camera, move.animationMode ?? AnimationMode.Immediately, isTransition);
  }

  updateCameraAnimation(camera: CameraStateRecord, mode: AnimationMode, isTransition: boolean): void {
    // Nothing is dispatched here, since the animation reports its own steps through the
    // constructor's callback.
    if (mode === AnimationMode.Continuous) return this.animation.moveTo(camera, isTransition);
    // First: whoever hears of the camera may correct it at once.
    this.animation.moveToRightNow(camera, isTransition);
    this.dispatchUpdatedEvent(camera, isTransition);
  }

  setTransition(isTransition: boolean): void {
    // The present camera is sent out once more, because the updater learns of the flag only along
    // with a camera. Listeners are therefore called although the camera's values are the same.
    if (isTransition !== this.animation.isTransition)
      this.updateCameraAnimation(this.camera, AnimationMode.Immediately, isTransition);
  }

  /**
   * Only calculates and moves nothing. The answer depends on the present size, so a new size has
   * to be stored before this is called.
   */
  cameraWithAdaptRectangle(rectangle: Rectangle, mode: RectangleAdapterMode): CameraStateRecord {
    return cameraFitting(this.size, rectangle, mode);
  }

  adaptRectangle(request: RectangleMove): void {
    const { animationMode, adapterMode: mode = RectangleAdapterMode.Centering, ...rectangle } = request;
    const { originX, originY, width, height } = rectangle;
    const animation = animationMode && { animationMode };
    // Without an area there is no scale to fit, so the camera centres on the rectangle at scale 1.
    // Origin (100, 40) with width 0 and height 60 gives centre (100, 70). The earlier fit is put
    // back afterwards, as the move would have shifted it.
    if (!width || !height) {
      const { adapted } = this;
      this.transformCamera({
        centerX: originX + width / 2,
        centerY: originY + height / 2,
        scale: 1,
        ...animation,
      });
      this.adapted = adapted;
      return;
    }
    this.setCameraTransfrom({ ...this.cameraWithAdaptRectangle(rectangle, mode), ...animation }, false);
    // Stored after the move, which would otherwise shift this rectangle as if it were the old fit.
    this.adapted = Object.freeze({ rectangle: { originX, originY, width, height }, mode });
  }

  refreshSize(width: number, height: number): void {
    // Repeated measurements of the same size end here, without redrawing or events.
    if (width === this.width && height === this.height) return;
    this.size = { width, height };
    const { adapted } = this;
    // With no fit yet, the centre and scale stay and the larger or smaller element shows more or
    // less around them.
    const camera = adapted ? this.cameraWithAdaptRectangle(adapted.rectangle, adapted.mode) : this.camera;
    this.setCameraTransfrom(camera, false);
    // The call above moved the stored rectangle along with the camera. Putting the original back
    // keeps rounding from adding up over many changes of size.
    this.adapted = adapted;
    this.updater.updateSize();
    this.fire('sizeUpdated', { width, height });
  }

  /** Measures the page element. */
  resize(): void {
    // `clientWidth` and `clientHeight` are whole pixels inside the borders, and 0 for an element
    // that isn't laid out.
    if (this.element) this.refreshSize(this.element.clientWidth, this.element.clientHeight);
  }

  dispatchUpdatedEvent(camera: CameraStateRecord, isTransition: boolean): void {
    // A frozen copy, so that neither the sender nor a listener can alter the camera held here.
    this._camera = Object.freeze({ ...camera });
    this.show(isTransition);
    this.fire('cameraUpdated', this._camera);
  }

  /** A picture of the scene, for the caller to mount. What is left out is as on this screen. */
  renderScreenshot(options: Partial<ScreenshotOptions> = {}): ReactElement {
    // Defaults to the camera without the glance, so a passing glance doesn't get into the picture.
    const { camera = this.camera, width = this.width, height = this.height } = options;
    return createElement(Screenshoter, { screen: this, camera, width, height });
  }

  /** To be told of whatever fails to be drawn. */
  catchRenderError(error: unknown, componentStack?: string | null): void {
    this.scene.logger.error('rurorozir catch render error: ', error, ' stack: ', componentStack);
    // Anything can be thrown, but listeners are promised an Error: a thrown 'x' reaches them as an
    // Error with the message 'x'.
    this.fire('renderErrorCatched', error instanceof Error ? error : new Error(String(error)));
  }

  addSizeUpdatedListener(listener: Listener<'sizeUpdated'>): void {
    this.listeners.sizeUpdated.add(listener);
  }
  removeSizeUpdatedListener(listener: Listener<'sizeUpdated'>): void {
    this.listeners.sizeUpdated.delete(listener);
  }
  addCameraUpdatedListener(listener: Listener<'cameraUpdated'>): void {
    this.listeners.cameraUpdated.add(listener);
  }
  removeCameraUpdatedListener(listener: Listener<'cameraUpdated'>): void {
    this.listeners.cameraUpdated.delete(listener);
  }
  addScreenUpdatedListener(listener: Listener<'screenUpdated'>): void {
    this.listeners.screenUpdated.add(listener);
  }
  removeScreenUpdatedListener(listener: Listener<'screenUpdated'>): void {
    this.listeners.screenUpdated.delete(listener);
  }
  addRenderErrorCatchedListener(listener: Listener<'renderErrorCatched'>): void {
    this.listeners.renderErrorCatched.add(listener);
  }
  removeRenderErrorCatchedListener(listener: Listener<'renderErrorCatched'>): void {
    this.listeners.renderErrorCatched.delete(listener);
  }

  private show(isTransition: boolean): void {
    // Worked out anew from the true camera each time, so glances never add up in `_camera`.
    this._shownCamera = Object.freeze(this.glance.past(this._camera));
    this.updater.updateCamera(isTransition);
    this.fire('screenUpdated', { camera: this._camera, ...this.size });
  }

  private fire<Name extends keyof ScreenEvents>(name: Name, value: ScreenEvents[Name]): void {
    // Walks the live set: a listener removed before its turn is skipped, and one added meanwhile
    // is still called in this round.
    for (const listener of this.listeners[name]) listener(value);
  }

  private setRootState(state: RootState): void {
    this._rootState = state;
    // Without a renderer the state is only kept, to be read from `rootState`.
    this.updater.renderer?.setState(state);
  }

  private watchSize(element: HTMLElement): void {
    // An observer also reports soon after it starts; `refreshSize` drops that report if the size
    // is still the one measured at mounting.
    const observer = new ResizeObserver(() => this.resize());
    observer.observe(element);
    this.stopWatchingSize = () => observer.disconnect();
  }
}
