/*
 * Sends requests to the relay's worker and lets the caller wait for the named status that follows
 * one. `request` checks the code of the answer, and `waitStatus` takes the status from those
 * already received or waits for it. Requests have to go one after another, because each clears the
 * statuses kept so far. The socket's losses and its need for new addresses are passed on to the
 * owner as events.
 */
import { WorkerCode, type WorkerReport } from '../../../../wire/rtc-workers';
import {
  emitAsPromise,
  ErrorCode,
  OrvanaRTCError,
  SdkEventEmitter,
  type Question,
  type RetryConfig,
} from '../../../foundation';
import type { WorkerAllocation } from '../../access/edge-allocation';
import { Waits } from '../waits';
import { WORKER_TIMEOUT, WorkerSocket, type Caller } from '../worker-socket';

interface RelaySignalEvents {
  status: [report: WorkerReport];
  reconnecting: [];
  /** The worker can't be reached any more. */
  failed: [];
  requestNewWorker: Question<[], WorkerAllocation>;
}

const refusal = (reason: string | undefined, code: number | undefined, serverResponse: unknown) =>
  new OrvanaRTCError(ErrorCode.CROSS_CHANNEL_SERVER_ERROR_RESPONSE, reason, { code, serverResponse });

/** Requests to the relay's worker, and the statuses that follow them. Can connect again after `dispose`. */
export class ChannelMediaRelaySignal extends SdkEventEmitter<RelaySignalEvents> {
  private socket?: WorkerSocket;
  /** Since the last request: a status may come before anybody waits for it. */
  private readonly statuses = new Map<string, WorkerReport>();
  private readonly waits = new Waits<string, WorkerReport>(
    WORKER_TIMEOUT,
    (name) => new OrvanaRTCError(ErrorCode.CROSS_CHANNEL_WAIT_STATUS_ERROR, `no status "${name}"`),
  );

  constructor(
    private readonly name: string,
    private readonly caller: Caller,
    private readonly retryConfig: Partial<RetryConfig>,
  ) {
    super();
  }

  get isOpen(): boolean {
    return this.socket?.isOpen ?? false;
  }

  async connect(addressList: string[], workerToken: string): Promise<void> {
    this.dispose();
    // Kept in a constant too, since a `dispose` during `open` clears the field.
    const socket = (this.socket = new WorkerSocket(this.name, workerToken, this.caller, this.retryConfig));
    socket.on('report', (report) => this.onStatus(report));
    socket.on('reconnecting', () => this.onLoss('reconnecting'));
    socket.on('requestNewUrls', (answer, fail) => void this.renew(socket).then(answer, fail));
    await socket.open(addressList);
    // Listened to only after the opening: until then a failure reaches the caller as the rejection
    // of `open`, and an event would report it twice.
    socket.on('failed', () => this.onLoss('failed'));
  }

  /** A refusal names the refused step in `data.serverResponse.command`. */
  async request<Message extends { requestId: number }>(message: Message): Promise<void> {
    if (!this.socket) throw gone();
    // Cleared before sending, or the next `waitStatus` could be satisfied by a status left from an
    // earlier step.
    this.statuses.clear();
    const { code, reason, serverResponse } = await this.socket.request(message);
    if (code !== WorkerCode.ok) throw refusal(reason, code, serverResponse);
  }

  async waitStatus(name: string): Promise<void> {
    // A loss rejects only the waits that exist at that moment. One begun afterwards would sit
    // until its timeout, so it is refused here.
    if (!this.isOpen) throw gone();
    // A status that brings no code counts as a success.
    const {
      code = WorkerCode.ok,
      reason,
      serverStatus,
    } = this.statuses.get(name) ?? (await this.waits.for(name));
    if (code !== WorkerCode.ok) throw refusal(reason, code, serverStatus);
  }

  /**
   * The owner's own closing: pending waits reject, but no `failed` event follows.
   */
  dispose(): void {
    this.socket?.close();
    this.socket = undefined;
    this.waits.rejectAll(gone());
  }

  private async renew(socket: WorkerSocket): Promise<string[]> {
    const allocation = await emitAsPromise(this, 'requestNewWorker');
    // Must be set before the addresses are returned, because the greeting at the next opening
    // reads the token from the socket.
    socket.workerToken = allocation.workerToken;
    return allocation.addressList;
  }

  private onStatus(report: WorkerReport): void {
    const name = report.serverStatus?.command ?? '';
    // Stored for a wait that starts later, while `resolve` serves those already waiting. A
    // repeated name replaces the earlier report.
    this.statuses.set(name, report);
    this.waits.resolve(name, report);
    this.emit('status', report);
  }

  private onLoss(event: 'reconnecting' | 'failed'): void {
    // Before the event: in the other order, a wait that a listener begins in response would be
    // rejected along with the old ones.
    this.waits.rejectAll(gone());
    this.emit(event);
  }
}

const gone = () => new OrvanaRTCError(ErrorCode.WS_ABORT, 'the relay has no connection');
