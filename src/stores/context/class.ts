import { eduSDKApi } from '../../services/edu-sdk-api';
import { ClassState } from '../../services/enums';
import type {
  ChatContext,
  HandsUpContext,
  PrivateChatContext,
  RecordingContext,
  RoomContext,
  RoomDiagnosisContext,
  UserListContext,
} from '../contract';
import { useAppStore, useRoomStore, useSceneStore, useSmallClassStore, useUIStore } from './core-context';

/** What happens in the class: who is there, who speaks, who raises a hand. */

export function useChatContext(): ChatContext {
  const { sceneVideoConfig, muteChat, unmuteChat, canChatting } = useSceneStore();
  const { chatCollapse, toggleChatMinimize } = useUIStore();
  const { chatMessageList, getHistoryChatMessage, sendMessage, addChatMessage, unreadMessageCount } =
    useRoomStore();
  return {
    isHost: sceneVideoConfig.isHost,
    messageList: chatMessageList,
    getHistoryChatMessage,
    sendMessage,
    addChatMessage,
    unreadMessageCount,
    muteChat,
    unmuteChat,
    canChatting,
    chatCollapse,
    toggleChatMinimize,
  };
}

export function useRoomContext(): RoomContext {
  const { destroyRoom } = useAppStore();
  const { removeDialog } = useUIStore();
  const { join, kickOutBan, kickOutOnce, liveClassStatus } = useRoomStore();
  const scene = useSceneStore();
  const { sceneType, roomInfo, startNativeScreenShareBy } = scene;
  const { muteVideo, unmuteVideo, muteAudio, unmuteAudio } = scene;
  const { teacherAcceptHandsUp, teacherRejectHandsUp, handsUpStudentList, processUserCount } =
    useSmallClassStore();
  return {
    sceneType,
    roomInfo,
    isCourseStart: scene.classState !== ClassState.beforeStart,
    joinRoom: join,
    destroyRoom,
    kickOutBan,
    kickOutOnce,
    liveClassStatus,
    startNativeScreenShareBy,
    muteVideo,
    unmuteVideo,
    muteAudio,
    unmuteAudio,
    removeDialog,
    teacherAcceptHandsUp,
    teacherRejectHandsUp,
    handsUpStudentList,
    processUserCount,
  };
}

export function useRoomDiagnosisContext(): RoomDiagnosisContext {
  const { navigationState } = useRoomStore();
  return { navigationState };
}

export function useUserListContext(): UserListContext {
  const { roomInfo } = useAppStore();
  const { userList } = useSceneStore();
  const small = useSmallClassStore();
  const { role, rosterUserList, teacherName, acceptedList } = small;
  const { handleRosterClick, revokeCoVideo, teacherAcceptHandsUp } = small;
  return {
    localUserUuid: roomInfo.userUuid,
    myRole: role,
    rosterUserList,
    teacherName,
    handleRosterClick,
    revokeCoVideo,
    teacherAcceptHandsUp,
    acceptedUserList: acceptedList,
    userList,
  };
}

export function useHandsUpContext(): HandsUpContext {
  const small = useSmallClassStore();
  const { teacherUuid, handsUpState, teacherHandsUpState, onlineUserCount, processUserCount } = small;
  const { handsUpStudentList, coVideoUsers } = small;
  const { studentHandsUp, studentCancelHandsUp, teacherAcceptHandsUp, teacherRejectHandsUp } = small;
  return {
    teacherUuid,
    handsUpState,
    teacherHandsUpState,
    studentHandsUp,
    studentCancelHandsUp,
    handsUpStudentList,
    coVideoUsers,
    onlineUserCount,
    processUserCount,
    teacherAcceptHandsUp,
    teacherRejectHandsUp,
  };
}

export function useRecordingContext(): RecordingContext {
  const { params } = useAppStore();
  const { isRecording, roomUuid } = useSceneStore();
  return {
    isRecording,
    async startRecording() {
      await eduSDKApi.updateRecordingState({ roomUuid, state: 1, url: params.config.recordUrl });
    },
    async stopRecording() {
      await eduSDKApi.updateRecordingState({ roomUuid, state: 0 });
    },
  };
}

export function usePrivateChatContext(): PrivateChatContext {
  const { roomUuid } = useRoomStore().roomInfo;
  const { hasPrivateConversation, inPrivateConversation } = useSmallClassStore();
  return {
    async onStartPrivateChat(userUuid) {
      await eduSDKApi.startPrivateChat(roomUuid, userUuid);
    },
    async onStopPrivateChat(userUuid) {
      await eduSDKApi.stopPrivateChat(roomUuid, userUuid);
    },
    hasPrivateConversation,
    inPrivateConversation,
  };
}
