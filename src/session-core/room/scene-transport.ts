import { ApiBase, type ApiConfig, type ApiRequest } from '../base/api-base';
import { type ApiEnvelope, Unanswered } from '../base/http';
import { path } from '../base/path';
import { GenericError } from '../errors';

/** The local user's credentials in the room that it entered. */
export interface LocalInfo {
  userToken: string;
  userUuid: string;
  rtmToken: string;
  rtcToken: string;
}

/** The service has answered, and said no. */
export class SceneRefusal extends GenericError {
  constructor(
    message: string | undefined,
    readonly replyCode: ApiEnvelope['code'],
  ) {
    super({ message });
  }
}

const timeOf = (data: unknown): unknown => (data as { ts?: unknown } | null | undefined)?.ts;

/** How the scene service is talked to: once a room is entered, every request carries its user token. */
export class SceneTransport extends ApiBase {
  localInfo?: LocalInfo;
  /** Time of the latest reply whose data had one, in ms. */
  latestTime = 0;

  constructor(config: ApiConfig) {
    super(config);
    this.prefix = config.sdkDomain + path`/scene/apps/${config.appId}`;
  }

  updateLastTime(ts: number): void {
    this.latestTime = ts;
  }

  /**
   * An empty `token` in the request keeps the user token back; another one changes nothing. Of a
   * refusal only the text is shown: this service's codes have no texts of their own.
   */
  override async fetch<T = unknown>(request: ApiRequest): Promise<ApiEnvelope<T>> {
    const token = request.token === '' ? '' : this.localInfo?.userToken;
    const reply = await this.sendJson<T>({ ...request, token, restToken: undefined });
    if (reply.code === undefined) throw new Unanswered({ message: reply.msg });
    if (reply.code !== 0) throw new SceneRefusal(reply.msg, reply.code);
    const ts = timeOf(reply.data);
    if (typeof ts === 'number' && ts) this.latestTime = ts;
    return reply;
  }

  protected request<T = unknown>(method: string, url: string, data?: unknown): Promise<ApiEnvelope<T>> {
    return this.fetch<T>({ method, url, data });
  }

  protected async dataOf<T = unknown>(method: string, url: string, data?: unknown): Promise<T> {
    return (await this.request<T>(method, url, data)).data;
  }
}
