import { pick } from '../../base/pick';
import type { AppPlugin } from '../ui/app-plugin';
import { useAppStore, useBoardStore, useRoomStore, useUIStore } from './core-context';

/** What the application around the class needs: toasts, dialogs, launch options and extension apps. */

export function useGlobalContext() {
  const { params } = useAppStore();
  const ui = useUIStore();
  return {
    ...pick(ui, 'loading', 'checked', 'updateChecked'),
    ...pick(ui, 'addDialog', 'removeDialog', 'dialogQueue', 'fireDialog', 'dialog$'),
    ...pick(ui, 'addToast', 'removeToast', 'toastQueue', 'fireToast', 'toast$'),
    ...pick(ui, 'isSoundHeldBack', 'hideAutoplayNotification'),
    toastEventObserver: ui.toast$,
    dialogEventObserver: ui.dialog$,
    ...pick(useBoardStore(), 'isFullScreen'),
    params,
    ...pick(params, 'mainPath', 'language'),
  };
}

export function useAppPluginContext() {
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
    appPluginProperties: (plugin: Pick<AppPlugin, 'appIdentifier'>) => roomStore.pluginRoomProperties(plugin),
  };
}
