/*
 * Turns what happens in a call into report items and hands them to one event queue. The session
 * map is shared with that queue and with the API-invoke reports, and `sessionInit` has to come
 * first for a session, since `tell` drops an event whose session it cannot find. The event methods
 * shape their fields, and `tell` adds the session's info and the timing. Custom reports take
 * another path: they are counted against a limit, posted directly and awaited. `reportedCall` ties
 * a public operation to the one `reporter` that is created here.
 */
import { ErrorCode, errorText, OrvanaRTCError } from '../errors';
import type { CustomReportItem } from '../checks';
import { SdkParameters } from '../parameters';
import { VERSION } from '../version';
import {
  answerWith,
  type ApiInvokeHandle,
  ApiInvokeReports,
  type ApiInvokeRecord,
  type ApiInvokeRequest,
  type ReportingClient,
} from './api-invoke';
import { batchOf, EventQueue } from './event-queue';
import { toJson } from './json';
import { logger } from './logger';
import { ReportEventId, ReportEventType, type ReportFields, type ReportItem } from './report-items';
import { ReportSessions } from './sessions';
import { splitWorkerEvent } from './worker-event';

/** Ms of the window in which custom reports are counted. */
const CUSTOM_REPORT_WINDOW = 5000;

/**
 * Without a build time in the environment the text ends in `-web(development)`.
 */
export const BUILD = `v${VERSION}-web(${String(import.meta.env.VITE_BUILD_TIME ?? 'development')})`;

/** `lts`: ms since the epoch, when the reported operation began. `ec`: what went wrong, or null. */
interface Outcome {
  lts: number;
  succ: boolean;
  ec: string | null;
}

/**
 * Missing, null and empty text give null, so the field is still sent. '42' gives 42 and '0' gives
 * 0, because only the empty text is falsy. Text without leading digits gives NaN, which JSON
 * writes as null.
 */
const wholeNumber = (text: string | null | undefined): number | null => (text ? parseInt(text, 10) : null);

/**
 * The one reporter of the WebRTC client. Events of a session that was never announced are
 * dropped, and no failure reaches those who report.
 */
export class SdkEventReporter {
  /** Every client adds itself. */
  readonly clientList: ReportingClient[] = [];
  /**
   * The order of these three fields matters: the queue is built with the sessions, and the
   * API-invoke reports with both. All work on the same map, so a session opened here is known to
   * them at once.
   */
  private readonly sessions = new ReportSessions();
  private readonly queue = new EventQueue(this.sessions);
  private readonly apiInvokes = new ApiInvokeReports(this.queue, this.sessions);
  /**
   * Custom report items counted in the current window; a timer sets it back to 0.
   */
  private customReports = 0;

  constructor() {
    // The interval is read once, when the reporter is built, so a later change of the parameter
    // has no effect. `clientList` is handed over on each tick, which is how clients that were
    // added in the meantime are noticed.
    setInterval(() => {
      this.queue.flush();
      this.apiInvokes.adopt(this.clientList);
    }, SdkParameters.EVENT_REPORT_SEND_INTERVAL);
  }

  /** A plug-in may bring a report service of its own: full addresses of the first and the second try. */
  get url(): string | undefined {
    // The address lives in the queue alone; the accessors here only pass it through, so there is
    // no second copy to keep in step.
    return this.queue.url;
  }
  set url(address: string | undefined) {
    this.queue.url = address;
  }
  get backupUrl(): string | undefined {
    return this.queue.backupUrl;
  }
  set backupUrl(address: string | undefined) {
    this.queue.backupUrl = address;
  }

  get proxyServer(): string | undefined {
    return this.queue.proxyServer;
  }

  /** Without a host: reports go out directly again. */
  setProxyServer(host?: string): void {
    this.queue.proxyServer = host;
    logger.debug(host ? `reportProxyServerurl: ${host}` : `disable reportProxyServerurl: ${host}`);
  }

  reportApiInvoke(sid: string | null, request: ApiInvokeRequest, throttleMs?: number): ApiInvokeHandle {
    return this.apiInvokes.open(sid, request, throttleMs);
  }

  /** False when the record is not wanted or has to wait for a session. */
  sendApiInvoke(record: ApiInvokeRecord): boolean {
    return this.apiInvokes.send(record);
  }

  /** A key event goes out at once, another one with the next batch. */
  send(item: ReportItem, isKey = false): void {
    this.queue.send(item, isKey);
  }

  /** Takes one batch off the list and posts it; what no host takes returns to the list. */
  sendItems(list: ReportItem[], isKey = false): void {
    this.queue.sendItems(list, isKey);
  }

  /** Posts a batch, or the raw bytes of a plug-in. */
  postDataToStatsCollector(...batch: Parameters<EventQueue['post']>): Promise<void> {
    return this.queue.post(...batch);
  }

  /** Announces a session, once. */
  sessionInit(
    sid: string,
    about: { cname: string; appid: string; mode: string; extend?: ReportFields },
  ): void {
    // `open` gives undefined for a known sid, so a second announcement neither resets the start
    // time nor sends another event. It also has to run before `tell`, which looks the session up.
    if (!this.sessions.open(sid, about.cname)) return;
    // These end up as JSON text in `extend`. The caller's own `extend` is spread after them and
    // wins where names are equal. `navigator` is read with `?.` because it need not exist outside
    // a browser page.
    const surroundings = {
      willUploadConsoleLog: SdkParameters.UPLOAD_LOG,
      maxTouchPoints: globalThis.navigator?.maxTouchPoints ?? 0,
      areaVersion: 'global',
      areas: SdkParameters.AREAS.join(','),
    };
    this.tell(sid, ReportEventType.SESSION, {
      eventType: ReportEventId.SESSION_INIT,
      appid: about.appid,
      browser: globalThis.navigator?.userAgent,
      build: BUILD,
      extend: toJson({ ...surroundings, ...about.extend }),
      mode: about.mode,
      process: SdkParameters.PROCESS_ID,
      success: true,
      version: VERSION,
    });
  }

  joinChooseServer(
    sid: string,
    event: Outcome & {
      csAddr: string;
      serverList: string[] | null;
      uid?: string | null;
      cid?: string | null;
      csIp?: string;
    },
  ): void {
    // `uid` and `cid` arrive as text and are sent as numbers, for this event only: the session's
    // info is left as it is until `joinGateway` writes to it.
    this.tellOutcome(sid, ReportEventType.JOIN_CHOOSE_SERVER, event, {
      eventType: ReportEventId.JOIN_CHOOSE_SERVER,
      chooseServerAddr: event.csAddr,
      chooseServerAddrList: toJson(event.serverList),
      uid: wholeNumber(event.uid),
      cid: wholeNumber(event.cid),
      chooseServerIp: event.csIp ?? '',
    });
  }

  reqUserAccount(
    sid: string,
    event: {
      lts: number;
      success: boolean;
      serverAddr: string;
      stringUid: string;
      uid: number | null;
      errorCode: string | null;
      extend: unknown;
    },
  ): void {
    // `lts` is taken out of the fields because it serves as the start for `eventElapse`. `success`
    // and `errorCode` already have their report names here, so this goes straight to `tell` and
    // not through `tellOutcome`.
    const { lts, serverAddr, extend, ...rest } = event;
    this.tell(
      sid,
      ReportEventType.REQ_USER_ACCOUNT,
      {
        eventType: ReportEventId.REQ_USER_ACCOUNT,
        ...rest,
        serverAddress: serverAddr,
        extend: toJson(extend),
      },
      lts,
    );
  }

  joinGateway(
    sid: string,
    event: Outcome & { addr: string | null; uid: number | string; cid?: number; vid?: number | string },
  ): void {
    const session = this.sessions.get(sid);
    if (!session) return;
    const { addr, uid, cid = null, vid = session.info.vid } = event;
    // Written before the event is told, and for a failed join too, so that this event and later
    // ones of the session carry the ids. A missing `vid` keeps the session's former one, while a
    // missing `cid` sets it to null.
    Object.assign(session.info, { uid, cid, vid });
    // `peerPublishStatus` measures from this time. A failed join leaves the time of an earlier
    // success in place.
    if (event.succ) session.lastJoinSuccessTime = Date.now();
    this.tellOutcome(sid, ReportEventType.JOIN_GATEWAT, event, {
      eventType: ReportEventId.JOIN_GATEWAY,
      gatewayAddr: addr,
    });
  }

  joinChannelTimeout(sid: string, seconds: number): void {
    // Sent without an outcome, so `success` stays null as in the session's info.
    this.tell(sid, ReportEventType.JOIN_CHANNEL_TIMEOUT, { timeout: seconds });
  }

  publish(
    sid: string,
    event: Outcome & {
      audio: boolean;
      video: boolean;
      screenshare: boolean;
      audioName?: string;
      videoName?: string;
      screenName?: string;
      p2pid: number;
      publishRequestid: number;
      extend?: string;
    },
  ): void {
    // The three outcome fields are taken out because `tellOutcome` adds them under their report
    // names; left in `rest` they would be sent twice. `extend` is added only when it has text: an
    // undefined one would overwrite the null of the session's info and vanish from the JSON.
    const { lts: _lts, succ: _succ, ec: _ec, extend, ...rest } = event;
    this.tellOutcome(sid, ReportEventType.PUBLISH, event, {
      eventType: ReportEventId.PUBLISH,
      ...rest,
      ...(extend && { extend }),
    });
  }

  subscribe(
    sid: string,
    event: Outcome & {
      audio: boolean;
      video: boolean;
      peerid: number | string;
      subscribeRequestid: number;
      p2pid: number;
    },
  ): void {
    const { audio, video, peerid, subscribeRequestid, p2pid } = event;
    // A numeric id replaces the session's `peer`. A string id goes into `peerSuid`, and `peer`
    // then stays null.
    this.tellOutcome(sid, ReportEventType.SUBSCRIBE, event, {
      eventType: ReportEventId.SUBSCRIBE,
      video,
      audio,
      subscribeRequestid,
      p2pid,
      ...(typeof peerid === 'string' ? { peerSuid: peerid } : { peer: peerid }),
    });
  }

  firstRemoteFrame(sid: string, eventType: ReportEventId, type: ReportEventType, extra: ReportFields): void {
    this.tell(sid, type, { ...extra, eventType });
  }

  /**
   * The null for `elapse` beats the measured value because `tell` spreads the fields after its
   * timing.
   */
  onGatewayStream(sid: string, eventType: ReportEventId, type: ReportEventType, extra: ReportFields): void {
    // A stream's coming and going has no duration.
    this.tell(sid, type, { ...extra, eventType, elapse: null });
  }

  streamSwitch(sid: string, { isdual, succ }: { isdual: boolean; succ: boolean }): void {
    this.tell(sid, ReportEventType.STREAM_SWITCH, {
      eventType: ReportEventId.STREAM_SWITCH,
      isDual: isdual,
      success: succ,
    });
  }

  requestProxyAppCenter(
    sid: string,
    event: Outcome & { APAddr: string; workerManagerList: string | null; response: string },
  ): void {
    const { APAddr, workerManagerList, response } = event;
    this.tellOutcome(sid, ReportEventType.REQUEST_PROXY_APPCENTER, event, {
      eventType: ReportEventId.REQUEST_PROXY_APPCENTER,
      APAddr,
      workerManagerList,
      response,
    });
  }

  requestProxyWorkerManager(
    sid: string,
    event: Outcome & { workerManagerAddr: string; response: string },
  ): void {
    const { workerManagerAddr, response } = event;
    this.tellOutcome(sid, ReportEventType.REQUEST_PROXY_WORKER_MANAGER, event, {
      eventType: ReportEventId.REQUEST_PROXY_WORKER_MANAGER,
      workerManagerAddr,
      response,
    });
  }

  joinWebProxyAP(sid: string, record: ReportFields): void {
    this.tell(sid, ReportEventType.JOIN_WEB_PROXY_AP, record);
  }

  peerPublishStatus(
    sid: string,
    event: {
      subscribeElapse: number;
      peer: number | string;
      audioPublishDuration: number;
      videoPublishDuration: number;
    },
  ): void {
    const { subscribeElapse, peer, audioPublishDuration: audio, videoPublishDuration: video } = event;
    const joined = this.sessions.get(sid)?.lastJoinSuccessTime;
    // With 1200 ms of audio and no video, `peerPublishDuration` is 1200, `audiotag` 1 and
    // `videotag` -1. `joinChannelSuccessElapse` is 0 as long as no gateway join has succeeded.
    this.tell(sid, ReportEventType.PEER_PUBLISH_STATUS, {
      subscribeElapse,
      peer,
      peerPublishDuration: Math.max(audio, video),
      audiotag: audio > 0 ? 1 : -1,
      videotag: video > 0 ? 1 : -1,
      joinChannelSuccessElapse: joined ? Date.now() - joined : 0,
    });
  }

  workerEvent(sid: string, record: ReportFields): void {
    const session = this.sessions.get(sid);
    if (!session) return;
    const now = Date.now();
    // Unlike in `tell`, the timing is spread last, so it wins over fields of the same name in the
    // record.
    const timing = { elapse: now - session.startTime, lts: now, productType: 'WebRTC' };
    // A long `payload` becomes several events that share all other fields, timing included. If
    // those take 300 of the 1300 bytes, a payload of 2500 ASCII characters goes out as pieces of
    // 1000, 1000 and 500.
    for (const data of splitWorkerEvent({ ...session.info, ...record, ...timing }))
      this.queue.send({ type: ReportEventType.WORKER_EVENT, data }, true);
  }

  apworkerEvent(sid: string, record: ReportFields): void {
    this.tell(sid, ReportEventType.AP_WORKER_EVENT, record);
  }

  WebSocketQuit(sid: string, record: ReportFields): void {
    this.tell(sid, ReportEventType.WEBSOCKET_QUIT, record);
  }

  /** Posts the application's own reports at once; the only reports whose failure is told. */
  async sendCustomReportMessage(sid: string, items: CustomReportItem[]): Promise<void> {
    // The window is fixed, not sliding: it opens with the first report after a reset and closes
    // 5000 ms later, however many follow.
    if (!this.customReports) setTimeout(() => (this.customReports = 0), CUSTOM_REPORT_WINDOW);
    // Counted before the check, so refused items use up the window as well. With a limit of 20,
    // say, 15 items pass, 10 more are refused as a whole, and even a single one is then refused
    // until the reset.
    this.customReports += items.length;
    if (this.customReports > SdkParameters.CUSTOM_REPORT_LIMIT)
      throw new OrvanaRTCError(ErrorCode.CUSTOM_REPORT_FREQUENCY_TOO_HIGH);
    // The session is not looked up, so these carry no session info and go out for an unannounced
    // sid too.
    const events = items.map((item) => ({ type: ReportEventType.USER_ANALYTICS, data: { sid, ...item } }));
    try {
      // Awaiting `post` directly, instead of using `send`, is what lets a failure reach the
      // caller.
      await this.queue.post(batchOf(events));
    } catch (error) {
      logger.error('send custom report message failed', errorText(error));
      const message = error instanceof Error ? error.message : errorText(error);
      throw new OrvanaRTCError(ErrorCode.CUSTOM_REPORT_SEND_FAILED, message);
    }
  }

  private tellOutcome(
    sid: string,
    type: ReportEventType,
    { lts, succ, ec }: Outcome,
    fields: ReportFields,
  ): void {
    // The outcome is spread after the fields, so it wins over a `success` or `errorCode` among
    // them.
    this.tell(sid, type, { ...fields, success: succ, errorCode: ec }, lts);
  }

  /** `since`: ms since the epoch, when the reported operation began. */
  private tell(sid: string, type: ReportEventType, fields: ReportFields, since?: number): void {
    const session = this.sessions.get(sid);
    if (!session) return;
    const now = Date.now();
    const timing = {
      elapse: now - session.startTime,
      ...(since !== undefined && { eventElapse: now - since }),
    };
    // Later spreads win: timing replaces the null `elapse` of the info, the fields may replace
    // both, and `lts` is the time of sending in every case. For a session begun at 1000 and an
    // operation begun at 4000, an event told at 4500 has `elapse` 3500 and `eventElapse` 500.
    this.queue.send({ type, data: { ...session.info, ...timing, ...fields, lts: now } }, true);
  }
}

/**
 * Created on import, which also starts the flush timer.
 */
export const reporter = new SdkEventReporter();

/**
 * Runs a public operation and reports how it ended. `options` of the request are its arguments,
 * with null in the place of every secret; `reportResult: false` keeps its result out of the report.
 */
export function reportedCall<T>(
  sid: string | null,
  request: ApiInvokeRequest,
  work: () => Promise<T>,
  throttleMs?: number,
): Promise<T>;
export function reportedCall<T>(
  sid: string | null,
  request: ApiInvokeRequest,
  work: () => T,
  throttleMs?: number,
): T;
export function reportedCall<T>(
  sid: string | null,
  request: ApiInvokeRequest,
  work: () => T | Promise<T>,
  throttleMs?: number,
): T | Promise<T> {
  // The report is opened while the arguments are evaluated, so before `work` starts.
  return answerWith(reporter.reportApiInvoke(sid, request, throttleMs), work);
}
