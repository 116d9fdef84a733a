/**
 * Numbers and texts that the services, the session core and the stores share.
 * They are plain constants, so that a value that comes over the wire fits without a cast.
 */

type ValueOf<T> = T[keyof T];

export const EduRoleTypeEnum = { none: -1, invisible: 0, teacher: 1, student: 2, assistant: 3 } as const;
export type EduRoleTypeEnum = ValueOf<typeof EduRoleTypeEnum>;

/** Who leads the class: the teacher, or an assistant. */
export const isHostRole = (role: number): boolean =>
  role === EduRoleTypeEnum.teacher || role === EduRoleTypeEnum.assistant;

/** Roles as the services' user records name them. */
export const EduRoleType = {
  teacher: 'host',
  audience: 'audience',
  student: 'broadcaster',
  invisible: 'invisible',
  assistant: 'assistant',
} as const;
export type EduRoleType = ValueOf<typeof EduRoleType>;

export const EduRoomTypeEnum = { Room1v1Class: 0, RoomSmallClass: 4, RoomBigClass: 2 } as const;
export type EduRoomTypeEnum = ValueOf<typeof EduRoomTypeEnum>;

export const EduRoomType = {
  SceneType1v1: 0,
  SceneTypeSmallClass: 1,
  SceneTypeBigClass: 2,
  SceneTypeBreakoutClass: 3,
  SceneTypeMiddleClass: 4,
} as const;
export type EduRoomType = ValueOf<typeof EduRoomType>;

export const EduSceneType = { Scene1v1: 0, SceneSmall: 1, SceneLarge: 2, SceneMedium: 4 } as const;
export type EduSceneType = ValueOf<typeof EduSceneType>;

export const EduClassroomType = {
  EduClassroomType1V1: 0,
  EduClassroomTypeSmall: 1,
  EduClassroomTypeBig: 2,
} as const;
export type EduClassroomType = ValueOf<typeof EduClassroomType>;

export const EduCourseState = {
  EduCourseStatePending: 0,
  EduCourseStateStart: 1,
  EduCourseStateStop: 2,
} as const;
export type EduCourseState = ValueOf<typeof EduCourseState>;

export const EduClassroomStateType = {
  EduClassroomStateTypeAllStudentsChat: 0,
  EduClassroomStateTypeCourseState: 1,
  EduClassroomStateTypeRoomAttrs: 2,
} as const;
export type EduClassroomStateType = ValueOf<typeof EduClassroomStateType>;

export const EduUserStateType = {
  EduUserStateTypeVideo: 0,
  EduUserStateTypeAudio: 1,
  EduUserStateTypeChat: 2,
  EduUserStateTypeBoard: 3,
} as const;
export type EduUserStateType = ValueOf<typeof EduUserStateType>;

export const EduStreamAction = { add: 1, modify: 2, remove: 3 } as const;
export type EduStreamAction = ValueOf<typeof EduStreamAction>;

/** `cmd` of the numbered messages of a room's channel. */
export const EduChannelMessageCmdType = {
  initState: 0,
  courseState: 1,
  roomMediaState: 2,
  roomChatState: 3,
  roomPropertiesStateChanged: 4,
  roomPropertiesBatchUpdated: 5,
  userListChanged: 20,
  userStateUpdated: 21,
  userListBatchUpdated: 23,
  streamListChanged: 40,
  streamListBatchUpdated: 41,
  boardState: 60,
  boardUserState: 61,
  customMessage: 99,
} as const;
export type EduChannelMessageCmdType = ValueOf<typeof EduChannelMessageCmdType>;

/** `cmd` of the messages that reach one user. */
export const EduPeerMessageCmdType = { peer: 1, roomInfo: 2, userStream: 3, customMessage: 99 } as const;
export type EduPeerMessageCmdType = ValueOf<typeof EduPeerMessageCmdType>;

export const PeerInviteEnum = {
  studentApply: 1,
  teacherReject: 2,
  studentCancel: 3,
  teacherAccept: 4,
  teacherStop: 5,
  studentStop: 6,
} as const;
export type PeerInviteEnum = ValueOf<typeof PeerInviteEnum>;

export const EduVideoSourceType = { none: 0, camera: 1, screen: 2 } as const;
export type EduVideoSourceType = ValueOf<typeof EduVideoSourceType>;

export const EduAudioSourceType = { none: 0, mic: 1 } as const;
export type EduAudioSourceType = ValueOf<typeof EduAudioSourceType>;

export const NetworkQuality = {
  NetworkQualityUnknown: -1,
  NetworkQualityHigh: 1,
  NetworkQualityMiddle: 2,
  NetworkQualityLow: 3,
} as const;
export type NetworkQuality = ValueOf<typeof NetworkQuality>;

export const EnumChatState = { unmute: 0, mute: 1 } as const;
export type EnumChatState = ValueOf<typeof EnumChatState>;

export const EnumVideoState = { unmute: 0, mute: 1, disable: 2 } as const;
export type EnumVideoState = ValueOf<typeof EnumVideoState>;

export const EnumAudioState = { unmute: 0, mute: 1, disable: 2 } as const;
export type EnumAudioState = ValueOf<typeof EnumAudioState>;

export const EnumOnlineState = { offline: 0, online: 1 } as const;
export type EnumOnlineState = ValueOf<typeof EnumOnlineState>;

export const LocalVideoRenderState = { Init: 0, Playing: 1, Failed: 2 } as const;
export type LocalVideoRenderState = ValueOf<typeof LocalVideoRenderState>;

export const RemoteVideoRenderState = { Init: 0, Playing: 1, Failed: 2 } as const;
export type RemoteVideoRenderState = ValueOf<typeof RemoteVideoRenderState>;

export const MediaEncryptionMode = {
  AES_128_XTS: 1,
  AES_128_ECB: 2,
  AES_256_XTS: 3,
  SM4_128_ECB: 4,
  AES_128_GCM: 5,
  AES_256_GCM: 6,
} as const;
export type MediaEncryptionMode = ValueOf<typeof MediaEncryptionMode>;

/** `None` silences the logger. */
export const EduLogLevel = { Debug: 'Debug', None: 'None' } as const;
export type EduLogLevel = ValueOf<typeof EduLogLevel>;
