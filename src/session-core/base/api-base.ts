import { GenericError } from '../errors';
import { type ApiEnvelope, httpFetchJson, type HttpRequest, Unanswered } from './http';
import { REPLY_LIMIT_MS } from './reply-limit';

export interface ApiConfig {
  appId: string;
  /** Base address that the paths of the endpoints follow. */
  sdkDomain: string;
  rtmToken: string;
  rtmUid: string;
}

export interface ApiRequest {
  method: string;
  /** Path below `prefix`. */
  url?: string;
  /** Complete address, in place of `prefix` and `url`. */
  full_url?: string;
  data?: unknown;
  /** User token for this request alone. */
  token?: string;
  /** A basic credential; it replaces the messaging credentials. */
  restToken?: string;
}

/** `FormData` names its own boundary, so the content type is left to `fetch`. */
function formOf(data: unknown): FormData | undefined {
  if (!data) return undefined;
  const form = new FormData();
  for (const [name, value] of Object.entries(data))
    form.append(name, value instanceof Blob ? value : String(value));
  return form;
}

/** Base of every REST client: headers, address and the reply envelope. */
export class ApiBase {
  appId: string;
  sdkDomain: string;
  rtmToken: string;
  rtmUid: string;
  userToken = '';
  /** Base address of a client's endpoints. */
  prefix = '';
  /** Ms. For a request that sends a file there is none: what it takes depends on the line. */
  protected replyLimitMs = REPLY_LIMIT_MS;

  constructor({ appId, sdkDomain, rtmToken, rtmUid }: ApiConfig) {
    this.appId = appId;
    this.sdkDomain = sdkDomain;
    this.rtmToken = rtmToken;
    this.rtmUid = rtmUid;
  }

  /** Later requests carry the new credentials. */
  updateRtmConfig({ rtmUid, rtmToken }: Pick<ApiConfig, 'rtmUid' | 'rtmToken'>): void {
    this.rtmUid = rtmUid;
    this.rtmToken = rtmToken;
  }

  /** Resolves with the whole reply when its `code` is 0. The HTTP status plays no part. */
  async fetch<T = unknown>(request: ApiRequest): Promise<ApiEnvelope<T>> {
    const reply = await this.sendJson<T>(request);
    if (reply.code === 0) return reply;
    if (reply.code === undefined) throw new Unanswered({ message: reply.error });
    throw new GenericError({ message: reply.message || reply.msg }, { errCode: String(reply.code) });
  }

  /** Sends `data` as a form, one field for each entry. */
  async fetchFormData<T = unknown>(request: ApiRequest): Promise<ApiEnvelope<T>> {
    const form = { headers: {}, body: formOf(request.data) };
    const reply = await this.exchange<T>(request, form, Infinity);
    if (reply.code === 0) return reply;
    throw new GenericError({ message: reply.message || reply.msg });
  }

  protected messagingHeaders(): Record<string, string> {
    return { 'x-orvana-token': this.rtmToken, 'x-orvana-uid': this.rtmUid };
  }

  /** The reply as it came, whatever its code. */
  protected sendJson<T>(request: ApiRequest): Promise<ApiEnvelope<T>> {
    const json = {
      headers: { 'Content-Type': 'application/json' },
      body: request.data === undefined ? undefined : JSON.stringify(request.data),
    };
    return this.exchange<T>(request, json, this.replyLimitMs);
  }

  private exchange<T>(
    request: ApiRequest,
    { headers, body }: Omit<HttpRequest, 'method'>,
    limitMs: number,
  ): Promise<ApiEnvelope<T>> {
    const { method, restToken, full_url, url = '' } = request;
    const token = request.token || this.userToken;
    const credentials = restToken ? { authorization: `Basic ${restToken}` } : this.messagingHeaders();
    const allHeaders = { ...headers, ...credentials, ...(token && { token }) };
    return httpFetchJson<T>(full_url || this.prefix + url, { method, headers: allHeaders, body }, limitMs);
  }
}
