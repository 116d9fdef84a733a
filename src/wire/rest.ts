/** What client and services say to each other over REST. */

/** The reply of every REST call. The two report endpoints send `code` as the text "0". */
export interface Envelope<T = unknown> {
  code: number | string;
  msg: string;
  /** The service's time in ms. */
  ts: number;
  data: T;
}

export const ReplyCode = {
  ok: 0,
  malformed: 20400000,
  notOfferedHere: 20400501,
  badToken: 20401000,
  notAllowed: 20403000,
  roomFull: 20403001,
  notFound: 20404000,
  conflict: 20409000,
  classEnded: 20410100,
  tooManyRequests: 20429000,
  /** The service's own fault. */
  failed: 20500000,
  banned: 30403100,
  /** Too many on the podium, told to the student who raises a hand. */
  podiumFullForStudent: 30429460,
  /** Too many on the podium, told to the teacher who accepts one. */
  podiumFullForTeacher: 30429461,
} as const;

export const Role = { observer: 0, teacher: 1, student: 2, assistant: 3 } as const;
export type Role = (typeof Role)[keyof typeof Role];

/** Role texts of the scene API and of the room messages. */
export type SceneRole = 'host' | 'assistant' | 'invisible' | 'broadcaster' | 'audience';

export const RoomType = { oneToOne: 0, bigClass: 2, smallClass: 4 } as const;
export type RoomType = (typeof RoomType)[keyof typeof RoomType];

export const ClassPhase = { before: 0, running: 1, ended: 2, closed: 3 } as const;
export type ClassPhase = (typeof ClassPhase)[keyof typeof ClassPhase];

/** Students are "broadcaster" where they always stand on the podium, "audience" elsewhere. */
export function sceneRole(role: Role, roomType: RoomType): SceneRole {
  if (role === Role.teacher) return 'host';
  if (role === Role.assistant) return 'assistant';
  if (role === Role.observer) return 'invisible';
  return roomType === RoomType.oneToOne ? 'broadcaster' : 'audience';
}

/** Reply of the check-in. */
export interface CheckIn {
  startTime: number;
  /** In seconds, like `closeDelay`. */
  duration: number;
  closeDelay: number;
  muteChat: 0 | 1;
  isRecording: 0 | 1;
  state: ClassPhase;
  board: { boardId: string; boardToken: string; boardRegion: string };
}

/** How many may come in each role; -1 is no limit. */
export type RoleConfig = Partial<Record<SceneRole, { limit: number }>>;

export interface RoomConfig {
  roomName: string;
  roomUuid: string;
  roleConfig: RoleConfig;
}

/** The refusal to make a room that is there. Clients know it by these words. */
export const ROOM_CONFLICT = 'Room conflict!';

/** With this a shared screen joins the media channel. */
export interface ScreenShareIdentity {
  uid: number;
  channel: string;
  token: string;
}

/** Some members of a room who work together. */
export interface Group {
  groupUuid: string;
  memberLimit: number;
  roleConfig: RoleConfig;
  /** User uuids. */
  members: string[];
}

/** The whiteboard of a room, and what a host has noted of it. */
export interface BoardRecord {
  info: { boardId: string; boardToken: string };
  state: { follow?: number; grantUsers: string[] };
}

export interface Recording {
  recordId: string;
  startTime: number;
  /** None while it runs. */
  endTime?: number;
}

/** Reply of the log policy request: the permission to store one log. */
export interface LogPolicy {
  vendor: number;
  preSignedUrl: string;
  bucketName: string;
  callbackBody: string;
  callbackContentType: string;
  accessKeyId: string;
  accessKeySecret: string;
  securityToken: string;
  ossKey: string;
}

/** Reply of the client configuration. */
export interface ClientConfiguration {
  pennet: {
    appId: string;
    oss: {
      region: string;
      bucket: string;
      folder: string;
      accessKey: string;
      secretKey: string;
      endpoint: string;
    };
  };
}
