import { GenericError } from '../errors';
import { type ApiEnvelope, httpFetchJson, type HttpRequest } from './http';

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
    if (reply.code === undefined) throw new GenericError({ message: reply.error });
    throw new GenericError({ message: reply.message || reply.msg }, { errCode: String(reply.code) });
  }

  /** Sends `data` as a form, one field for each entry. */
  async fetchFormData<T = unknown>(request: ApiRequest): Promise<ApiEnvelope<T>> {
    const reply = await this.exchange<T>(request, { headers: {}, body: formOf(request.data) });
    if (reply.code === 0) return reply;
    throw new GenericError({ message: reply.message || reply.msg });
  }

  protected messagingHeaders(): Record<string, string> {
    return { 'x-orvana-token': this.rtmToken, 'x-orvana-uid': this.rtmUid };
  }

  /** The reply as it came, whatever its code. */
  protected sendJson<T>(request: ApiRequest): Promise<ApiEnvelope<T>> {
    return this.exchange<T>(request, {
      headers: { 'Content-Type': 'application/json' },
      body: request.data === undefined ? undefined : JSON.stringify(request.data),
    });
  }

  private exchange<T>(request: ApiRequest, { headers, body }: Omit<HttpRequest, 'method'>) {
    const token = request.token || this.userToken;
    return httpFetchJson<T>(request.full_url || this.prefix + (request.url ?? ''), {
      method: request.method,
      headers: {
        ...headers,
        ...(request.restToken ? { authorization: `Basic ${request.restToken}` } : this.messagingHeaders()),
        ...(token && { token }),
      },
      body,
    });
  }
}
