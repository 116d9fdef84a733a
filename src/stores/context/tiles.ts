import { useMemo } from 'react';
import type { AppStore } from '../root/app-store';
import { switchDevice } from '../small-class/switch-device';
import { fireErrorToast, fireMediaToast } from '../ui/error-toast';
import { useAppStore, useSceneStore, useSmallClassStore } from './core-context';
import { fields, together } from './fields';

/** The video tiles and what their buttons do. The board and the podium obey only whoever leads the class. */

function tileActions(store: AppStore) {
  const { sceneStore, boardStore, roomStore, uiStore } = store;
  /** A click on a button has nobody who would catch its failure. Of somebody else's device only the service knows. */
  const switching = (device: 'camera' | 'mic') => async (userUuid: string) => {
    const tell = userUuid === store.userUuid ? fireMediaToast : fireErrorToast;
    await switchDevice(sceneStore, device, userUuid).catch((error: unknown) => tell(uiStore, error));
  };
  return {
    onCameraClick: switching('camera'),
    onMicClick: switching('mic'),
    async onWhiteboardClick(userUuid: string) {
      if (sceneStore.isHost) await boardStore.switchPermission(userUuid);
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
const noStar = async (_userUuid: string): Promise<void> => {};

export function useVideoControlContext() {
  const scene = useSceneStore();
  const small = useSmallClassStore();
  return together(
    fields(scene, 'teacherStream', 'studentStreams', 'sceneVideoConfig', 'isHost'),
    useTileActions(),
    {
      get firstStudent() {
        return scene.studentStreams[0];
      },
      onSendStar: noStar,
      get canHoverHideOffAllPodium() {
        return small.acceptedList.length > 0;
      },
    },
  );
}

export function useSmallClassVideoControlContext() {
  const small = useSmallClassStore();
  return together(
    fields(useSceneStore(), 'teacherStream', 'sceneVideoConfig'),
    fields(small, 'studentStreams'),
    fields(useTileActions(), 'onCameraClick', 'onMicClick', 'onWhiteboardClick', 'onOffPodiumClick'),
    {
      get firstStudent() {
        return small.studentStreams[0];
      },
      onSendStar: small.sendReward,
    },
  );
}
