import { MediaEncryptionMode } from '../enums';

/** What the WebRTC client calls the modes. */
export const ENCRYPTION_MODES: Partial<Record<number, string>> = {
  [MediaEncryptionMode.AES_128_XTS]: 'aes-128-xts',
  [MediaEncryptionMode.AES_128_ECB]: 'aes-128-ecb',
  [MediaEncryptionMode.AES_256_XTS]: 'aes-256-xts',
  [MediaEncryptionMode.SM4_128_ECB]: 'sm4-128-ecb',
  [MediaEncryptionMode.AES_128_GCM]: 'aes-128-gcm',
  [MediaEncryptionMode.AES_256_GCM]: 'aes-256-gcm',
};
