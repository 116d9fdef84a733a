import type { CallbackTable, Displayer, DisplayerCallbacks, JoinRoomOptions } from './displayer';
import type { ObserverMode, PlayerPhase } from './enums';
import type { MemberStateRecord, PlayerStateRecord } from './records';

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

/** A recorded room as the application uses it. Times are ms. */
export interface Player extends Displayer {
  readonly roomUUID: string;
  readonly phase: PlayerPhase;
  readonly state: PlayerStateRecord;
  readonly observerMode: ObserverMode;
  readonly isPlayable: boolean;
  /** On the service's clock; `progressTime` counts from here. */
  readonly beginTimestamp: number;
  readonly progressTime: number;
  readonly timeDuration: number;
  readonly framesCount: number;

  play(): void;
  pause(): void;
  stop(): void;
  seekToProgressTime(ms: number): void;
  setObserverMode(mode: ObserverMode): void;
  memberState(memberId: number): MemberStateRecord;
}
