/*
 * Serves the frame around the classroom. One hook merges the toasts, dialogs and launch settings
 * of several stores into lazily read fields; the other finds extension apps in the launch
 * configuration and starts or stops them through the UI store.
 */
import type { AppPlugin } from '../ui/app-plugin';
import { useAppStore, useBoardStore, useRoomStore, useUIStore } from './core-context';
import { fields, together } from './fields';

/** What the application around the class needs: toasts, dialogs, launch options and extension apps. */

export function useGlobalContext() {
  const { params } = useAppStore();
  const ui = useUIStore();
  return together(
    fields(ui, 'loading', 'checked', 'updateChecked'),
    fields(ui, 'addDialog', 'removeDialog', 'dialogQueue', 'fireDialog', 'dialog$'),
    fields(ui, 'addToast', 'removeToast', 'toastQueue', 'fireToast', 'toast$'),
    fields(ui, 'isSoundHeldBack', 'hideAutoplayNotification'),
    fields(useBoardStore(), 'isFullScreen'),
    fields(params, 'mainPath', 'language'),
    { params, toastEventObserver: ui.toast$, dialogEventObserver: ui.dialog$ },
  );
}

export function useAppPluginContext() {
  const { params } = useAppStore();
  // Taken out of the store during the render, so the list is the one of this render and both
  // methods must be bound to work.
  const { activeAppPlugins, addAppPlugin, removeAppPlugin } = useUIStore();
  const roomStore = useRoomStore();
  const appPlugins = params.config.extApps ?? [];
  // Turns an operation on a plugin into one on its identifier. An identifier that is not
  // configured does nothing.
  const withPlugin = (change: (plugin: AppPlugin) => void) => (appIdentifier: string) => {
    const plugin = appPlugins.find((listed) => listed.appIdentifier === appIdentifier);
    if (plugin) change(plugin);
  };
  // Without room parameters each of these is undefined, and contextInfo still has all its keys.
  const { roomName, roomType, roomUuid, userName, userRole, userUuid } = params.roomInfoParams ?? {};
  return {
    appPlugins,
    activeAppPlugins,
    contextInfo: { roomName, roomType, roomUuid, userName, userRole, userUuid, language: params.language },
    onLaunchAppPlugin: withPlugin(addAppPlugin),
    onShutdownAppPlugin: withPlugin(removeAppPlugin),
    appPluginProperties: (plugin: Pick<AppPlugin, 'appIdentifier'>) => roomStore.pluginRoomProperties(plugin),
  };
}
