import {
  defer,
  EMPTY,
  firstValueFrom,
  forkJoin,
  merge,
  mergeMap,
  type Observable,
  of,
  race,
  retry,
  Subject,
  tap,
  throwError,
  timeout,
  TimeoutError,
  timer,
} from 'rxjs';
import { steadyNow } from '../../base/steady-now';
import { RequestCode } from '../../wire/rtm';
import { isTokenRefusal } from '../connection/access-point';
import { Dropped, RtmConnection } from '../connection/connection';
import type { LoginSocket } from '../connection/login-socket';
import { RtmComponent } from '../foundation/component';
import type { RtmContext } from '../foundation/context';
import { GetMembersError, JoinChannelError } from '../foundation/error-codes';
import { RtmError, RtmFailureError, RtmInvalidStateError, RtmLimitExceededError } from '../foundation/errors';
import type { Logger } from '../foundation/logger';
import { parameters } from '../foundation/parameters';
import { ChannelEntry } from './channel-entry';
import { Inbox, type InboxEvents } from './inbox';
import { Line, REQUEST_MS } from './line';
import { MessageSender } from './message-sender';

/** How long a login may take, further attempts after a network fault included. */
const LOGIN_MS = 15_000;
/** After that an attempt to connect gives way to the next one. */
const ATTEMPT_MS = 6000;
/** A dead line never confirms that it is closed. */
const CLOSING_MS = 5000;

export interface SessionEvents extends InboxEvents {
  /** Logged in, and in every joined channel: at the first login and after each interruption. */
  connected: [];
  /** No socket is left; the session is building a new connection. */
  interrupted: [];
  /** The service threw this login out: the session is over. */
  dropped: [code: number];
  /** By a logout or from outside. Nothing can be sent any more, though the client's state may not say so yet. */
  ended: [];
  channelLeft: [channel: NamedChannel];
}

/** What shows the chunk servers that a request comes from this login. */
export interface AuthInfo {
  ticket: string;
  instance: bigint;
  loginOpt: bigint;
  isAreaCN: boolean;
}

/** All that a session knows of a channel object: it tells them apart, and they listen to it. */
interface NamedChannel {
  readonly channelId: string;
}

/** One login of the client, from its first socket to the logout, through every lost connection. */
export class Session extends RtmComponent<SessionEvents> {
  /** As `steadyNow` counts. */
  readonly startTime = steadyNow();
  readonly joinedChannels = new Map<string, NamedChannel>();
  readonly line: Line;
  readonly sender: MessageSender;
  private connection: RtmConnection;
  /** Of joined channels, and of those that are being joined. */
  private readonly channelEntries = new Map<string, ChannelEntry>();
  /** A line that was down or dying hasn't carried the goodbye: each new socket says it again. */
  private readonly leftChannels = new Set<string>();
  private readonly renewed$ = new Subject<void>();
  private connectedSince: number | null = null;
  private wasConnected = false;
  private hasEnded = false;

  constructor(
    private readonly context: RtmContext,
    readonly instanceId: bigint,
    logger: Logger,
  ) {
    super(logger, 'Session');
    const inbox = new Inbox(this, (channelId) => this.joinedChannels.has(channelId));
    this.line = new Line((packet, socket) => inbox.receive(packet, socket));
    this.sender = new MessageSender(this.line, this, context.uid, instanceId);
    this.connection = this.newConnection();
    for (const slot of this.line.slots) slot.subscribe((socket) => socket && this.repeatLeaves(socket));
    this.log(`The instanceId is ${instanceId}`);
  }

  get authInfo(): AuthInfo {
    const { ticket, isAreaCN } = this.connection;
    return { ticket, instance: this.instanceId, loginOpt: 0n, isAreaCN };
  }

  /** Resolves when connected. From then on the session repairs its connection by itself. */
  loginHandler(): Promise<void> {
    return new Promise((resolve, reject) => {
      merge(this.connections$(), this.line.ended$).subscribe({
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
    return this.line.getLoginSockets();
  }

  /** Sockets that log in again from now on do it with this ticket. */
  renewTicket(ticket: string): void {
    this.connection.ticket = ticket;
    this.renewed$.next();
  }

  async requestChannelJoin(channel: NamedChannel): Promise<void> {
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
    this.leftChannels.delete(channelId);
    const entry = new ChannelEntry(channelId, () => this.line.incGetSeq());
    this.channelEntries.set(channelId, entry);
    const joined = this.line.wait(
      entry.answer$.pipe(
        timeout({ first: REQUEST_MS }),
        // In one step with the answer: the first message may follow on its heels.
        tap((code) => this.onJoinAnswer(channel, code)),
      ),
    );
    entry.enter(this.line.slots);
    try {
      await joined;
    } catch (error) {
      this.stopEntry(channelId);
      if (error instanceof TimeoutError) {
        this.warn('Channel join timeout');
        // Only the answer may be missing: the others would see a member who isn't there.
        this.sayGoodbye(channelId);
      }
      throw error;
    }
  }

  requestChannelLeave(channel: NamedChannel): void {
    const { channelId } = channel;
    this.joinedChannels.delete(channelId);
    this.stopEntry(channelId);
    this.sayGoodbye(channelId);
    this.emit('channelLeft', channel);
  }

  /** Who is in a joined channel, this user included. */
  async requestChannelMemberList(channelId: string): Promise<string[]> {
    if (!this.getLoginSockets().length)
      throw new RtmInvalidStateError(
        'Client is not logged in',
        GetMembersError.GET_MEMBERS_ERR_USER_NOT_LOGGED_IN,
      );
    const { accounts } = await this.line.request('GroupMembersGet', { group: channelId }, 'GroupMembersRet', {
      rejected: GetMembersError.GET_MEMBERS_ERR_REJECTED,
      timeout: GetMembersError.GET_MEMBERS_ERR_TIMEOUT,
      byServerCode: { [RequestCode.notAMember]: GetMembersError.GET_MEMBERS_ERR_NOT_IN_CHANNEL },
    });
    return accounts;
  }

  private sayGoodbye(channelId: string): void {
    this.leftChannels.add(channelId);
    this.line.send('GroupLeave', { account: channelId });
  }

  private repeatLeaves(socket: LoginSocket): void {
    for (const account of this.leftChannels)
      socket.sendPacket('GroupLeave', { account, seq: this.line.incGetSeq() });
  }

  /** Ends every wait, timer and socket. What is called afterwards fails. */
  private end(): void {
    if (this.hasEnded) return;
    this.hasEnded = true;
    this.line.end();
    for (const channelId of this.channelEntries.keys()) this.stopEntry(channelId);
    this.emit('ended');
  }

  private newConnection(): RtmConnection {
    return new RtmConnection(this.context, this.instanceId, this.line.slots, this.wasConnected);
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
        this.connectedSince = steadyNow();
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
    if (isTokenRefusal(error)) {
      this.emit('tokenExpired');
      return this.renewed$;
    }
    const pause = parameters.RECONNECTING_AP_INTERVAL;
    if (this.connectedSince === null) return timer(pause);
    // A connection that breaks as soon as it stands must not be rebuilt without end or pause.
    const isFlapping = steadyNow() - this.connectedSince < pause;
    this.connectedSince = null;
    this.info('socketsFailure, creating a new connection');
    this.emit('interrupted');
    return timer(isFlapping ? pause : 0);
  }

  private onJoinAnswer(channel: NamedChannel, code: number | undefined): void {
    if (code === undefined)
      throw new RtmFailureError(
        ['The channel %s was left while it was being joined', channel.channelId],
        JoinChannelError.JOIN_CHANNEL_ERR_ABORTED_BY_LEAVE,
      );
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
