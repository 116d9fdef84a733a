/*
 * Checks wrapSecret against Node's own RSA decryption, with a fresh key pair whose public half is
 * set as the service's key.
 */
import { constants, generateKeyPairSync, privateDecrypt } from 'node:crypto';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { wrapSecret } from './encryption';

/**
 * The key has 128 bytes, and OAEP with SHA-256 takes 2 × 32 + 2 of them: 62 remain.
 */
const MAX_SECRET = 62;
const keys = generateKeyPairSync('rsa', { modulusLength: 1024 });

beforeEach(() => {
  const spki = keys.publicKey.export({ type: 'spki', format: 'der' }).toString('base64');
  // Line breaks as in a PEM body, which wrapSecret has to strip.
  globalThis.LOCAL_SERVICES = { rsaPublicKey: spki.replace(/.{64}/g, '$&\n') };
});
afterEach(() => (globalThis.LOCAL_SERVICES = undefined));

it('wraps a secret so that only the service can read it', async () => {
  const wrapped = Buffer.from(await wrapSecret('Geheimnis ü'), 'base64');
  const how = { key: keys.privateKey, padding: constants.RSA_PKCS1_OAEP_PADDING, oaepHash: 'sha256' };
  expect(privateDecrypt(how, wrapped).toString()).toBe('Geheimnis ü');
});

it('refuses a secret for which the key has no room', async () => {
  // 128 bytes of ciphertext make 172 base64 characters.
  await expect(wrapSecret('x'.repeat(MAX_SECRET))).resolves.toHaveLength(172);
  await expect(wrapSecret('x'.repeat(MAX_SECRET + 1))).rejects.toThrow();
});
