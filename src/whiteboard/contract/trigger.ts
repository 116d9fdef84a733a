import type { ApplianceNames, DeviceType, ImagePhase, ViewMode } from './enums';
import type {
  Color,
  GlobalState,
  MemberInformation,
  MemberStateRecord,
  Point,
  PptRecord,
  Rectangle,
  SceneDefinition,
} from './records';

/** A scene's path, segment by segment: "/a/b" is ["a", "b"]. */
export type ScenePath = readonly string[];

/** What a member's view shows, in scene units, and the tie between its screen and the scene. */
export interface ViewStateRecord extends Rectangle {
  mode: ViewMode;
  pixelWidth: number;
}

/** The public face of one member, for lists and remote cursors. */
export interface MemberDisplayer {
  readonly memberId: number;
  readonly deviceType: DeviceType;
  readonly information: MemberInformation;
  readonly currentApplianceName: ApplianceNames;
  readonly mode: ViewMode;
  readonly memberState: MemberStateRecord;
  readonly cursorX: number;
  readonly cursorY: number;
  readonly isCursorInScene: boolean;
  readonly isPressed: boolean;
}

export interface TextareaSize {
  scale: number;
  width: number;
  height: number;
}

/** The measured box of a text area, with its text as typed and as broken into lines. */
export interface TextareaBox extends TextareaSize {
  textLines: readonly string[];
  originalText: string;
}

export interface TextareaFormat {
  bold: boolean;
  italic: boolean;
  underline: boolean;
  lineThrough: boolean;
  color: Color;
}

/** Identifier of a text area to the size that it needs under a new format. */
export type TextareaSizeMap = Record<string, TextareaSize>;

/** One component's share of an undo or redo; one step may carry several changes. */
export interface Step {
  path?: ScenePath;
  create?: ComponentSnapshot;
  delete?: true;
  updateRect?: { x: number; y: number; width: number; height: number };
  updateTextarea?: TextareaBox;
  updateTextareaFormat?: TextareaFormat;
  cleanPPT?: true;
  setPPT?: PptRecord;
}

/** What a component can be made again from. */
export type ComponentSnapshot = Record<string, unknown>;

/** `protoKey` of a component to its step. */
export type StepMap = Record<string, Step>;

export interface Commit {
  redo: StepMap;
  undo: StepMap;
}

/** A pointer event in scene coordinates; hits were found on the author's screen. */
export interface ModelMouseEvent extends Point {
  /** Components under the pointer, topmost first. */
  hitTestIdentifies?: readonly string[];
  /** What lies under the pointer inside such a component, by its identifier: an edge of an editing box. */
  targetsMap?: Record<string, string>;
}

export interface ModelKeyEvent {
  kind: string;
}

export interface ImageInformation {
  uuid: string;
  centerX: number;
  centerY: number;
  width: number;
  height: number;
  locked: boolean;
  uniformScale?: boolean;
}

export interface PluginDescription extends Partial<Rectangle> {
  attributes?: Record<string, unknown>;
  selectable?: boolean;
  locked?: boolean;
}

/** A description, or the attributes by themselves. Attributes that it doesn't name stay. */
export type PluginChange = PluginDescription | Record<string, unknown>;

/** One piece of a bezier stroke; it begins where the one before it ends. */
export interface BezierCurveRecord {
  point1: Point;
  point2: Point;
  point3: Point;
  /** Stroke points inside the piece, without its two ends. */
  hiddenPoints: number;
  cubic: readonly [number, number, number, number];
  /** Length of the stroke that the piece covers. */
  distance: number;
}

/** Anything that a scene shows. */
export interface SceneComponent extends Rectangle {
  readonly identifier: string;
  readonly key: string;
  readonly hitTestingBoxMargin: number;
}

export interface SceneFace {
  readonly name: string;
  readonly ppt?: PptRecord;
  readonly componentsCount: number;
  readonly components: readonly SceneComponent[];
}

export interface BezierCurveFace extends SceneComponent {
  isLikePoint(): boolean;
}

export interface PluginFace extends SceneComponent {
  readonly kind: string;
  readonly attributes: Record<string, unknown>;
  readonly selectable: boolean;
  readonly locked: boolean;
}

/**
 * The root of a room's replicated model as the room, the screens and the slides use it. A call of
 * anything but a read becomes an action: it runs here at once and on every member's copy after. A
 * result is this client's own; commits go onto its undo stack.
 */
export interface Trigger {
  readonly scenes: {
    readonly currentPath: ScenePath;
    readonly currentScene: SceneFace;
    getScene(path: ScenePath): SceneFace | undefined;
    findSceneOrGroup(path: ScenePath): object | undefined;
  };
  /** None for a client without a member. */
  readonly deviceType: DeviceType | undefined;
  readonly scene: SceneFace;
  readonly enableExecute: boolean;

  changeScene(path: ScenePath): void;
  putScenes(directory: ScenePath, scenes: readonly SceneDefinition[], index?: number): void;
  removeScenes(path: ScenePath): void;
  moveScene(from: ScenePath, to: ScenePath): void;
  /** The flag keeps the scene's slide. */
  cleanCurrentScene(keepPpt: boolean): Commit | null;
  getScene(path?: ScenePath): { name: string; ppt?: PptRecord } | undefined;
  getCurrentScenePath(): ScenePath;
  getAllScenePaths(): readonly ScenePath[];
  getSceneNames(directory: ScenePath): readonly string[];
  getSceneGroupNames(directory: ScenePath): readonly string[];

  insertImage(image: ImageInformation): void;
  lockImage(uuid: string, locked: boolean): void;
  lockImages(locked: boolean): void;
  setImageLock(uuid: string, locked: boolean): void;
  completeImageUpload(uuid: string, src: string): void;

  setGlobalState(partial: GlobalState): GlobalState;
  getGlobalState(): GlobalState;

  setMemberState(partial: Partial<MemberStateRecord>): MemberStateRecord;
  setMemberStateWithCommitter(partial: Partial<MemberStateRecord>): {
    memberState: MemberStateRecord;
    committer: Commit | null;
  };
  setViewState(partial: Partial<ViewStateRecord>): ViewStateRecord;
  /** This client's own; black and pencil for a client without a member. */
  getMemberState(): MemberStateRecord;
  /** Nothing for a member that has left. */
  getMemberState(memberId: number): MemberStateRecord | undefined;
  getViewState(memberId?: number): ViewStateRecord;
  getInformationWithMemberId(memberId: number): MemberInformation | undefined;
  getMemberIdWithUserId(userId: string): number | undefined;
  getBroadcasterId(): number | undefined;
  getMemberDisplayers(): readonly MemberDisplayer[];
  /** A member's tool; this client's own when no member is given. */
  getAppliance(name: ApplianceNames, memberId?: number): object | undefined;

  updateTextareaFormat(format: Partial<TextareaFormat>, sizes: TextareaSizeMap): Commit | null;
  updateTextareaScale(scale: number): Commit | null;
  updateTextareaFontSize(size: number): Commit | null;
  updateTextarea(box: TextareaBox, identifier?: string): void;
  hasEditingTextarea(): boolean;
  releaseAllTextarea(): Commit | null;

  setEnableExecute(enable: boolean): void;
  execute(steps: StepMap): void;

  onMouseDown(event: ModelMouseEvent): Commit | null;
  onMouseMove(event: ModelMouseEvent): Commit | null;
  onMouseUp(event: ModelMouseEvent): Commit | null;
  onMouseLeave(event: ModelMouseEvent): Commit | null;
  onKeyDown(event: ModelKeyEvent): Commit | null;
  onKeyUp(event: ModelKeyEvent): Commit | null;

  delete(): Commit | null;
  duplicate(dx: number, dy: number): Commit | null;
  copy(): ComponentSnapshot | null;
  paste(snapshot: ComponentSnapshot, dx: number, dy: number): Commit | null;
  moveSelectedComponentsToTop(): void;
  moveSelectedComponentsToBottom(): void;

  createBezierCurve(point: Point): BezierCurveFace | null;
  updateBezierCurveTail(curve: BezierCurveRecord, extraSteups: number): void;
  splitBezierCurveTail(curves: readonly BezierCurveRecord[], extraSteups: number): void;
  addBezierCurveExtraSteups(): void;
  completePencilPainting(x: number, y: number): Commit | null;
  cancelPencilPainting(x: number, y: number): void;

  getPlugin(identifier: string): PluginFace | undefined;
  listPlugins(): readonly PluginFace[];
  insertPlugin(kind: string, description: PluginDescription): PluginFace;
  updatePlugin(identifier: string, change: PluginChange): boolean;
  removePlugin(identifier: string): boolean;
  getInvisiblePluginKinds(): readonly string[];
  hasInvisibilePluginKind(kind: string): boolean;
  putInvisiblePlugin(kind: string, attributes: Record<string, unknown>): void;
  removeInvisiblePlugin(kind: string): void;
  getAttributesWithInvisiblePlugin(kind: string): Record<string, unknown> | undefined;
  updateAttributesInvisiblePlugin(kind: string, attributes: Record<string, unknown>): void;
}

/** One room's replicated model on this client. */
export interface ImageFace {
  readonly phase: ImagePhase;
  /** Service time of the newest frame, ms. */
  readonly timestamp: number;
  readonly frameId: number;
  readonly trigger: object;
  modifiable: boolean;
}
