/*
 * Sends events about one user to the quality endpoint. Each public report method hands its own
 * builder to `report`, which gives up without a uid, otherwise lets the builder encode the record
 * and seal it in an envelope, posts that and checks the reply. The user record and `qos` are state
 * shared by all reports, so both have to be set before the first one. The instance at the end is
 * the one that the page's configuration changes.
 */
import { ApiBase } from '../../session-core/base/api-base';
import { GenericError } from '../../session-core/errors';
import { reportEnvelope, type TallyoReportEnvelope } from '../../wire/report-envelope';
import { hosts } from '../../wire/settings';
import type { EventName, ReportUserParams } from './messages';

export interface ReportConfig {
  /** Where quality reports go. */
  sdkDomain: string;
  qos: number;
}

const SOURCE = 'viruz';
const PRODUCTION_QOS = 1;

type Builder = (
  src: string,
  params: ReportUserParams,
  lts: number,
  errorCode: number,
) => Promise<TallyoReportEnvelope>;

/** Reports what happens to a user. It is silent until somebody gives it a user, and no class does. */
export class TallyoReportService extends ApiBase {
  reportUserParams: ReportUserParams = {};
  qos = PRODUCTION_QOS;

  /**
   * Field initialisers may call `builderOf` because it sits on the prototype. Each builder keeps
   * `this` and reads `qos` when it runs, so a later `initReportConfig` still counts.
   */
  readonly buildViruzUserJoinParams = this.builderOf('ViruzUserJoin');
  readonly buildViruzUserQuitParams = this.builderOf('ViruzUserQuit');
  readonly buildViruzUserReconnectParams = this.builderOf('ViruzUserReconnect');
  readonly buildScreenShareStartParams = this.builderOf('ScreenShareStar');
  readonly buildScreenShareEndParams = this.builderOf('ScreenShareEnd');

  constructor() {
    super({ appId: '', sdkDomain: '', rtmToken: '', rtmUid: '' });
    this.initReportConfig();
  }

  /**
   * Both values are replaced together. A call without an argument goes back to the page's own
   * endpoint and `PRODUCTION_QOS`.
   */
  initReportConfig(config: ReportConfig = { sdkDomain: hosts.qualityReport, qos: PRODUCTION_QOS }): void {
    this.sdkDomain = config.sdkDomain;
    this.qos = config.qos;
  }

  initReportUserParams(params: ReportUserParams): void {
    // The caller's object is kept, not copied, and each report writes `lts` and `errorCode` into
    // it.
    this.reportUserParams = params;
  }

  buildBaseParams(id: number, src: string, payload: string): TallyoReportEnvelope {
    return reportEnvelope(id, src, payload, this.qos);
  }

  reportViruzUserJoin(lts: number, errorCode: number): Promise<unknown> {
    return this.report(this.buildViruzUserJoinParams, lts, errorCode);
  }

  reportViruzUserQuit(lts: number, errorCode: number): Promise<unknown> {
    return this.report(this.buildViruzUserQuitParams, lts, errorCode);
  }

  reportViruzUserReconnect(lts: number, errorCode: number): Promise<unknown> {
    return this.report(this.buildViruzUserReconnectParams, lts, errorCode);
  }

  reportScreenShareStart(lts: number, errorCode: number): Promise<unknown> {
    return this.report(this.buildScreenShareStartParams, lts, errorCode);
  }

  reportScreenShareEnd(lts: number, errorCode: number): Promise<unknown> {
    return this.report(this.buildScreenShareEndParams, lts, errorCode);
  }

  /** The encoder is loaded with the first report. */
  private builderOf(event: EventName): Builder {
    return async (src, params, lts, errorCode) => {
      // A copy: the next report may write into the record while this one waits.
      const record = { ...Object.assign(params, { lts, errorCode }) };
      const { encodeEvent } = await import('./messages');
      // Throws when a field has the wrong type, so the report rejects before anything is posted.
      const { id, payload } = encodeEvent(event, record);
      return this.buildBaseParams(id, src, payload);
    };
  }

  private async report(build: Builder, lts: number, errorCode: number): Promise<unknown> {
    // A missing and an empty uid count alike: the promise resolves to undefined and no request
    // goes out.
    if (!this.reportUserParams.uid) return undefined;
    // The builder copies the record before its first await, so reports started in one go keep
    // their own times and codes.
    const data = await build(SOURCE, this.reportUserParams, lts, errorCode);
    const reply = await this.sendJson({ method: 'POST', full_url: `${this.sdkDomain}/v2/report`, data });
    // This endpoint says "0" as text.
    if (reply.code !== '0') throw new GenericError({ message: reply.message || reply.msg });
    return reply.data;
  }
}

export const qualityReportService = new TallyoReportService();
