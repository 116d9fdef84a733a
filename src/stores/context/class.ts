/*
 * Turns the stores into one object per part of the classroom screen: chat, room, user list, raised
 * hands, recording and private calls. Getters put off a read until a component takes the field,
 * while plain values are read when the hook runs. Many operations are store methods passed on as
 * they are; recording and private calls go to the service from here, wrapped in orExplain so that
 * the user reads why one failed.
 */
import { eduSDKApi } from '../../services/edu-sdk-api';
import { ClassState } from '../../services/enums';
import type { AppStore } from '../root/app-store';
import { orExplain } from '../ui/error-toast';
import { useAppStore, useRoomStore, useSceneStore, useSmallClassStore, useUIStore } from './core-context';
import { fields, together } from './fields';

/** What happens in the class: who is there, who speaks, who raises a hand. */

export function useChatContext() {
  const scene = useSceneStore();
  const room = useRoomStore();
  return together(
    fields(room, 'getHistoryChatMessage', 'sendMessage', 'addChatMessage', 'unreadMessageCount'),
    fields(room, 'say', 'sayAgain', 'takeHistory'),
    fields(scene, 'muteChat', 'unmuteChat', 'canChatting'),
    fields(useUIStore(), 'chatCollapse', 'toggleChatMinimize'),
    {
      get isHost() {
        return scene.sceneVideoConfig.isHost;
      },
      // Read on access, so a component that takes only the unread count does not follow the
      // message list.
      get messageList() {
        return room.chatMessageList;
      },
      /** The room is entered: what was said in it can be asked for. */
      get hasHistory() {
        return room.stage === 'inside';
      },
    },
  );
}

type Outage = 'reconnecting' | 'media_blocked' | 'board_reconnecting' | 'board_ended';

/** The gravest first: without messaging or media there is no class. */
function outageOf({ roomStore, mediaStore, boardStore }: AppStore): Outage | undefined {
  // Both lines share one word, and it hides the rest: while media reconnects, neither a block nor
  // the board's state is reported.
  if (roomStore.isReconnecting || mediaStore.isReconnecting) return 'reconnecting';
  if (mediaStore.isBlocked) return 'media_blocked';
  // The board's own word gets a prefix, so "ended" becomes "board_ended". A new state of the line
  // has to be added to Outage, or this no longer compiles.
  return boardStore.line === 'fine' ? undefined : `board_${boardStore.line}`;
}

/**
 * The method behind joinRoom is handed out without its store, so it must be bound there, as must
 * those taken through fields.
 */
export function useRoomContext() {
  const app = useAppStore();
  const { sceneStore: scene, roomStore: room, uiStore } = app;
  return together(
    fields(scene, 'sceneType', 'roomInfo', 'startNativeScreenShareBy'),
    fields(scene, 'muteVideo', 'unmuteVideo', 'muteAudio', 'unmuteAudio'),
    fields(room, 'kickOutBan', 'kickOutOnce', 'liveClassStatus'),
    fields(app, 'destroyRoom'),
    fields(uiStore, 'removeDialog'),
    fields(room.smallClassStore, 'teacherAcceptHandsUp', 'teacherRejectHandsUp'),
    fields(room.smallClassStore, 'handsUpStudentList', 'processUserCount'),
    {
      joinRoom: room.join,
      // Stays true after the class has ended, since only the state before the start is excluded.
      get isCourseStart() {
        return scene.classState !== ClassState.beforeStart;
      },
      /** Which line is away, if one is. */
      get outage() {
        // Worked out at each read, so an observer that takes it is redrawn when the store that
        // decided the answer changes.
        return outageOf(app);
      },
    },
  );
}

export function useRoomDiagnosisContext() {
  return fields(useRoomStore(), 'navigationState');
}

/**
 * The local user's id and role are read when the hook runs; the lists and names wait until they
 * are taken.
 */
export function useUserListContext() {
  const small = useSmallClassStore();
  return together(
    fields(small, 'rosterUserList', 'teacherName', 'assistantNames'),
    fields(small, 'handleRosterClick', 'revokeCoVideo', 'teacherAcceptHandsUp'),
    fields(useSceneStore(), 'userList'),
    {
      localUserUuid: useAppStore().roomInfo.userUuid,
      myRole: small.role,
      get acceptedUserList() {
        return small.acceptedList;
      },
    },
  );
}

export function useHandsUpContext() {
  const small = useSmallClassStore();
  return together(
    fields(small, 'teacherUuid', 'onlineUserCount', 'processUserCount', 'coVideoUsers'),
    fields(small, 'handsUpState', 'teacherHandsUpState', 'handsUpStudentList'),
    fields(small, 'studentHandsUp', 'studentCancelHandsUp'),
    fields(small, 'teacherAcceptHandsUp', 'teacherRejectHandsUp'),
  );
}

/** Both operations reject when the service refuses, and a toast says why. */
export function useRecordingContext() {
  const { params, uiStore } = useAppStore();
  const scene = useSceneStore();
  // State 1 starts and 0 stops. The address goes along only with a start; a stop leaves it
  // undefined. The service's reply is not passed on to the caller.
  const record = async (state: 0 | 1, url?: string) => {
    await orExplain(uiStore, eduSDKApi.updateRecordingState({ roomUuid: scene.roomUuid, state, url }));
  };
  return together(fields(scene, 'isRecording'), {
    startRecording: () => record(1, params.config.recordUrl),
    stopRecording: () => record(0),
  });
}

export function usePrivateChatContext() {
  // Read once per render; both operations below use the room id of that render.
  const { roomUuid } = useRoomStore().roomInfo;
  const uiStore = useUIStore();
  return together(fields(useSmallClassStore(), 'hasPrivateConversation', 'inPrivateConversation'), {
    // As with recording, a failure is shown in a toast and still rejects, so a caller has to
    // handle the rejection.
    async onStartPrivateChat(userUuid: string) {
      await orExplain(uiStore, eduSDKApi.startPrivateChat(roomUuid, userUuid));
    },
    async onStopPrivateChat(userUuid: string) {
      await orExplain(uiStore, eduSDKApi.stopPrivateChat(roomUuid, userUuid));
    },
  });
}
