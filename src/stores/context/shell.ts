import type { AppPlugin, AppPluginsContext, GlobalContext } from '../contract';
import { useAppStore, useBoardStore, useRoomStore, useUIStore } from './core-context';

/** What the application around the class needs: toasts, dialogs, launch options and extension apps. */

export function useGlobalContext(): GlobalContext {
  const { params } = useAppStore();
  const { isFullScreen } = useBoardStore();
  const ui = useUIStore();
  const { loading, toast$, dialog$, toastQueue, dialogQueue, checked, updateChecked } = ui;
  const { addDialog, removeDialog, addToast, removeToast, fireToast, fireDialog } = ui;
  return {
    loading,
    addDialog,
    removeDialog,
    dialogQueue,
    addToast,
    removeToast,
    toastQueue,
    fireToast,
    fireDialog,
    toast$,
    toastEventObserver: toast$,
    dialogEventObserver: dialog$,
    checked,
    updateChecked,
    isFullScreen,
    params,
    mainPath: params.mainPath,
    language: params.language,
  };
}

export function useAppPluginContext(): AppPluginsContext {
  const { params } = useAppStore();
  const { activeAppPlugins, addAppPlugin, removeAppPlugin } = useUIStore();
  const roomStore = useRoomStore();
  const appPlugins = params.config.extApps ?? [];
  const withPlugin = (change: (plugin: AppPlugin) => void) => (appIdentifier: string) => {
    const plugin = appPlugins.find((listed) => listed.appIdentifier === appIdentifier);
    if (plugin) change(plugin);
  };
  const { roomName, roomType, roomUuid, userName, userRole, userUuid } = params.roomInfoParams ?? {};
  return {
    appPlugins,
    activeAppPlugins,
    contextInfo: { roomName, roomType, roomUuid, userName, userRole, userUuid, language: params.language },
    onLaunchAppPlugin: withPlugin(addAppPlugin),
    onShutdownAppPlugin: withPlugin(removeAppPlugin),
    appPluginProperties: (plugin) => roomStore.pluginRoomProperties(plugin),
  };
}
