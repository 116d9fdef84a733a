/*
 * Hands the AppStore down the component tree, with one hook for each store a component may need.
 */
import { createContext, useContext } from 'react';
import type { AppStore } from '../root/app-store';

/**
 * Without a provider the value is undefined, and the store hooks below throw when they read a
 * property of it.
 */
export const CoreContext = createContext<AppStore | undefined>(undefined);

/** Below a `CoreContextProvider`. */
export const useAppStore = (): AppStore => useContext(CoreContext)!;

export const useBoardStore = () => useAppStore().boardStore;
export const useMediaStore = () => useAppStore().mediaStore;
export const usePretestStore = () => useAppStore().pretestStore;
export const useRoomStore = () => useAppStore().roomStore;
export const useSceneStore = () => useAppStore().sceneStore;
export const useSmallClassStore = () => useAppStore().roomStore.smallClassStore;
export const useUIStore = () => useAppStore().uiStore;
