/** Ends a request, or all requests of a client: the signal of an `AbortController`. */
export type CancelToken = AbortSignal;

export type HttpFailureKind = 'cancelled' | 'timeout' | 'status' | 'network';

export class HttpFailure extends Error {
  constructor(
    readonly kind: HttpFailureKind,
    message: string,
  ) {
    super(message);
  }
}

export interface HttpRequest {
  body?: BodyInit;
  headers?: Record<string, string>;
  /** Ms; without it the browser's own patience holds. */
  timeout?: number;
  cancelToken?: CancelToken;
  responseType?: 'json' | 'text';
}

const CANCELLED = 'cancel token canceled';

/** What isn't JSON is given as text: the caller judges the answer's content. */
function parse(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
}

async function exchange(url: string, request: HttpRequest, signal: AbortSignal): Promise<unknown> {
  const headers = { 'Content-Type': 'application/json', ...request.headers };
  const response = await fetch(url, { method: 'POST', body: request.body, headers, signal });
  if (!response.ok) throw new HttpFailure('status', String(response.status));
  const text = await response.text();
  return request.responseType === 'text' ? text : parse(text);
}

/** Posts and reads the answer. Rejects with `HttpFailure` only. */
export async function post(url: string, request: HttpRequest): Promise<unknown> {
  const { cancelToken, timeout } = request;
  if (cancelToken?.aborted) throw new HttpFailure('cancelled', CANCELLED);
  const ending = new AbortController();
  const end = (kind: HttpFailureKind, message: string) => ending.abort(new HttpFailure(kind, message));
  const cancel = () => end('cancelled', CANCELLED);
  cancelToken?.addEventListener('abort', cancel);
  const timer = timeout
    ? setTimeout(() => end('timeout', `no answer within ${timeout} ms`), timeout)
    : undefined;
  try {
    return await exchange(url, request, ending.signal);
  } catch (error) {
    if (ending.signal.aborted) throw ending.signal.reason;
    throw error instanceof HttpFailure ? error : new HttpFailure('network', String(error));
  } finally {
    clearTimeout(timer);
    cancelToken?.removeEventListener('abort', cancel);
  }
}
