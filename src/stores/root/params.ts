import { pick } from '../../base/pick';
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
  const common = {
    ...pick(config, 'rtmUid', 'rtmToken', 'rtcArea', 'rtmArea', 'sdkDomain'),
    appId: config.orvanaAppId,
    platform,
    scenarioType: roomInfoParams?.roomType,
  };
  return platform === 'web' ? { ...common, codec: 'vp8' } : { ...common, orvanaRtc: globalThis.rtcEngine };
}

const releasedConfig = (config: AppConfig): AppConfig => ({
  ...pick(config, 'orvanaAppId', 'orvanaPennetAppId', 'sdkDomain', 'rtmUid', 'rtmToken'),
  ...pick(config, 'courseWareList', 'recordUrl'),
  enableLog: true,
});

/** What the screens still need once the room is released; keys and storage access go. */
export function releasedParams(params: AppStoreParams): AppStoreParams {
  return {
    ...pick(params, 'language', 'startTime', 'duration', 'mainPath', 'roomPath', 'resetRoomInfo'),
    roomInfoParams: { ...NOWHERE, ...params.roomInfoParams },
    config: releasedConfig(params.config),
  };
}
