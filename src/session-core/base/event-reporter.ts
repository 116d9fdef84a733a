import { steadyNow } from '../../base/steady-now';
import { digest } from '../../wire/digest';
import { hosts } from '../../wire/settings';
import { GenericError, GenericErrorWrapper } from '../errors';
import { ApiBase, type ApiConfig } from './api-base';
import { httpFetchJson } from './http';
import { path } from './path';

/** The service counts a user as online while these keep coming. */
const HEARTBEAT_MS = 10_000;

const VERSION = '1.1.0';

export interface ReportLabels {
  result?: boolean;
  errCode?: string | number;
  httpCode?: number;
  api?: string;
}

interface Step {
  event: string;
  category: string;
  api?: string;
}

interface ReportPoint {
  /** "event", or "online_user" for a heartbeat. */
  m: 'event' | 'online_user';
  ls: Record<string, unknown>;
  vs: { count: number } | { elapse: number };
}

const tickKey = (event: string, category: string, api = ''): string => `${event}/${category}/${api}`;

/**
 * Reports how long the steps of logging in and joining took and how they ended, and counts the user
 * as online. Nobody waits for a report, and one that fails changes nothing.
 */
export class EventReporter extends ApiBase {
  readonly version = VERSION;
  /** On the desktop too. */
  readonly platform = 'web';
  connectionState = 'CONNECTING';
  sid = '';
  rid = '';
  private readonly ticks = new Map<string, number>();
  private timer?: ReturnType<typeof setTimeout>;

  /** `source` tells the reports of the session core ("rte") from those of the stores ("viruz"). */
  constructor(private readonly source: 'rte' | 'viruz') {
    super({ appId: '', sdkDomain: '', rtmToken: '', rtmUid: '' });
  }

  initReportUserParams({ sid, appId, uid }: { sid: string; appId: string; uid: string }): void {
    this.sid = sid;
    this.appId = appId;
    this.rtmUid = uid;
  }

  initReportRoomParams({ rid }: { rid: string }): void {
    this.rid = rid;
  }

  initReportParams(params: { sid: string; rid: string; appId: string; uid: string }): void {
    this.initReportUserParams(params);
    this.initReportRoomParams(params);
  }

  resetParams(): void {
    this.initReportParams({ sid: '', rid: '', appId: '', uid: '' });
  }

  setAppId(appId: ApiConfig['appId']): void {
    this.appId = appId;
  }

  updateConnectionState(state: string): void {
    this.connectionState = state;
  }

  startTick(event: string, category: string, api?: string): void {
    this.ticks.set(tickKey(event, category, api), steadyNow());
  }

  report(
    event: string,
    category: string,
    vs: ReportPoint['vs'],
    labels: ReportLabels = {},
  ): Promise<unknown> {
    const { result, errCode, httpCode, api } = labels;
    const outcome = result === undefined ? undefined : result ? '1' : '0';
    return this.send('event', vs, { event, category, result: outcome, errCode, httpCode, api });
  }

  reportEC(event: string, category: string, labels?: ReportLabels): Promise<unknown> {
    return this.report(event, category, { count: 1 }, labels);
  }

  reportElapse(event: string, category: string, labels: ReportLabels = {}): Promise<unknown> {
    return this.report(event, category, { elapse: this.elapsed(event, category, labels.api) }, labels);
  }

  /** Takes a step and reports how long it took and how it ended. The step's failure is passed on. */
  async measure<T>(
    { event, category, api }: Step,
    take: () => Promise<T>,
    codeOf: (error: GenericError) => string = ({ code, message }) => String(code ?? message),
  ): Promise<T> {
    this.startTick(event, category, api);
    try {
      const result = await take();
      void this.reportElapse(event, category, { api, result: true });
      return result;
    } catch (error) {
      const errCode = codeOf(GenericErrorWrapper(error));
      void this.reportElapse(event, category, { api, result: false, errCode });
      throw error;
    }
  }

  reportHttp(
    event: string,
    category: string,
    api: string,
    httpCode: number,
    result: boolean,
    errCode?: string | number,
  ): Promise<unknown> {
    return this.reportElapse(event, category, { api, httpCode, result, errCode });
  }

  reportHB(): Promise<unknown> {
    return this.send('online_user', { count: 1 }, {});
  }

  /** While the messaging connection is down the cycle goes on without sending. */
  startHB(): void {
    if (this.connectionState === 'CONNECTED') void this.reportHB();
    this.stopHB();
    this.timer = setTimeout(() => this.startHB(), HEARTBEAT_MS);
  }

  stopHB(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
  }

  private elapsed(event: string, category: string, api?: string): number {
    const now = steadyNow();
    return Math.round(now - (this.ticks.get(tickKey(event, category, api)) ?? now));
  }

  private send(
    m: ReportPoint['m'],
    vs: ReportPoint['vs'],
    labels: Record<string, unknown>,
  ): Promise<unknown> {
    const { platform, version, appId } = this;
    const head = { ctype: 'tovraClass', platform, version, appId };
    const reply = this.post({ m, ls: { ...head, ...labels }, vs });
    // Without this, a missing report host would flood the page with unhandled rejections.
    reply.catch(() => {});
    return reply;
  }

  private async post(point: ReportPoint): Promise<unknown> {
    if (!this.appId || !this.rtmUid)
      throw new GenericError(`missing params: appId: ${this.appId}, uid: ${this.rtmUid}`);
    const ts = Date.now();
    const sign = digest(`src=${this.source}&ts=${ts}`);
    const reply = await httpFetchJson(
      hosts.eventReport + path`/cn/v1.0/projects/${this.appId}/app-dev-report/v1/report`,
      {
        method: 'POST',
        headers: { 'Content-Type': 'application/json', ...this.messagingHeaders() },
        body: JSON.stringify({ pts: [point], sign, src: this.source, ts }),
      },
    );
    // This endpoint says "0" as text.
    if (reply.code !== '0') throw new GenericError({ message: reply.message || reply.msg });
    return reply.data;
  }
}
