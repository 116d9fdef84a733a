import type { ConnectionChangeReason, ConnectionState } from '../../messaging';
import type { GenericError } from '../errors';
import type {
  ChangeOrigin,
  EduClassroomInfo,
  EduCustomMessage,
  EduStream,
  EduStreamData,
  EduTextMessage,
  EduUserData,
} from './records';
import type { Skipped } from './sequence-buffer';

interface Origin {
  operator: ChangeOrigin;
  cause: ChangeOrigin;
}

/** "main" is camera and microphone. */
export type LocalStreamType = 'main' | 'screen';

interface UserEvent extends Origin {
  user: EduUserData;
}

export interface LocalUserRemovedEvent extends UserEvent {
  /** 2 = removed by the teacher. */
  type?: number;
}

export interface LocalStreamUpdatedEvent extends Origin {
  data: EduStreamData;
  type: LocalStreamType;
  seqId?: number;
}

export interface LocalStreamRemovedEvent extends Origin {
  stream: EduStream;
  type: LocalStreamType;
  /** Which list operation removed it. */
  seqId?: string;
}

export interface StreamEvent extends Origin {
  stream: EduStream;
}

/** Property changes carry the message's cause in `operator` and its operator in `cause`. */
export interface ClassroomPropertyEvent extends Origin {
  classroom: EduClassroomInfo;
}

interface RoomTextEvent {
  textMessage: EduTextMessage;
  operator: ChangeOrigin;
}

interface SeqIdEvent {
  curSeqId: number | null;
  latestSeqId: number;
}

/**
 * Events of one classroom's bus. They are delivered while the change runs: a listener sees the
 * model as it is at that step.
 */
export interface ClassroomEvents {
  seqIdChanged: [event: SeqIdEvent];
  'classroom-property-updated': [event: ClassroomPropertyEvent];
  'local-user-added': [event: UserEvent];
  'local-user-updated': [event: UserEvent];
  'local-user-removed': [event: LocalUserRemovedEvent];
  'remote-user-added': [event: UserEvent];
  'remote-user-updated': [event: UserEvent];
  'remote-user-removed': [event: UserEvent];
  'local-stream-updated': [event: LocalStreamUpdatedEvent];
  'local-stream-removed': [event: LocalStreamRemovedEvent];
  'remote-stream-added': [event: StreamEvent];
  'remote-stream-updated': [event: StreamEvent];
  'remote-stream-removed': [event: StreamEvent];
  'room-chat-message': [event: RoomTextEvent];
  /** The service has what the local user wrote, whatever became of its answer to him. */
  'own-chat-message': [event: RoomTextEvent];
  'room-message': [event: RoomTextEvent];
  /** The state is right again, but some messages couldn't be had: what was said in them wasn't told. */
  'messages-skipped': [event: Skipped];
  /** What has changed in the room can't be fetched for now. It is tried again. */
  'behind-changed': [event: { isBehind: boolean }];
  /** The service no longer knows the room, or the user in it. Nothing more will come. */
  'room-lost': [event: { error: GenericError }];
}

/** State and reason are the messaging client's. */
export interface ConnectionEvent {
  newState: ConnectionState;
  reason: ConnectionChangeReason;
}

/** Events of `EduManager`. */
export interface EduManagerEvents {
  ConnectionStateChanged: [event: ConnectionEvent];
  /** The lost connection can't come back: the service wants a newer token. */
  TokenExpired: [];
  'user-chat-message': [event: { message: EduTextMessage }];
  'user-message': [event: { message: EduCustomMessage }];
}
