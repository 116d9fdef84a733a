/*
 * Converts file and image messages to and from the binary 'Media' record. The description isn't
 * part of that record: it travels beside it and is passed in again on decoding.
 */
import { type Media, rtmSchema } from '../../wire/rtm';
import type { MediaMessage, OutgoingMessage } from './messages';

/** What travels in a file or image message. Null when a field isn't what it should be. */
export async function mediaPayload(message: OutgoingMessage): Promise<Uint8Array | null> {
  const { mediaId, fileName = '', thumbnail = new Blob() } = message;
  const { size = 0, width = 0, height = 0, thumbnailWidth = 0, thumbnailHeight = 0 } = message;
  const numbers = { size, width, height, thumbnailWidth, thumbnailHeight };
  if (typeof mediaId !== 'string' || !mediaId || typeof fileName !== 'string') return null;
  // Number.isFinite converts nothing, so '5', NaN and null each lead to a null result; the
  // defaults above replace undefined alone.
  if (!(thumbnail instanceof Blob) || !Object.values(numbers).every(Number.isFinite)) return null;
  const media: Media = {
    mediaId,
    fileName,
    ...numbers,
    thumbnail: new Uint8Array(await thumbnail.arrayBuffer()),
  };
  return rtmSchema.encode('Media', media);
}

export function mediaMessageOf(
  messageType: MediaMessage['messageType'],
  payload: Uint8Array,
  description: string,
): MediaMessage {
  const { mediaId, fileName, size, thumbnail: bytes, ...sizes } = rtmSchema.decode('Media', payload) as Media;
  // A missing thumbnail is encoded as zero bytes, the same as an empty one, so both come back as
  // undefined.
  const thumbnail = bytes.length ? new Blob([bytes as Uint8Array<ArrayBuffer>]) : undefined;
  const file = { mediaId, fileName, description, size, thumbnail };
  return messageType === 'FILE' ? { messageType, ...file } : { messageType, ...file, ...sizes };
}
