/**
 * The enums and types that an application needs before the whiteboard is loaded. An enum comes from a file
 * that imports nothing at run time, or the board would come along.
 */
export {
  AnimationMode,
  CameraTransformation,
  type CameraStateRecord,
} from './display/engine/camera/camera-state';
export type { CursorAdapter, RoomBeside } from './display/render/cursors/cursor-adapter';
export { basePixelWidth, ScreenType } from './display/render/style/screen-type';
export type { Color } from './primitives/color';
export type { Rectangle, Size } from './primitives/geometry';
export type { GlobalState } from './sync/model/abstract-appliance-manager';
export { ApplianceNames } from './sync/model/appliances/appliance-names';
export type { MemberDisplayer } from './sync/model/members/member-displayer';
export type { MemberStateRecord } from './sync/model/members/member-state';
export { ViewMode } from './sync/model/members/view-state';
export type { SceneDefinition } from './sync/model/scenes/scene-manager';
export type { SceneStateRecord } from './sync/room/displayer/scenes';
export type {
  PlayerCallbacks,
  PlayerCallbackTable,
  ReplayRoomOptions,
} from './sync/room/player/replay-options';
export type { RoomImplement as Room } from './sync/room/room';
export type { RoomCallbacks, RoomCallbackTable } from './sync/room/room-callbacks';
export type { JoinRoomOptions } from './sync/room/room-options';
export { RoomPhase } from './sync/room/room-phase';
export { withNeighbours } from './sync/room/shown-part';
export type { RoomStateRecord } from './sync/room/room-state';
