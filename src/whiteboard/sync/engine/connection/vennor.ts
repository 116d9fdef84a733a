/*
 * Runs a live room by joining a `WebSocketSession`, which outlives single connections, to a
 * `VennorSession`, which holds the board for one connection. Frames come in through the socket's
 * callbacks, pass the clock and go to the current board; local actions go out through that board's
 * own connection. When the line is lost, the board is destroyed but kept as `originalSession`,
 * from which the next one is built. `VennorAuthorState` handles the right to write across these
 * changes. Whatever ends the room passes through `end`.
 */
import { steadyNow } from '../../../../base/steady-now';
import type { BoardFrame, Json } from '../../../../wire/board';
import { EventPhase } from '../context';
import { asError } from '../errors';
import { getEventWithDescription } from '../event-description';
import type { GeneratedAction, ImagePhase } from '../model-image';
import { getLibraryWithClass, type LibraryNode } from '../library';
import { FramePicker } from '../playout/frame-picker';
import { VennorSession, type VennorSessionCallbacks } from '../playout/vennor-session';
import type { Synced } from '../synced';
import { AnimationFrameTicker, Delayer } from '../timing';
import { wrapCallbacks } from '../toolkit/index';
import { VennorAuthorState } from './author-state';
import { ServiceClock } from '../../../../base/service-clock';
import {
  VennorPhase,
  type ConnectionStatistics,
  type Slice,
  type VennorConnectOptions,
  type VennorOptions,
} from './vennor-options';
import { WebSocketSession, type Connected, type WebSocketSessionOptions } from './web-socket-session';

/** Without frames for this long, the interval between them is reported as 0, ms. */
const RECEIVED_INTERVAL_RESET_MS = 700;

/**
 * One live room's link to the whiteboard service.
 *
 *     Ready ─ connect ─▶ Connecting ─▶ Connected ◀─▶ Reconnecting
 *                            │             │ disconnect  │
 *                            ▼             ▼             ▼
 *                       Disconnected ◀─ Disconnecting, a kick, a refusal
 *
 * A line lost while connecting leaves the phase as it is; `connect` waits for the next one.
 */
export class VennorImplement {
  readonly modifiable = true;
  private currentPhase = VennorPhase.Ready;
  /**
   * Kept here as well as in the session, so that a board built after a reconnection starts with
   * the same delay.
   */
  private delay = 0;
  private readonly clock = new ServiceClock();
  /** Frames that came before there was a session for them. */
  private waitingFrames: FramePicker[] = [];
  /** To be asserted again after each reconnection. */
  private switchWritable = false;
  private settingWritablePayload = '';
  /** A writable assertion that began before a newer reconnection doesn't end it. */
  private switchWritableTaskId = 0;
  /**
   * Kept apart from the phase, because a line lost during `connect` leaves the phase at
   * `Connecting`.
   */
  private isReconnecting = false;
  private beginReconnectAt = 0;
  private socketSession: WebSocketSession | null = null;
  private vennorSession: VennorSession | null = null;
  /** Destroyed, but its objects and waiting actions carry over. */
  private originalSession: VennorSession | undefined;
  /**
   * The reason the service gave for ending the room during `connect`; it takes precedence over the
   * error that `connect` itself ran into.
   */
  private errorWhenConnecting: Error | null = null;
  /**
   * Set just while `connect` waits for a new line; null lets the wait succeed, an error makes it
   * fail.
   */
  private endWaitingForReconnection: ((error: Error | null) => void) | null = null;
  private readonly authorState: VennorAuthorState;
  private readonly intervalResetter: Delayer;
  private readonly modifiedTicker: AnimationFrameTicker;
  private readonly options: VennorOptions;

  constructor(options: VennorOptions) {
    // A callback that throws is logged under its name and doesn't disturb the room's own steps.
    const callbacks = wrapCallbacks(options.callbacks, (name, error) =>
      options.logger.error(name, 'failed:', error),
    );
    this.options = { ...options, callbacks };
    // The number assigned during `connect` isn't announced; the owner reads it from `selfUserId`
    // once connected.
    this.authorState = new VennorAuthorState((id) => {
      if (this.isUsable) callbacks.onSelfUserIdUpdate?.(id);
    });
    this.intervalResetter = new Delayer(() => callbacks.onFrameReceivedInterval?.(0));
    this.modifiedTicker = new AnimationFrameTicker(() => callbacks.onModified?.());
  }

  get phase(): VennorPhase {
    return this.currentPhase;
  }

  get timeDelay(): number {
    return this.delay;
  }

  set timeDelay(ms: number) {
    this.delay = ms;
    this.vennorSession?.updateTimeDelay(ms);
  }

  /** The service's time now. */
  get calibrationTimestamp(): number {
    return this.clock.now;
  }

  get session(): string | undefined {
    return this.socketSession?.session;
  }

  get slice(): Slice | undefined {
    return this.socketSession?.slice;
  }

  get selfUserId(): number | undefined {
    return this.authorState.selfUserId;
  }

  /**
   * Turns false as soon as writing is given back, without waiting for the service's answer.
   */
  get isWritable(): boolean {
    return this.selfUserId !== undefined;
  }

  get imagePhase(): ImagePhase {
    return this.shownSession('image phase').imagePhase;
  }

  /** The model's root. While the room reconnects, that of the lost connection can still be read. */
  get trigger(): Synced {
    return this.shownSession('trigger object').trigger;
  }

  async connect(
    options: VennorConnectOptions,
  ): Promise<{ libraryNode: LibraryNode; statistics: ConnectionStatistics }> {
    const begunAt = steadyNow();
    // Checked outside the `try`, so a second call rejects without ending the room that the first
    // one opened.
    if (this.phase !== VennorPhase.Ready)
      throw new Error(`can't connect when Vennor's phase is ${this.phase}`);
    this.setPhase(VennorPhase.Connecting);
    try {
      const { retryCount, connection, session } = await this.openSession(options);
      if (options.isWritable) {
        await this.authorState.setWritable(true, options.connectedPayload);
        // Set after the answer. If the line breaks before it, the author state sends the pending
        // request again by itself, and `endReconnect` need not add another.
        this.switchWritable = true;
      }
      await this.waitForReconnection();
      // A reader waits for no writing answer that could reject, so a room that ended meanwhile is
      // noticed here.
      this.assertConnecting();
      this.setPhase(VennorPhase.Connected);
      const buildWebSocketDuration = connection.connectingDuration;
      const buildVennorDuration = steadyNow() - begunAt;
      return {
        libraryNode: session.libraryNode,
        statistics: { retryCount, buildWebSocketDuration, buildVennorDuration },
      };
    } catch (error) {
      this.waitingFrames = [];
      this.end();
      throw this.errorWhenConnecting ?? error;
    }
  }

  async disconnect(): Promise<void> {
    this.isReconnecting = false;
    // There is no working line to say goodbye on, so the room ends at once.
    if (this.phase === VennorPhase.Reconnecting) return this.end();
    if (this.phase !== VennorPhase.Connected)
      throw new Error(`can't disconnect when Vennor's phase is ${this.phase}`);
    this.setPhase(VennorPhase.Disconnecting);
    try {
      await this.socketSession?.disconnect();
    } finally {
      // The room ends even when the socket's goodbye fails; the caller still gets that failure.
      this.end();
    }
  }

  async setWritable(writable: boolean, payload: string): Promise<void> {
    if (this.phase !== VennorPhase.Connected && this.phase !== VennorPhase.Reconnecting)
      throw new Error("can't only set writable when connected or reconnecting");
    // Noted before asking, so a line lost before the answer is followed by a request for the
    // newest wish. During a reconnection the request waits in the author state until there is a
    // session.
    this.switchWritable = writable;
    this.settingWritablePayload = writable ? payload : '';
    return this.authorState.setWritable(writable, payload);
  }

  reconnectWithError(error: Error): void {
    if (this.phase === VennorPhase.Reconnecting) return;
    if (this.phase !== VennorPhase.Connected)
      throw new Error(`can't reconnect when vennor's phase is ${this.phase}`);
    this.socketSession?.reconnectWithError(error);
  }

  /** Sends a custom event to every member. */
  dispatch(event: string, payload: unknown): void {
    if (this.phase !== VennorPhase.Connected)
      throw new Error(`can't dispatch event when Vennor's phase is ${this.phase}`);
    this.vennorSession?.dispatch(event, payload);
  }

  /**
   * Stays true after the room has ended; it tells that `connect` is over, not that the line is up.
   */
  private get isUsable(): boolean {
    return this.phase !== VennorPhase.Ready && this.phase !== VennorPhase.Connecting;
  }

  private shownSession(what: string): VennorSession {
    // During a reconnection, and after the end, the current session is null and the destroyed one
    // is shown. Before the first board there is neither, and this throws.
    const session = this.vennorSession ?? this.originalSession;
    if (!session) throw new Error(`${what} not exist when Vennor's phase is ${this.phase}`);
    return session;
  }

  private setPhase(phase: VennorPhase): void {
    if (phase === this.currentPhase) return;
    // Stored before the callback runs, so a listener that reads `phase` finds the new one.
    this.currentPhase = phase;
    this.options.callbacks.onPhaseChanged?.(phase);
  }

  private async openSession(options: VennorConnectOptions) {
    const { logger, userPayload, clientVersion, netState, reconnectionOptions, callbacks } = this.options;
    const [libraryNode, addresses] = await Promise.all([
      this.options.libraryNodeFetcher(),
      this.options.fetcherFactory.socketAddressesOf(options.region),
    ]);
    const session: WebSocketSessionOptions = {
      logger,
      addresses,
      uuid: options.uuid,
      roomToken: options.roomToken,
      userPayload,
      clientVersion,
      libraryNode,
      library: getLibraryWithClass(libraryNode.libraryClass),
      netState,
      reconnectionOptions,
      callbacks: {
        // These callbacks look up the current session when they are called, so one set serves the
        // boards of successive connections.
        onReceivedActionFrame: (frame) => this.receiveActionFrame(frame),
        onReceivedScopeSlices: (slices) => this.receiveScopeSlices(slices),
        onWritten: (answer) => this.authorState.receivedAnswer(answer),
        onSnapshotWanted: (f) => this.vennorSession?.snapshotWanted(f),
        onBeginReconnect: (error) => this.beginReconnect(error),
        onReconnected: (again) => {
          this.endReconnect(again).catch((error: unknown) => this.failedToReconnect(asError(error)));
        },
        onSliceUpdate: (slice) => callbacks.onSliceChanged?.(slice),
        onSessionUpdate: (session) => callbacks.onSessionChanged?.(session),
        onDisconnectedByServer: (error) => void this.loseForGood(error),
        onKickWithReason: (reason) => this.kicked(reason),
      },
    };
    const connected = await WebSocketSession.connect(session, options.signal);
    // Has to be set before the board is built, since `buildVennorSession` reads the library from
    // it.
    this.socketSession = connected.session;
    this.settingWritablePayload = options.connectedPayload;
    this.buildVennorSession(connected);
    return connected;
  }

  /** The connection may have been lost again while `connect` was still busy. */
  private async waitForReconnection(): Promise<void> {
    // When the new board is ready before `connect` gets here, the flag is down again and nothing
    // is waited for.
    if (!this.isReconnecting) return;
    const error = await new Promise<Error | null>((resolve) => (this.endWaitingForReconnection = resolve));
    this.endWaitingForReconnection = null;
    if (error) throw error;
  }

  private assertConnecting(): void {
    if (this.phase === VennorPhase.Connecting) return;
    throw this.errorWhenConnecting ?? new Error(`vennor connect fail with invalid phase ${this.phase}`);
  }

  private buildVennorSession({ connection, snapshot, actionFrames, now }: Connected): void {
    // Does nothing after `beginReconnect`, which has destroyed the old session already.
    this.destroySession();
    // The newest frame of a quiet room may be an hour old.
    this.clock.see(now);
    const { logger, imageFactory, enableAnimationFrame } = this.options;
    const session: VennorSession = new VennorSession({
      logger,
      connection,
      library: getLibraryWithClass(this.socketSession!.libraryNode.libraryClass),
      imageFactory,
      snapshot,
      initializeActionFrames: actionFrames,
      enableAnimationFrame,
      originalVennorSession: this.originalSession,
      timeDelay: this.delay,
      serviceNow: () => this.clock.now,
      callbacks: {
        ...this.sessionCallbacks((action) => connection.sendActionFrame(action)),
        onPhaseChanged: (phase) => {
          if (session === this.vennorSession) this.options.callbacks.onImagePhaseChanged?.(phase);
        },
      },
    });
    const isSuccessor = this.originalSession !== undefined;
    // Handed over once: from here the new session is the one to carry on from at the next loss.
    this.originalSession = undefined;
    this.vennorSession = session;
    // The last that was heard is the end of the image before it.
    if (isSuccessor) this.options.callbacks.onImagePhaseChanged?.(session.imagePhase);
    session.setModifiable(this.modifiable);
    session.resume();
    // Comes after `resume`, because a repeated request for writing has to follow the actions that
    // still belong to the former member.
    this.authorState.setConnectedVennorSession(session, connection);
    // Those that the welcome already covered would count as a gap.
    const waiting = this.waitingFrames.filter(({ frameId }) => frameId > session.frameId);
    this.waitingFrames = [];
    // With a welcome that reaches frame 40 and frames 39 to 41 waiting, just 41 is delivered. If
    // one fails here, the error rejects `openSession` or `endReconnect` instead of being caught as
    // in `receiveActionFrame`.
    for (const frame of waiting) session.receivedActionFramePicker(frame);
  }

  private sessionCallbacks(send: (action: GeneratedAction) => void): VennorSessionCallbacks {
    const { callbacks, logger } = this.options;
    return {
      onReceivedRttReport: callbacks.onReceivedRttReport,
      onIllusionQueueLengthChanged: callbacks.onIllusionQueueLengthChanged,
      onCatchErrorWhenAppendFrame:
        callbacks.onCatchErrorWhenAppendFrame ?? ((_frame, error) => logger.error(error)),
      // `send` is bound to the connection this session was built with, so a session that has been
      // replaced can't write to its successor's line.
      onGeneratedActionFrame: (action) => this.send(action, send),
      onModified: () => this.modified(),
      onEventFire: (event) => callbacks.onEventFire?.(getEventWithDescription(event, EventPhase.Dispatched)),
      onClientCrashWithError: (error) => {
        // In other phases the crash is ignored here: while connecting or reconnecting, no further
        // reconnection is started from it.
        if (this.phase === VennorPhase.Connected) this.socketSession?.reconnectWithError(asError(error));
      },
      onFrameReceivedInterval: callbacks.onFrameReceivedInterval && ((ms) => this.reportInterval(ms)),
    };
  }

  /** An action that can't go out stays in the image's queue and goes out after the reconnection. */
  private send(action: GeneratedAction, send: (action: GeneratedAction) => void): void {
    try {
      send(action);
    } catch (error) {
      this.options.callbacks.onReceivedWarning?.(asError(error).message);
    }
  }

  private reportInterval(ms: number): void {
    this.options.callbacks.onFrameReceivedInterval?.(ms);
    // Each report starts the wait anew. With reports at 0 and 500 ms and none after, the 0 follows
    // at 1200 ms.
    this.intervalResetter.refreshAndInvokeAfterInterval(RECEIVED_INTERVAL_RESET_MS);
  }

  private modified(): void {
    if (!this.isUsable) return;
    if (this.options.enableAnimationFrame) this.modifiedTicker.invoke();
    else this.options.callbacks.onModified?.();
  }

  private receiveActionFrame(frame: BoardFrame): void {
    const picker = new FramePicker(frame);
    this.clock.see(picker.timestamp);
    // Frames can arrive while the welcome is still being turned into a board; `buildVennorSession`
    // picks them up.
    if (!this.vennorSession) return void this.waitingFrames.push(picker);
    try {
      this.vennorSession.receivedActionFramePicker(picker);
    } catch (error) {
      this.options.logger.error(`found error when receive action frame: ${asError(error).message}`);
      // A frame that can't be applied leaves the board behind the service's, so it is built again
      // from a new welcome.
      this.socketSession?.reconnectWithError(asError(error));
    }
  }

  private receiveScopeSlices(slices: readonly Json[]): void {
    try {
      this.vennorSession?.receivedScopeSlices(slices);
    } catch (error) {
      this.options.logger.error(`found error when receive scope slices: ${asError(error).message}`);
      this.socketSession?.reconnectWithError(asError(error));
    }
  }

  private destroySession(): void {
    if (!this.vennorSession) return;
    // Destroyed while it is still the current session, because the image phase callback lets
    // through the phases of the current one alone. Clearing the field first would swallow its last
    // phase.
    this.vennorSession.destroy();
    this.originalSession = this.vennorSession;
    this.vennorSession = null;
  }

  /**
   * Leaves the room without a session until `endReconnect`. While connecting, neither the callback
   * nor the phase tells of it, since `connect` is still pending and simply takes longer.
   */
  private beginReconnect(error: Error): void {
    const isConnecting = this.phase === VennorPhase.Connecting;
    this.beginReconnectAt = steadyNow();
    if (!isConnecting) {
      if (this.options.callbacks.onReconnectWithError) this.options.callbacks.onReconnectWithError(error);
      else this.options.logger.error(error);
    }
    this.switchWritableTaskId++;
    // These came over the lost line; the next welcome brings the board's state anew.
    this.waitingFrames = [];
    this.destroySession();
    this.isReconnecting = true;
    this.authorState.setConnectedVennorSession(null);
    if (!isConnecting) this.setPhase(VennorPhase.Reconnecting);
  }

  private async endReconnect(connected: Connected): Promise<void> {
    this.buildVennorSession(connected);
    const isConnecting = this.phase === VennorPhase.Connecting;
    const taskId = this.switchWritableTaskId;
    if (this.switchWritable) await this.authorState.setWritable(true, this.settingWritablePayload);
    // Suppose the line is lost as task 1 and again as task 2 while the first writing request is
    // open. The second request settles both promises, so both calls continue here: the first finds
    // 1 against 2 and leaves, and the second finishes. `onReconnected` is thus called once. A room
    // that ended meanwhile has lowered the flag and stops here too.
    if (taskId !== this.switchWritableTaskId || !this.isReconnecting) return;
    this.isReconnecting = false;
    // `connect` sets the phase and returns the statistics itself. If it isn't waiting yet, the
    // lowered flag is enough.
    if (isConnecting) return this.endWaitingForReconnection?.(null);
    this.setPhase(VennorPhase.Connected);
    this.modified();
    this.options.callbacks.onReconnected?.({
      retryCount: connected.retryCount,
      buildWebSocketDuration: connected.connection.connectingDuration,
      buildVennorDuration: steadyNow() - this.beginReconnectAt,
    });
  }

  /** Either the room is over, or the board could not be built from what came: then the next line may do. */
  private failedToReconnect(error: Error): void {
    // Ending the room rejects a pending writing request, and that rejection arrives here with
    // nothing left to repair.
    if (this.phase === VennorPhase.Disconnected) return;
    this.options.logger.error('the whiteboard could not be built again:', error);
    this.socketSession?.reconnectWithError(error);
  }

  /** Gives false when it was over already. */
  private loseForGood(error: Error, tell = this.options.callbacks.onDisconnectWithError): boolean {
    this.destroySession();
    // Read before `end` changes it, because the steps below depend on how far the room had come.
    const { phase } = this;
    if (phase === VennorPhase.Disconnected) return false;
    if (phase === VennorPhase.Connecting) this.errorWhenConnecting = error;
    this.end(error);
    // Rejects a `connect` that waits for a new line, which would otherwise stay pending.
    this.endWaitingForReconnection?.(error);
    // While connecting, the caller of `connect` gets the error as its rejection, so the callback
    // isn't told as well.
    if (phase !== VennorPhase.Connecting) tell?.(error);
    return true;
  }

  private kicked(reason: string): void {
    const error = new Error(`kicked by server when connecting: ${reason}`);
    // The empty function keeps a kick from being reported as a lost connection too. A kick that
    // comes after the end is dropped.
    if (this.loseForGood(error, () => {})) this.options.callbacks.onKickedWithReason?.(reason);
  }

  /**
   * May run twice, as when a kick during `connect` is followed by its `catch`; `setPhase`
   * announces the end once. Pending writing requests reject with the given error, and the member
   * number is cleared without a callback.
   */
  private end(error = new Error('the whiteboard did disconnect')): void {
    this.isReconnecting = false;
    this.authorState.fail(error);
    this.socketSession?.dispose();
    this.destroySession();
    this.intervalResetter.cancel();
    this.modifiedTicker.cancel();
    // Comes last, so a listener hears of the end when the socket, the board and the timers have
    // been dealt with.
    this.setPhase(VennorPhase.Disconnected);
  }
}
