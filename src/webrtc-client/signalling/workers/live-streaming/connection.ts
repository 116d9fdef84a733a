/*
 * Turns a worker's socket into numbered requests and typed events for one live-streaming client.
 * Requests go out through the socket and either resolve with the worker's answer or reject with a
 * translated error. Reports that arrive unasked are sorted into injection, warning and publishing
 * events, while trouble with the line is passed on as a loss, a final failure or a question for
 * new addresses. The cancel token closes it all.
 */
import { WorkerCode, type WorkerAnswer, type WorkerReport } from '../../../../wire/rtc-workers';
import {
  OrvanaRTCError,
  SdkEventEmitter,
  type CancelToken,
  type JoinInfo,
  type Question,
  type RetryConfig,
} from '../../../foundation';
import { sameNames } from '../../../foundation/names';
import { WorkerSocket, type Caller } from '../worker-socket';
import { refusalOf, shownReason, WARNINGS } from './codes';

export type LiveStreamingSpec = Caller & Pick<JoinInfo, 'clientId'>;

export const LiveStreamingConnectionEvent = sameNames(
  'WARNING',
  'PUBLISH_STREAM_STATUS',
  'INJECT_STREAM_STATUS',
  'REQUEST_NEW_ADDRESS',
  'LOST',
  'FAILED',
);

interface LiveStreamingConnectionEvents {
  [LiveStreamingConnectionEvent.WARNING]: [warning: OrvanaRTCError, url: string];
  [LiveStreamingConnectionEvent.PUBLISH_STREAM_STATUS]: [report: WorkerReport];
  [LiveStreamingConnectionEvent.INJECT_STREAM_STATUS]: [report: WorkerReport];
  [LiveStreamingConnectionEvent.REQUEST_NEW_ADDRESS]: Question<[], string[]>;
  /** The line broke and is being mended. A worker's tasks end with their line. */
  [LiveStreamingConnectionEvent.LOST]: [];
  /** It can't be mended. */
  [LiveStreamingConnectionEvent.FAILED]: [];
}

/**
 * Reports without a URL still yield a string, so callers can use the result as a key.
 */
export const urlOf = ({ serverStatus }: WorkerReport): string => serverStatus?.url ?? 'empty_url';

/** Requests to a live-streaming worker, and its reports. */
export class LiveStreamingConnection extends SdkEventEmitter<LiveStreamingConnectionEvents> {
  private readonly socket: WorkerSocket;
  private requestId = 0;

  constructor(
    workerToken: string,
    spec: LiveStreamingSpec,
    wsRetryConfig: Partial<RetryConfig>,
    private readonly cancelToken: CancelToken,
  ) {
    super();
    this.socket = new WorkerSocket(`live-streaming-${spec.clientId}`, workerToken, spec, wsRetryConfig);
    this.socket.on('report', (report) => this.onReport(report));
    this.socket.on('reconnecting', () => this.emit(LiveStreamingConnectionEvent.LOST));
    this.socket.on('requestNewUrls', (answer, fail) =>
      this.emit(LiveStreamingConnectionEvent.REQUEST_NEW_ADDRESS, answer, fail),
    );
    // `close` is a field holding an arrow function: it keeps its `this` as a listener, and the
    // same reference serves to remove it later.
    cancelToken.addEventListener('abort', this.close);
  }

  /** For the next greeting. */
  set workerToken(token: string) {
    this.socket.workerToken = token;
  }

  async init(addressList: string[]): Promise<void> {
    await this.socket.open(addressList);
    // Subscribed only after the first opening succeeded. A failure before that rejects `init` and
    // isn't also told as FAILED, which would make the owner restart its tasks.
    this.socket.on('failed', () => this.emit(LiveStreamingConnectionEvent.FAILED));
  }

  /** Any answer but 200 rejects, with the worker's code in `data`. */
  async request(
    command: 'request',
    message: { clientRequest: object },
    taskInfo?: object,
  ): Promise<WorkerAnswer> {
    // Raised before use, so the first request has number 1, which is also its `seq`.
    const requestId = ++this.requestId;
    const frame = { command, requestId, seq: requestId, ts: Date.now(), ...message, taskInfo };
    const answer = await this.socket.request(frame);
    if (answer.code !== WorkerCode.ok) throw refusalOf(answer);
    return answer;
  }

  tryNextAddress(): void {
    this.socket.tryNextAddress();
  }

  /** What is pending rejects. */
  readonly close = (): void => {
    // The token can outlive this connection, so the listener is taken off it here.
    this.cancelToken.removeEventListener('abort', this.close);
    this.socket.close();
  };

  private onReport(report: WorkerReport): void {
    const warning = WARNINGS.get(report.code);
    // Injection reports are picked out by event before their code is looked at: code 611 warns
    // only when the event isn't "inject". Whatever is left counts as a publishing status.
    if (report.event === 'inject') this.emit(LiveStreamingConnectionEvent.INJECT_STREAM_STATUS, report);
    else if (warning)
      this.emit(
        LiveStreamingConnectionEvent.WARNING,
        new OrvanaRTCError(warning, shownReason(report.reason)),
        urlOf(report),
      );
    else this.emit(LiveStreamingConnectionEvent.PUBLISH_STREAM_STATUS, report);
  }
}
