/*
 * Drives a relay from start to stop: it has a worker allocated, connects the signal to it and
 * leads the worker through a fixed sequence of commands. Progress and state changes go out as
 * events. The configuration that last succeeded is kept, so that a worker without the relay can be
 * told everything again after a reconnect. A lost line, a relay ended by the worker and a failed
 * reconnect all meet in `fail`. Allocation and the start sequence check after their awaits whether
 * a `dispose` came in between.
 */
import { RelayStatus, type RelayFailure, type WorkerReport } from '../../../../wire/rtc-workers';
import {
  ErrorCode,
  errorText,
  hasCode,
  logger,
  OrvanaRTCError,
  SdkEventEmitter,
  VERSION,
  type JoinInfo,
  type RetryConfig,
} from '../../../foundation';
import { requestCrossChannelEdge, type WorkerAllocation } from '../../access/edge-allocation';
import type { ChannelMediaRelayConfiguration } from './configuration';
import { clientRequestOf, RelayCommand } from './messages';
import { ChannelMediaRelaySignal } from './relay-signal';

export type RelayState = `RELAY_STATE_${'IDLE' | 'CONNECTING' | 'RUNNING' | 'FAILURE'}`;

export type RelayErrorCode = 'RELAY_OK' | 'SERVER_CONNECTION_LOST' | RelayFailure;

export type RelayEvent =
  | 'NETWORK_CONNECTED'
  | 'PACKET_JOINED_SRC_CHANNEL'
  | 'PACKET_JOINED_DEST_CHANNEL'
  | 'PACKET_SENT_TO_DEST_CHANNEL'
  | 'PACKET_UPDATE_DEST_CHANNEL';

interface RelayClientEvents {
  state: [state: RelayState, errorCode: RelayErrorCode];
  event: [event: RelayEvent];
  dispose: [];
}

/** The workers know this release by another number. */
const SDK_VERSION = VERSION === '4.5.0' ? '0.0.1' : VERSION;

/**
 * Looked up by the `command` that a refusal carries. A refusal that came as a status carries the
 * status's name, which is why `RelayStatus.destinations` stands among the commands.
 */
const STEP_ERRORS = new Map<unknown, ErrorCode>([
  [RelayCommand.SetSourceChannel, ErrorCode.CROSS_CHANNEL_FAILED_JOIN_SRC],
  [RelayStatus.destinations, ErrorCode.CROSS_CHANNEL_FAILED_JOIN_DEST],
  [RelayCommand.StartPacketTransfer, ErrorCode.CROSS_CHANNEL_FAILED_PACKET_SENT_TO_DEST],
]);

/**
 * A failure without a server response, such as a timeout or a closed line, looks up `undefined`,
 * finds nothing and is passed on unchanged.
 */
function startError(failure: unknown): unknown {
  const response = (failure as OrvanaRTCError).data?.serverResponse as { command?: string } | undefined;
  const code = STEP_ERRORS.get(response?.command);
  return code ? new OrvanaRTCError(code) : failure;
}

/**
 * Has the service bring one user's media into other channels.
 *
 *     IDLE --start--> CONNECTING --last step--> RUNNING --the worker gives up, or is lost--> FAILURE
 *
 * A stop leads back to IDLE from everywhere, and only a stop does: also after a start that failed.
 */
export class ChannelMediaRelayClient extends SdkEventEmitter<RelayClientEvents> {
  errorCode: RelayErrorCode = 'RELAY_OK';
  private _state: RelayState = 'RELAY_STATE_IDLE';
  private readonly signal: ChannelMediaRelaySignal;
  /**
   * Replaced at each `dispose`, so that the client can start again. Code that must notice a stop
   * has to hold the signal it began with, not read this field later.
   */
  private cancelToken = new AbortController();
  /**
   * Not reset by `dispose`: ids go on rising through the client's whole life.
   */
  private requestId = 0;
  /**
   * Set only when a start or an update has succeeded. Before that a reconnect has nothing to
   * repeat and leaves the line alone.
   */
  private prevChannelMediaConfig?: ChannelMediaRelayConfiguration;

  constructor(
    private readonly joinInfo: JoinInfo,
    wsRetryConfig: Partial<RetryConfig>,
    private readonly httpRetryConfig: Partial<RetryConfig>,
  ) {
    super();
    this.signal = new ChannelMediaRelaySignal(`relay-${joinInfo.clientId}`, joinInfo, wsRetryConfig);
    this.signal.on('status', (report) => this.onStatus(report));
    this.signal.on('reconnecting', () => void this.onReconnect());
    this.signal.on('failed', () => this.fail('SERVER_CONNECTION_LOST'));
    // `allocate` is async, so its errors arrive as rejections and reach `fail`; the signal's
    // question gets an answer either way.
    this.signal.on('requestNewWorker', (answer, fail) => void this.allocate().then(answer, fail));
  }

  get state(): RelayState {
    return this._state;
  }

  /** Listeners still read the old state here. */
  set state(state: RelayState) {
    if (state === this._state) return;
    // Each state but FAILURE clears the code. `fail` writes the code before the state, so the
    // event carries the reason.
    if (state !== 'RELAY_STATE_FAILURE') this.errorCode = 'RELAY_OK';
    this.emit('state', state, this.errorCode);
    this._state = state;
  }

  async startChannelMediaRelay(configuration: ChannelMediaRelayConfiguration): Promise<void> {
    this.checkState('RELAY_STATE_IDLE');
    // Taken before the first await, so a second start made meanwhile is turned away by
    // `checkState`.
    this.state = 'RELAY_STATE_CONNECTING';
    await this.connect();
    this.log('startChannelMediaRelay: connect success');
    await this.sendStartRelayMessage(configuration).catch((failure) => Promise.reject(startError(failure)));
    this.prevChannelMediaConfig = configuration;
  }

  /** Only the destinations can change. */
  async updateChannelMediaRelay(configuration: ChannelMediaRelayConfiguration): Promise<void> {
    this.checkState('RELAY_STATE_RUNNING');
    await this.sendUpdateMessage(configuration);
    this.prevChannelMediaConfig = configuration;
  }

  /** Without a line there is nobody to tell: the worker ends a relay whose page stays away. */
  async stopChannelMediaRelay(): Promise<void> {
    if (this.signal.isOpen) {
      await this.sendStopRelayMessage();
      this.log('stopChannelMediaRelay: send stop message success');
    }
    this.dispose();
  }

  /**
   * Works in any state. A second call emits `dispose` again, but no `state`, since the client is
   * idle already.
   */
  dispose(): void {
    this.log('disposeChannelMediaRelay');
    this.cancelToken.abort();
    this.cancelToken = new AbortController();
    // Idle before the line closes: an error that this causes in `onReconnect` then finds `fail`
    // doing nothing.
    this.state = 'RELAY_STATE_IDLE';
    this.emit('dispose');
    this.signal.dispose();
    this.prevChannelMediaConfig = undefined;
  }

  private checkState(wanted: RelayState): void {
    if (this.state !== wanted) throw new OrvanaRTCError(ErrorCode.INVALID_OPERATION);
  }

  private async allocate(): Promise<WorkerAllocation> {
    // Held across the await, because `dispose` puts a fresh controller in the field and its signal
    // would not show the abort.
    const { signal } = this.cancelToken;
    const allocation = await requestCrossChannelEdge(this.joinInfo, signal, this.httpRetryConfig);
    // Without this, an allocation that arrives after a stop would still have `connect` open a
    // line.
    if (signal.aborted) throw new OrvanaRTCError(ErrorCode.OPERATION_ABORTED);
    return allocation;
  }

  private async connect(): Promise<void> {
    const { addressList, workerToken } = await this.allocate();
    await this.signal.connect(addressList, workerToken);
    this.emit('event', 'NETWORK_CONNECTED');
  }

  private async sendStartRelayMessage(configuration: ChannelMediaRelayConfiguration): Promise<void> {
    // One command: the request, then its status if it has one, then the event. A rejection
    // anywhere ends the sequence, as the later steps are not reached.
    const step = async (type: RelayCommand, status?: string, event?: RelayEvent) => {
      await this.signal.request(this.genMessage(type, configuration));
      if (status) await this.signal.waitStatus(status);
      if (event) this.emit('event', event);
      this.log(`startChannelMediaRelay: ${type} success`);
    };
    const { signal: disposed } = this.cancelToken;
    // Sent whether or not the worker has a relay, so the sequence is the same for a first start
    // and for the repeat after a reconnect.
    await step(RelayCommand.StopPacketTransfer, RelayStatus.stopped);
    await step(RelayCommand.SetSdkProfile);
    await step(RelayCommand.SetSourceChannel, RelayStatus.source, 'PACKET_JOINED_SRC_CHANNEL');
    await step(RelayCommand.SetSourceUserId);
    await step(RelayCommand.SetDestChannel, RelayStatus.destinations, 'PACKET_JOINED_DEST_CHANNEL');
    // No status is awaited here: the event follows as soon as the worker has accepted the request.
    await step(RelayCommand.StartPacketTransfer, undefined, 'PACKET_SENT_TO_DEST_CHANNEL');
    // A listener may call `dispose` during the event just before. Without the check the state
    // would then jump from IDLE to RUNNING.
    if (disposed.aborted) throw new OrvanaRTCError(ErrorCode.OPERATION_ABORTED);
    this.state = 'RELAY_STATE_RUNNING';
  }

  private async sendUpdateMessage(configuration: ChannelMediaRelayConfiguration): Promise<void> {
    await this.signal.request(this.genMessage(RelayCommand.UpdateDestChannel, configuration));
    this.emit('event', 'PACKET_UPDATE_DEST_CHANNEL');
    this.log('sendUpdateMessage: UpdateDestChannel success');
  }

  private async sendStopRelayMessage(): Promise<void> {
    await this.signal.request(this.genMessage(RelayCommand.StopPacketTransfer));
    this.log('sendStopRelayMessage: StopPacketTransfer success');
  }

  /** Waits for as long as the line is being mended: an outage may last longer than any answer. */
  private async sendReconnectMessage(): Promise<void> {
    for (;;) {
      try {
        // The `await` keeps a rejection inside this `try`; a bare `return` would hand it to the
        // caller. Each round makes a new message with a new id.
        return await this.signal.request(this.genMessage(RelayCommand.Reconnect));
      } catch (error) {
        // Goes round again only if the time ran out with the line still down. With 10 s a round,
        // an outage of 25 s times out twice and gets its message out in the third. A timeout on an
        // open line is the worker's silence and is thrown.
        if (this.signal.isOpen || !hasCode(error, ErrorCode.TIMEOUT)) throw error;
      }
    }
  }

  private genMessage(type: RelayCommand, configuration?: ChannelMediaRelayConfiguration) {
    // The answer is matched to its request by this id; `seq` carries the same number.
    const requestId = ++this.requestId;
    const { appId, cname, uid, sid } = this.joinInfo;
    return {
      appId,
      cname,
      uid: String(uid),
      sdkVersion: SDK_VERSION,
      sid,
      ts: Date.now(),
      requestId,
      seq: requestId,
      allocate: true,
      clientRequest: clientRequestOf(type, appId, configuration),
    };
  }

  private onStatus({ serverStatus, reason }: WorkerReport): void {
    // Other statuses need nothing here: the signal hands them to whoever waits for them.
    if (serverStatus?.command === RelayStatus.ended) this.fail(reason as RelayFailure);
  }

  /** A worker that still has the relay says so; another one is told everything again. */
  private async onReconnect(): Promise<void> {
    const configuration = this.prevChannelMediaConfig;
    // A start under way is not mended: the lost line rejects its pending request or status, and
    // `startChannelMediaRelay` fails with that.
    if (this.state !== 'RELAY_STATE_RUNNING' || !configuration) return;
    try {
      await this.sendReconnectMessage().catch((error: unknown) => {
        if (!hasCode(error, ErrorCode.CROSS_CHANNEL_SERVER_ERROR_RESPONSE)) throw error;
        return this.sendStartRelayMessage(configuration);
      });
    } catch (error) {
      this.log(`reconnect failed: ${errorText(error)}`);
      // The line broke again and the next try is under way, or the relay was stopped.
      if (!hasCode(error, ErrorCode.WS_ABORT)) this.fail('SERVER_CONNECTION_LOST');
    }
  }

  private fail(errorCode: RelayErrorCode): void {
    // Keeps the first reason if several failures follow one another, and keeps a late one from
    // turning a stopped relay into a failed one.
    if (this.state === 'RELAY_STATE_IDLE' || this.state === 'RELAY_STATE_FAILURE') return;
    // Closed before the state changes, so listeners to FAILURE find the line already gone.
    this.signal.dispose();
    this.errorCode = errorCode;
    this.state = 'RELAY_STATE_FAILURE';
  }

  private log(line: string): void {
    logger.debug(`[${this.joinInfo.clientId}] ${line}`);
  }
}
