import { httpBase } from '../../../wire/scheme';
import type { JoinInfo } from '../../foundation';
import { ErrorCode, OrvanaRTCError } from '../../foundation/errors';
import { type CancelToken, postJson } from '../../foundation/http';
import { SdkParameters } from '../../foundation/parameters';

export type Via = Pick<JoinInfo, 'proxyServer'>;

const PATH = '/api/v1';

/**
 * Address of an access point, direct or through the join's proxy. `action` written into it belongs
 * to the host's own address; `withAction` adds one to the address as a whole.
 */
export function accessPointUrl(host: string, { proxyServer }: Via, action?: string): string {
  const path = PATH + (action ? `?action=${action}` : '');
  return proxyServer ? `${httpBase(proxyServer)}/ap/?url=${host}${path}` : httpBase(host) + path;
}

export const withAction = (url: string, action: string): string =>
  `${url}${url.includes('?') ? '&' : '?'}action=${action}`;

/** The hosts of a list that one request uses. */
export const firstHosts = (hosts: string[]): string[] =>
  hosts.slice(0, SdkParameters.AJAX_REQUEST_CONCURRENT);

export interface AccessRequest {
  url: string;
  /** Number of the request's kind, a `PacketUri`. */
  uri: number;
  data: unknown;
  cancelToken?: CancelToken;
  /** Ms. */
  timeout?: number;
}

export async function askAccessPoint<Answer extends object>(request: AccessRequest): Promise<Answer> {
  const { url, uri, ...config } = request;
  const headers = { 'X-Packet-Service-Type': '0', 'X-Packet-URI': String(uri) };
  const answer = await postJson<Answer>(url, { ...config, headers });
  if (typeof answer === 'object' && answer) return answer;
  // Some other page has answered, say that of a hotel's network: worth another try.
  throw new OrvanaRTCError(ErrorCode.UNEXPECTED_RESPONSE, `no answer of an access point at ${url}`, {
    retry: true,
  });
}
