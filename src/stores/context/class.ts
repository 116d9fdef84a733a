import { pick } from '../../base/pick';
import { eduSDKApi } from '../../services/edu-sdk-api';
import { ClassState } from '../../services/enums';
import type { AppStore } from '../root/app-store';
import { orExplain } from '../ui/error-toast';
import { useAppStore, useRoomStore, useSceneStore, useSmallClassStore, useUIStore } from './core-context';

/** What happens in the class: who is there, who speaks, who raises a hand. */

export function useChatContext() {
  const scene = useSceneStore();
  const room = useRoomStore();
  return {
    isHost: scene.sceneVideoConfig.isHost,
    messageList: room.chatMessageList,
    /** The room is entered: what was said in it can be asked for. */
    hasHistory: room.stage === 'inside',
    ...pick(room, 'getHistoryChatMessage', 'sendMessage', 'addChatMessage', 'unreadMessageCount'),
    ...pick(room, 'say', 'sayAgain', 'takeHistory'),
    ...pick(scene, 'muteChat', 'unmuteChat', 'canChatting'),
    ...pick(useUIStore(), 'chatCollapse', 'toggleChatMinimize'),
  };
}

type Outage = 'reconnecting' | 'media_blocked' | 'board_reconnecting' | 'board_ended';

/** The gravest first: without messaging or media there is no class. */
function outageOf({ roomStore, mediaStore, boardStore }: AppStore): Outage | undefined {
  if (roomStore.isReconnecting || mediaStore.isReconnecting) return 'reconnecting';
  if (mediaStore.isBlocked) return 'media_blocked';
  return boardStore.line === 'fine' ? undefined : `board_${boardStore.line}`;
}

export function useRoomContext() {
  const scene = useSceneStore();
  const room = useRoomStore();
  return {
    ...pick(scene, 'sceneType', 'roomInfo', 'startNativeScreenShareBy'),
    ...pick(scene, 'muteVideo', 'unmuteVideo', 'muteAudio', 'unmuteAudio'),
    isCourseStart: scene.classState !== ClassState.beforeStart,
    joinRoom: room.join,
    /** Which line is away, if one is. */
    outage: outageOf(useAppStore()),
    ...pick(room, 'kickOutBan', 'kickOutOnce', 'liveClassStatus'),
    ...pick(useAppStore(), 'destroyRoom'),
    ...pick(useUIStore(), 'removeDialog'),
    ...pick(room.smallClassStore, 'teacherAcceptHandsUp', 'teacherRejectHandsUp'),
    ...pick(room.smallClassStore, 'handsUpStudentList', 'processUserCount'),
  };
}

export function useRoomDiagnosisContext() {
  return pick(useRoomStore(), 'navigationState');
}

export function useUserListContext() {
  const small = useSmallClassStore();
  return {
    localUserUuid: useAppStore().roomInfo.userUuid,
    myRole: small.role,
    ...pick(small, 'rosterUserList', 'teacherName', 'assistantNames'),
    ...pick(small, 'handleRosterClick', 'revokeCoVideo', 'teacherAcceptHandsUp'),
    acceptedUserList: small.acceptedList,
    ...pick(useSceneStore(), 'userList'),
  };
}

export function useHandsUpContext() {
  const small = useSmallClassStore();
  return {
    ...pick(small, 'teacherUuid', 'onlineUserCount', 'processUserCount', 'coVideoUsers'),
    ...pick(small, 'handsUpState', 'teacherHandsUpState', 'handsUpStudentList'),
    ...pick(small, 'studentHandsUp', 'studentCancelHandsUp'),
    ...pick(small, 'teacherAcceptHandsUp', 'teacherRejectHandsUp'),
  };
}

/** Both operations reject when the service refuses, and a toast says why. */
export function useRecordingContext() {
  const { params, uiStore } = useAppStore();
  const { isRecording, roomUuid } = useSceneStore();
  const record = async (state: 0 | 1, url?: string) => {
    await orExplain(uiStore, eduSDKApi.updateRecordingState({ roomUuid, state, url }));
  };
  return {
    isRecording,
    startRecording: () => record(1, params.config.recordUrl),
    stopRecording: () => record(0),
  };
}

export function usePrivateChatContext() {
  const { roomUuid } = useRoomStore().roomInfo;
  const uiStore = useUIStore();
  return {
    async onStartPrivateChat(userUuid: string) {
      await orExplain(uiStore, eduSDKApi.startPrivateChat(roomUuid, userUuid));
    },
    async onStopPrivateChat(userUuid: string) {
      await orExplain(uiStore, eduSDKApi.stopPrivateChat(roomUuid, userUuid));
    },
    ...pick(useSmallClassStore(), 'hasPrivateConversation', 'inPrivateConversation'),
  };
}
