import { bytesToHex } from '@noble/hashes/utils.js';
import { digest } from '../../wire/digest';

/** The browser digests only what is in memory whole, and a film may have hundreds of megabytes. */
const PIECE_BYTES = 8 * 2 ** 20;

/** Depends on the content alone, so the same file is the same resource under any name. */
export async function digestFile(file: Blob): Promise<string> {
  let pieces = '';
  for (let start = 0; start < file.size; start += PIECE_BYTES) {
    const bytes = await file.slice(start, start + PIECE_BYTES).arrayBuffer();
    pieces += bytesToHex(new Uint8Array(await crypto.subtle.digest('SHA-256', bytes)));
  }
  return digest(pieces);
}
