/*
 * Names the events of a live room on top of those of its displayer, each with the tuple of
 * arguments that its listeners receive.
 */
import type { CallbackTable } from '../../display/index';
import type { Slice } from '../engine/index';
import type { DisplayerCallbacks } from './displayer/displayer';
import type { RoomPhase } from './room-phase';
import type { RoomStateRecord } from './room-state';

export interface RoomCallbacks extends DisplayerCallbacks {
  onPhaseChanged: [phase: RoomPhase];
  /**
   * Holds just the parts that changed. Changes that arrive while the room is not connected are
   * merged and told together later.
   */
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

export type RoomCallbackTable = CallbackTable<RoomCallbacks>;
