import { createContext, useContext } from 'react';
import type { BoardStore, MediaStore, PretestStore, SceneStore } from '../contract';
import type { RoomStore } from '../room';
import type { AppStore } from '../root/app-store';
import type { SmallClassStore } from '../small-class';
import type { UIStore } from '../ui';

export const CoreContext = createContext<AppStore | undefined>(undefined);

export function useAppStore(): AppStore {
  const store = useContext(CoreContext);
  if (!store) throw new Error('the stores are only there below a CoreContextProvider');
  return store;
}

export const useBoardStore = (): BoardStore => useAppStore().boardStore;
export const useMediaStore = (): MediaStore => useAppStore().mediaStore;
export const usePretestStore = (): PretestStore => useAppStore().pretestStore;
export const useRoomStore = (): RoomStore => useAppStore().roomStore;
export const useSceneStore = (): SceneStore => useAppStore().sceneStore;
export const useSmallClassStore = (): SmallClassStore => useAppStore().roomStore.smallClassStore;
export const useUIStore = (): UIStore => useAppStore().uiStore;
