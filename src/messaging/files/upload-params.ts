/*
 * Checks what a caller passes for an upload and finds out the sizes of an image. `checkUpload`
 * comes first: it settles the message type, fills in defaults and refuses wrong types,
 * contradicting fields and files that are too large, all without reading the file.
 * `fillImageSizes` follows for images; it checks the types of the sizes, which the first step
 * leaves alone, and decodes the pictures that came without any.
 */
import { RtmLimit } from '../../wire/rtm';
import { UploadMediaError } from '../foundation/error-codes';
import { RtmInvalidArgumentError, RtmLimitExceededError } from '../foundation/errors';
import { isPlainRecord } from '../session/message-check';
import type { ImageSizes, MediaMessage } from '../session/messages';

/** Without `messageType` any size makes it an image. Sizes that are left out are measured. */
export type UploadParams = Partial<
  Pick<MediaMessage, 'messageType' | 'description' | 'fileName' | 'thumbnail'> & ImageSizes
>;

const IMAGE_KEYS = ['thumbnailWidth', 'thumbnailHeight', 'width', 'height'];

const refuse = (text: string) =>
  new RtmInvalidArgumentError(text, UploadMediaError.UPLOAD_MEDIA_ERR_INVALID_ARGUMENT);

/** Gives what a file and an image have in common, with the defaults filled in. */
export function checkUpload(file: Blob, params: UploadParams) {
  if (!isPlainRecord(params as unknown)) throw refuse('Invalid params');
  // The key counts, not its value: `{ width: undefined }` makes an image too.
  const looksLikeImage = IMAGE_KEYS.some((key) => key in params);
  const {
    messageType = looksLikeImage ? 'IMAGE' : 'FILE',
    description = '',
    fileName = '',
    thumbnail,
  } = params;
  const areTexts = [messageType, description, fileName].every((text) => typeof text === 'string');
  const areBytes = file instanceof Blob && (thumbnail === undefined || thumbnail instanceof Blob);
  if (!areTexts || !areBytes) throw refuse('Invalid message params type');
  if (looksLikeImage && messageType === 'FILE')
    throw refuse('Invalid message params, unexpected field in RtmFileMessage');
  // A file of exactly the limit passes.
  if (file.size > RtmLimit.fileBytes)
    throw new RtmLimitExceededError(
      'The payload size overflow 32 MB',
      UploadMediaError.UPLOAD_MEDIA_ERR_SIZE_OVERFLOW,
    );
  return { messageType, description, fileName, thumbnail };
}

export async function fillImageSizes(params: UploadParams, file: Blob): Promise<ImageSizes> {
  // Defaults stand in for undefined alone, so a null gets as far as the type check and is refused.
  const { width = 0, height = 0, thumbnailWidth = 0, thumbnailHeight = 0 } = params;
  if ([width, height, thumbnailWidth, thumbnailHeight].some((size) => typeof size !== 'number'))
    throw refuse('Invalid message params');
  // A picture is measured only if neither side is above 0: a width of 640 given alone stays 640 by
  // 0. A failed decoding falls back to the given size, so it can't reject the pair.
  const [image, thumbnail] = await Promise.all([
    measured({ width, height }, file),
    measured({ width: thumbnailWidth, height: thumbnailHeight }, params.thumbnail),
  ]);
  return { ...image, thumbnailWidth: thumbnail.width, thumbnailHeight: thumbnail.height };
}

type Size = Pick<ImageSizes, 'width' | 'height'>;

/** What doesn't decode here may still do at the receiver's. */
const measured = async (given: Size, image?: Blob): Promise<Size> =>
  image && given.width <= 0 && given.height <= 0 ? getImageNaturalSize(image).catch(() => given) : given;

/** Through an image element only where nothing else decodes: a host page's policy may forbid addresses of blobs. */
async function getImageNaturalSize(image: Blob): Promise<Size> {
  if (image.type === 'image/svg+xml') return sizeInElement(image);
  const bitmap = await createImageBitmap(image);
  const { width, height } = bitmap;
  // Frees the pixels without waiting for garbage collection. The sizes must be read before, as a
  // closed bitmap reports 0.
  bitmap.close();
  return { width, height };
}

async function sizeInElement(image: Blob): Promise<Size> {
  const element = new Image();
  element.src = URL.createObjectURL(image);
  try {
    // The natural sizes are there once this resolves; it rejects for a picture that is broken.
    await element.decode();
    return { width: element.naturalWidth, height: element.naturalHeight };
  } finally {
    // Until it is revoked the address keeps the blob in memory, so this is done after a failure
    // too.
    URL.revokeObjectURL(element.src);
  }
}
