import {
  BehaviorSubject,
  defer,
  EMPTY,
  filter,
  firstValueFrom,
  forkJoin,
  map,
  merge,
  mergeMap,
  NEVER,
  type Observable,
  of,
  race,
  retry,
  Subject,
  switchMap,
  tap,
  throwError,
  timeout,
  TimeoutError,
  timer,
} from 'rxjs';
import type { RtmPacketName, RtmPackets } from '../wire/rtm';
import type { RtmChannel } from './channel';
import { ChannelEntry } from './channel-entry';
import { RtmComponent } from './component';
import { Dropped, RtmConnection, type Slots } from './connection';
import type { RtmContext } from './context';
import { JoinChannelError } from './error-codes';
import {
  RtmError,
  RtmFailureError,
  RtmInvalidStateError,
  RtmLimitExceededError,
  RtmTimeoutError,
} from './errors';
import { FileIndex } from './file-index';
import { Inbox, type InboxEvents } from './inbox';
import type { Logger } from './logger';
import type { LoginSocket } from './login-socket';
import { MessageSender } from './message-sender';
import { parameters } from './parameters';

/** How long a login may take, further attempts after a network fault included. */
const LOGIN_MS = 15_000;
/** After that an attempt to connect gives way to the next one. */
const ATTEMPT_MS = 6000;
const REQUEST_MS = 10_000;
/** A dead line never confirms that it is closed. */
const CLOSING_MS = 5000;

export interface SessionEvents extends InboxEvents {
  /** Logged in, and in every joined channel: at the first login and after each interruption. */
  connected: [];
  /** No socket is left; the session is building a new connection. */
  interrupted: [];
  /** The service threw this login out: the session is over. */
  dropped: [code: number];
}

/** Why a request that was still waiting has failed. */
export class SessionEnded extends Error {
  override message = 'The session has ended';
}

/** The packets that are paired with their answer by a number. */
export type Numbered = {
  [N in RtmPacketName]: RtmPackets[N] extends { seq: bigint } ? N : never;
}[RtmPacketName];

/** What a refused and an unanswered request are called in the table of the calling operation. */
interface FailureCodes {
  rejected: number;
  timeout: number;
}

/** One login of the client, from its first socket to the logout, through every lost connection. */
export class Session extends RtmComponent<SessionEvents> {
  readonly startTime = Date.now();
  readonly userId: string;
  readonly joinedChannels = new Map<string, RtmChannel>();
  readonly sender = new MessageSender(this);
  readonly fileIndex = new FileIndex(this);
  private connection: RtmConnection;
  private readonly slots: Slots = [0, 1].map(() => new BehaviorSubject<LoginSocket | null>(null));
  /** Of joined channels, and of those that are being joined. */
  private readonly channelEntries = new Map<string, ChannelEntry>();
  /** Fails when the session ends, and whoever listens with it. */
  private readonly ended$ = new Subject<never>();
  private connectedSince: number | null = null;
  private wasConnected = false;
  private seq = 0n;

  constructor(
    private readonly context: RtmContext,
    readonly instanceId: bigint,
    logger: Logger,
  ) {
    super(logger, 'Session');
    this.userId = context.uid;
    this.connection = this.newConnection();
    this.log(`The instanceId is ${instanceId}`);
    const inbox = new Inbox(this);
    for (const slot of this.slots)
      slot
        .pipe(switchMap((socket) => socket?.packets$.pipe(map((packet) => ({ socket, packet }))) ?? EMPTY))
        .subscribe(({ socket, packet }) => inbox.receive(packet, socket));
  }

  /** Resolves when connected. From then on the session repairs its connection by itself. */
  loginHandler(): Promise<void> {
    return new Promise((resolve, reject) => {
      merge(this.connections$(), this.ended$).subscribe({
        next: () => {
          this.emit('connected');
          resolve();
        },
        error: (error) => {
          this.end();
          reject(error);
          if (error instanceof Dropped) this.emit('dropped', error.dropCode);
        },
      });
    });
  }

  /** Says goodbye and resolves when the sockets are closed. */
  async logoutHandler(): Promise<void> {
    const sockets = this.getLoginSockets();
    for (const socket of sockets) socket.sendPacket('UserQuit', {});
    this.end();
    await firstValueFrom(race(Promise.all(sockets.map((socket) => socket.closed)), timer(CLOSING_MS)));
  }

  getLoginSockets(): LoginSocket[] {
    return this.slots.flatMap((slot) => slot.value ?? []);
  }

  /** Sockets that log in again from now on do it with this ticket. */
  renewTicket(ticket: string): void {
    this.connection.ticket = ticket;
  }

  /** The first value of something awaited. Fails when the session ends before it comes. */
  wait<T>(awaited$: Observable<T>): Promise<T> {
    return firstValueFrom(merge(awaited$, this.ended$));
  }

  /** Sends a packet on every logged-in socket and gives all answers; never ends by itself. */
  exchange$<Q extends RtmPacketName, A extends RtmPacketName>(
    name: Q,
    fields: Partial<RtmPackets[Q]>,
    answer: A,
  ): Observable<RtmPackets[A]> {
    const sockets = this.getLoginSockets();
    if (!sockets.length) return throwError(() => new Error('no logged-in sockets'));
    return merge(...sockets.map((socket) => socket.exchange$(name, fields, answer)), NEVER);
  }

  /** The first answer to a numbered request, from whichever socket it comes. */
  async request<Q extends Numbered, A extends Numbered>(
    name: Q,
    fields: Partial<RtmPackets[Q]>,
    answer: A,
    codes: FailureCodes,
  ): Promise<RtmPackets[A]> {
    const seq = this.incGetSeq();
    const answers$ = this.exchange$(name, { ...fields, seq }, answer);
    const reply = await this.wait(
      answers$.pipe(
        filter((reply) => reply.seq === seq),
        timeout({ first: REQUEST_MS }),
      ),
    ).catch((error: unknown) => {
      if (error instanceof TimeoutError)
        throw new RtmTimeoutError(['The request %s timed out', name], codes.timeout);
      const details = { code: codes.rejected, originalError: error };
      throw new RtmFailureError(['The request %s failed', name], details);
    });
    if ('code' in reply && reply.code !== 0)
      throw new RtmFailureError(['The request %s was refused, code %d', name, reply.code], {
        code: codes.rejected,
        serverCode: reply.code,
      });
    return reply;
  }

  /** Sends a numbered packet on every logged-in socket and gives its number. */
  send<N extends Numbered>(name: N, fields: Partial<RtmPackets[N]>): bigint {
    const seq = this.incGetSeq();
    for (const socket of this.getLoginSockets()) socket.sendPacket(name, { ...fields, seq });
    return seq;
  }

  async requestChannelJoin(channel: RtmChannel): Promise<void> {
    const { channelId } = channel;
    if (!this.getLoginSockets().length)
      throw new RtmInvalidStateError(
        'Client is not logged in. Cannot join the channel',
        JoinChannelError.JOIN_CHANNEL_ERR_USER_NOT_LOGGED_IN,
      );
    if (this.channelEntries.has(channelId))
      throw new RtmLimitExceededError(
        ['The channel %s is being joined already', channelId],
        JoinChannelError.JOIN_CHANNEL_ERR_JOIN_SAME_CHANNEL_TOO_OFTEN,
      );
    const entry = new ChannelEntry(channelId, () => this.incGetSeq());
    this.channelEntries.set(channelId, entry);
    const joined = this.wait(
      entry.answer$.pipe(
        timeout({ first: REQUEST_MS }),
        // In one step with the answer: the first message may follow on its heels.
        tap((code) => this.onJoinAnswer(channel, code)),
      ),
    );
    entry.enter(this.slots);
    try {
      await joined;
    } catch (error) {
      if (error instanceof TimeoutError) this.warn('Channel join timeout');
      this.stopEntry(channelId);
      throw error;
    }
  }

  requestChannelLeave({ channelId }: RtmChannel): void {
    this.joinedChannels.delete(channelId);
    this.stopEntry(channelId);
    this.send('GroupLeave', { account: channelId });
  }

  /** Ends every wait, timer and socket. What is called afterwards fails. */
  private end(): void {
    this.ended$.error(new SessionEnded());
    for (const channelId of this.channelEntries.keys()) this.stopEntry(channelId);
  }

  private incGetSeq(): bigint {
    return ++this.seq;
  }

  private newConnection(): RtmConnection {
    return new RtmConnection(this.context, this.instanceId, this.slots, this.wasConnected);
  }

  /** Gives a value for each connection that stands; fails only when the session can't go on. */
  private connections$(): Observable<unknown> {
    return defer(() => {
      this.connection = this.newConnection();
      return this.connection.sockets$();
    }).pipe(
      mergeMap((_socket, index) => (index ? EMPTY : this.channelsEntered$())),
      timeout({ first: ATTEMPT_MS }),
      tap(() => {
        if (this.wasConnected) this.info('new connection connected');
        this.wasConnected = true;
        this.connectedSince = Date.now();
      }),
      retry({ delay: (error) => this.pauseAfter(error) }),
      timeout({ first: LOGIN_MS }),
    );
  }

  /**
   * The session counts as connected only when it is back in its channels: whoever hears of it takes
   * a snapshot of the class, and a message between snapshot and entry would be lost for good.
   */
  private channelsEntered$(): Observable<unknown> {
    const answers = [...this.channelEntries].map(([channelId, entry]) =>
      entry.answer$.pipe(
        tap((code) => {
          if (code) this.warn(`The channel ${channelId} was not entered again, code ${code}`);
        }),
      ),
    );
    return answers.length ? forkJoin(answers) : of(answers);
  }

  private pauseAfter(error: unknown): Observable<unknown> {
    const isFinal = error instanceof Dropped || (!this.wasConnected && error instanceof RtmError);
    if (isFinal) return throwError(() => error);
    const pause = parameters.RECONNECTING_AP_INTERVAL;
    if (this.connectedSince === null) return timer(pause);
    // A connection that breaks as soon as it stands must not be rebuilt without end or pause.
    const isFlapping = Date.now() - this.connectedSince < pause;
    this.connectedSince = null;
    this.info('socketsFailure, creating a new connection');
    this.emit('interrupted');
    return timer(isFlapping ? pause : 0);
  }

  private onJoinAnswer(channel: RtmChannel, code: number | undefined): void {
    if (code)
      throw new RtmFailureError(['Channel join failure. The response code is %d', code], {
        code: JoinChannelError.JOIN_CHANNEL_ERR_FAILURE,
        serverCode: code,
      });
    this.joinedChannels.set(channel.channelId, channel);
  }

  private stopEntry(channelId: string): void {
    this.channelEntries.get(channelId)?.stop();
    this.channelEntries.delete(channelId);
  }
}
