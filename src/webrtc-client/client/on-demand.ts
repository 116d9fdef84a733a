import { ErrorCode, errorText, OrvanaRTCError } from '../foundation';
import type { OrvanaRTCClient } from './orvana-rtc-client';

/** Code that no class needs. What was asked of one join is not done in the next, however long it loads. */
export async function onDemand<T>(client: OrvanaRTCClient, loading: Promise<T>): Promise<T> {
  const { signal } = client._requestCancelSource;
  const code = await loading.catch((error: unknown) => {
    throw new OrvanaRTCError(ErrorCode.NETWORK_ERROR, errorText(error));
  });
  if (signal.aborted) throw new OrvanaRTCError(ErrorCode.OPERATION_ABORTED, 'the client has left');
  return code;
}
