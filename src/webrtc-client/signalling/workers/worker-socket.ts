/*
 * Adds a handshake and answers to requests on top of a websocket that reconnects. At each opening
 * a greeting goes out, and the first readable frame after it decides whether the client is let in.
 * From then on, frames with a `requestId` settle the request of that id and the others go out as
 * reports. A drop takes the welcome back until the next greeting succeeds, whereas a close is
 * final.
 */
import { WorkerCode, type Greeting, type WorkerAnswer, type WorkerReport } from '../../../wire/rtc-workers';
import {
  emitAsPromise,
  ErrorCode,
  OrvanaRTCError,
  SdkEventEmitter,
  type JoinInfo,
  type Question,
  type RetryConfig,
} from '../../foundation';
import { ReconnectingWebSocket, WebSocketEvent } from '../gateway/reconnecting-web-socket';
import { Waits } from './waits';

/** Ms that a worker may take to let the client in, and to answer. */
export const WORKER_TIMEOUT = 10_000;

interface WorkerSocketEvents {
  report: [report: WorkerReport];
  /** The worker was there and is away. */
  reconnecting: [];
  /** It is given up for good, and not because the owner closed it. */
  failed: [];
  requestNewUrls: Question<[], string[]>;
}

export type Caller = Pick<JoinInfo, 'appId' | 'cname' | 'uid' | 'sid'>;

/** The line to a worker. It greets after each opening; requests wait for that. Used once. */
export class WorkerSocket extends SdkEventEmitter<WorkerSocketEvents> {
  private readonly websocket: ReconnectingWebSocket;
  /**
   * Keyed by request id, so the caller must not use an id again while it is pending.
   */
  private readonly answers = new Waits<number, WorkerAnswer>(WORKER_TIMEOUT, (id) => timeout(`answer ${id}`));
  private readonly welcome = new Waits<'welcome', void>(WORKER_TIMEOUT, () => timeout('welcome'));
  private isWelcome = false;
  private isClosed = false;

  constructor(
    name: string,
    /** Each list of addresses comes with its own. */
    public workerToken: string,
    private readonly caller: Caller,
    retryConfig: Partial<RetryConfig>,
  ) {
    super();
    const websocket = (this.websocket = new ReconnectingWebSocket(name, retryConfig));
    websocket.on(WebSocketEvent.CONNECTED, () => this.greet());
    websocket.on(WebSocketEvent.ON_MESSAGE, ({ data }) => this.onFrame(data));
    websocket.on(WebSocketEvent.CLOSED, () => this.fail(websocket.endError));
    websocket.on(WebSocketEvent.FAILED, () => this.fail(websocket.endError));
    websocket.on(WebSocketEvent.WILL_RECONNECT, (mode, answer) => {
      this.onDrop();
      // With `reconnectCount` at 0 the mode proposed by the websocket stands; from 1 on, the next
      // address is tried instead.
      answer(websocket.reconnectCount ? 'tryNext' : mode);
    });
    websocket.on(WebSocketEvent.REQUEST_NEW_URLS, (answer, fail) => {
      emitAsPromise(this, 'requestNewUrls').then(answer, fail);
    });
  }

  get isOpen(): boolean {
    return this.isWelcome && !this.isClosed;
  }

  /** Resolves once the worker has let the client in. */
  async open(urls: string[]): Promise<void> {
    // Begun before `init`, so that a welcome or a failure finds the wait in place.
    const ready = this.ready();
    // Not awaited, as the welcome decides. A failing `init` rejects that wait through `fail`.
    if (!this.isClosed) this.websocket.init(urls).catch((error: unknown) => this.fail(error));
    await ready.catch((error: unknown) => {
      // Needed for a welcome that timed out: the websocket would otherwise go on trying with
      // nobody waiting for it.
      this.close();
      throw error;
    });
  }

  /** Resolves with the answer, whatever its code. */
  async request<Frame extends { requestId: number }>(frame: Frame): Promise<WorkerAnswer> {
    // The welcome and the answer each have their own time, so a request may take up to 20 s before
    // it rejects.
    await this.ready();
    this.websocket.sendMessage(frame);
    return this.answers.for(frame.requestId);
  }

  tryNextAddress(): void {
    // Requests made from now on wait for the next welcome. A drop that follows finds the flag
    // already down and emits no `reconnecting`.
    this.isWelcome = false;
    this.websocket.reconnect('tryNext');
  }

  /** What is pending rejects. */
  close(reason: unknown = closed()): void {
    if (this.isClosed) return;
    // Set first, so that whatever the websocket reports while closing stops at the check in `fail`
    // and an owner's close emits no `failed`.
    this.isClosed = true;
    this.welcome.rejectAll(reason);
    this.answers.rejectAll(reason);
    this.websocket.close();
  }

  private async ready(): Promise<void> {
    if (this.isClosed) throw closed();
    if (!this.isWelcome) await this.welcome.for('welcome');
  }

  private greet(): void {
    const { appId, cname, uid, sid } = this.caller;
    // Read at each opening, so a token that was replaced since the last one counts.
    const { workerToken } = this;
    const greeting: Greeting = { command: 'authorize', workerToken, appId, cname, uid: String(uid), sid };
    this.websocket.sendMessage(greeting);
  }

  private onFrame(data: string | ArrayBuffer): void {
    const frame = parseFrame(data);
    // An unreadable frame is dropped silently; a request that it was meant to answer runs into its
    // timeout.
    if (!frame) return;
    if (!this.isWelcome) this.onGreeted(frame);
    else if ('requestId' in frame) this.answers.resolve(frame.requestId, frame);
    else this.emit('report', frame);
  }

  private onGreeted({ code, reason }: WorkerAnswer | WorkerReport): void {
    // Being turned away is final: the socket closes and no further address is tried.
    if (code !== WorkerCode.ok)
      return this.fail(new OrvanaRTCError(ErrorCode.UNEXPECTED_RESPONSE, reason, { code }));
    this.isWelcome = true;
    this.welcome.resolve('welcome');
  }

  private onDrop(): void {
    // Further drops before the next welcome find this false, so an outage is announced once.
    const wasThere = this.isWelcome;
    this.isWelcome = false;
    // Only requests already sent are rejected, as their answers are lost with the line. Those
    // still waiting for the welcome stay and go out after it.
    this.answers.rejectAll(closed());
    if (wasThere) this.emit('reconnecting');
  }

  private fail(reason: unknown): void {
    if (this.isClosed) return;
    // Closed before the event, so pending promises get the actual reason and `failed` is emitted
    // at most once.
    this.close(reason);
    this.emit('failed');
  }
}

const closed = () => new OrvanaRTCError(ErrorCode.WS_ABORT, 'the connection to the worker is closed');
const timeout = (what: string) => new OrvanaRTCError(ErrorCode.TIMEOUT, `no ${what} from the worker`);

function parseFrame(data: string | ArrayBuffer): WorkerAnswer | WorkerReport | null {
  try {
    const frame: unknown = typeof data === 'string' ? JSON.parse(data) : null;
    // Binary data, bare strings or numbers and a JSON `null` all come out as null; the last
    // because `typeof null` is `'object'` and `frame` itself is returned.
    return typeof frame === 'object' ? frame : null;
  } catch {
    return null;
  }
}
