import type { BoardFrame } from '../../../../wire/board';
import type { LogWriter } from '../../../primitives';
import type { EventWithDescription } from '../event-description';
import type { ImagePhase } from '../model-image';
import type { LibraryNode } from '../library';
import type { ImageFactory } from '../toolkit/index';
import type { FetcherFactory } from './fetcher-factory';
import type { NetState } from './net-state';
import type { ReconnectionOptions } from './web-socket-session';

/** The service's record of a stretch of the room's life. */
export interface Slice {
  uuid: string;
  roomUUID: string;
  beginTimestamp: number;
}

export enum VennorPhase {
  Ready = 'ready',
  Connecting = 'connecting',
  Connected = 'connected',
  Reconnecting = 'reconnecting',
  Disconnecting = 'disconnecting',
  Disconnected = 'disconnected',
}

export interface ConnectionStatistics {
  /** Attempts that failed before the connection. */
  retryCount: number;
  /** Ms from opening the socket to the service's welcome. */
  buildWebSocketDuration: number;
  /** Ms from the beginning to a board that can be used. */
  buildVennorDuration: number;
}

export interface VennorCallbacks {
  onPhaseChanged?(phase: VennorPhase): void;
  /** The connection ended for good, after it had once been there. */
  onDisconnectWithError?(error: Error): void;
  onKickedWithReason?(reason: string): void;
  onReconnected?(statistics: ConnectionStatistics): void;
  onReconnectWithError?(error: Error): void;
  onModified?(): void;
  /** None while this client may not write. */
  onSelfUserIdUpdate?(id: number | undefined): void;
  onSessionChanged?(session: string): void;
  onSliceChanged?(slice: Slice): void;
  onEventFire?(event: EventWithDescription): void;
  /** One action failed, here and everywhere, and was skipped. */
  onCatchErrorWhenAppendFrame?(frame: BoardFrame, error: Error): void;
  onReceivedRttReport?(ms: number): void;
  onIllusionQueueLengthChanged?(length: number): void;
  onFrameReceivedInterval?(ms: number): void;
  onImagePhaseChanged?(phase: ImagePhase): void;
  onReceivedWarning?(message: string): void;
}

export interface VennorOptions {
  logger: LogWriter;
  /** Sent with this member to the others. */
  userPayload?: unknown;
  /** Gives the model, which is loaded apart. */
  libraryNodeFetcher(): Promise<LibraryNode>;
  imageFactory: ImageFactory;
  fetcherFactory: FetcherFactory;
  enableAnimationFrame: boolean;
  reconnectionOptions?: ReconnectionOptions;
  netState: NetState;
  clientVersion: string;
  callbacks: VennorCallbacks;
}

export interface VennorConnectOptions {
  uuid: string;
  region: string;
  roomToken: string;
  /** Device type of this member. */
  connectedPayload: string;
  isWritable: boolean;
  /** Once it is aborted, an attempt that has failed is the last. */
  signal?: AbortSignal;
}
