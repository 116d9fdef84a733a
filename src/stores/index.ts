/**
 * What the application takes from stores and services. Every operation that a hook hands out may be held and
 * called without its store, so the store has to bind it.
 */
export { preloadBoard } from './board/preload';
export { useBoardContext } from './context/board';
export {
  useChatContext,
  useHandsUpContext,
  usePrivateChatContext,
  useRecordingContext,
  useRoomContext,
  useRoomDiagnosisContext,
  useUserListContext,
} from './context/class';
export { CoreContext } from './context/core-context';
export { CoreContextProvider } from './context/CoreContextProvider';
export {
  useMediaContext,
  usePretestContext,
  useScreenShareContext,
  useStreamContext,
  useStreamListContext,
} from './context/media';
export { useAppPluginContext, useGlobalContext } from './context/shell';
export { useSmallClassVideoControlContext, useVideoControlContext } from './context/tiles';
export { useStorageSWContext } from './context/worker';
export { EduSDKApi, eduSDKApi } from '../services/edu-sdk-api';
export { OrvanaEduEvent, PPTProgressPhase, PPTType } from '../services/enums';
export { globalConfigs } from '../services/global-configs';
export { HomeApi, homeApi } from '../services/home-api';
export { getRegion, getRegionDomainCode, getSDKDomain, regionMap } from '../services/regions';
export { mapFileType } from '../services/upload';

/** The records that screens and the launch interface name. Each lives beside its owner. */
export type { ChosenFile } from './board/upload';
export type { DeviceRecord } from './pretest/device-lists';
export type { LiveClassStatus } from './room/clock';
export type { Launcher } from './root/app-store';
export type { AppConfig, AppStoreParams, Language, MediaOptions, OssConfig } from './root/params';
export type { ShareWindowItem } from './scene/native-sharing';
export type { SceneVideoConfig, StreamInfo } from './scene/stream-info';
export type { AppPlugin, AppPluginContext, AppPluginHandlers } from './ui/app-plugin';
export type { DialogEvent, ToastEvents } from './ui/events';
export type { AddDialog, DialogEntry, DialogIdentity, ToastEntry, ToastType } from './ui/queues';

/** The whiteboard's exports. Its code is half as large as the classroom's, so its values come when they are asked for. */
export type * from '../whiteboard';
export const loadWhiteboard = () => import('../whiteboard');
