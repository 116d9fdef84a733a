import type {
  AnimationMode,
  ApplianceNames,
  DeviceType,
  ObserverMode,
  RectangleAdapterMode,
  ViewMode,
} from './enums';

export interface Point {
  x: number;
  y: number;
}

export interface Size {
  width: number;
  height: number;
}

export interface Rectangle extends Size {
  originX: number;
  originY: number;
}

/** Red, green and blue, each 0 to 255. */
export type Color = readonly [red: number, green: number, blue: number];

/** Application-defined values, shared by every member of the room. */
export type GlobalState = Record<string, unknown>;

/** Which pencil a member draws with, and how its point stream is thinned. */
export interface PencilOptionsRecord {
  disableBezier: boolean;
  enableDrawPoint: boolean;
  sparseHump: number;
  sparseWidth: number;
}

/** Tool state of one member. */
export interface MemberStateRecord {
  currentApplianceName: ApplianceNames;
  strokeColor: Color;
  strokeWidth: number;
  textSize: number;
  /** Members that were made by an older client have none. */
  pencilOptions?: PencilOptionsRecord;
  /** What the shape tool draws. */
  shapeType?: string;
}

/** Background of a scene: an image, or a slide when `src` has the protocol "pptx:". */
export interface PptRecord extends Size {
  src: string;
  previewURL?: string;
}

/** A scene as the room reads it back. */
export interface SceneRecord {
  /** Unique within its directory. */
  name: string;
  ppt?: PptRecord;
  componentsCount: number;
}

/** A scene as callers put it. Further fields may ride along. */
export interface SceneDefinition {
  name?: string;
  ppt?: PptRecord;
  [extra: string]: unknown;
}

export interface SceneStateRecord {
  sceneName: string;
  scenePath: string;
  /** Path of the directory that holds the current scene. */
  contextPath: string;
  scenes: SceneRecord[];
  /** NaN when the current scene is not in `scenes`. */
  index: number;
}

export interface MemberInformation {
  /** User id. */
  id: string;
  session: string;
  /** The record that the member joined with. */
  payload: unknown;
}

export interface RoomMemberRecord {
  memberId: number;
  deviceType: DeviceType;
  information?: MemberInformation;
  memberState: MemberStateRecord;
}

export interface BroadcastStateRecord {
  /** The mode in force for this client. */
  mode: ViewMode;
  broadcasterId?: number;
  broadcasterInformation?: MemberInformation;
}

/** The scene point at the screen's centre, and screen pixels per scene unit. */
export interface CameraStateRecord {
  centerX: number;
  centerY: number;
  scale: number;
}

export interface CameraMove extends Partial<CameraStateRecord> {
  animationMode?: AnimationMode;
}

export interface RectangleMove extends Rectangle {
  adapterMode?: RectangleAdapterMode;
  animationMode?: AnimationMode;
}

export interface RoomStateRecord {
  globalState: GlobalState;
  memberState: MemberStateRecord;
  roomMembers: RoomMemberRecord[];
  sceneState: SceneStateRecord;
  broadcastState: BroadcastStateRecord;
  zoomScale: number;
  cameraState: CameraStateRecord;
}

export interface PlayerStateRecord {
  observerMode: ObserverMode;
  globalState: GlobalState;
  roomMembers: RoomMemberRecord[];
  sceneState: SceneStateRecord;
  cameraState: CameraStateRecord;
}
