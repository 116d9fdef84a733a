import type { RoomErrorLevel, RoomPhase, ScenePathType, ViewMode } from './enums';
import type {
  CameraMove,
  Color,
  GlobalState,
  MemberStateRecord,
  Point,
  Rectangle,
  RectangleMove,
  RoomStateRecord,
  SceneDefinition,
  SceneRecord,
  SceneStateRecord,
} from './records';
import type { CursorAdapter, CameraBound } from './screen';
import type { ImageInformation, PluginChange, PluginDescription, Trigger } from './trigger';

/** The service's record of a stretch of the room's life. */
export interface Slice {
  uuid: string;
  roomUUID: string;
  beginTimestamp: number;
}

/** A custom event as its listeners get it. */
export interface VennorEvent {
  event: string;
  payload: unknown;
  /** Member number of the sender. */
  authorId: number;
}

/** What both a room and a player tell their caller. */
export interface DisplayerCallbacks {
  onHandToolActive: [active: boolean];
  onRenderDuration: [microseconds: number];
  onPPTLoadProgress: [uuid: string, progress: number];
}

export interface RoomCallbacks extends DisplayerCallbacks {
  onPhaseChanged: [phase: RoomPhase];
  onRoomStateChanged: [changed: Partial<RoomStateRecord>];
  onDisconnectWithError: [error: Error];
  onKickedWithReason: [reason: string];
  /** The frame that one action failed in, and why. */
  onCatchErrorWhenAppendFrame: [frame: unknown, error: Error];
  onSliceChanged: [slice: Slice];
  onCanUndoStepsUpdate: [steps: number];
  onCanRedoStepsUpdate: [steps: number];
  /** True when writing is blocked. */
  onEnableWriteNowChanged: [blocked: boolean];
  onKeyDown: [event: KeyboardEvent];
  onKeyUp: [event: KeyboardEvent];
  willInterceptKeyboardEvent: [event: KeyboardEvent];
}

/** Callbacks as callers give them; only `willInterceptKeyboardEvent` is asked for an answer. */
export type CallbackTable<Callbacks> = {
  [Name in keyof Callbacks]?: Callbacks[Name] extends unknown[]
    ? (...args: Callbacks[Name]) => Name extends 'willInterceptKeyboardEvent' ? boolean : void
    : never;
};

export type RoomCallbackTable = CallbackTable<RoomCallbacks>;

/** Named listener lists of a room, a player, the views hub or a view. */
export interface CallbacksFace<Callbacks> {
  on<Name extends keyof Callbacks>(name: Name, listener: Required<CallbackTable<Callbacks>>[Name]): void;
  off<Name extends keyof Callbacks>(name: Name, listener: Required<CallbackTable<Callbacks>>[Name]): void;
  /** Calls `invoker` with each listener of that name; gives how many there were. */
  dispatch<Name extends keyof Callbacks>(
    name: Name,
    invoker: (listener: Required<CallbackTable<Callbacks>>[Name]) => void,
  ): number;
}

export interface JoinRoomOptions {
  uuid: string;
  roomToken: string;
  region?: string;
  /** Sent with this member to the others. */
  userPayload?: unknown;
  isWritable?: boolean;
  disableDeviceInputs?: boolean;
  disableCameraTransform?: boolean;
  disableAutoResize?: boolean;
  disableEraseImage?: boolean;
  disableOthersSelectingBox?: boolean;
  disableNewPencil?: boolean;
  enableDrawPoint?: boolean;
  cameraBound?: Partial<CameraBound>;
  cursorAdapter?: CursorAdapter;
  floatBar?: boolean | { colors?: readonly Color[] };
  hotKeys?: Record<string, unknown>;
  rejectWhenReadonlyErrorLevel?: RoomErrorLevel;
  useMultiViews?: boolean;
}

/** Whatever shows a replicated board, live or recorded. */
export interface Displayer {
  readonly applianceManager: Trigger;
  disableCameraTransform: boolean;
  getCurrentSceneState(): SceneStateRecord;
  scenePathType(path: string): ScenePathType;
  /** Directory path to its scenes. */
  entireScenes(): Record<string, SceneRecord[]>;
  /** Null unbinds. */
  bindHtmlElement(element: HTMLElement | null): void;
  refreshViewSize(): void;
  moveCamera(camera: CameraMove): void;
  moveCameraToContain(rectangle: RectangleMove): void;
  scalePptToFit(): void;
  convertToPointInWorld(point: Point): Point;
  /** Object address of the picture. */
  generateScreenshot(scenePath?: string, width?: number, height?: number): Promise<string>;
  addVennorEventListener(event: string, listener: (event: VennorEvent) => void): void;
  /** Those of an interval, ms, come together. */
  addVennorEventListener(
    event: string,
    listener: (events: readonly VennorEvent[]) => void,
    fireInterval: number,
  ): void;
}

/** A live room as the application uses it. */
export interface Room extends Displayer {
  readonly uuid: string;
  readonly roomToken: string;
  readonly phase: RoomPhase;
  readonly state: RoomStateRecord;
  readonly isWritable: boolean;
  readonly session: string | undefined;
  readonly slice: Slice | undefined;
  readonly canUndoSteps: number;
  readonly canRedoSteps: number;
  /** Ms by which the shown board lags behind on purpose. */
  timeDelay: number;
  disableDeviceInputs: boolean;
  disableEraseImage: boolean;
  /** False turns undo and redo on. */
  disableSerialization: boolean;

  disconnect(): Promise<void>;
  setWritable(writable: boolean): Promise<void>;
  syncBlockTimestamp(timestamp: number): void;

  setMemberState(partial: Partial<MemberStateRecord>): MemberStateRecord;
  memberState(memberId: number): MemberStateRecord;
  setViewMode(mode: ViewMode): void;
  setScenePath(path: string): void;
  setSceneIndex(index: number): void;
  putScenes(directory: string, scenes: readonly SceneDefinition[], index?: number): void;
  removeScenes(path: string): void;
  moveScene(from: string, to: string): void;
  cleanCurrentScene(keepPpt?: boolean): void;
  setGlobalState(partial: GlobalState): GlobalState;
  dispatchVennorEvent(event: string, payload: unknown): void;

  undo(): number;
  redo(): number;
  pptNextStep(): void;
  pptPreviousStep(): void;
  delete(): void;
  duplicate(): void;
  copy(): void;
  paste(): void;

  insertImage(image: ImageInformation): void;
  completeImageUpload(uuid: string, src: string): void;
  lockImage(uuid: string, locked: boolean): void;
  insertPlugin(kind: string, description: PluginDescription): string;
  removePlugin(identifier: string): boolean;
  updatePlugin(identifier: string, change: PluginChange): boolean;
  getPluginAttributes(identifier: string): Record<string, unknown> | undefined;
  getPluginRectangle(identifier: string): Rectangle | undefined;
}
