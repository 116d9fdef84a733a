import { DeviceType, type Size } from '../../../primitives';
import { isSameCamera, zoomedCamera } from '../camera/camera';
import { isCameraBorderEquals, NO_BORDER, type CameraBorder } from '../camera/camera-border';
import { CameraBorderTransformer } from '../camera/camera-border-transformer';
import {
  AnimationMode,
  CameraTransformation,
  type CameraMove,
  type CameraStateRecord,
  type RectangleMove,
} from '../camera/camera-state';
import { CameraView } from '../camera/camera-view';
import type { ScreenImplement } from '../screen/screen';
import { ContinuityNode } from './continuity-node';
import { Delayer } from '../../../sync/engine/timing';
import type { EngineEvent } from './engine-event';
import type { EventProxyImplement } from './event-proxy';
import { HandTool } from './hand-tool';
import { isPageEnlarged } from './page-zoom';
import { RurorozirEventKind as Kind } from './rurorozir-event';
import { EventAndCameraSorter } from './touch-sorter';

/** Ms without a wheel event after which its camera move is over and the picture gets sharp. */
const RefreshTimeoutOnDesktop = 200;

enum Route {
  PassOn,
  Wheel,
  Touch,
  Key,
  Drop,
}

const TOUCHES = [Kind.TouchStart, Kind.TouchMove, Kind.TouchEnd, Kind.TouchCancel];
const MICE = [Kind.MouseDown, Kind.MouseUp, Kind.MouseMove, Kind.MouseLeave];
const KEYS = [Kind.KeyDown, Kind.KeyUp];

/** What becomes of an event on each kind of device; kinds that aren't listed pass on. */
const routes = (wheel: Route, touch: Route, mouse: Route, key: Route): Partial<Record<Kind, Route>> =>
  Object.fromEntries([
    [Kind.MouseWheel, wheel],
    ...TOUCHES.map((kind) => [kind, touch]),
    ...MICE.map((kind) => [kind, mouse]),
    ...KEYS.map((kind) => [kind, key]),
  ]) as Partial<Record<Kind, Route>>;

const ROUTES: Record<DeviceType, Partial<Record<Kind, Route>>> = {
  [DeviceType.Desktop]: routes(Route.Wheel, Route.Drop, Route.PassOn, Route.Key),
  [DeviceType.Touch]: routes(Route.PassOn, Route.Touch, Route.Drop, Route.Key),
  [DeviceType.Surface]: routes(Route.Wheel, Route.Touch, Route.PassOn, Route.PassOn),
};

/** Two fingers that move the camera. */
interface Gesture {
  /** Where they have it, without what a changed border adds. */
  camera: CameraStateRecord;
  transformer: CameraBorderTransformer;
}

type Listeners<Value> = Set<(value: Value) => void>;
const tell = <Value>(listeners: Listeners<Value>, value: Value): void => {
  for (const listener of listeners) listener(value);
};

/** Moves one screen's camera for its user and hands on all input that is no camera move. */
export class CameramanImplement {
  private isCameraLocked = false;
  private border = NO_BORDER;
  private isReleased = false;
  private gesture: Gesture | undefined;
  private isDragging = false;
  /** Where the camera goes when the last finger is up. */
  private cameraAfterGroup: CameraStateRecord | undefined;
  /** A programmatic move that came during a gesture; the last one counts. */
  private deferred: (() => void) | undefined;
  private readonly events: Listeners<EngineEvent> = new Set();
  private readonly transformations: Listeners<CameraTransformation> = new Set();
  private readonly handActivity: Listeners<boolean> = new Set();
  private readonly cameraView: CameraView;
  private readonly afterWheel = new Delayer(() => this.endWheel());
  private readonly handTool = new HandTool((active) => this.onHandActive(active));
  private readonly continuity = new ContinuityNode((event) => this.onContinuityCancel(event));
  private readonly sorter: EventAndCameraSorter | undefined;

  constructor(
    private readonly screen: ScreenImplement,
    private readonly eventProxy: EventProxyImplement,
    border: Partial<CameraBorder> = {},
  ) {
    this.cameraView = new CameraView({ width: screen.width, height: screen.height }, this.border);
    if (screen.deviceType !== DeviceType.Desktop) this.sorter = this.createSorter();
    this.setCameraBorder(border);
    eventProxy.addListener(this.onEvent);
    screen.addScreenUpdatedListener(this.onScreenUpdated);
  }

  get handToolActive(): boolean {
    return this.handTool.active;
  }
  set handToolActive(active: boolean) {
    this.handTool.active = active;
  }
  get handToolKey(): string | undefined {
    return this.handTool.key;
  }
  set handToolKey(key: string | undefined) {
    this.handTool.key = key;
  }
  get cameraBorder(): CameraBorder {
    return this.border;
  }
  get disableCameraTransform(): boolean {
    return this.isCameraLocked;
  }
  set disableCameraTransform(disable: boolean) {
    this.isCameraLocked = disable;
    this.refreshTouches();
  }
  get disableRurorozirEvent(): boolean {
    return this.continuity.disable;
  }
  set disableRurorozirEvent(disable: boolean) {
    this.continuity.disable = disable;
    this.refreshTouches();
  }

  /** Ends a press in progress; its listeners get the cancel event. */
  cancelCurrentContinuityEvent(): void {
    this.continuity.cancel();
    // Whoever takes the page element away also takes the end of a pinch.
    this.sorter?.cancel();
    this.completeGroup();
  }

  setCameraBorder(partial: Partial<CameraBorder>): CameraBorder {
    const border = Object.freeze({ ...this.border, ...partial });
    if (isCameraBorderEquals(border, this.border)) return this.border;
    this.border = this.cameraView.border = border;
    if (this.gesture) this.carryGestureIntoBorder(this.gesture);
    else this.returnIntoBorder();
    return border;
  }

  /** Where the user's work goes on. It counts as a move by his hand. */
  scrollTo(place: Pick<CameraStateRecord, 'centerX' | 'centerY'>): void {
    tell(this.transformations, CameraTransformation.Begin);
    this.screen.transformCamera({ ...place, animationMode: AnimationMode.Continuous });
    tell(this.transformations, CameraTransformation.End);
  }

  /** A move during a touch gesture waits for the gesture's end. */
  transformCamera(move: CameraMove): void {
    this.afterGesture(() => this.screen.transformCamera(move));
  }
  adaptRectangle(request: RectangleMove): void {
    this.afterGesture(() => this.screen.adaptRectangle(request));
  }

  release(): void {
    if (this.isReleased) return;
    this.isReleased = true;
    this.sorter?.cancel();
    this.eventProxy.removeListener(this.onEvent);
    this.screen.removeScreenUpdatedListener(this.onScreenUpdated);
    this.afterWheel.cancel();
  }

  addRurorozirEventListener(listener: (event: EngineEvent) => void): void {
    this.events.add(listener);
  }
  removeRurorozirEventListener(listener: (event: EngineEvent) => void): void {
    this.events.delete(listener);
  }
  addCameraTransformationListener(listener: (phase: CameraTransformation) => void): void {
    this.transformations.add(listener);
  }
  removeCameraTransformationListener(listener: (phase: CameraTransformation) => void): void {
    this.transformations.delete(listener);
  }
  addHandToolActiveListener(listener: (active: boolean) => void): void {
    this.handActivity.add(listener);
  }
  removeHandToolActiveListener(listener: (active: boolean) => void): void {
    this.handActivity.delete(listener);
  }

  private refreshTouches(): void {
    this.screen.takesTouches = !this.disableCameraTransform || !this.disableRurorozirEvent;
  }

  private afterGesture(operation: () => void): void {
    if (this.gesture) this.deferred = operation;
    else operation();
  }

  private readonly onEvent = (event: EngineEvent) => {
    const route = ROUTES[this.screen.deviceType][event.kind] ?? Route.PassOn;
    if (route === Route.Wheel) this.zoomByWheel(event);
    else if (route === Route.Touch) this.sorter?.pushTouchEvent(event);
    else if (route === Route.Key && this.handTool.isKeyEvent(event)) this.handTool.handleKeyEvent(event);
    else if (route !== Route.Drop) this.passOn(event);
  };

  private passOn(event: EngineEvent): void {
    const passed = this.continuity.interruptEvent(event);
    if (passed && this.handTool.willInterruptEvent(passed)) this.dragByHand(passed);
    else if (passed) tell(this.events, passed);
    this.handTool.handlePreviousEvent(passed);
  }

  private onContinuityCancel(event: EngineEvent): void {
    tell(this.events, event);
    this.handTool.handlePreviousEvent(event);
    this.endDrag();
    this.sorter?.cancel();
  }

  // The hand

  private dragByHand(event: EngineEvent): void {
    const drag = this.handTool.dragOf(event);
    if (!drag) return this.endDrag();
    if (this.disableCameraTransform) return;
    if (!this.isDragging) tell(this.transformations, CameraTransformation.Begin);
    this.isDragging = true;
    const camera = zoomedCamera(this.screen.camera, this.screen, this.center, 0, drag);
    this.screen.setCameraTransfrom(this.cameraView.valid(camera, this.center), true);
  }

  private endDrag(): void {
    if (!this.isDragging) return;
    this.isDragging = false;
    this.screen.setTransition(false);
    tell(this.transformations, CameraTransformation.End);
  }

  private onHandActive(active: boolean): void {
    if (!active) this.endDrag();
    tell(this.handActivity, active);
  }

  // The wheel

  private zoomByWheel(event: EngineEvent): void {
    if (this.disableCameraTransform || isPageEnlarged()) return;
    const { scale = 0, offsetPoint = { x: 0, y: 0 }, pointOnScreen, nativeEvent } = event;
    // What moves the board must not scroll the page too.
    nativeEvent?.preventDefault();
    const camera = zoomedCamera(this.screen.camera, this.screen, pointOnScreen, scale, offsetPoint);
    tell(this.transformations, CameraTransformation.Begin);
    this.afterWheel.refreshAndInvokeAfterInterval(RefreshTimeoutOnDesktop);
    this.screen.setCameraTransfrom(this.cameraView.valid(camera, pointOnScreen), true);
  }

  private endWheel(): void {
    tell(this.transformations, CameraTransformation.End);
    this.screen.setTransition(false);
  }

  // Two fingers

  private createSorter(): EventAndCameraSorter {
    const unlessDisabled =
      <Args extends unknown[]>(work: (...args: Args) => void) =>
      (...args: Args) => {
        if (!this.disableCameraTransform) work(...args);
      };
    return new EventAndCameraSorter({
      onTouch: (event) => this.passOn(event),
      onCameraBegin: unlessDisabled((event: EngineEvent) => this.beginGesture(event)),
      onCameraMove: unlessDisabled((event: EngineEvent) => this.moveByGesture(event)),
      // A gesture that was running when moves were forbidden must still end.
      onCameraAfter: () => this.endGesture(),
      onGroupComplete: () => this.completeGroup(),
    });
  }

  private beginGesture(event: EngineEvent): void {
    if (isPageEnlarged()) return;
    this.gesture = { camera: this.screen.camera, transformer: new CameraBorderTransformer(this.border) };
    tell(this.transformations, CameraTransformation.Begin);
    this.cameraView.beginWithCamera(this.screen.camera, event.touches!);
    this.moveByGesture(event);
  }

  private moveByGesture({ touches }: EngineEvent): void {
    const { gesture } = this;
    if (!gesture) return;
    gesture.camera = this.cameraView.handleTouchesAndGetCameraMoving(touches!);
    this.screen.setCameraTransfrom(gesture.transformer.apply(gesture.camera), true);
  }

  private endGesture(): void {
    if (!this.gesture) return;
    this.gesture = undefined;
    this.cameraView.border = this.border;
    this.cameraAfterGroup = this.cameraView.completeAndGetValidCamera(this.screen.camera);
    const { deferred } = this;
    this.deferred = undefined;
    if (deferred) {
      this.cameraAfterGroup = undefined;
      deferred();
    }
    tell(this.transformations, CameraTransformation.End);
  }

  private completeGroup(): void {
    const camera = this.cameraAfterGroup;
    this.cameraAfterGroup = undefined;
    if (!camera) return;
    if (isSameCamera(camera, this.screen.camera)) this.screen.setTransition(false);
    else this.screen.setCameraTransfrom({ ...camera, animationMode: AnimationMode.Continuous }, false);
  }

  // The border

  private readonly onScreenUpdated = ({ width, height }: Size) => {
    const { screenSize } = this.cameraView;
    if (width === screenSize.width && height === screenSize.height) return;
    this.cameraView.screenSize = { width, height };
    this.returnIntoBorder();
  };

  private carryGestureIntoBorder({ camera, transformer }: Gesture): void {
    transformer.setCurrentBorder(this.border, camera, this.screen);
    this.cameraView.border = transformer.adaptOriginBorder;
    this.screen.setCameraTransfrom(transformer.apply(camera), true);
  }

  private returnIntoBorder(): void {
    const { camera } = this.screen;
    const valid = this.cameraView.valid(camera, this.center);
    if (!isSameCamera(valid, camera)) this.screen.setCameraTransfrom(valid, false);
  }

  private get center() {
    return { x: this.screen.width / 2, y: this.screen.height / 2 };
  }
}
