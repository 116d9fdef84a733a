/*
 * Checks and completes what an application says about its live streams before any of it reaches a
 * worker. Sizes, lists, user ids and image URLs are checked first, and only then is a copy made
 * with defaults filled in for each region. The defaults for injected streams are only declared
 * here, and their type is derived from them.
 */
import {
  checkValidArray,
  checkValidNumber,
  checkValidString,
  checkValidUid,
  type Uid,
} from '../../../foundation';

const MAX_URL_LENGTH = 2047;
/** Pixels. */
const MAX_SIDE = 10_000;

export const DEFAULT_INJECT_STREAM_CONFIG = {
  audioBitrate: 48,
  audioChannels: 2,
  audioVolume: 100,
  audioSampleRate: 48_000,
  height: 0,
  width: 0,
  videoBitrate: 400,
  videoFramerate: 15,
  videoGop: 30,
};
export type InjectStreamConfig = typeof DEFAULT_INJECT_STREAM_CONFIG;

const DEFAULT_TRANSCODING_USER = {
  alpha: 1,
  height: 640,
  width: 360,
  x: 0,
  y: 0,
  zOrder: 0,
  audioChannel: 0,
};
const DEFAULT_TRANSCODING_IMAGE = { x: 0, y: 0, width: 160, height: 160, zOrder: 255, alpha: 1 };

type TranscodingUser = Partial<typeof DEFAULT_TRANSCODING_USER> & { uid: Uid };
type TranscodingImage = Partial<typeof DEFAULT_TRANSCODING_IMAGE> & { url: string };

/** The one picture that the service makes of a channel. Further fields go to the worker as they are. */
export interface TranscodingConfig {
  width?: number;
  height?: number;
  transcodingUsers?: TranscodingUser[];
  images?: TranscodingImage[];
  [field: string]: unknown;
}

export const checkUrl = (url: unknown, name = 'url'): void =>
  checkValidString(url, name, 1, MAX_URL_LENGTH, false);

/** A copy in which every region is complete. */
export function completeTranscoding(config: TranscodingConfig): TranscodingConfig {
  // Spreading first lets an absent config pass as an empty one.
  const { width, height, transcodingUsers = [], images = [] } = { ...config };
  if (width !== undefined) checkValidNumber(width, 'config.width', 0, MAX_SIDE);
  if (height !== undefined) checkValidNumber(height, 'config.height', 0, MAX_SIDE);
  checkValidArray(transcodingUsers, 'config.transcodingUsers');
  checkValidArray(images, 'config.images');
  // The optional access hands an empty entry to the check as an undefined uid, instead of failing
  // on the property.
  for (const user of transcodingUsers) checkValidUid(user?.uid);
  for (const image of images) checkUrl(image?.url, 'image.url');
  // The caller's fields win: `{ uid: 7, x: 100 }` keeps x at 100 and gets width 360 and height
  // 640. The caller's own objects stay unchanged.
  return {
    ...config,
    transcodingUsers: transcodingUsers.map((user) => ({ ...DEFAULT_TRANSCODING_USER, ...user })),
    images: images.map((image) => ({ ...DEFAULT_TRANSCODING_IMAGE, ...image })),
  };
}
