export {
  EduAudioSourceType,
  EduChannelMessageCmdType,
  EduClassroomStateType,
  EduClassroomType,
  EduCourseState,
  EduPeerMessageCmdType,
  EduRoleType,
  EduRoleTypeEnum,
  EduRoomType,
  EduRoomTypeEnum,
  EduSceneType,
  EduStreamAction,
  EduUserStateType,
  EduVideoSourceType,
  EnumAudioState,
  EnumChatState,
  EnumOnlineState,
  EnumVideoState,
  LocalVideoRenderState,
  MediaEncryptionMode,
  NetworkQuality,
  PeerInviteEnum,
  RemoteVideoRenderState,
} from './enums';
export { GenericError, GenericErrorWrapper } from './errors';
export { EduLogger } from './logging/logger';
export { OrvanaDesktopRTCWrapper } from './media/desktop';
export { OrvanaWebRtcWrapper } from './media/web';
export { EduManager } from './room/edu-manager';
export { EduStreamData, EduUserData } from './room/records';
