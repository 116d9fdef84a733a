import { EduRoleTypeEnum } from '../../session-core';
import type { EduManagerConfig } from '../../session-core/room/edu-manager';
import type { AppConfig, AppStoreParams, RoomInfo, RoomInfoParams } from '../contract';

const NOWHERE: RoomInfoParams = {
  roomName: '',
  roomUuid: '',
  roomType: 0,
  userName: '',
  userRole: EduRoleTypeEnum.none,
  userUuid: '',
};

export const NO_ROOM: RoomInfo = { ...NOWHERE, rtmUid: '', rtmToken: '' };

/** The session core's part of the store parameters. */
export function sessionConfig(
  { config, roomInfoParams }: AppStoreParams,
  platform: 'desktop' | 'web',
): Omit<EduManagerConfig, 'createMediaService'> {
  const { orvanaAppId: appId, rtmUid, rtmToken, rtcArea, rtmArea, sdkDomain } = config;
  const common = { appId, rtmUid, rtmToken, rtcArea, rtmArea, sdkDomain, platform };
  const scenarioType = roomInfoParams?.roomType;
  if (platform === 'web') return { ...common, scenarioType, codec: 'vp8' };
  return { ...common, scenarioType, orvanaRtc: globalThis.rtcEngine };
}

function releasedConfig(config: AppConfig): AppConfig {
  const { courseWareList, orvanaAppId, orvanaPennetAppId, sdkDomain, rtmUid, rtmToken, recordUrl } = config;
  const kept = { courseWareList, orvanaAppId, orvanaPennetAppId, sdkDomain, rtmUid, rtmToken, recordUrl };
  return { ...kept, enableLog: true };
}

/** What the screens still need once the room is released; keys and storage access go. */
export function releasedParams(params: AppStoreParams): AppStoreParams {
  const { language, startTime, duration, mainPath, roomPath, resetRoomInfo, config } = params;
  const kept = { language, startTime, duration, mainPath, roomPath, resetRoomInfo };
  return {
    ...kept,
    roomInfoParams: { ...NOWHERE, ...params.roomInfoParams },
    config: releasedConfig(config),
  };
}
