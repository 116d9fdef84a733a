import type { CallbackTable } from '../../../display/index';
import type { DisplayerCallbacks } from '../displayer/displayer';
import type { JoinRoomOptions } from '../room-options';
import type { PlayerPhase, PlayerStateRecord } from './player-state';

type ViewOptions = Pick<
  JoinRoomOptions,
  | 'cameraBound'
  | 'cursorAdapter'
  | 'disableCameraTransform'
  | 'disableAutoResize'
  | 'disableOthersSelectingBox'
  | 'useMultiViews'
>;

/** Without a slice and a time, all that was ever recorded of the room. */
export interface ReplayRoomOptions extends ViewOptions {
  room: string;
  roomToken: string;
  region?: string;
  slice?: string;
  /** Ms, on the service's clock. */
  beginTimestamp?: number;
  duration?: number;
  /** Refused: a player shows the board alone. */
  mediaURL?: string;
}

export interface PlayerCallbacks extends DisplayerCallbacks {
  onPhaseChanged: [phase: PlayerPhase];
  onLoadFirstFrame: [];
  onPlayerStateChanged: [changed: Partial<PlayerStateRecord>];
  onSliceChanged: [uuid: string];
  onProgressTimeChanged: [ms: number];
  onStoppedWithError: [error: Error];
}

export type PlayerCallbackTable = CallbackTable<PlayerCallbacks> & {
  /** The old name of `onProgressTimeChanged`. */
  onScheduleTimeChanged?: (ms: number) => void;
};
