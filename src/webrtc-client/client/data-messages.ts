/*
 * Sends small binary payloads over the gateway's signalling as base64 text. Both senders need a
 * joined client and check the size before encoding; as they aren't async, a refusal is thrown at
 * the call and not through the promise.
 */
import { ErrorCode, OrvanaRTCError, type JoinInfo } from '../foundation';
import { toBase64 } from './encryption';
import type { OrvanaRTCClient } from './orvana-rtc-client';

const MAX_BYTES = 1024;

function joinOf(client: OrvanaRTCClient, what: string): JoinInfo {
  if (client._joinInfo) return client._joinInfo;
  throw new OrvanaRTCError(ErrorCode.INVALID_OPERATION, `can not send ${what}, not joined`);
}

export function sendStreamMessage(client: OrvanaRTCClient, message: string | Uint8Array): Promise<unknown> {
  joinOf(client, 'data stream');
  const bytes = typeof message === 'string' ? new TextEncoder().encode(message) : message;
  // Bytes count, not characters: 600 times "ü" makes 1200 bytes and is refused, while exactly 1024
  // pass.
  if (bytes.length > MAX_BYTES)
    throw new OrvanaRTCError(ErrorCode.INVALID_PARAMS, 'stream message out of range.');
  return client._gateway.signal.request('DATA_STREAM', { payload: toBase64(bytes) });
}

export function sendMetadata(client: OrvanaRTCClient, metadata: Uint8Array): Promise<unknown> {
  const { sid } = joinOf(client, 'metadata');
  if (metadata.length > MAX_BYTES) throw new OrvanaRTCError(ErrorCode.METADATA_OUT_OF_RANGE);
  const message = { session_id: sid, metadata: toBase64(metadata) };
  return client._gateway.signal.request('SEND_METADATA', message);
}
