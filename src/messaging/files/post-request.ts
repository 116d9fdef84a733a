/*
 * Sends one POST and gives back the answer as bytes or text. Body and headers are first brought
 * into a form that both transports take; XMLHttpRequest then does the sending where the platform
 * has it, and fetch elsewhere. Both reduce the outcome to a status and a buffer, so a single check
 * decides: 2xx and 304 pass, and the rest, a failed network included, throws an error with the
 * status. Aborts and timeouts reject on their own, without a status.
 */
import { RtmFailureError, RtmTimeoutError } from '../foundation/errors';
import type { Bytes } from './bytes';

const DEFAULT_MS = 10_000;

interface PostOptions {
  /** A form and bytes go as they are, anything else as JSON. */
  body?: unknown;
  headers?: Record<string, string>;
  /** Ms. */
  timeout?: number;
  signal?: AbortSignal;
  withCredentials?: boolean;
}

interface Post extends PostOptions {
  body: XMLHttpRequestBodyInit;
  headers: Record<string, string>;
}

interface PostResult {
  status: number;
  responseData?: Bytes;
  responseText?: string;
}

interface Answer {
  /** 0 when the network failed. */
  status: number;
  data: ArrayBuffer | null;
}

class PostFailure extends RtmFailureError {
  constructor(
    readonly statusCode: number,
    text: string,
  ) {
    super(text || `Request failed, status ${statusCode}`);
  }
}

/** The HTTP status with which a post was refused. */
export const statusOf = (error: unknown): number | undefined =>
  error instanceof PostFailure ? error.statusCode : undefined;

const abortError = () => new DOMException('The request aborted.', 'AbortError');

export async function postRequest(
  url: string,
  options: PostOptions,
  { useBinaryResponse = false } = {},
): Promise<PostResult> {
  const post = encoded(options);
  // An abort listener added to a signal that has aborted already isn't called, so without this
  // check the request object would send the post all the same.
  if (post.signal?.aborted) throw abortError();
  const hasRequestObject = typeof globalThis.XMLHttpRequest?.prototype.setRequestHeader === 'function';
  const { status, data } = await (hasRequestObject ? byRequestObject(url, post) : byFetch(url, post));
  const bytes = new Uint8Array(data ?? new ArrayBuffer(0));
  const text = () => new TextDecoder().decode(bytes);
  // When the network fails the status is 0 and there is no data, so the error reads "Request
  // failed, status 0".
  if ((status < 200 || status > 299) && status !== 304) throw new PostFailure(status, text());
  return useBinaryResponse ? { status, responseData: bytes } : { status, responseText: text() };
}

function encoded(options: PostOptions): Post {
  const { body, headers = {} } = options;
  // Header names ignore case, object keys don't: `Content-Type` beside `content-type` would reach
  // the request as one header with both values.
  const types = Object.keys(headers).filter((name) => name.toLowerCase() === 'content-type');
  if (types.length > 1) throw new RangeError('multiple content-type');
  // A form's type names its boundary, which only the platform knows.
  if (body instanceof FormData) return { ...options, body, headers };
  // A plain string counts as JSON too and goes out in quotes.
  const isBytes = body instanceof Blob || body instanceof ArrayBuffer || ArrayBuffer.isView(body);
  const type = isBytes ? 'application/octet-stream' : 'application/json';
  return {
    ...options,
    body: isBytes ? (body as XMLHttpRequestBodyInit) : JSON.stringify(body),
    headers: types.length ? headers : { ...headers, 'Content-Type': type },
  };
}

function byRequestObject(url: string, post: Post): Promise<Answer> {
  const { body, headers, signal, timeout = DEFAULT_MS, withCredentials = false } = post;
  return new Promise((resolve, reject) => {
    const request = new XMLHttpRequest();
    request.open('POST', url, true);
    Object.assign(request, { responseType: 'arraybuffer', timeout, withCredentials });
    for (const [name, value] of Object.entries(headers)) request.setRequestHeader(name, value);
    const abort = () => request.abort();
    signal?.addEventListener('abort', abort);
    // Fires after load, error, abort and timeout alike, so a signal shared by many requests
    // doesn't gather listeners.
    request.onloadend = () => signal?.removeEventListener('abort', abort);
    // A network error resolves as well, with status 0, and is judged together with the refusals.
    request.onload = request.onerror = () =>
      resolve({ status: request.status, data: request.response as ArrayBuffer | null });
    request.onabort = () => reject(abortError());
    request.ontimeout = (originalError) =>
      reject(new RtmTimeoutError(['XHR request timed out after %d ms', timeout], { originalError }));
    request.send(body);
  });
}

/** Has no time limit: the transfer's watchdog ends a request that hangs. */
async function byFetch(url: string, { body, headers, signal, withCredentials }: Post): Promise<Answer> {
  try {
    const response = await fetch(url, {
      method: 'POST',
      body,
      headers,
      signal,
      cache: 'no-cache',
      credentials: withCredentials ? 'include' : 'same-origin',
      mode: 'cors',
      referrerPolicy: 'no-referrer',
    });
    return { status: response.status, data: await response.arrayBuffer() };
  } catch {
    // Fetch rejects for an abort and for a failed network; the signal tells which it was.
    if (signal?.aborted) throw abortError();
    return { status: 0, data: null };
  }
}
