import type { Group, SceneRole } from './rest';

/** The numbered messages of a room's channel: every change of a class reaches its members as one of these. */

export const RoomCommand = {
  classState: 1,
  chatMute: 2,
  chat: 3,
  properties: 4,
  /** Takes dotted paths as keys. Only for a host's own properties: the class's hold user ids, and those dots. */
  propertiesByPath: 5,
  users: 20,
  userState: 21,
  userBatch: 23,
  stream: 40,
  streams: 41,
  /** Of the board record; the whiteboard itself has a line of its own. */
  boardState: 60,
  boardUsers: 61,
  custom: 99,
} as const;
export type RoomCommand = (typeof RoomCommand)[keyof typeof RoomCommand];

/** Numbers count up from 1 in each room, without gaps. */
export interface EduChannelMessage<D = unknown> {
  sequence: number;
  cmd: RoomCommand;
  version: 1;
  data: D;
}

export interface Person {
  userUuid: string;
  userName: string;
  role: SceneRole;
}

/** Why something changed. The client acts on the causes below; anything else is an empty record. */
export const CauseCommand = {
  extensionApp: 7,
  handsUp: 501,
  privateSpeechOn: 600,
  privateSpeechOff: 601,
} as const;

export const HandsUpStep = {
  raised: 1,
  accepted: 2,
  refused: 3,
  lowered: 4,
  takenOff: 5,
  steppedDown: 6,
} as const;
export type HandsUpStep = (typeof HandsUpStep)[keyof typeof HandsUpStep];

export interface Cause {
  cmd?: number;
  data?: Record<string, unknown>;
}

export interface Operated {
  operator: Person | Record<string, never>;
  cause: Cause;
}

export interface StreamRecord {
  streamUuid: string;
  streamName: string;
  /** 0 none, 1 camera, 2 screen. */
  videoSourceType: number;
  /** 0 none, 1 microphone. */
  audioSourceType: number;
  videoState: 0 | 1;
  audioState: 0 | 1;
  /** 0 = ended. */
  state: 0 | 1;
  updateTime: number;
}

export interface UserRecord extends Person {
  muteChat?: 0 | 1;
  isChatAllowed?: 0 | 1;
  userProperties: Record<string, unknown>;
  streamUuid: string;
  updateTime: number;
  /** 0 = gone. */
  state: 0 | 1;
  /** 1 = came or left by itself, 2 = removed by the teacher. */
  type: 1 | 2;
  streams?: StreamRecord[];
}

export interface MediaMute {
  audience: 0 | 1;
  broadcaster?: 0 | 1;
  host: 0 | 1;
}

export interface RoomState {
  state: number;
  startTime: number;
  muteChat: MediaMute;
  muteVideo: MediaMute;
  muteAudio: MediaMute;
}

export interface ClassStateData extends Operated {
  state: number;
  startTime: number;
}
export type ChatMuteData = Operated & Pick<RoomState, 'muteChat' | 'muteVideo' | 'muteAudio'>;
export interface ChatData {
  fromUser: Person;
  message: string;
  type: 1;
  messageId: string;
  sensitiveWords: string[];
  sendTime: number;
  operator: Operated['operator'];
}
export interface PropertiesData extends Operated {
  /** Each top-level key replaces its old value whole. */
  changeProperties: Record<string, unknown>;
}
export interface UsersData extends Operated {
  onlineUsers: UserRecord[];
  offlineUsers: UserRecord[];
}
/** `action`: 1 new, 2 changed, 3 ended. */
export type StreamData = StreamRecord & Operated & { action: 1 | 2 | 3; fromUser: Person };
export interface StreamsData extends Operated {
  streams: Omit<StreamData, keyof Operated>[];
}

/** Room properties as a new room has them. */
export interface RoomProperties {
  record: { state: 0 | 1 };
  /** `enabled` is there while no hands are taken. */
  processes: { handsUp: { progress: { userUuid: string }[]; accepted: { userUuid: string }[]; enabled?: 0 } };
  students: Record<string, { name: string; reward: number }>;
  reward: { room: number; config: { roomLimit: number } };
  extApps: Record<string, unknown>;
  streamGroups: Record<string, PrivateSpeech | 'deleted'>;
  classSchedule: ClassSchedule;
  /** From the first group on. */
  groups?: Group[];
}

/** Everybody's clock follows it, whatever the own check-in said. */
export interface ClassSchedule {
  /** Ms since the epoch. */
  startTime: number;
  /** In seconds, like `closeDelay`: how long the room stays open after the scheduled end. */
  duration: number;
  closeDelay: number;
}

export interface PrivateSpeech {
  users: { userUuid: string }[];
  streams: { streamUuid: string; audio: boolean; video: boolean }[];
}

export interface RoomSnapshot {
  /** The snapshot holds the effect of every message up to this number and of none after it. */
  sequence: number;
  snapshot: {
    room: {
      roomInfo: { roomName: string; roomUuid: string };
      roomState: RoomState;
      roomProperties: RoomProperties;
    };
    users: UserRecord[];
  };
}

export interface RoomSequences {
  list: EduChannelMessage[];
  /** Left out on the last page. */
  nextId?: number;
}

/** What arrives at one user rather than at the whole room. */
export interface EduPeerMessage {
  cmd: 1 | 99;
  version: 1;
  requestId: string;
  data: {
    fromUser: Person;
    type: number;
    message: string;
    messageId: string;
    sensitiveWords: string[];
    ts: number;
  };
}
