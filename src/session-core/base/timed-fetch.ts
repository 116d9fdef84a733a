import { GenericError, GenericErrorWrapper } from '../errors';
import { printLine } from '../logging/console-line';
import type { ApiEnvelope, HttpRequest } from './http';
import { REPLY_LIMIT_MS, REPLY_TIMEOUT } from './reply-limit';

/** Reply codes that let a request pass, and those that mean "nothing for you". */
const PASSED = [0, 408];
const NOTHING = [401, 1101012];

async function readReply(url: string, response: Response): Promise<ApiEnvelope> {
  printLine('INFO', 'OnResponse success, ', JSON.stringify(url));
  if (response.ok) return (await response.json()) as ApiEnvelope;
  printLine('INFO', 'status', response.status, ' ok ', false);
  throw new GenericError(response.statusText);
}

/** A late reply is ignored; the exchange itself isn't aborted. */
export async function fetchWithTimeout(url: string, request: HttpRequest): Promise<ApiEnvelope> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const limit = new Promise<never>((_resolve, reject) => {
    timer = setTimeout(() => reject(new GenericError(REPLY_TIMEOUT)), REPLY_LIMIT_MS);
  });
  try {
    return await Promise.race([fetch(url, request).then((response) => readReply(url, response)), limit]);
  } catch (error) {
    throw GenericErrorWrapper(error);
  } finally {
    clearTimeout(timer);
  }
}

export interface JsonRequest {
  url: string;
  method: string;
  data?: unknown;
  token?: string;
  /** They replace headers of the same name. */
  outHeaders?: Record<string, string>;
}

/** Resolves with the reply's `data`; a refusal is thrown as `{api_error, isErrorCode}`. */
export async function requestJson<T>({
  url,
  method,
  data,
  token,
  outHeaders,
}: JsonRequest): Promise<T | void> {
  const { code, data: result } = await fetchWithTimeout(url, {
    method,
    headers: { 'Content-Type': 'application/json', ...(token && { token }), ...outHeaders },
    body: data === undefined ? undefined : JSON.stringify(data),
  });
  if (PASSED.includes(code as number)) return result as T;
  if (NOTHING.includes(code as number)) return;
  // eslint-disable-next-line typescript/only-throw-error -- callers read the record's fields
  throw { api_error: String(code), isErrorCode: true };
}
