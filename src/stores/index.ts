/** What the application takes from stores and services. */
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

/** The whiteboard's exports. Its code is half as large as the classroom's, so its values come when they are asked for. */
export type * from '../whiteboard';
export const loadWhiteboard = () => import('../whiteboard');
