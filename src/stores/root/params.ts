import { pick } from '../../base/pick';
import { EduRoleTypeEnum } from '../../session-core';
import type { EncryptionConfig } from '../../session-core/media/options';
import type { EduManagerConfig } from '../../session-core/room/edu-manager';
import type { CoursewareRecord } from '../../wire/resources';
import type { AppPlugin } from '../ui/app-plugin';

export type Language = 'zh' | 'en';

export interface MediaOptions {
  encryptionConfig?: EncryptionConfig;
}

/** Who enters which room. */
interface RoomInfoParams {
  roomUuid: string;
  roomName: string;
  roomType: number;
  userUuid: string;
  userName: string;
  userRole: EduRoleTypeEnum;
}

/** Who is where, in this page. */
export interface RoomInfo extends RoomInfoParams {
  rtmUid: string;
  rtmToken: string;
}

export interface OssConfig {
  region: string;
  bucketName: string;
  folder: string;
  accessKey: string;
  secretKey: string;
  endpoint: string;
}

export interface AppConfig {
  /** Dropped when the room is released, like every optional field here. */
  rtcArea?: string;
  rtmArea?: string;
  orvanaAppId: string;
  /** Application id of the whiteboard. */
  orvanaPennetAppId: string;
  enableLog: boolean;
  sdkDomain: string;
  region?: string;
  courseWareList: CoursewareRecord[];
  personalCourseWareList?: CoursewareRecord[];
  oss?: OssConfig;
  rtmUid: string;
  rtmToken: string;
  recordUrl?: string;
  extApps?: AppPlugin[];
  mediaOptions?: MediaOptions;
}

/** What the root store is built from. */
export interface AppStoreParams {
  config: AppConfig;
  language: Language;
  startTime?: number;
  duration?: number;
  roomInfoParams?: RoomInfoParams;
  resetRoomInfo: boolean;
  mainPath: string;
  roomPath: string;
  pretest?: boolean;
}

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
