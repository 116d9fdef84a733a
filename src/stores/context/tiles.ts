import { useMemo } from 'react';
import type { SmallClassVideoControlContext, VideoControlContext } from '../contract';
import type { AppStore } from '../root/app-store';
import { switchCamera, switchMicrophone } from '../small-class';
import { useAppStore, useSceneStore, useSmallClassStore } from './core-context';

/** The video tiles and what their buttons do. The board and the podium obey only whoever leads the class. */

function tileActions(store: AppStore) {
  const { sceneStore, boardStore, roomStore } = store;
  return {
    onCameraClick: (userUuid: string) => switchCamera(store, userUuid),
    onMicClick: (userUuid: string) => switchMicrophone(store, userUuid),
    async onWhiteboardClick(userUuid: string) {
      if (!sceneStore.isHost) return;
      if (boardStore.grantUsers.includes(userUuid)) await boardStore.revokeUserPermission(userUuid);
      else await boardStore.grantUserPermission(userUuid);
    },
    async onOffPodiumClick(userUuid: string) {
      if (sceneStore.isHost) await sceneStore.revokeCoVideo(userUuid);
    },
    async onOffAllPodiumClick() {
      const { acceptedList } = roomStore.smallClassStore;
      if (sceneStore.isHost && acceptedList.length) await sceneStore.revokeAllCoVideo();
    },
  };
}

/** The same functions for every redraw. */
function useTileActions() {
  const store = useAppStore();
  return useMemo(() => tileActions(store), [store]);
}

/** Stars are given on the podium. */
const noStar = async (): Promise<void> => {};

export function useVideoControlContext(): VideoControlContext {
  const { teacherStream, studentStreams, sceneVideoConfig, isHost } = useSceneStore();
  const { acceptedList } = useSmallClassStore();
  return {
    teacherStream,
    studentStreams,
    firstStudent: studentStreams[0],
    sceneVideoConfig,
    isHost,
    ...useTileActions(),
    onSendStar: noStar,
    canHoverHideOffAllPodium: acceptedList.length > 0,
  };
}

export function useSmallClassVideoControlContext(): SmallClassVideoControlContext {
  const { teacherStream, sceneVideoConfig } = useSceneStore();
  const { studentStreams, sendReward } = useSmallClassStore();
  const { onCameraClick, onMicClick, onWhiteboardClick, onOffPodiumClick } = useTileActions();
  return {
    teacherStream,
    studentStreams,
    firstStudent: studentStreams[0],
    sceneVideoConfig,
    onCameraClick,
    onMicClick,
    onWhiteboardClick,
    onOffPodiumClick,
    onSendStar: sendReward,
  };
}
