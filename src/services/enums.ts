/** Numbers and texts that stores, services and screens share. */

type ValueOf<T> = T[keyof T];

export const ClassState = {
  beforeStart: 0,
  start: 1,
  /** Over, but the room stays open until the close delay has passed. */
  end: 2,
  close: 3,
} as const;
export type ClassState = ValueOf<typeof ClassState>;

/** What happened to a raised hand. */
export const HandsUpAction = {
  studentHandsUp: 1,
  teacherAccept: 2,
  teacherRefuse: 3,
  studentCancel: 4,
  teacherReplayTimeout: 7,
} as const;
export type HandsUpAction = ValueOf<typeof HandsUpAction>;

export const QuitRoomReason = {
  /** The same account logged in elsewhere. */
  Kick: 'kick',
  /** Removed by the teacher. */
  Kicked: 'kicked',
  End: 'end',
} as const;
export type QuitRoomReason = ValueOf<typeof QuitRoomReason>;

export const CourseWareCacheState = {
  Cached: 'cached',
  Downloading: 'downloading',
  NotCached: 'NotCached',
} as const;
export type CourseWareCacheState = ValueOf<typeof CourseWareCacheState>;

/** Sizes of text on the board. */
export const FontSize = {
  size12: '12',
  size14: '14',
  size18: '18',
  size24: '24',
  size26: '26',
  size36: '36',
  size48: '48',
  size72: '72',
} as const;
export type FontSize = ValueOf<typeof FontSize>;

/** Ids and labels that stand for no device. */
export const DeviceDefault = { Default: '', Unknown: 'unknown' } as const;
export type DeviceDefault = ValueOf<typeof DeviceDefault>;

/** The desktop engine's states of the local picture. */
export const LocalVideoStreamState = {
  LOCAL_VIDEO_STREAM_STATE_STOPPED: 0,
  LOCAL_VIDEO_STREAM_STATE_CAPTURING: 1,
  LOCAL_VIDEO_STREAM_STATE_ENCODING: 2,
  LOCAL_VIDEO_STREAM_STATE_FAILED: 3,
} as const;
export type LocalVideoStreamState = ValueOf<typeof LocalVideoStreamState>;

/** What a host page hears of its classroom. */
export const OrvanaEduEvent = { ready: 1, destroyed: 2, clicked: 3 } as const;
export type OrvanaEduEvent = ValueOf<typeof OrvanaEduEvent>;

export const PPTType = {
  dynamic: 'dynamic',
  static: 'static',
  mp4: 'mp4',
  mp3: 'mp3',
  init: 'init',
} as const;
export type PPTType = ValueOf<typeof PPTType>;

export const PPTProgressPhase = { Checking: 0, Uploading: 1, Converting: 2 } as const;
export type PPTProgressPhase = ValueOf<typeof PPTProgressPhase>;
