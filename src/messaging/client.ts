import { fromEventPattern, TimeoutError, timeout } from 'rxjs';
import { Emitter } from '../base/emitter';
import { DropCode } from '../wire/rtm';
import { RtmChannel } from './channel';
import { RtmComponent } from './component';
import type { RtmContext } from './context';
import { CreateChannelError, LoginError, LogoutError, PeerMessageError } from './error-codes';
import {
  RtmError,
  RtmFailureError,
  RtmInternalError,
  RtmInvalidArgumentError,
  RtmInvalidStateError,
} from './errors';
import { isValidId, newInstanceId } from './ids';
import { InvitationManager, type LocalInvitation, type RemoteInvitation } from './invitations';
import type { Logger } from './logger';
import { loginFailure } from './login-failure';
import { getChannelMemberCount } from './member-count';
import { isPlainRecord, validateRtmMessage } from './message-check';
import { sendTimeout } from './message-sender';
import {
  createMessage,
  type MessageProperties,
  type OutgoingMessage,
  type RtmMessage,
  type SendOptions,
  type SendResult,
} from './messages';
import { PeerStatuses } from './peer-statuses';
import { type ReportFields, reportSession, sendEventReport } from './reports';
import { Session } from './session';
import type {
  ConnectionChangeReason,
  ConnectionState,
  PeerOnlineState,
  PeerSubscriptionOption,
} from './states';
import { renewToken } from './token-renewal';

/** How long a send waits for a lost connection; the rest of its time is for the acknowledgement. */
const RECONNECTION_MS = 9000;

/** Why the service throws a client out. Any other code counts as an interruption. */
const DROPS: Record<number, { line: string; reason: ConnectionChangeReason }> = {
  [DropCode.remoteLogin]: { line: 'Kicked off by remote session', reason: 'REMOTE_LOGIN' },
  [DropCode.userBanned]: { line: 'Server banned because of illegal User ID', reason: 'BANNED_BY_SERVER' },
  [DropCode.addressBanned]: { line: 'Server banned because of illegal IP', reason: 'BANNED_BY_SERVER' },
  [DropCode.channelBanned]: {
    line: 'Server banned because of illegal Channel Name',
    reason: 'BANNED_BY_SERVER',
  },
};

export interface RtmClientEvents {
  ConnectionStateChanged: [state: ConnectionState, reason: ConnectionChangeReason];
  MessageFromPeer: [message: RtmMessage, peerId: string, properties: MessageProperties];
  PeersOnlineStatusChanged: [states: Record<string, PeerOnlineState>];
  RemoteInvitationReceived: [invitation: RemoteInvitation];
}

export interface ClientConfig {
  enableLogUpload: boolean;
}

export interface LoginOptions {
  uid: string;
  /** Without one the login runs with the token of the last successful login or renewal. */
  token?: string | null;
}

/**
 * The one way to the messaging service.
 *
 *   DISCONNECTED ── login ──▶ CONNECTING ──▶ CONNECTED ◀── line lost, restored ──▶ RECONNECTING
 *
 * Whoever the service throws out is ABORTED, from any of them. A logout leads back to DISCONNECTED
 * from everywhere, a failed login from CONNECTING.
 */
export class RtmClient extends RtmComponent<RtmClientEvents> {
  private state: ConnectionState = 'DISCONNECTED';
  /** Of the present login; kept after the service has thrown it out, until the logout. */
  session?: Session;
  private readonly internalEmitter = new Emitter<{ RECONNECTED: [] }>();
  private loginPromise?: Promise<void>;
  private readonly peerStatuses = new PeerStatuses(this);
  private readonly invitationManager = new InvitationManager(this);

  constructor(
    private readonly context: RtmContext,
    logger: Logger,
    private readonly config: ClientConfig,
  ) {
    super(logger, 'RtmClient');
  }

  get connectionState(): ConnectionState {
    return this.state;
  }

  async login(options: LoginOptions): Promise<void> {
    const instanceId = newInstanceId();
    const { enableLogUpload } = this.config;
    reportSession(this.context, String(instanceId), options?.uid, enableLogUpload);
    const token = this.checkLogin(options);
    const start = Date.now();
    try {
      await this.beginLogin(options.uid, token, instanceId);
    } catch (error) {
      if (error instanceof RtmError) this.reportLink(error, start);
      throw error;
    }
  }

  async logout(): Promise<void> {
    await this.loginPromise;
    const session = this.leaveSession();
    if (!session) return;
    await session.logoutHandler();
    if (this.session === session) this.onLoggedOut();
    this.info('Log out success');
  }

  /** For pages that are about to close: the state is right on return, the goodbye runs on. */
  logoutSync(): void {
    const session = this.leaveSession();
    if (!session) return;
    session.logoutHandler().then(
      () => this.info('Log out success'),
      (error: unknown) => this.logError(error),
    );
    this.onLoggedOut();
  }

  renewToken(token: string): Promise<void> {
    return renewToken(this, this.context, token);
  }

  createChannel(channelId: string): RtmChannel {
    if (isValidId(channelId)) return new RtmChannel(channelId, this, this.logger);
    throw new RtmInvalidArgumentError(
      ['The %s in the arguments is invalid', 'channelId'],
      CreateChannelError.CREATE_CHANNEL_ERR_INVALID_ARGUMENT,
    );
  }

  getChannelMemberCount(channelIds: string[]): Promise<Record<string, number>> {
    return getChannelMemberCount(this, channelIds);
  }

  createMessage = createMessage;

  async sendMessageToPeer(
    message: OutgoingMessage,
    peerId: string,
    options: SendOptions = {},
  ): Promise<SendResult> {
    validateRtmMessage(message, PeerMessageError.PEER_MESSAGE_ERR_INVALID_MESSAGE);
    const isWaiting = this.connectionState === 'RECONNECTING';
    if (!isWaiting && this.connectionState !== 'CONNECTED')
      throw new RtmInvalidStateError(
        'Failed to send the peer-to-peer message. The client is not logged in',
        PeerMessageError.PEER_MESSAGE_ERR_USER_NOT_LOGGED_IN,
      );
    const session = this.getSession();
    try {
      const waited = isWaiting ? await this.afterReconnection(session) : 0;
      const request = { message, target: peerId, toPeer: true, options, waited };
      return await session.sender.checkAndDispatchMessage(request);
    } catch (error) {
      if (error instanceof TimeoutError)
        throw sendTimeout(this.name, 'sendMessageToPeer', PeerMessageError.PEER_MESSAGE_ERR_TIMEOUT);
      if (error instanceof RtmError) throw error;
      const code = PeerMessageError.PEER_MESSAGE_ERR_FAILURE;
      throw new RtmFailureError('Peer-to-peer message send failure', { code, originalError: error });
    }
  }

  queryPeersOnlineStatus(peerIds: string[]): Promise<Record<string, boolean>> {
    return this.peerStatuses.query(peerIds);
  }

  subscribePeersOnlineStatus(peerIds: string[]): Promise<void> {
    return this.peerStatuses.subscribe(peerIds);
  }

  unsubscribePeersOnlineStatus(peerIds: string[]): Promise<void> {
    return this.peerStatuses.unsubscribe(peerIds);
  }

  queryPeersBySubscriptionOption(option: PeerSubscriptionOption): Promise<string[]> {
    return this.peerStatuses.subscribed(option);
  }

  createLocalInvitation(calleeId: string): LocalInvitation {
    return this.invitationManager.createLocalInvitation(calleeId);
  }

  /** The session of a connected client; `code` is the calling operation's own for "not logged in". */
  requireConnected(code: number): Session {
    if (this.connectionState !== 'CONNECTED')
      throw new RtmInvalidStateError('The client is not logged in', code);
    return this.getSession();
  }

  getSession(): Session {
    if (!this.session) throw new RtmInternalError('SESSION_NOT_FOUND');
    return this.session;
  }

  /** Resolves with the time in ms that passed until the client was connected again. */
  async afterReconnection(session: Session): Promise<number> {
    const start = Date.now();
    const reconnected$ = fromEventPattern(
      (listener) => this.internalEmitter.on('RECONNECTED', listener),
      (listener) => this.internalEmitter.off('RECONNECTED', listener),
    );
    await session.wait(reconnected$.pipe(timeout({ first: RECONNECTION_MS })));
    return Date.now() - start;
  }

  /** Reports an event of the present login. */
  report(name: string, fields: ReportFields = {}): void {
    const { uid: userId, sid } = this.context;
    const elapse = this.session ? Date.now() - this.session.startTime : 0;
    sendEventReport(this.context, name, { ...fields, elapse, lts: BigInt(Date.now()), sid, userId });
  }

  private checkLogin(options: LoginOptions): string {
    const refuse = (text: string) => new RtmInvalidArgumentError(text, LoginError.LOGIN_ERR_INVALID_ARGUMENT);
    if (!isPlainRecord(options) || !isValidId(options.uid)) throw refuse('not a valid user id');
    const token = options.token ?? '';
    if (typeof token !== 'string') throw refuse('The "token" is not a valid string.');
    return token === this.context.appId ? '' : token;
  }

  private async beginLogin(uid: string, token: string, instanceId: bigint): Promise<void> {
    // The running session needs the context for its next connection: leave it alone.
    if (this.connectionState !== 'DISCONNECTED')
      throw new RtmInvalidStateError(
        'The client has to be logged out first',
        LoginError.LOGIN_ERR_ALREADY_LOGIN,
      );
    Object.assign(this.context, { uid, sid: String(instanceId), token: token || this.context.token });
    this.info(`RTM Client logging in as ${uid}`);
    const login = this.loginImpl(instanceId);
    this.loginPromise = login;
    // A logout may end this login and a newer one begin: then both fields are the newer one's.
    const isLatest = () => this.loginPromise === login;
    try {
      await login;
    } catch (error) {
      if (isLatest()) this.context.token = '';
      throw error;
    } finally {
      if (isLatest()) this.loginPromise = undefined;
    }
  }

  private async loginImpl(instanceId: bigint): Promise<void> {
    const session = new Session(this.context, instanceId, this.logger);
    this.session = session;
    session
      .on('connected', () => this.onConnected(session))
      .on('interrupted', () => this.onConnectionStateChanged('RECONNECTING', 'INTERRUPTED'))
      .on('dropped', (code) => this.userDropHandler(code))
      .on('peerMessage', (...message) => this.emit('MessageFromPeer', ...message))
      .on('callMessage', (...message) => this.invitationManager.onCallMessage(...message))
      .on('peerNotice', (...notice) => this.peerStatuses.onNotice(...notice));
    this.onConnectionStateChanged('CONNECTING', 'LOGIN');
    try {
      await session.loginHandler();
    } catch (cause) {
      const error = loginFailure(cause);
      // Neither after a logout nor after being thrown out is there anything left to take back.
      if (this.session === session && this.connectionState === 'CONNECTING') {
        this.session = undefined;
        const isTimeout = error.code === LoginError.LOGIN_ERR_TIMEOUT;
        this.onConnectionStateChanged('DISCONNECTED', isTimeout ? 'LOGIN_TIMEOUT' : 'LOGIN_FAILURE');
      }
      throw error;
    }
  }

  private onConnected(session: Session): void {
    const isBack = this.connectionState === 'RECONNECTING';
    this.onConnectionStateChanged('CONNECTED', 'LOGIN_SUCCESS');
    if (isBack) this.internalEmitter.emit('RECONNECTED');
    this.peerStatuses.restore(session);
  }

  private onConnectionStateChanged(state: ConnectionState, reason: ConnectionChangeReason): void {
    this.state = state;
    this.emit('ConnectionStateChanged', state, reason);
  }

  private userDropHandler(code: number): void {
    const unknown = { line: `User kicked off for unknown code: ${code}`, reason: 'INTERRUPTED' } as const;
    const { line, reason } = DROPS[code] ?? unknown;
    this.logError(line);
    this.onConnectionStateChanged('ABORTED', reason);
  }

  /** The session that needs a goodbye. Where there is none, the client is logged out on return. */
  private leaveSession(): Session | null {
    if (this.connectionState === 'DISCONNECTED') {
      this.logError('Already in logout state');
      throw new RtmInvalidStateError(
        'Logout failure. The client has already been logged out',
        LogoutError.LOGOUT_ERR_USER_NOT_LOGGED_IN,
      );
    }
    if (this.session && this.connectionState !== 'ABORTED') {
      this.report('Logout');
      return this.session;
    }
    this.info('Reset connection state from "ABORTED" to "DISCONNECTED"');
    this.onLoggedOut();
    return null;
  }

  private onLoggedOut(): void {
    this.session = undefined;
    this.invitationManager.clear();
    this.onConnectionStateChanged('DISCONNECTED', 'LOGOUT');
  }

  private reportLink(error: RtmError, start: number): void {
    this.report('Link', {
      ackedServerIp: '',
      destServerIp: '',
      ec: error.code ?? 1,
      sc: error.serverCode,
      responseTime: Date.now() - start,
    });
  }
}
