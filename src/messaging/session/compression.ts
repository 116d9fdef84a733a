import { deflateSync, inflateSync } from 'fflate';
import { parameters } from '../foundation/parameters';

/** Below this a compressed message is hardly smaller. */
const MIN_COMPRESSED_BYTES = 128;

/** Largest message, before compression; a message to a channel counts the same. */
export const MAX_MESSAGE_BYTES = 32_768;

export const isCompressed = (payload: Uint8Array): boolean =>
  !parameters.DISABLE_MESSAGE_COMPRESSION && payload.length >= MIN_COMPRESSED_BYTES;

export const compress = (payload: Uint8Array): Uint8Array => deflateSync(payload);

/** A few bytes can unfold into gigabytes, so nothing grows beyond what a sender may send. */
export function decompress(payload: Uint8Array): Uint8Array {
  const message = inflateSync(payload, { out: new Uint8Array(MAX_MESSAGE_BYTES + 1) });
  if (message.length > MAX_MESSAGE_BYTES) throw new Error('a compressed message is too large');
  return message;
}
