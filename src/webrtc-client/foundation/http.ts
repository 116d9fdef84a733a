import { ErrorCode, OrvanaRTCError } from './errors';
import { type CancelToken, HttpFailure, type HttpFailureKind, post } from './http-client';
import { SdkParameters } from './parameters';

export type { CancelToken } from './http-client';

export interface PostConfig {
  data?: unknown;
  /** Ms. */
  timeout?: number;
  responseType?: 'json' | 'text';
  headers?: Record<string, string>;
  cancelToken?: CancelToken;
}

const CODES: Record<HttpFailureKind, ErrorCode> = {
  cancelled: ErrorCode.OPERATION_ABORTED,
  timeout: ErrorCode.NETWORK_TIMEOUT,
  status: ErrorCode.NETWORK_RESPONSE_ERROR,
  network: ErrorCode.NETWORK_ERROR,
};

function toSdkError(error: unknown): OrvanaRTCError {
  const kind = error instanceof HttpFailure ? error.kind : 'network';
  return new OrvanaRTCError(CODES[kind], error instanceof Error ? error.message : String(error));
}

async function send(url: string, body: BodyInit | undefined, config: PostConfig): Promise<unknown> {
  const timeout = config.timeout || SdkParameters.HTTP_CONNECT_TIMEOUT;
  try {
    return await post(url, { ...config, body, timeout });
  } catch (error) {
    throw toSdkError(error);
  }
}

/**
 * Posts `data` as JSON and gives the answer's content, whatever it says: callers judge it. Never
 * repeats a request. The answer's type is the caller's word for what the service promises. With
 * `binary`, `data` goes out as it is.
 */
export const postJson = <Answer>(url: string, config: PostConfig, binary = false): Promise<Answer> =>
  send(url, binary ? (config.data as BodyInit) : JSON.stringify(config.data), config) as Promise<Answer>;

/** Posts bytes as they are. */
export async function postBinary(
  url: string,
  config: PostConfig & { data: Blob | BufferSource },
): Promise<void> {
  const headers = { 'Content-Type': 'application/octet-stream', ...config.headers };
  await postJson(url, { ...config, headers, responseType: 'text' }, true);
}
