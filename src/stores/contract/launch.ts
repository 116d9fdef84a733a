import type { OrvanaEduEvent } from '../../services/enums';
import type { EduRoleTypeEnum } from '../../session-core';
import type { EncryptionConfig } from '../../session-core/media/options';
import type { CoursewareRecord } from './courseware';

export type Language = 'zh' | 'en';

export interface MediaOptions {
  encryptionConfig?: EncryptionConfig;
}

/** Who enters which room. */
export interface RoomInfoParams {
  roomUuid: string;
  roomName: string;
  roomType: number;
  userUuid: string;
  userName: string;
  userRole: EduRoleTypeEnum;
}

/** What a host page says when it starts a classroom. */
export interface LaunchOption {
  userUuid: string;
  userName: string;
  roomUuid: string;
  roomName: string;
  roleType: EduRoleTypeEnum;
  /** 0 one-to-one, 2 big class, 4 small class. */
  roomType: number;
  /** Shows the device test before the room. */
  pretest: boolean;
  language: Language;
  listener: (event: OrvanaEduEvent) => void;
  courseWareList: CoursewareRecord[];
  personalCourseWareList?: CoursewareRecord[];
  rtmToken?: string;
  /** Ms since the epoch. */
  startTime?: number;
  /** In seconds. */
  duration?: number;
  /** "CN", "AP", "EU" or "NA". */
  region?: string;
  /** Page that a recording opens. */
  recordUrl?: string;
  extApps?: AppPlugin[];
  mediaOptions?: MediaOptions;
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

/** Whoever launched the classroom and takes it off the page again. */
export interface AppController {
  bindStoreDestroy(destroy: () => Promise<void>): void;
  destroy(): Promise<void>;
}

export interface AppPluginContext {
  properties: Record<string, unknown>;
  /** The whiteboard package's exports that plugins may use. */
  dependencies: Map<string, unknown>;
  localUserInfo: { userUuid?: string; userName?: string; roleType?: number };
  roomInfo: { roomName?: string; roomUuid?: string; roomType?: number };
  language: string;
}

export interface AppPluginHandlers {
  updateRoomProperty(properties: Record<string, unknown>, cause: unknown): Promise<unknown>;
  deleteRoomProperties(keys: string[], cause: unknown): Promise<unknown>;
}

/** An app that a host page brings along: it draws into a window of the classroom. */
export interface AppPlugin {
  appIdentifier: string;
  appName: string;
  width: number;
  height: number | string;
  extAppDidLoad(dom: HTMLElement, context: AppPluginContext, handlers: AppPluginHandlers): void;
  extAppWillUnload(): void;
  extAppRoomPropertiesDidUpdate(properties: unknown, cause: unknown): void;
}
