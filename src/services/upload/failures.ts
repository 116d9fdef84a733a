import type { ApiEnvelope } from '../../session-core/base/http';
import { GenericError } from '../../session-core/errors';

/** The name that the OSS client gives to a cancelled upload; ours have the same. */
const CANCELLED = 'cancel';

export const uploadCancelled = (): GenericError =>
  new GenericError({ name: CANCELLED, message: 'The upload was cancelled' });

export const isUploadCancelled = (error: unknown): boolean =>
  (error as Error | undefined)?.name === CANCELLED;

export const connectionLost = (cause?: unknown): Error =>
  new Error('The connection was lost during the upload', { cause });

/** What `work` gives, unless the signal comes first: for work that can't be stopped at once. */
export function unlessAborted<T>(signal: AbortSignal | undefined, work: Promise<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    const stop = () => reject(signal?.reason);
    if (signal?.aborted) stop();
    signal?.addEventListener('abort', stop);
    void work.then(resolve, reject).finally(() => signal?.removeEventListener('abort', stop));
  });
}

/** Ms without a byte sent or an answer. A line that is cut far away breaks no connection; it falls silent. */
export const SILENCE_MS = 60_000;

/** The service's answer, unless the line stays silent. */
export function answered<T>(request: Promise<T>): Promise<T> {
  const silence = new AbortController();
  const timer = setTimeout(() => silence.abort(connectionLost()), SILENCE_MS);
  return unlessAborted(silence.signal, request).finally(() => clearTimeout(timer));
}

/** The data of the service's answer to a callback. A refusal comes with status 200 too. */
export function callbackData<T>({ code, msg, message, data }: Partial<ApiEnvelope<T>> = {}): T {
  if (code === 0) return data ?? ({} as T);
  const reason = message || msg || 'The service did not take the file';
  throw new GenericError({ message: reason }, { errCode: code?.toString() });
}
