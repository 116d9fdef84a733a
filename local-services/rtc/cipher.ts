import { createHash, privateDecrypt, randomUUID } from 'node:crypto';
import type { Host } from '../host';
import { textIn } from '../plain';
import type { Message } from './request';

/**
 * Media is encrypted on each hop anyway. What members set on top of that decides who may see whom:
 * equal settings give equal ciphers, and the secret itself is not kept.
 */
export type Cipher = string;

export const NO_CIPHER: Cipher = 'none';

const UNREADABLE = 'unreadable';

export const isUnreadable = (cipher: Cipher): boolean => cipher.startsWith(UNREADABLE);

/** Of a JOIN. A secret that was wrapped for another service equals no other. */
export function cipherOf({ rsa }: Host, { aes_mode, aes_secret, aes_salt }: Message): Cipher {
  if (aes_mode === undefined && aes_secret === undefined) return NO_CIPHER;
  try {
    const wrapped = Buffer.from(textIn(aes_secret), 'base64');
    const secret = privateDecrypt({ key: rsa.privateKey, oaepHash: 'sha256' }, wrapped);
    const settings = JSON.stringify([aes_mode, secret.toString('hex'), aes_salt]);
    return createHash('sha256').update(settings).digest('hex');
  } catch {
    return `${UNREADABLE} ${randomUUID()}`;
  }
}
