import { steadyNow } from '../../base/steady-now';
import {
  ConnectionEvent,
  emitAsPromise,
  ErrorCode,
  logger,
  OrvanaRTCError,
  runMicrotask,
  safeEmitAsInvoker,
  SdkEventEmitter,
  type JoinInfo,
  type Question,
  type StatsUploadKind,
  type Uid,
} from '../foundation';
import type { PeerConnectionWrapper } from './core/peer/peer-connection';
import type { StatsFilterResult } from './core/statistics/result';

export type P2PConnectionState = 'disconnected' | 'connecting' | 'connected';

export interface OfferMessage {
  messageType: 'OFFER';
  sdp: string;
  offererSessionId: 104;
  /** A refused offer may be sent once more. */
  retry: boolean;
}

export interface AnswerMessage {
  sdp: string;
}

/** Events of a media connection by their `ConnectionEvent`. */
export interface ConnectionEvents {
  'connection-state-change': [state: P2PConnectionState, previous: P2PConnectionState];
  'need-answer': Question<[offer: OfferMessage], AnswerMessage>;
  'need-renegotiate': Question<[sdp: string], AnswerMessage>;
  /** True: the gateway is away, so the next negotiation has to wait for it. */
  'need-unpub': Question<[], boolean>;
  'need-unsub': Question<[], boolean>;
  'need-upload': [kind: StatsUploadKind, record: Record<string, unknown>];
  /** Ms. */
  'need-signal-rtt': Question<[], number>;
  'p2p-lost': [];
  /** The id of the peer connection that the gateway misses. */
  'gateway-p2p-lost': [p2pid: number];
}

/** Ms between two uploads of each kind. */
const STATS_INTERVAL = 3000;
const SLOW_STATS_INTERVAL = 60_000;
const RELATED_STATS_INTERVAL = 1000;
/** Ms. A way is found within two seconds on a slow line; a browser calls one that was silent for this long lost. */
const WAY_PATIENCE = 5000;

let lastId = 0;

export const codeOf = (error: unknown): ErrorCode =>
  error instanceof OrvanaRTCError ? error.code : ErrorCode.UNEXPECTED_ERROR;

/** `retry`: a refused request may be sent once more. */
export const offerMessage = (sdp: string): OfferMessage => ({
  messageType: 'OFFER',
  sdp,
  offererSessionId: 104,
  retry: true,
});

/**
 * A media path to the gateway that outlives the browser's connections under it.
 *
 *     disconnected --start--> connecting --media flows--> connected
 *          ^                    |     ^                       |
 *          +--failed or closed--+     +--path lost or parked--+
 *
 * While the gateway itself is away a connection is parked: it waits in "connecting" until
 * `reconnectPC` is called, and its media may well go on.
 */
export abstract class P2PConnection<
  PC extends PeerConnectionWrapper = PeerConnectionWrapper,
> extends SdkEventEmitter<ConnectionEvents> {
  readonly ID = ++lastId;
  readonly connectionId: string;
  /** Each reconnection makes a new one. The gateway knows it by its `ID`. */
  pc: PC;
  /** Ms since the epoch. */
  startTime = Date.now();
  readyToReconnect = false;
  /** Resolves when the current peer connection has found its way. */
  protected icePromise = Promise.resolve();
  protected isClosed = false;
  private _connectionState: P2PConnectionState = 'disconnected';
  /** Ms on the page's clock from which on there is no way through; none while there is one. */
  private blockedFrom?: number;
  private uploadTimers: ReturnType<typeof setInterval>[] = [];
  private lastUploadPCStats?: StatsFilterResult;
  private lastRelatedPcStats?: StatsFilterResult;

  constructor(
    readonly type: 'pub' | 'sub',
    readonly joinInfo: JoinInfo,
    private readonly _userId: Uid,
  ) {
    super();
    this.connectionId = `${joinInfo.clientId}-${type}-${this.ID}`;
    this.pc = this.createPC();
    this.watchPath();
  }

  abstract startP2PConnection(): Promise<void>;
  /** With the flag the gateway isn't told. */
  abstract closeP2PConnection(skipSignal?: boolean): Promise<void>;
  /** 1 best to 5 worst. */
  abstract getNetworkQuality(): number;
  /** Called by the constructor, before the fields of a subclass are there. */
  protected abstract createPC(): PC;
  protected abstract onPCDisconnected(error: OrvanaRTCError): void;
  protected abstract uploadStats(stats: StatsFilterResult, previous?: StatsFilterResult): void;
  protected abstract uploadRelatedStats(stats: StatsFilterResult, previous?: StatsFilterResult): void;

  get connectionState(): P2PConnectionState {
    return this._connectionState;
  }

  /** Listeners still read the old state. One of them may have closed the connection: that holds. */
  set connectionState(state: P2PConnectionState) {
    const previous = this._connectionState;
    if (state === previous) return;
    this.emit(ConnectionEvent.CONNECTION_STATE_CHANGE, state, previous);
    if (this._connectionState === previous) this._connectionState = state;
  }

  /** Media gets to the gateway and back. */
  get hasWay(): boolean {
    return this.blockedFrom === undefined;
  }

  /** The network lets no media through: none has found its way for a while, or what came has ceased. */
  get isBlocked(): boolean {
    const { pc, blockedFrom = Number.POSITIVE_INFINITY } = this;
    const isStranded = pc.allCandidateReceived && !pc.localCandidateCount;
    return !this.hasWay && (isStranded || steadyNow() >= blockedFrom);
  }

  getUserId(): Uid {
    return this._userId;
  }

  createWaitConnectionConnectedPromise(): Promise<void> {
    return new Promise((resolve, reject) => {
      const settle = (state: P2PConnectionState) => (state === 'connected' ? resolve() : reject());
      if (this.connectionState === 'connecting') this.once(ConnectionEvent.CONNECTION_STATE_CHANGE, settle);
      else settle(this.connectionState);
    });
  }

  /**
   * Parks the connection until the gateway is back; `reconnectPC` ends that. A path that is lost
   * meanwhile waits too.
   */
  readyToReconnectPC(): void {
    if (this.isClosed) return;
    this.stopUploadStats();
    this.readyToReconnect = true;
    if (!this.hasWay) this.blockedFrom = Number.POSITIVE_INFINITY;
    this.pc.onICEConnectionStateChange = undefined;
    this.connectionState = 'connecting';
  }

  async reconnectPC(reason?: OrvanaRTCError): Promise<void> {
    if (this.isClosed) return;
    this.readyToReconnect = false;
    if (reason) this.onPCDisconnected(reason);
    this.stopUploadStats();
    logger.debug(`[${this.connectionId}] start reconnect pc`);
    this.connectionState = 'connecting';
    const { pc } = this;
    const mustWait = await this.closePC();
    // Closed meanwhile, or somebody else has reconnected.
    if (this.isClosed || pc !== this.pc) return;
    if (mustWait || this.readyToReconnect) {
      logger.debug(`[${this.connectionId}] abort reconnect pc, wait ws`);
      return this.readyToReconnectPC();
    }
    this.pc = this.createPC();
    this.watchPath();
    await this.startP2PConnection();
  }

  startUploadStats(): void {
    this.stopUploadStats();
    const every = (ms: number, upload: (stats: StatsFilterResult) => void) =>
      this.uploadTimers.push(setInterval(() => upload(this.pc.getStats()), ms));
    every(STATS_INTERVAL, (stats) => {
      this.uploadStats(stats, this.lastUploadPCStats);
      this.lastUploadPCStats = stats;
    });
    every(SLOW_STATS_INTERVAL, (stats) => this.uploadSlowStats(stats));
    every(RELATED_STATS_INTERVAL, (stats) => {
      this.uploadRelatedStats(stats, this.lastRelatedPcStats);
      this.lastRelatedPcStats = stats;
    });
  }

  stopUploadStats(): void {
    for (const timer of this.uploadTimers.splice(0)) clearInterval(timer);
  }

  /** Closes the current peer connection. True: the next one has to wait for the gateway. */
  protected async closePC(skipSignal = false): Promise<boolean> {
    this.pc.close();
    if (skipSignal) return false;
    const question = this.type === 'pub' ? ConnectionEvent.NEED_UNPUB : ConnectionEvent.NEED_UNSUB;
    return (await emitAsPromise(this, question)) ?? false;
  }

  /**
   * Runs the steps that connect. The promise ends with the connection's state, whoever brings that
   * about: the steps, a reconnection that takes their place, or a close. What the steps of a closed
   * peer connection come to is nobody's concern; they only have to look before they ask the gateway.
   */
  protected connect(
    abortText: string,
    steps: (pc: PC) => Promise<void>,
    onFailure: (error: unknown) => void,
  ): Promise<void> {
    const { pc } = this;
    const abort = () => new OrvanaRTCError(ErrorCode.OPERATION_ABORTED, abortText);
    if (pc.isClosed) return Promise.reject(abort());
    return new Promise((resolve, reject) => {
      const follow = (state: P2PConnectionState) => {
        if (state === 'connecting') return;
        stop();
        if (state === 'connected') resolve();
        else reject(abort());
      };
      const stop = () => this.off(ConnectionEvent.CONNECTION_STATE_CHANGE, follow);
      const fail = (error: unknown) => {
        if (pc.isClosed) return;
        stop();
        onFailure(error);
        reject(error);
      };
      this.on(ConnectionEvent.CONNECTION_STATE_CHANGE, follow);
      this.connectionState = 'connecting';
      steps(pc).then(() => {
        if (!pc.isClosed) this.connectionState = 'connected';
      }, fail);
    });
  }

  /** Of what hardly changes. Only senders have something to tell. */
  protected uploadSlowStats(_stats: StatsFilterResult): void {}

  protected upload(kind: StatsUploadKind, record: Record<string, unknown>): void {
    runMicrotask(() => this.emit(ConnectionEvent.NEED_UPLOAD, kind, record));
  }

  /** Ms; null while nobody knows. */
  protected signalRtt(): number | null {
    return safeEmitAsInvoker(this, ConnectionEvent.NEED_SIGNAL_RTT);
  }

  private watchPath(): void {
    const { pc, type } = this;
    const tell = (what: string) => logger.info(`[${this.connectionId}] ${what}`);
    this.removeAllListeners(ConnectionEvent.GATEWAY_P2P_LOST);
    this.once(ConnectionEvent.GATEWAY_P2P_LOST, (p2pid) => this.onGatewayP2PLost(p2pid));
    this.blockedFrom ??= Number.POSITIVE_INFINITY;
    this.icePromise = new Promise((resolve) => {
      pc.onICEConnectionStateChange = (state) => {
        tell(`ice-state: ${type} p2p ${state}`);
        this.noteWay(state);
        if (state === 'connected' || state === 'completed') resolve();
        if (state === 'failed' || state === 'closed') this.recover(ErrorCode.ICE_FAILED);
      };
    });
    pc.onConnectionStateChange = (state) => {
      tell(`connection-state: ${type} p2p ${state}`);
      if (state === 'failed' || state === 'closed') this.recover(ErrorCode.PC_CLOSED);
    };
  }

  /** A new search doesn't make good for one that has failed. */
  private noteWay(state: RTCIceConnectionState): void {
    const now = steadyNow();
    const { blockedFrom = Number.POSITIVE_INFINITY } = this;
    if (state === 'connected' || state === 'completed') this.blockedFrom = undefined;
    if (state === 'checking') this.blockedFrom = Math.min(blockedFrom, now + WAY_PATIENCE);
    if (state === 'disconnected') this.blockedFrom = now;
  }

  private recover(reason: ErrorCode): void {
    this.reconnectPC(new OrvanaRTCError(reason)).catch(() => this.emit(ConnectionEvent.P2P_LOST));
  }

  private onGatewayP2PLost(p2pid: number): void {
    const { pc } = this;
    if (String(p2pid) !== String(pc.ID) || pc.isClosed) return;
    logger.info(`[${this.connectionId}] ${this.type} p2p gateway lost`);
    // Also when this machine had no address to send from: the next network may have one.
    this.recover(ErrorCode.GATEWAY_P2P_LOST);
  }
}
