import { steadyNow } from '../../../../base/steady-now';
import { webSocketClass } from '../../../../base/web-socket';
import type {
  BoardClientMessage,
  BoardFrame,
  BoardServiceMessage,
  BoardSlice,
  Json,
} from '../../../../wire/board';
import type { GeneratedAction } from '../model-image';
import { Delayer } from '../timing';

export type Hello = Extract<BoardClientMessage, { t: 'hello' }>;
export type Welcome = Extract<BoardServiceMessage, { t: 'welcome' }>;
export type Written = Extract<BoardServiceMessage, { t: 'written' }>;

export interface ConnectionListeners {
  onFrame(frame: BoardFrame): void;
  onScopeSlices(slices: readonly Json[]): void;
  onWritten(answer: Written): void;
  onSnapshotWanted(f: number): void;
  onSlice(slice: BoardSlice): void;
  onKick(reason: string): void;
  /** The line is lost, or the service doesn't want this client back: then it is a `Dismissal`. */
  onEnd(error: Error): void;
}

/** The service has refused this client: the same hello would be refused again. */
export class Dismissal extends Error {}

const OPENING_MS = 10_000;
/** With "welcome" comes the whole board: many megabytes on a slow line. */
const WELCOME_MS = 60_000;
/** The service pings every 10 s. */
const SILENCE_MS = 25_000;
/** Whoever leaves doesn't wait longer for the other end. */
const CLOSING_MS = 2_000;
const LEAVING = 1000;
/** No "leaving on purpose": the service keeps the session for the next connection. */
const LINE_LOST = 4000;

/** One websocket of a room. */
export class WebSocketConnection {
  /** Ms from opening the socket to "welcome". */
  connectingDuration = 0;
  isOver = false;
  private closed: Promise<void> | undefined;
  private readonly begunAt = steadyNow();
  private readonly silence = new Delayer(() => this.end(new Error('the whiteboard service is silent')));
  private greeting: PromiseWithResolvers<Welcome> | null;

  private constructor(
    private readonly socket: WebSocket,
    readonly uuid: string,
    hello: Hello,
    private readonly listeners: ConnectionListeners,
  ) {
    this.greeting = withResolvers();
    this.silence.refreshAndInvokeAfterInterval(OPENING_MS);
    socket.onopen = () => {
      this.silence.refreshAndInvokeAfterInterval(WELCOME_MS);
      socket.send(JSON.stringify(hello));
    };
    socket.onmessage = ({ data }) => this.receive(JSON.parse(data as string) as BoardServiceMessage);
    socket.onerror = () => this.end(new Error('the whiteboard service cannot be reached'));
    socket.onclose = ({ code }) => this.end(new Error(`the whiteboard connection closed with ${code}`));
  }

  /** Rejects with a `Dismissal` when trying again makes no sense. */
  static async open(
    address: string,
    uuid: string,
    hello: Hello,
    listeners: ConnectionListeners,
  ): Promise<{ connection: WebSocketConnection; welcome: Welcome }> {
    const Socket = await webSocketClass();
    const socket = new Socket(`${address}/v5/rooms/${encodeURIComponent(uuid)}/socket`);
    const connection = new WebSocketConnection(socket, uuid, hello, listeners);
    return { connection, welcome: await connection.greeting!.promise };
  }

  /** Throws when the socket can't take it. */
  sendActionFrame({ kind, c, name, text }: GeneratedAction): void {
    const head = JSON.stringify(kind === 'act' ? { t: kind, c, m: name } : { t: kind, c, n: name });
    this.send(`${head.slice(0, -1)},"p":${text}}`);
  }

  sendSnapshot(f: number, text: string): void {
    this.send(`{"t":"snap","f":${f},"d":${text}}`);
  }

  askForWriting(q: number, on: boolean, device: string): void {
    this.send(JSON.stringify({ t: 'write', q, on, device } satisfies BoardClientMessage));
  }

  /** Leaves the room; resolves when the socket has closed. */
  disconnect(): Promise<void> {
    this.isOver = true;
    this.silence.cancel();
    this.closed ??= this.close();
    return this.closed;
  }

  /** Drops the line without a word to anybody. */
  abandon(): void {
    this.isOver = true;
    this.silence.cancel();
    const { socket } = this;
    socket.onopen = socket.onmessage = socket.onclose = null;
    // Node's sockets throw an error that nobody hears.
    socket.onerror = () => {};
    socket.close(LINE_LOST);
  }

  private close(): Promise<void> {
    const { socket } = this;
    if (socket.readyState === socket.CLOSED) return Promise.resolve();
    return new Promise((resolve) => {
      const timer = new Delayer(resolve);
      timer.refreshAndInvokeAfterInterval(CLOSING_MS);
      socket.onmessage = null;
      socket.onerror = () => {};
      socket.onclose = () => {
        timer.cancel();
        resolve();
      };
      socket.close(LEAVING);
    });
  }

  private send(text: string): void {
    if (this.socket.readyState !== this.socket.OPEN) throw new Error('the whiteboard is not connected');
    this.socket.send(text);
  }

  private receive(message: BoardServiceMessage): void {
    if (message.t === 'welcome') this.welcome(message);
    this.silence.refreshAndInvokeAfterInterval(SILENCE_MS);
    if (message.t === 'f') this.listeners.onFrame(message);
    else if (message.t === 'ping') this.send(JSON.stringify({ t: 'pong', i: message.i }));
    else if (message.t === 'scopes') this.listeners.onScopeSlices(message.slices);
    else if (message.t === 'written') this.listeners.onWritten(message);
    else if (message.t === 'snap?') this.listeners.onSnapshotWanted(message.f);
    else if (message.t === 'slice') this.listeners.onSlice(message.slice);
    else if (message.t === 'bye') this.end(new Dismissal(message.reason));
    else if (message.t === 'kick') {
      this.abandon();
      this.listeners.onKick(message.reason);
      // Whoever is removed may not have got in yet.
      this.greeting?.reject(new Dismissal(message.reason));
    }
  }

  private welcome(welcome: Welcome): void {
    this.connectingDuration = steadyNow() - this.begunAt;
    this.greeting?.resolve(welcome);
    this.greeting = null;
  }

  private end(error: Error): void {
    this.abandon();
    if (this.greeting) this.greeting.reject(error);
    else this.listeners.onEnd(error);
  }
}

interface PromiseWithResolvers<T> {
  promise: Promise<T>;
  resolve(value: T): void;
  reject(error: Error): void;
}

function withResolvers<T>(): PromiseWithResolvers<T> {
  let resolvers: Omit<PromiseWithResolvers<T>, 'promise'>;
  const promise = new Promise<T>((resolve, reject) => (resolvers = { resolve, reject }));
  return { promise, ...resolvers! };
}
