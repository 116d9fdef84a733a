import { md5 } from '@noble/hashes/legacy.js';
import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';

/** The digest behind every `sign` field: SHA-256 of the UTF-8 text in lower-case hex. */
export const digest = (text: string): string => bytesToHex(sha256(utf8ToBytes(text)));

/** Quick, and no secret: it only tells contents apart. */
export const fingerprint = (text: string): string => bytesToHex(md5(utf8ToBytes(text)));
