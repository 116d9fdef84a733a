/*
 * Runs one client's signalling over a reconnecting websocket. When the socket opens, the code
 * sends REJOIN if it holds a token from an earlier seat and JOIN otherwise, and only an accepted
 * answer makes the state CONNECTED and starts the pings. Incoming text frames are split into
 * answers, which settle pending requests, and pushes, which are emitted under their own type. Ping
 * timeouts, unanswered vital requests, an offline page and gateway notifications can lead to
 * `reconnect`; before the socket moves, `chooseWay` decides whether the token survives. State
 * changes go through `setState`, which emits the matching event, so the reason fields must be
 * filled in before it is called.
 */
import { steadyNow } from '../../../base/steady-now';
import {
  emitAsInvoker,
  emitAsPromise,
  ErrorCode,
  errorText,
  hasCode,
  logger,
  OrvanaRTCError,
  safeEmitAsInvoker,
  SdkEventEmitter,
  type JoinInfo,
  type Question,
  type RetryConfig,
} from '../../foundation';
import {
  getGatewayErrorInfo,
  ServerErrorCode,
  type AnswerFrame,
  type OneWayType,
  type PeerState,
  type ServerPushes,
  type ServerPushType,
  type SignalRequestType,
} from '../../../wire/rtc';
import { DisconnectReason, SignalEvent, type DisconnectedReason } from './events';
import type { JoinMessage, RejoinMessage } from './gateway-messages';
import { onNetwork } from './page-network';
import { PendingRequests } from './pending-requests';
import { PingPong } from './ping-pong';
import { ReconnectingWebSocket, WebSocketEvent, type ReconnectMode } from './reconnecting-web-socket';
import { pushesOf } from './replayed-state';
import { UploadCache } from './upload-cache';

/**
 * CLOSED becomes CONNECTING in `init` and CONNECTED once a seat is given. A drop from CONNECTED
 * gives RECONNECTING; a further drop before the seat is back gives CONNECTING, so WS_RECONNECTING
 * is told once per lost seat.
 */
type SignalState = 'CLOSED' | 'CONNECTING' | 'CONNECTED' | 'RECONNECTING';
export type MultiIpOption = NonNullable<JoinInfo['multiIP']>;

/**
 * `rejoin_token` is kept as `reconnectToken` and goes back to the gateway as `token` in a REJOIN.
 */
export interface JoinAnswer {
  uid: number;
  rejoin_token: string;
}

/**
 * Entries typed as `Question` expect a listener to answer; the others only tell. The join and
 * rejoin questions supply the messages without which no seat can be asked for.
 */
interface OwnEvents {
  [SignalEvent.WS_CONNECTED]: [];
  [SignalEvent.WS_RECONNECTING]: [reason: string];
  [SignalEvent.WS_CLOSED]: [reason: DisconnectedReason];
  [SignalEvent.ON_BINARY_DATA]: [data: ArrayBuffer];
  [SignalEvent.REQUEST_RECOVER]: Question<[option: MultiIpOption | undefined], string[]>;
  [SignalEvent.REQUEST_JOIN_INFO]: Question<[], JoinMessage>;
  [SignalEvent.REQUEST_REJOIN_INFO]: Question<[], RejoinMessage>;
  /** True when no media connection of the client stands. */
  [SignalEvent.IS_P2P_DISCONNECTED]: Question<[], boolean>;
  /** Every media connection has to be negotiated again. */
  [SignalEvent.DISCONNECT_P2P]: [];
  [SignalEvent.NEED_RENEW_SESSION]: [];
  [SignalEvent.REPORT_JOIN_GATEWAY]: [error: string, url: string];
  [SignalEvent.REQUEST_TIMEOUT]: [type: SignalRequestType, message?: Record<string, unknown>];
  [SignalEvent.REQUEST_SUCCESS]: [];
}

/** Each push is told under its own name, each answer under the id of its request. */
export type SignalEvents = OwnEvents & {
  [K in ServerPushType]: [message: ServerPushes[K]];
} & Record<`res-@${string}`, [result: AnswerFrame['_result'], message: AnswerFrame['_message']]>;

export interface SignalSpec {
  clientId: string;
  retryConfig: Partial<RetryConfig>;
  /** False: a join that fails ends the channel instead of going to the next gateway. */
  forceWaitGatewayResponse: boolean;
}

/**
 * Keyed by the `error_code` of ON_USER_BANNED: 14 closes the signal with UID_BANNED, while a code
 * that isn't listed, such as 13, leaves the connection as it is.
 */
const BANS: Record<number, DisconnectedReason> = { 14: 'UID_BANNED', 15: 'IP_BANNED', 16: 'CHANNEL_BANNED' };

/**
 * `PendingRequests.settle` turns a refusal into UNEXPECTED_RESPONSE and puts the gateway's own
 * code in `data.code`, so both have to match. Timeouts and aborts never pass.
 */
const isRefusedAs = (error: unknown, code: ServerErrorCode): error is OrvanaRTCError =>
  hasCode(error, ErrorCode.UNEXPECTED_RESPONSE) && error.data?.code === code;

/** The other addresses that a refusing gateway offers, if it does. */
function multiIpOptionOf(error: unknown): MultiIpOption | undefined {
  if (!isRefusedAs(error, ServerErrorCode.ERR_JOIN_BY_MULTI_IP)) return undefined;
  // A refusal may come without an option. The empty default then leaves `gateway_ip` undefined,
  // and the join is handled as an ordinary failure.
  const { uni_lbs_ip, gateway_ip } = (error.data?.option ?? {}) as MultiIpOption;
  return gateway_ip ? { uni_lbs_ip, gateway_ip } : undefined;
}

/**
 * Talks with the gateway: requests and their answers, pushes, uploads. Each time the socket opens
 * it takes the client's seat: with REJOIN as long as media still flows, else with JOIN. What a seat
 * means is the owner's business, who is asked and told through events.
 */
export class GatewaySignal extends SdkEventEmitter<SignalEvents> {
  readonly websocket: ReconnectingWebSocket;
  private readonly requests: PendingRequests;
  private readonly uploads: UploadCache;
  private readonly pingPong: PingPong;
  private _connectionState: SignalState = 'CLOSED';
  /** When the last text frame arrived, by `steadyNow`. */
  private lastMsgTime = steadyNow();
  /**
   * Set by `join` just before the state turns CONNECTED, which is when `init` reads it. A REJOIN
   * doesn't fill it.
   */
  private joinResponse?: JoinAnswer;
  /** Opens the seat again after a drop. */
  private reconnectToken?: string;
  /**
   * Why the join was given up. `init` rejects with it, or with WS_ABORT when the socket ended
   * without such an error.
   */
  private initError?: unknown;
  /**
   * Handed to the owner whenever the socket asks for new URLs; it stays set until the next `init`.
   */
  private multiIpOption?: MultiIpOption;
  /**
   * Read at the moment `setState` emits WS_CLOSED, so it has to be assigned before that call.
   */
  private _disconnectedReason: DisconnectedReason = 'NETWORK_ERROR';
  private _websocketReconnectReason = '';
  private stopWatchingNetwork?: () => void;

  constructor(private readonly spec: SignalSpec) {
    super();
    this.websocket = new ReconnectingWebSocket(`gateway-${spec.clientId}`, spec.retryConfig);
    // `sendFrame` runs inside the promise that `PendingRequests.send` creates, so a throw from the
    // socket rejects that request instead of reaching its caller synchronously.
    this.requests = new PendingRequests((frame) => this.websocket.sendMessage(frame), {
      onAnswer: () => this.emit(SignalEvent.REQUEST_SUCCESS),
      onTimeout: (type, message) => this.emit(SignalEvent.REQUEST_TIMEOUT, type, message),
      // Reached only for the request types listed as vital, such as PUBLISH. A PING or JOIN
      // without an answer merely rejects.
      onDeadLine: () => this.reconnect('retry', DisconnectReason.TIMEOUT),
    });
    this.uploads = new UploadCache(this, `[${spec.clientId}]`);
    this.pingPong = new PingPong(this);
    this.handleWebsocketEvents();
    this.on('ON_NOTIFICATION', this.handleNotification);
    this.on('ON_USER_BANNED', this.handleBan);
  }

  get connectionState(): SignalState {
    return this._connectionState;
  }

  get currentURLIndex(): number {
    return this.websocket.currentURLIndex;
  }

  get url(): string | null {
    return this.websocket.url;
  }

  /** Ms. */
  get rtt(): number {
    return this.pingPong.rtt;
  }

  /** Ms since the gateway was last heard. */
  get silence(): number {
    return steadyNow() - this.lastMsgTime;
  }

  /** Resolves with the gateway's answer to the first JOIN that succeeds. */
  init(urls: string[]): Promise<JoinAnswer> {
    // What an earlier session left must go first: a remaining `reconnectToken` would make the
    // first opening send REJOIN, and an old `initError` would be given as the cause of a new
    // failure.
    this.initError = undefined;
    this.multiIpOption = undefined;
    this.joinResponse = undefined;
    this.reconnectToken = undefined;
    this._disconnectedReason = 'NETWORK_ERROR';
    return new Promise((resolve, reject) => {
      // Whichever ending comes first removes both listeners, so later reconnections and closings
      // don't reach this promise.
      const stop = () => {
        this.off(SignalEvent.WS_CONNECTED, succeed);
        this.off(SignalEvent.WS_CLOSED, fail);
      };
      const succeed = () => {
        stop();
        resolve(this.joinResponse as JoinAnswer);
      };
      const fail = () => {
        stop();
        reject(this.initError ?? new OrvanaRTCError(ErrorCode.WS_ABORT));
      };
      this.on(SignalEvent.WS_CONNECTED, succeed);
      this.on(SignalEvent.WS_CLOSED, fail);
      // Has to come before the socket starts. `setState` ignores an unchanged state, so a failure
      // while still CLOSED would emit no WS_CLOSED and `fail` would not run.
      this.setState('CONNECTING');
      this.websocket.init(urls).catch((error) => {
        stop();
        reject(error);
      });
    });
  }

  /**
   * Settles in any case: with the answer, with the gateway's refusal, after a while without either,
   * or with WS_ABORT as soon as the socket is gone.
   */
  request<Answer = Record<string, unknown>>(type: SignalRequestType, message?: object): Promise<Answer> {
    // A missing message is sent as an empty object. The answer type is only a cast; nothing checks
    // the answer's shape.
    return this.requests.send(type, message as Record<string, unknown>) as Promise<Answer>;
  }

  /** Resolves with what the next such event tells; with `test`, the next one that passes it. */
  waitMessage<K extends keyof SignalEvents>(
    event: K,
    test: (message: SignalEvents[K][0]) => boolean = () => true,
  ): Promise<SignalEvents[K][0]> {
    return new Promise((resolve) => {
      // Stays subscribed until a message passes. There is no timeout and closing doesn't reject,
      // so a caller that can't wait forever needs its own limit.
      const listener = (...args: SignalEvents[K]) => {
        if (!test(args[0])) return;
        this.off(event, listener);
        resolve(args[0]);
      };
      this.on(event, listener);
    });
  }

  /** A frame without an answer. Throws when the socket isn't open. */
  send(type: OneWayType, message: Record<string, unknown>): void {
    // Without an `_id` nothing is registered as pending, so no timeout watches over it.
    this.websocket.sendMessage({ _type: type, _message: message });
  }

  /** Never fails: what can't be sent now follows later. */
  upload(type: OneWayType, message: Record<string, unknown>): void {
    this.uploads.upload(type, message);
  }

  reconnect(mode: ReconnectMode, reason: DisconnectReason): void {
    // Also resets the count of unanswered pings, so that the next socket doesn't inherit it. Pings
    // start again in `onSeated`.
    this.pingPong.stop();
    this.websocket.reconnect(mode, reason);
  }

  close(reason: DisconnectedReason = 'LEAVE'): void {
    this.pingPong.stop();
    this.joinResponse = undefined;
    this.reconnectToken = undefined;
    // Reason and state are set before the socket closes. WS_CLOSED thus goes out with this reason,
    // and when the socket's own CLOSED event leads to `onEnd`, the state is already CLOSED and
    // nothing is told twice.
    this._disconnectedReason = reason;
    this.requests.abort();
    this.setState('CLOSED');
    this.websocket.close();
  }

  private setState(state: SignalState): void {
    // Repeated calls with the same state emit nothing and leave the network listener alone.
    if (state === this._connectionState) return;
    this._connectionState = state;
    // The offline listener lives only as long as the CONNECTED state; dropping the old one first
    // keeps listeners from piling up over reconnections.
    this.stopWatchingNetwork?.();
    this.stopWatchingNetwork =
      state === 'CONNECTED'
        ? onNetwork('offline', () => this.reconnect('retry', DisconnectReason.OFFLINE))
        : undefined;
    // These checks use the argument, not the field, so a listener that changes the state from
    // within doesn't make this call emit a second event.
    if (state === 'CONNECTED') this.emit(SignalEvent.WS_CONNECTED);
    if (state === 'RECONNECTING') this.emit(SignalEvent.WS_RECONNECTING, this._websocketReconnectReason);
    if (state === 'CLOSED') this.emit(SignalEvent.WS_CLOSED, this._disconnectedReason);
  }

  private handleWebsocketEvents(): void {
    const { websocket } = this;
    websocket.on(WebSocketEvent.ON_MESSAGE, ({ data }) => this.onFrame(data));
    websocket.on(WebSocketEvent.CONNECTED, () => void this.takeSeat());
    websocket.on(WebSocketEvent.CLOSED, () => this.onEnd());
    websocket.on(WebSocketEvent.FAILED, () => {
      // Overwrites whatever reason was stored, whereas CLOSED above keeps it.
      this._disconnectedReason = 'NETWORK_ERROR';
      this.onEnd();
    });
    websocket.on(WebSocketEvent.RECONNECTING, (reason) => {
      // Stored first, because `setState` sends it along with WS_RECONNECTING.
      this._websocketReconnectReason = reason;
      this.joinResponse = undefined;
      this.setState(this.connectionState === 'CONNECTED' ? 'RECONNECTING' : 'CONNECTING');
    });
    websocket.on(WebSocketEvent.WILL_RECONNECT, (mode, answer) => {
      // Answers can't arrive on the next socket for requests sent on this one, so their callers
      // get WS_ABORT now instead of waiting for the timeout.
      this.requests.abort();
      answer(this.chooseWay(mode));
    });
    websocket.on(WebSocketEvent.REQUEST_NEW_URLS, (answer, fail) => {
      emitAsPromise(this, SignalEvent.REQUEST_RECOVER, this.multiIpOption).then(answer, fail);
    });
  }

  private onEnd(): void {
    this.pingPong.stop();
    this.requests.abort();
    this.setState('CLOSED');
  }

  /** The seat is worth keeping only as long as media still flows through it. */
  private chooseWay(mode: ReconnectMode): ReconnectMode {
    // Any result other than true counts as media still standing, which favours keeping the seat.
    const isMediaGone = safeEmitAsInvoker(this, SignalEvent.IS_P2P_DISCONNECTED) === true;
    if (mode === 'retry' && !isMediaGone) return 'retry';
    // Without the token the next opening sends JOIN. A 'retry' with no media left becomes
    // 'tryNext', while 'recover' stays 'recover' but loses the seat as well.
    this.reconnectToken = undefined;
    this.emit(SignalEvent.NEED_RENEW_SESSION);
    this.emit(SignalEvent.DISCONNECT_P2P);
    return mode === 'retry' ? 'tryNext' : mode;
  }

  private onFrame(data: string | ArrayBuffer): void {
    // Binary frames return before `lastMsgTime` is set, so they don't shorten `silence`, and
    // neither does text that can't be parsed.
    if (typeof data !== 'string') return this.emit(SignalEvent.ON_BINARY_DATA, data);
    const frame = parseFrame(data);
    if (!frame) return;
    this.lastMsgTime = steadyNow();
    // An `_id` takes precedence over `_type`; a frame with neither is dropped, though it still
    // counts as a sign of life.
    if (Object.hasOwn(frame, '_id')) this.onAnswer(frame as AnswerFrame);
    else if (isPush(frame)) this.tellPush(frame._type, frame._message);
  }

  private onAnswer(frame: AnswerFrame): void {
    this.requests.settle(frame);
    // Emitted even if the request is no longer pending, for instance when its answer comes after
    // the timeout; `settle` ignores such a frame.
    this.emit(`res-@${frame._id}`, frame._result, frame._message);
  }

  private readonly handleBan = ({ error_code }: { error_code: number }): void => {
    const ban = BANS[error_code];
    if (ban) this.close(ban);
  };

  private readonly handleNotification = (message: { code: number }): void => {
    const tag = `[${this.spec.clientId}]`;
    logger.debug(`${tag} receive notification: `, message);
    // The action picks the way: 'success' does nothing, 'failed' is only logged, 'quit' closes for
    // good, and any other action is itself used as the reconnect mode.
    const { action, desc } = getGatewayErrorInfo(message.code);
    if (action === 'success') return;
    if (action === 'failed') logger.error(`${tag} ignore error: `, desc);
    else if (action === 'quit')
      this.close(desc === 'ERR_REPEAT_JOIN_CHANNEL' ? 'UID_BANNED' : 'SERVER_ERROR');
    else this.reconnect(action, DisconnectReason.SERVER_ERROR);
  };

  /** The outcome counts only for the socket on which it was asked. */
  private async takeSeat(): Promise<void> {
    const { connectionID } = this.websocket;
    // Guards each step after an await: once a newer socket has its own ID, a late answer or error
    // from the old one must neither mark the seat as taken nor trigger another reconnect.
    const isCurrent = () => connectionID === this.websocket.connectionID;
    // Read before the await, since the token may be cleared or replaced while the request is under
    // way.
    const isReturn = this.reconnectToken !== undefined;
    try {
      await (isReturn ? this.rejoin(isCurrent) : this.join(isCurrent));
    } catch (error) {
      if (!isCurrent()) return;
      if (isReturn) {
        logger.warning(`[${this.spec.clientId}] rejoin failed`, errorText(error));
        // 'tryNext' makes `chooseWay` drop the token, so a failed REJOIN is followed by a JOIN
        // rather than by the same REJOIN again.
        this.reconnect('tryNext', DisconnectReason.SERVER_ERROR);
      } else this.onJoinFailure(error);
    }
  }

  private onJoinFailure(error: unknown): void {
    const tag = `[${this.spec.clientId}]`;
    const { code, message } = error as Partial<OrvanaRTCError>;
    this.emit(SignalEvent.REPORT_JOIN_GATEWAY, code === 'TIMEOUT' ? code : (message ?? ''), this.url ?? '');
    // This refusal and the multi-address one below are handled before `forceWaitGatewayResponse`
    // is looked at, so they reconnect in either setting. A promise from `init` stays pending
    // meanwhile.
    if (isRefusedAs(error, ServerErrorCode.ERR_NO_AUTHORIZED)) {
      logger.warning(`${tag} reconnect no authorized, recover`);
      return this.reconnect('recover', DisconnectReason.SERVER_ERROR);
    }
    const option = multiIpOptionOf(error);
    if (option) {
      // Must be stored before reconnecting, as the request for new URLs passes it to the owner.
      this.multiIpOption = option;
      return this.reconnect('recover', DisconnectReason.MULTI_IP);
    }
    logger.error(`${tag} join gateway request failed`, errorText(error));
    if (this.spec.forceWaitGatewayResponse) return this.reconnect('tryNext', DisconnectReason.SERVER_ERROR);
    // Set before `close`, whose WS_CLOSED event makes `init` reject with this error.
    this.initError = error;
    this.close();
  }

  private async join(isCurrent: () => boolean): Promise<void> {
    const message = emitAsInvoker(this, SignalEvent.REQUEST_JOIN_INFO);
    const answer = await this.request<JoinAnswer | undefined>('JOIN', message);
    if (!isCurrent()) return;
    // A success without content counts as a failed join, since there would be neither a uid nor a
    // token to go on with.
    if (!answer) throw new OrvanaRTCError(ErrorCode.TIMEOUT, 'the gateway gave no seat');
    // Both fields must be in place before `onSeated`: its WS_CONNECTED event makes `init` resolve
    // with `joinResponse`.
    this.joinResponse = answer;
    this.reconnectToken = answer.rejoin_token;
    this.onSeated();
  }

  private async rejoin(isCurrent: () => boolean): Promise<void> {
    const message = emitAsInvoker(this, SignalEvent.REQUEST_REJOIN_INFO);
    // The token comes last, so it wins over a `token` that the owner's message might hold.
    const request = { ...message, token: this.reconnectToken };
    const answer = await this.request<{ peers?: PeerState[] } | undefined>('REJOIN', request);
    if (!isCurrent()) return;
    if (!answer) throw new OrvanaRTCError(ErrorCode.TIMEOUT, 'the gateway gave no seat');
    // CONNECTED is told before the peers' states are replayed, so listeners get those pushes with
    // the seat already standing. An answer without peers replays nothing.
    this.onSeated();
    // As if the gateway had pushed it all.
    for (const [type, message] of (answer.peers ?? []).flatMap(pushesOf)) this.tellPush(type, message);
  }

  private onSeated(): void {
    this.setState('CONNECTED');
    this.pingPong.start();
  }

  /** A push's record is of the form that belongs to its type: so the gateway promises. */
  private tellPush(type: ServerPushType, message: object): void {
    this.emit(type, message as never);
  }
}

interface PushFrame {
  _type: ServerPushType;
  _message: object;
}

/**
 * Checks only that `_type` exists, not that its value is a known push type; an unknown one is
 * emitted under its name all the same.
 */
const isPush = (frame: object): frame is PushFrame => Object.hasOwn(frame, '_type');

function parseFrame(text: string): object | undefined {
  try {
    const frame: unknown = JSON.parse(text);
    // JSON such as 5 or null parses without error but is no frame. An array gets through here and
    // is then dropped in `onFrame`, having neither `_id` nor `_type`.
    return typeof frame === 'object' && frame ? frame : undefined;
  } catch {
    return undefined;
  }
}
