import {
  DEFAULT_RETRY_CONFIG,
  emitAsPromise,
  ErrorCode,
  errorText,
  logger,
  OrvanaRTCError,
  safeEmitAsInvoker,
  SdkEventEmitter,
  SdkParameters,
  type Question,
  type RetryConfig,
} from '../../foundation';
import { onNetwork } from './page-network';

/** Ms. A gateway that lets a handshake wait this long is as good as gone. */
const OPEN_TIMEOUT = 5000;
/** Ms that a socket stays open for its last frames. */
const LINGER = 500;
/** Close code of a reconnection that this side wants. */
const OWN_WISH = 9999;

/** The same URL again, the next one of the list, or a new list. */
export type ReconnectMode = 'retry' | 'tryNext' | 'recover';
type SocketState = 'closed' | 'connecting' | 'connected' | 'reconnecting' | 'failed';

/** Those that tell of a new state are named as that state. */
export const WebSocketEvent = {
  ON_MESSAGE: 'message',
  CONNECTED: 'connected',
  RECONNECTING: 'reconnecting',
  CLOSED: 'closed',
  FAILED: 'failed',
  WILL_RECONNECT: 'willReconnect',
  REQUEST_NEW_URLS: 'requestNewUrls',
} as const;

interface WebSocketEvents {
  [WebSocketEvent.ON_MESSAGE]: [event: MessageEvent<string | ArrayBuffer>];
  [WebSocketEvent.CONNECTED]: [];
  [WebSocketEvent.RECONNECTING]: [reason: string];
  [WebSocketEvent.CLOSED]: [];
  [WebSocketEvent.FAILED]: [];
  /** The owner may choose another way than the one offered. */
  [WebSocketEvent.WILL_RECONNECT]: Question<[mode: ReconnectMode], ReconnectMode>;
  [WebSocketEvent.REQUEST_NEW_URLS]: Question<[], string[]>;
}

/**
 * Keeps one websocket open to one of several URLs.
 *
 *     closed --init--> connecting --open--> connected --drop--> reconnecting --open--> connected
 *
 * `close` leads back to "closed" from everywhere, as does a drop when no attempt is left. "failed":
 * the attempts ran out while there was no URL to open.
 */
export class ReconnectingWebSocket extends SdkEventEmitter<WebSocketEvents> {
  currentURLIndex = 0;
  /** Raised by every opening and every close: a reconnection that waited across one is outdated. */
  connectionID = 0;
  reconnectMode: ReconnectMode = 'tryNext';
  /** Attempts since the last socket that opened. */
  reconnectCount = 0;
  private reconnectReason = '';
  private lastCloseCode?: number;
  private urls: string[] = [];
  private websocket?: WebSocket;
  private _state: SocketState = 'closed';
  private readonly retryConfig: RetryConfig;
  /** Ends the wait for the next attempt, or the wait for the current one to open. */
  private endWait = (): void => {};

  constructor(
    readonly name: string,
    retryConfig: Partial<RetryConfig>,
  ) {
    super();
    this.retryConfig = { ...DEFAULT_RETRY_CONFIG, ...retryConfig };
  }

  get url(): string | null {
    return this.websocket?.url ?? null;
  }

  get state(): SocketState {
    return this._state;
  }

  /** Resolves with the first socket that opens. */
  init(urls: string[]): Promise<void> {
    this.urls = urls;
    this.setState('connecting');
    return new Promise((resolve, reject) => {
      const settle = (outcome: () => void) => () => {
        this.off(WebSocketEvent.CONNECTED, succeed);
        this.off(WebSocketEvent.CLOSED, fail);
        this.off(WebSocketEvent.FAILED, fail);
        outcome();
      };
      const succeed = settle(resolve);
      const fail = settle(() => reject(this.endError));
      this.on(WebSocketEvent.CONNECTED, succeed);
      this.on(WebSocketEvent.CLOSED, fail);
      this.on(WebSocketEvent.FAILED, fail);
      try {
        this.open(urls[this.currentURLIndex]);
      } catch (error) {
        settle(() => reject(error))();
      }
    });
  }

  /** For those who waited for a socket when the state became "closed" or "failed". */
  get endError(): OrvanaRTCError {
    const message = this.state === 'failed' ? `websocket reconnect failed: ${this.lastCloseCode}` : undefined;
    return new OrvanaRTCError(ErrorCode.WS_DISCONNECT, message);
  }

  /** `delayed` lets frames that were just sent go out first. */
  close(failed = false, delayed = false): void {
    this.connectionID++;
    this.currentURLIndex = 0;
    this.reconnectCount = 0;
    this.endWait();
    const socket = this.detach();
    this.websocket = undefined;
    if (delayed) setTimeout(() => socket?.close(), LINGER);
    else socket?.close();
    this.setState(failed ? 'failed' : 'closed');
  }

  /** Gives the current socket up for a new one. */
  reconnect(mode?: ReconnectMode, reason = ''): void {
    if (!this.websocket) return logger.warning(`[${this.name}] can not reconnect, no websocket`);
    if (mode) this.reconnectMode = mode;
    logger.debug(`[${this.name}] reconnect is triggered initiative`);
    this.detach()?.close();
    void this.onClosed(OWN_WISH, reason);
  }

  sendMessage(record: object): void {
    if (this.websocket?.readyState !== WebSocket.OPEN)
      throw new OrvanaRTCError(ErrorCode.WS_ABORT, 'websocket is not ready');
    try {
      this.websocket.send(JSON.stringify(record));
    } catch (error) {
      throw new OrvanaRTCError(ErrorCode.WS_ERR, `send websocket message error${errorText(error)}`);
    }
  }

  private setState(state: SocketState): void {
    if (state === this._state) return;
    this._state = state;
    if (state === 'reconnecting') this.emit(WebSocketEvent.RECONNECTING, this.reconnectReason);
    else if (state !== 'connecting') this.emit(state);
  }

  /** The socket without handlers: it never reports back. */
  private detach(): WebSocket | undefined {
    const { websocket } = this;
    if (websocket) websocket.onopen = websocket.onclose = websocket.onmessage = null;
    return websocket;
  }

  private open(listed: string | undefined): void {
    this.endWait();
    this.detach()?.close();
    const isGateway = this.name.startsWith('gateway');
    const url = (isGateway && SdkParameters.GATEWAY_WSS_ADDRESS) || listed;
    logger.debug(`[${this.name}] start connect, url: ${url}`);
    const socket = this.create(url);
    this.websocket = socket;
    this.connectionID++;
    const timer = setTimeout(() => socket.close(), OPEN_TIMEOUT);
    this.endWait = () => clearTimeout(timer);
    socket.onopen = () => this.onOpen();
    socket.onmessage = (event: MessageEvent<string | ArrayBuffer>) =>
      this.emit(WebSocketEvent.ON_MESSAGE, event);
    socket.onclose = ({ code, reason }) => void this.onClosed(code, reason);
  }

  private create(url = ''): WebSocket {
    try {
      const socket = new WebSocket(url);
      socket.binaryType = 'arraybuffer';
      return socket;
    } catch (failure) {
      const error = new OrvanaRTCError(
        ErrorCode.WS_ERR,
        `init websocket failed! Error: ${errorText(failure)}`,
      );
      logger.error(`[${this.name}]`, errorText(error));
      throw error;
    }
  }

  private onOpen(): void {
    logger.debug(`[${this.name}] websocket opened:`, this.url);
    this.endWait();
    this.reconnectMode = 'retry';
    this.reconnectCount = 0;
    this.setState('connected');
  }

  private async onClosed(code: number, reason: string): Promise<void> {
    const { name, reconnectMode } = this;
    logger.debug(
      `[${name}] websocket close ${this.url}, code: ${code}, reason: ${reason}, current mode: ${reconnectMode}`,
    );
    this.lastCloseCode = code;
    this.endWait();
    if (!this.hasAttempts) return this.close();
    // Should another reconnection be waiting, this one takes its place.
    const id = ++this.connectionID;
    if (this.state === 'connected') {
      this.reconnectReason = reason;
      this.setState('reconnecting');
    }
    const answer = safeEmitAsInvoker(this, WebSocketEvent.WILL_RECONNECT, reconnectMode);
    // A listener has closed the socket.
    if (id === this.connectionID) await this.reconnectWithAction(answer ?? reconnectMode);
  }

  private get hasAttempts(): boolean {
    return this.reconnectCount < this.retryConfig.maxRetryCount;
  }

  /** Waits and opens the next socket. Its own close goes on from there. */
  private async reconnectWithAction(wanted: ReconnectMode): Promise<void> {
    let mode = wanted;
    const id = this.connectionID;
    const isOutdated = () => id !== this.connectionID;
    while (this.hasAttempts) {
      await this.backOff(mode);
      if (isOutdated()) break;
      this.reconnectCount++;
      if (mode === 'tryNext' && !this.goToNextUrl()) {
        mode = 'recover';
        continue;
      }
      try {
        if (mode === 'recover') await this.renewUrls(isOutdated);
        if (isOutdated()) break;
        return this.open(this.urls[this.currentURLIndex]);
      } catch (error) {
        logger.error(`[${this.name}] reconnect failed`, errorText(error));
        if (isOutdated()) break;
      }
    }
    if (isOutdated()) logger.debug(`[${id}] ws is closed, no need to reconnect`);
    else this.close(true);
  }

  private goToNextUrl(): boolean {
    const at = ++this.currentURLIndex;
    if (at >= this.urls.length) return false;
    logger.debug(`[${this.name}] websocket url length: ${this.urls.length} current index: ${at}`);
    return true;
  }

  private async renewUrls(isOutdated: () => boolean): Promise<void> {
    logger.debug(`[${this.name}] request new urls`);
    const urls = await emitAsPromise(this, WebSocketEvent.REQUEST_NEW_URLS);
    if (isOutdated()) return;
    this.urls = urls;
    this.currentURLIndex = 0;
  }

  /** Each wait is longer than the one before. Coming back online cuts it short. */
  private backOff(mode: ReconnectMode): Promise<void> {
    const { timeout, timeoutFactor, maxRetryTimeout } = this.retryConfig;
    const wait = Math.min(maxRetryTimeout, timeout * timeoutFactor ** this.reconnectCount);
    logger.debug(`[${this.name}] wait ${wait}ms to reconnect websocket, mode: ${mode}`);
    return new Promise((resolve) => {
      const end = () => {
        clearTimeout(timer);
        stopListening();
        resolve();
      };
      const timer = setTimeout(end, wait);
      const stopListening = onNetwork('online', end);
      this.endWait = end;
    });
  }
}
