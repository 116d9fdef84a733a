import type { ConversionProgress, ConversionType } from './conversion';

/** A room's files: what client and services say about them. */

/** One converted page. */
export type ConvertedFile = {
  name?: string;
  /** Width and height in CSS pixels. */
  ppt?: { width: number; height: number; src: string; previewURL?: string };
  [field: string]: unknown;
};

export interface TaskProgress {
  totalPageSize: number;
  convertedPageSize: number;
  /** 100 when done. */
  convertedPercentage: number;
  convertedFileList: ConvertedFile[];
}

export interface CoursewareRecord {
  resourceUuid: string;
  resourceName: string;
  /** File extension without its dot. */
  ext: string;
  /** In bytes. */
  size: number;
  url: string;
  updateTime: number;
  /** Of a converted document. */
  taskUuid?: string;
  taskToken?: string;
  taskProgress?: TaskProgress;
  /** The pages as the board takes them. */
  scenes?: ConvertedFile[];
  convert?: boolean;
}

export interface ConversionOptions {
  type: ConversionType;
  preview: boolean;
  scale: number;
  outputFormat: string;
}

export const StorageVendor = { presignedPut: 1, oss: 2 } as const;
export type StorageVendor = (typeof StorageVendor)[keyof typeof StorageVendor];

/** What the OSS interface needs to take one file. */
export interface OssCredentials {
  ossKey: string;
  accessKeyId: string;
  accessKeySecret: string;
  securityToken: string;
  bucketName: string;
  ossEndpoint: string;
}

/** The permission for one upload. `preSignedUrl` is for vendor 1, the OSS fields for vendor 2. */
export interface StsTokenResult extends Partial<OssCredentials> {
  vendor: number;
  preSignedUrl?: string;
  callbackHost: string;
  /** JSON text of a `CallbackBody`. */
  callbackBody: string;
  callbackContentType: string;
}

export interface CallbackBody {
  resourceUuid: string;
  size: number;
  sign: string;
}

/** The answer to "the file is stored". The task fields come when a conversion has started. */
export type CallbackReply = Pick<
  CoursewareRecord,
  'taskUuid' | 'taskToken' | 'resourceName' | 'ext' | 'size' | 'updateTime' | 'url'
>;

/** Where the service is told that a file is stored. */
export const callbackUrl = (callbackHost: string, appId: string, roomUuid: string): string =>
  `${callbackHost}/edu/apps/${encodeURIComponent(appId)}/v1/rooms/${encodeURIComponent(roomUuid)}/resources/callback`;

/** The pages of a conversion as the board takes them, named "1", "2", … */
export const scenesOf = ({ convertedFileList }: ConversionProgress): ConvertedFile[] =>
  convertedFileList.map(({ conversionFileUrl: src, width, height, preview }, index) => ({
    name: String(index + 1),
    ppt: { src, width, height, ...(preview && { previewURL: preview }) },
  }));

/** A finished conversion as a record keeps it. */
export const finishedProgress = (scenes: ConvertedFile[]): TaskProgress => ({
  totalPageSize: scenes.length,
  convertedPageSize: scenes.length,
  convertedPercentage: 100,
  convertedFileList: scenes,
});
