/*
 * Names the phases of a replay and the ways its view can behave, and gives the shape of the state
 * that a player hands out. Phases and modes are strings, so they compare with plain text such as
 * 'pause'.
 */
import type { CameraStateRecord } from '../../../display/index';
import type { GlobalState } from '../../model/index';
import type { SceneStateRecord } from '../displayer/scenes';
import type { RoomMemberRecord } from '../room-state';

export enum PlayerPhase {
  WaitingFirstFrame = 'waitingFirstFrame',
  Playing = 'playing',
  Pause = 'pause',
  Stopped = 'stopped',
  Ended = 'ended',
  Buffering = 'buffering',
}

export enum ObserverMode {
  /** Follow the recorded view. */
  Directory = 'directory',
  Freedom = 'freedom',
}

export interface PlayerStateRecord {
  observerMode: ObserverMode;
  globalState: GlobalState;
  roomMembers: RoomMemberRecord[];
  sceneState: SceneStateRecord;
  cameraState: CameraStateRecord;
}
