import { DownloadMediaError } from '../foundation/error-codes';
import { RtmInvalidArgumentError } from '../foundation/errors';
import { hexToBytes } from './bytes';

/** All that it takes to find a file on the chunk servers. */
export interface StoredFile {
  /** Its SHA-256. */
  hashHexStr: string;
  zone: number;
  unit: number;
  size: number;
}

/** After one character of version and 64 of digest. */
const ZONE_AT = 65;

/** Size, zone and unit travel as 32-bit numbers. */
const MAX_NUMBER = 0xffff_ffff;

export function mediaIdOf(
  { hashHexStr, zone, unit, size }: StoredFile,
  image?: { width: number; height: number },
): string {
  return [`0${hashHexStr}${zone}`, unit, size, ...(image ? [image.height, image.width] : [])].join('z');
}

const refuse = (text: string, originalError?: unknown) =>
  new RtmInvalidArgumentError(text, {
    code: DownloadMediaError.DOWNLOAD_MEDIA_ERR_INVALID_ARGUMENT,
    originalError,
  });

export function readMediaId(mediaId: string): StoredFile {
  if (typeof mediaId !== 'string') throw refuse('invalid mediaId format');
  const [head = '', unitText = '', sizeText = ''] = mediaId.split('z');
  const hashHexStr = head.slice(1, ZONE_AT);
  try {
    hexToBytes(hashHexStr);
  } catch (error) {
    throw refuse('parse mediaId failure', error);
  }
  return {
    hashHexStr,
    zone: readNumber(head.slice(ZONE_AT)),
    unit: readNumber(unitText, 1),
    size: readNumber(sizeText),
  };
}

function readNumber(text: string, least = 0): number {
  const number = parseInt(text, 10);
  if (number >= least && number <= MAX_NUMBER) return number;
  throw refuse('Invalid mediaId content');
}
