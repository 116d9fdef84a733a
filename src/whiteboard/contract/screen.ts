import type { ComponentType, ReactNode } from 'react';
import type { CallbacksFace } from './displayer';
import type {
  CameraTransformation,
  DeviceType,
  RenderEngine,
  RurorozirEventKind,
  ScreenType,
  ViewVisionMode,
} from './enums';
import type { CameraMove, CameraStateRecord, Point, Rectangle, RectangleMove, Size } from './records';
import type {
  MemberDisplayer,
  TextareaBox,
  TextareaFormat,
  TextareaSize,
  TextareaSizeMap,
  Trigger,
} from './trigger';

/** What a screen reports of its user's input. */
export interface RurorozirEvent {
  kind: RurorozirEventKind;
  /** False when a press that began on the screen has left it. */
  isOnScreen: boolean;
  pointOnScreen: Point;
  pointOnScene: Point;
  /** Wheel only: the relative zoom step, and the scroll in screen pixels. */
  scale?: number;
  offsetPoint?: Point;
  /** What the pointer is on, when that is a named part of a component's page element: a handle of an editing box. */
  target?: ComponentTarget;
  /** Keys, and presses with modifiers. */
  nativeEvent?: Event;
}

export interface ComponentTarget {
  /** Identifier of the model object. */
  identifier: string;
  name: string;
}

/** Finds the scale at which a region fits a screen. */
export type ContentMode = (screen: Size, bound: Size) => number;

/** The region that a camera may show, and its range of scales. */
export interface CameraBound extends Size {
  damping?: number;
  centerX?: number;
  centerY?: number;
  maxContentMode: ContentMode;
  minContentMode: ContentMode;
}

/** State of a view; every key may be missing. */
export interface ViewStateOptions {
  divElement?: HTMLElement | null;
  cameraBound?: CameraBound;
  cameraMoving?: { camera: CameraMove } | { toContaint: RectangleMove };
  disableCameraTransform?: boolean;
  handToolActive?: boolean;
  handToolKey?: string;
}

/** What all views of one displayer share. */
export interface CommonScreenContext {
  observerId: number;
  forcePPTLandscape: boolean;
  /** Spelled so wherever it is used. */
  disalbeImageHit: boolean;
  disableOthersSelectingBox: boolean;
}

export interface ViewsHubState extends CommonScreenContext {
  /** Screen input off. */
  disableRurorozirEvent: boolean;
  cursorClass: string | null;
  cursorStyle: string | null;
  playerState?: { isPlaying?: boolean; timestamp?: number };
}

/** Lets the float bar measure text areas under a format that they don't have yet. */
export interface TextareaHub {
  addTextareaRectGetter(
    identifier: string,
    getter: (override: Partial<TextareaFormat>) => TextareaSize | undefined,
  ): void;
  removeTextareaRectGetter(identifier: string): void;
  getTextareaSizeMap(override: Partial<TextareaFormat>): TextareaSizeMap;
}

/** Draws the cursors of the other members; the application brings one. */
export interface CursorAdapter {
  /** What stands with its top left corner at the member's pointer; null shows nothing. */
  render(member: MemberDisplayer): ReactNode;
}

/** What a displayer's plugin registry offers to the screens. */
export interface PluginManagerFace {
  findPlugin(kind: string): unknown;
  setPlayerState?(state: { isPlaying?: boolean }): void;
  setPlayingState?(isPlaying: boolean): void;
}

/** The slide bridge: keeps the shown slide's steps and media in step with the room's global state. */
export interface DynamicPptFace {
  setGlobalState(globalState: Record<string, unknown>): void;
  globalStateWith(partial: object): Record<string, unknown>;
  /** Which slide the shared record points at. */
  getPptState(): { readonly uuid?: string; readonly pageIndex?: number } | undefined;
  moveStep(delta: number): void;
  setDisableInteractive(disabled: boolean): void;
  updateObserverId(id: number): void;
  /** Nothing when the text is no slide address. */
  getSlideUrl(text: string): { readonly uuid: string; readonly index: number } | undefined;
  getPptSildeDefinition(text: string): unknown;
  /** Nothing when the text is no slide address. In a preview nothing moves or plays. */
  drawSlide(text: string, size: Size, isPreview: boolean): ReactNode;
  replayPasue(paused: boolean): void;
  /** After a seek: the slides forget what they have shown, and begin as for somebody who has just come. */
  showAnew(globalState: Record<string, unknown>): void;
}

export interface BezierCurvePainterFace {
  readonly maxExtraSteups: number;
  startPainting(identifier: string): void;
  pushPoint(x: number, y: number): void;
  cleanAndKeepPoints(count: number): void;
  completePainting(): void;
}

/** Carried by every whiteboard screen and read by every renderer. Replaced as a whole, never changed. */
export interface ViewScreenContext extends CommonScreenContext {
  deviceType: DeviceType;
  /** None without converted slides. */
  dynamicPpt: DynamicPptFace | null;
  pluginManager: PluginManagerFace;
  bezierCurvePainter: BezierCurvePainterFace | null;
  fontFamily?: string;
  convertIdToUrl(url: string): string;
  updateTextarea?(box: TextareaBox, identifier: string, hasText: boolean): void;
  updateCursorClass(name: string | null): void;
  floatBarClass?: FloatBarClass;
  textareaHub?: TextareaHub;
}

/** Draws the float bar into the place that `cnode` names. */
export type FloatBarClass = ComponentType<FloatBarDescription & { cnode: object }> & {
  /** Whether it keeps the events on it. */
  willInterruptEvent?(screen: ScreenFace, component: object): boolean;
};

/** What the float bar is told of its target. */
export interface FloatBarDescription {
  rectangle: Rectangle;
  /** Components that the bar acts on. */
  components: readonly object[];
  margin: number;
  screenSize: Size;
}

/** What a displayer hands its views once the model is there. */
export interface ViewsContext<Engines = unknown> {
  appVersion: string;
  applianceManager: Trigger;
  pluginManager: PluginManagerFace;
  /** None without converted slides. */
  dynamicPpt: DynamicPptFace | null;
  /** The one that the room's pencil feeds. */
  bezierCurvePainter: BezierCurvePainterFace | null;
  engines: Engines;
}

/** A component that the application draws around the board. */
export type WrappedComponent = ComponentType<{ children?: ReactNode }>;

/** A displayer's fixed settings for its views. */
export interface ViewsParams<Root = unknown> {
  rurorozir: Root;
  logger: LoggerFace;
  renderEngine: RenderEngine;
  screenType: ScreenType;
  autoResize: boolean;
  cameraBound: CameraBound;
  /** True for players: their screens take no input at first. */
  disableOperations: boolean;
  /** True for rooms. */
  willHideSelfCursor: boolean;
  wrappedComponents: readonly WrappedComponent[];
  fontFamily?: string;
  handToolKey?: string;
  cursorAdapter?: CursorAdapter;
  floatBarClass?: ViewScreenContext['floatBarClass'];
  textareaHub?: TextareaHub;
  urlInterrupter(url: string): string;
  /** True keeps the event from the board. */
  eventInterrupter?(event: Event): boolean;
  onTextareaUpdate?: ViewScreenContext['updateTextarea'];
  onCatchErrorWhenRender?(error: Error): void;
  onScreenSizeUpdated?(size: Size): void;
}

/** A scene shown through a camera in a page element. Points are pixels from the element's top left corner. */
export interface ScreenFace {
  readonly camera: CameraStateRecord;
  readonly width: number;
  readonly height: number;
  /** What the camera shows, in scene units. */
  readonly visionRectangle: Rectangle;
  convertPointToScene(x: number, y: number): Point;
  convertPointToScreen(x: number, y: number): Point;
  /** Components within `radius` pixels of a point, topmost first; `id` is the model object's identifier. */
  hitTest(x: number, y: number, radius: number): readonly { readonly id: string }[];
  transformCamera(move: CameraMove): void;
  adaptRectangle(request: RectangleMove): void;
}

/** Moves a screen's camera for its user, and hands on the input that is no camera move. */
export interface CameramanFace {
  disableCameraTransform: boolean;
  disableRurorozirEvent: boolean;
  handToolActive: boolean;
  /** Ends a press in progress; its listeners get the cancel event. */
  cancelCurrentContinuityEvent(): void;
  /** A move during a touch gesture waits for the gesture's end. */
  transformCamera(move: CameraMove): void;
  adaptRectangle(request: RectangleMove): void;
}

export interface ViewCallbacks {
  onSizeUpdated: [size: Size];
  onCameraUpdated: [camera: CameraStateRecord];
  onScenePathUpdated: [path: string];
  onHandToolActive: [active: boolean];
  onRenderDuration: [microseconds: number];
  onCameraTransform: [phase: CameraTransformation];
}

/** One view, bound to a page element. */
export interface ViewFace {
  readonly id: string;
  mode: ViewVisionMode;
  focusScenePath: string | undefined;
  readonly scenePath: string | undefined;
  readonly camera: CameraStateRecord;
  readonly size: Size;
  readonly screen: ScreenFace;
  readonly cameraman: CameramanFace;
  readonly callbacks: CallbacksFace<ViewCallbacks>;
  divElement: HTMLElement | null;
  putState(partial: ViewStateOptions): boolean;
  /** Identifier to the part of it that the event is on; none when it is on no such part. */
  getTargetsMap(event: RurorozirEvent): Record<string, string> | undefined;
  cancelCurrentContinuityEvent(): void;
  resizeScreen(): void;
  /** To be called after each change of the model's scenes. */
  refreshRender(): void;
  generateScreenshot(scenePath?: string, width?: number, height?: number): Promise<string>;
  release(): void;
}

export interface ViewsHubCallbacks<View = ViewFace> {
  onCreatedView: [view: View];
  onReleasedView: [view: View];
  onWritableViewChanged: [view: View | null];
  onWritableScreenChanged: [view: View | null];
  onRurorozirEvent: [view: View, event: RurorozirEvent];
}

export interface LoggerFace {
  debug(...values: unknown[]): void;
  info(...values: unknown[]): void;
  warn(...values: unknown[]): void;
  error(...values: unknown[]): void;
}
