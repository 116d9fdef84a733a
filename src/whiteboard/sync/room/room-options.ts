import type { CameraBound, CursorAdapter, FloatBarOptions } from '../../display/index';
import type { Color, DeviceType } from '../../primitives';
import type { LibraryNode, PilvoApp, QualityCommitters } from '../engine/index';
import type { DisplayerOptions } from './displayer/displayer';
import type { HotKeys } from './hot-keys';

/** What a write does in a read-only room. */
export enum RoomErrorLevel {
  ThrowError = 'throwError',
  Warn = 'warn',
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
  /** The whiteboard itself makes no difference. */
  isAssistant?: boolean;
  floatBar?: boolean | { colors?: readonly Color[] };
  hotKeys?: Record<string, unknown>;
  rejectWhenReadonlyErrorLevel?: RoomErrorLevel;
  useMultiViews?: boolean;
  /** Once it is aborted, a join that can't reach the service stops trying and rejects. */
  signal?: AbortSignal;
}

export interface RoomOptions extends DisplayerOptions {
  pilvoApp: PilvoApp;
  libraryNodeFetcher(): Promise<LibraryNode>;
  /** None when nobody is to know how well the room is connected. */
  committers?: QualityCommitters;
  disableDeviceInputs: boolean;
  disableEraseImage: boolean;
  rejectWhenReadonlyErrorLevel?: RoomErrorLevel;
  hotKeys?: HotKeys;
  /** None for a room without one. */
  floatBarOptions?: FloatBarOptions;
}

export interface ConnectOptions {
  uuid: string;
  region: string;
  roomToken: string;
  userPayload?: unknown;
  deviceType: DeviceType;
  isWritable: boolean;
  enableDrawPoint: boolean;
  disableNewPencil: boolean;
  signal?: AbortSignal;
}

/** For the log: an application's payload may name the user by a text, a number or a flag. */
export function userIdOf(userPayload: unknown): string | undefined {
  const { userId } = (userPayload ?? {}) as { userId?: unknown };
  return ['string', 'number', 'boolean'].includes(typeof userId) ? String(userId) : undefined;
}
