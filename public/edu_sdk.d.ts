/** Types of `OrvanaEduSDK`, the global that `edu_sdk.bundle` defines. Copy this file into the host page's project. */

export interface EduSDKConfig {
  /** 32 characters. */
  appId: string;
  /** "CN", "AP", "EU" or "NA". */
  region?: string | null;
  [field: string]: unknown;
}

export interface LaunchOption {
  userUuid: string;
  userName: string;
  roomUuid: string;
  roomName: string;
  /** 1 teacher, 2 student, 3 assistant, 0 observer. */
  roleType: 0 | 1 | 2 | 3;
  /** 0 one-to-one, 2 lecture hall, 4 small class. */
  roomType: 0 | 2 | 4;
  /** Shows the device test before the room. */
  pretest: boolean;
  language: 'zh' | 'en';
  /** Hears 1 when the classroom is drawn, 2 when it is gone. */
  listener: (event: number) => void;
  /** The files of the room. */
  courseWareList: CoursewareRecord[];
  /** The user's own files. */
  personalCourseWareList?: CoursewareRecord[];
  /** The token of `userUuid`. */
  rtmToken: string;
  /** Ms since the epoch. */
  startTime?: number;
  /** In seconds. */
  duration?: number;
  /** "CN", "AP", "EU" or "NA". */
  region?: string;
  /** The page that a recording opens. */
  recordUrl?: string;
  extApps?: AppPlugin[];
  mediaOptions?: {
    /** `mode`: 1 AES-128-XTS, 2 AES-128-ECB, 3 AES-256-XTS, 4 SM4-128-ECB, 5 AES-128-GCM, 6 AES-256-GCM. */
    encryptionConfig?: { key: string; mode: 1 | 2 | 3 | 4 | 5 | 6 };
  };
}

export interface Picture {
  src: string;
  width: number;
  height: number;
  previewURL?: string;
}

/** One file of the cloud disk. */
export interface CoursewareRecord {
  resourceUuid: string;
  resourceName: string;
  /** File extension without its dot. */
  ext: string;
  /** In bytes. */
  size: number;
  url: string;
  updateTime: number;
  /** These belong to a converted document. */
  taskUuid?: string;
  taskToken?: string;
  taskProgress?: {
    totalPageSize: number;
    convertedPageSize: number;
    convertedPercentage: number;
    convertedFileList: { name?: string; ppt?: Picture }[];
  };
  scenes?: { name?: string; ppt?: Picture }[];
  convert?: boolean;
}

/** An app that the host page brings along: it draws into a window of the classroom, in its own look. */
export interface AppPlugin {
  appIdentifier: string;
  appName: string;
  width: number;
  height: number | string;
  extAppDidLoad(dom: HTMLElement, context: AppPluginContext, handlers: AppPluginHandlers): void;
  extAppWillUnload(): void;
  /** Without properties when the app's own were removed. */
  extAppRoomPropertiesDidUpdate(properties: Record<string, unknown> | undefined, cause: unknown): void;
}

export interface AppPluginContext {
  /** What the app keeps in the room. */
  properties: Record<string, unknown>;
  /** The whiteboard's exports, by package name. */
  dependencies: Map<string, unknown>;
  localUserInfo: { userUuid?: string; userName?: string; roleType?: number };
  roomInfo: { roomName?: string; roomUuid?: string; roomType?: number };
  language: string;
}

export interface AppPluginHandlers {
  updateRoomProperty(properties: Record<string, unknown>, cause: unknown): Promise<unknown>;
  deleteRoomProperties(keys: string[], cause: unknown): Promise<unknown>;
}

export interface ClassroomHandle {
  /** Leaves the class and empties the element. */
  destroy(): Promise<void>;
  /** For a class that outlasts the `rtmToken` of its launch. Rejects when the services refuse the new one. */
  renewToken(rtmToken: string): Promise<void>;
}

export interface LaunchInterface {
  readonly version: string;
  /** Call it before `launch`. Throws when the application id can't be one. */
  config: (config: EduSDKConfig) => void;
  /** `json` names private endpoints. Call it before `config`. */
  setParameters: (json: string) => void;
  /** Puts a classroom into the element, which needs a height. Rejects with a readable message. */
  launch: (element: HTMLElement, option: LaunchOption) => Promise<ClassroomHandle>;
  /** The check of `launch` by itself: throws for the first value that can't be used. */
  validateLaunchOption: (element: unknown, option: LaunchOption) => void;
  /** Kept for pages that call them; a launch takes its courseware from its option. */
  configCourseWares: (list: CoursewareRecord[]) => void;
  setAppNode: (node: unknown) => void;
}

/** Where the services are, as their `/settings.js` says it. */
export interface LocalServices {
  host: string;
  port: number;
  cdnPort: number;
  reportPort: number;
  chunkPort: number;
  /** 32 characters. */
  appId: string;
  edgeDomain: string;
  /** Second domain of the edge hosts; without it all are below `edgeDomain`. */
  secondaryEdgeDomain?: string;
  /** Former hosts of converted decks. Slides that name one are fetched from the conversion CDN. */
  legacyConversionHosts?: string[];
  /** Domain of the chunk servers for logins in China; without it they are below `edgeDomain`, too. */
  chinaEdgeDomain?: string;
  /** Salt of the digest that signs log requests. */
  logSalt: string;
  /** Basic credential for the list of recordings. No script that we serve holds it; without it the user's token is sent. */
  restToken?: string;
  /** Where an embedded-browser client offers its log file; without it, beside the page. */
  bridgeLogBase?: string;
  /** Public half of the key that wraps media encryption secrets: SPKI, base64. */
  rsaPublicKey: string;
  /** Account at the default media relay, for answers that name a relay without one. */
  relayUser?: string;
  relayPassword?: string;
  /** The maker's public pages, without a slash at the end. */
  website?: string;
}

declare global {
  // eslint-disable-next-line no-var
  var OrvanaEduSDK: LaunchInterface;
  /** Set before `edu_sdk.bundle` is loaded. */
  // eslint-disable-next-line no-var
  var LOCAL_SERVICES: Partial<LocalServices> | undefined;
}
