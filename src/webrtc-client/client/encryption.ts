import { localServices } from '../../wire/settings';

const ALGORITHM = { name: 'RSA-OAEP', hash: 'SHA-256' };

const fromBase64 = (text: string): Uint8Array<ArrayBuffer> =>
  Uint8Array.from(atob(text), (character) => character.charCodeAt(0));

export const toBase64 = (bytes: Uint8Array): string => btoa(String.fromCharCode(...bytes));

/** Only the service can open the result. Longer secrets than the key has room for are refused. */
export async function wrapSecret(secret: string): Promise<string> {
  const spki = fromBase64(localServices().rsaPublicKey.replace(/\s/g, ''));
  const key = await crypto.subtle.importKey('spki', spki, ALGORITHM, false, ['encrypt']);
  const wrapped = await crypto.subtle.encrypt(ALGORITHM, key, new TextEncoder().encode(secret));
  return toBase64(new Uint8Array(wrapped));
}
