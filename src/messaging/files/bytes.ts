/**
 * Byte helpers for file transfer: conversion to and from hex and base64, digests, a MIME type from
 * leading bytes, and IPv4 text. They share no state, and the digests are asynchronous because Web
 * Crypto is.
 */
export type Bytes = Uint8Array<ArrayBuffer>;

const MIME_TYPES: Record<string, string> = {
  '89504E47': 'image/png',
  '47494638': 'image/gif',
  '25504446': 'application/pdf',
  FFD8FFDB: 'image/jpeg',
  FFD8FFE0: 'image/jpeg',
  FFD8FFE1: 'image/jpeg',
  '504B0304': 'application/zip',
};

/** `key` is the first four bytes of a file, in upper-case hex. */
export const mimeTypeFromMagic = (key: string): string => MIME_TYPES[key] ?? 'application/octet-stream';

export const bytesToHex = (bytes: Uint8Array): string =>
  Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('');

/**
 * Two characters make one byte, so "0aff" gives 10 and 255. Empty text matches nothing and gives
 * an empty array.
 */
export function hexToBytes(text: string): Bytes {
  if (typeof text !== 'string') throw new TypeError('Expected input to be a string');
  if (text.length % 2) throw new RangeError('Expected string to be an even number of characters');
  return Uint8Array.from(text.match(/../gs) ?? [], (pair) => parseInt(pair, 16));
}

/**
 * Spreads the bytes as call arguments, so it suits short input such as digests, not whole files.
 */
export const base64NoPadding = (bytes: Uint8Array): string =>
  btoa(String.fromCharCode(...bytes)).replace(/=+$/, '');

export const sha256Digest = async (bytes: Bytes): Promise<Bytes> =>
  new Uint8Array(await crypto.subtle.digest('SHA-256', bytes));

export async function sha1Base64(bytes: Bytes): Promise<string> {
  try {
    return base64NoPadding(new Uint8Array(await crypto.subtle.digest('SHA-1', bytes)));
  } catch {
    // Some platforms have given up this digest.
    const { sha1 } = await import('@noble/hashes/legacy.js');
    return base64NoPadding(sha1(bytes));
  }
}

export const intToIPv4 = (ip: number): string =>
  [24, 16, 8, 0].map((shift) => (ip >>> shift) & 255).join('.');
