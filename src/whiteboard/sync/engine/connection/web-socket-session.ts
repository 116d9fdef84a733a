import { steadyNow } from '../../../../base/steady-now';
import type { BoardFrame, BoardSlice, Json } from '../../../../wire/board';
import type { LogWriter } from '../../../primitives';
import type { SnapshotFrame } from '../model-image';
import type { Library, LibraryNode } from '../library';
import { isLoadable } from '../snapshot';
import { Delayer } from '../timing';
import type { NetState } from './net-state';
import {
  Dismissal,
  WebSocketConnection,
  type ConnectionListeners,
  type Hello,
  type Welcome,
  type Written,
} from './web-socket-connection';

export interface ReconnectionOptions {
  /** Wait before the second attempt, ms; it doubles with each further one. */
  firstDelay?: number;
  maxDelay?: number;
  /** A first connection that takes longer is given up, ms. A lost one is tried again for ever. */
  giveUpAfter?: number;
}

const DEFAULTS: Required<ReconnectionOptions> = { firstDelay: 500, maxDelay: 8_000, giveUpAfter: 30_000 };

/** A connection that lived shorter counts as one more failed attempt. */
const STABLE_MS = 10_000;

/** What every connection of the room begins with. */
export interface Connected {
  connection: WebSocketConnection;
  snapshot: SnapshotFrame;
  actionFrames: BoardFrame[];
  /** The service's time when it sent them, ms. */
  now: number;
  /** Attempts that failed before it. */
  retryCount: number;
}

interface WebSocketSessionCallbacks {
  onReceivedActionFrame(frame: BoardFrame): void;
  onReceivedScopeSlices(slices: readonly Json[]): void;
  onWritten(answer: Written): void;
  onSnapshotWanted(f: number): void;
  onBeginReconnect(error: Error): void;
  onReconnected(connected: Connected): void;
  onSliceUpdate(slice: BoardSlice): void;
  onSessionUpdate(session: string): void;
  onDisconnectedByServer(error: Error): void;
  onKickWithReason(reason: string): void;
}

export interface WebSocketSessionOptions {
  logger: Pick<LogWriter, 'info' | 'warn'>;
  /** Addresses of the region's sockets, to be tried in turn. */
  addresses: readonly string[];
  uuid: string;
  roomToken: string;
  userPayload: unknown;
  clientVersion: string;
  libraryNode: LibraryNode;
  library: Library;
  netState: NetState;
  reconnectionOptions?: ReconnectionOptions;
  callbacks: WebSocketSessionCallbacks;
}

/** A room's link to the service over all its connections. */
export class WebSocketSession {
  connection: WebSocketConnection | null = null;
  session: string | undefined;
  slice: BoardSlice | undefined;
  private readonly policy: Required<ReconnectionOptions>;
  private isDisposed = false;
  private failures = 0;
  private connectedAt = 0;
  /** Frame of a snapshot that didn't load. */
  private passOver: number | undefined;
  /** Ends the wait before the next attempt. */
  private hurry = () => {};
  private readonly stopListening: () => void;

  private constructor(private readonly options: WebSocketSessionOptions) {
    this.policy = { ...DEFAULTS, ...options.reconnectionOptions };
    this.stopListening = options.netState.onOnline(() => this.hurry());
  }

  static async connect(
    options: WebSocketSessionOptions,
    signal?: AbortSignal,
  ): Promise<Connected & { session: WebSocketSession }> {
    const session = new WebSocketSession(options);
    const hurry = () => session.hurry();
    signal?.addEventListener('abort', hurry);
    try {
      const deadline = steadyNow() + session.policy.giveUpAfter;
      return { ...(await session.connectAgain(deadline, signal)), session };
    } catch (error) {
      session.dispose();
      throw error;
    } finally {
      signal?.removeEventListener('abort', hurry);
    }
  }

  get libraryNode(): LibraryNode {
    return this.options.libraryNode;
  }

  /** Drops the connection and makes a new one; the service keeps the session meanwhile. */
  reconnectWithError(error: Error): void {
    if (this.isDisposed || !this.connection) return;
    this.connection.abandon();
    this.lose(error);
  }

  /** Leaves the room. */
  async disconnect(): Promise<void> {
    this.dispose();
    await this.connection?.disconnect();
  }

  /** For good, and without further callbacks. The service forgets this client at once. */
  dispose(): void {
    this.isDisposed = true;
    this.stopListening();
    this.hurry();
    void this.connection?.disconnect();
  }

  private get listeners(): ConnectionListeners {
    const { callbacks } = this.options;
    return {
      onFrame: callbacks.onReceivedActionFrame,
      onScopeSlices: callbacks.onReceivedScopeSlices,
      onWritten: callbacks.onWritten,
      onSnapshotWanted: callbacks.onSnapshotWanted,
      onSlice: (slice) => this.updateSlice(slice),
      onKick: callbacks.onKickWithReason,
      onEnd: (error) => {
        if (error instanceof Dismissal) callbacks.onDisconnectedByServer(error);
        else if (this.connection) this.lose(error);
      },
    };
  }

  private lose(error: Error): void {
    this.connection = null;
    if (steadyNow() - this.connectedAt > STABLE_MS) this.failures = 0;
    this.options.callbacks.onBeginReconnect(error);
    this.connectAgain(Infinity).then(
      (connected) => {
        if (!this.isDisposed) this.options.callbacks.onReconnected(connected);
      },
      (reason: Error) => {
        if (!this.isDisposed) this.options.callbacks.onDisconnectedByServer(reason);
      },
    );
  }

  private async connectAgain(deadline: number, signal?: AbortSignal): Promise<Connected> {
    for (let retryCount = 0; ; retryCount++) {
      if (this.failures && !signal?.aborted) await this.wait();
      if (retryCount) signal?.throwIfAborted();
      if (this.isDisposed) throw new Error('the whiteboard connection was given up');
      // Until it has proved stable, a connection is a failure: a board that fails again and again
      // must not load the service.
      this.failures++;
      try {
        return { ...(await this.open(retryCount)), retryCount };
      } catch (error) {
        if (error instanceof Dismissal || steadyNow() > deadline) throw error;
        this.options.logger.warn('connect to whiteboard again:', (error as Error).message);
      }
    }
  }

  private async open(attempt: number): Promise<Omit<Connected, 'retryCount'>> {
    const { addresses, uuid } = this.options;
    const address = addresses[attempt % addresses.length]!;
    const opened = await WebSocketConnection.open(address, uuid, this.hello(), this.listeners);
    const { connection, welcome } = opened;
    if (connection.isOver) throw new Error('the whiteboard connection broke off');
    if (welcome.snap && !isLoadable(welcome.snap.d, this.options.library.root)) {
      this.passOver = welcome.snap.f;
      connection.abandon();
      throw new Error("the whiteboard's snapshot doesn't load");
    }
    this.connection = connection;
    if (this.isDisposed) this.dispose();
    this.connectedAt = steadyNow();
    this.greet(welcome);
    return { connection, snapshot: welcome, actionFrames: welcome.frames, now: welcome.now };
  }

  private hello(): Hello {
    const { roomToken: token, clientVersion: client, library, userPayload } = this.options;
    return {
      t: 'hello',
      v: 1,
      token,
      session: this.session ?? null,
      client,
      schema: library.descriptor.formatHash,
      payload: (userPayload ?? null) as Json,
      passOver: this.passOver,
    };
  }

  private greet({ session, slice }: Welcome): void {
    if (session !== this.session) {
      this.session = session;
      this.options.callbacks.onSessionUpdate(session);
    }
    this.updateSlice(slice);
  }

  private updateSlice(slice: BoardSlice): void {
    if (slice.uuid === this.slice?.uuid) return;
    this.slice = slice;
    this.options.callbacks.onSliceUpdate(slice);
  }

  private wait(): Promise<void> {
    const { firstDelay, maxDelay } = this.policy;
    const delay = Math.min(maxDelay, firstDelay * 2 ** (this.failures - 1));
    return new Promise((resolve) => {
      // A class that loses its service together doesn't come back in one moment.
      const timer = new Delayer(resolve);
      timer.refreshAndInvokeAfterInterval(delay * (0.75 + Math.random() / 2));
      this.hurry = () => {
        timer.cancel();
        resolve();
      };
    });
  }
}
