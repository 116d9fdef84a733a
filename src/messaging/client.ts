/*
 * Puts one client object in front of the messaging service and owns the connection state that the
 * rest works by. A login checks its arguments, fills the shared context, builds a session and
 * turns that session's events into state changes and public events. Peer statuses, invitations,
 * attributes, media and channels are handled by helpers that all get the same current-login
 * object, so they follow it from one session to the next. Sending to a peer needs a login that is
 * connected or reconnecting, and a further login needs a logout first, even after the service has
 * thrown the client out.
 */
import { TimeoutError } from 'rxjs';
import { steadyNow } from '../base/steady-now';
import { DropCode } from '../wire/rtm';
import type { AttributeRecord, ChangeOptions } from './attributes/attribute-requests';
import type { TransferHandler } from './files/chunk-manager';
import type { UploadParams } from './files/upload-params';
import { onDemand } from './foundation/on-demand';
import type { ChannelAttributes } from './session/channel-attributes';
import { RtmChannel } from './channels/channel';
import { RtmComponent } from './foundation/component';
import type { RtmContext } from './foundation/context';
import {
  AttributeOperationError,
  CreateChannelError,
  DownloadMediaError,
  LoginError,
  LogoutError,
  PeerMessageError,
  UploadMediaError,
} from './foundation/error-codes';
import {
  RtmError,
  RtmFailureError,
  RtmInvalidArgumentError,
  RtmInvalidStateError,
} from './foundation/errors';
import { isValidId, newInstanceId } from './foundation/ids';
import { InvitationManager, type LocalInvitation, type RemoteInvitation } from './peers/invitations';
import type { LogFilter, Logger } from './foundation/logger';
import { loginFailure } from './session/login-failure';
import { getChannelMemberCount } from './channels/member-count';
import { isPlainRecord, validateRtmMessage } from './session/message-check';
import { sendTimeout } from './session/message-sender';
import {
  createMessage,
  type MediaMessage,
  type MessageProperties,
  type OutgoingMessage,
  type RtmMessage,
  type SendOptions,
  type SendResult,
} from './session/messages';
import { PeerStatuses } from './peers/peer-statuses';
import { reportSession } from './foundation/reports';
import { CurrentLogin } from './session/current-login';
import { Session } from './session/session';
import type {
  ConnectionChangeReason,
  ConnectionState,
  PeerOnlineState,
  PeerSubscriptionOption,
} from './foundation/states';
import { renewToken } from './session/token-renewal';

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

/**
 * Each tuple lists the arguments that a listener of that event gets, in order.
 */
export interface RtmClientEvents {
  ConnectionStateChanged: [state: ConnectionState, reason: ConnectionChangeReason];
  MessageFromPeer: [message: RtmMessage, peerId: string, properties: MessageProperties];
  PeersOnlineStatusChanged: [states: Record<string, PeerOnlineState>];
  RemoteInvitationReceived: [invitation: RemoteInvitation];
  /** The login goes on, but a lost connection comes back only with `renewToken`. Told again when one waits for it. */
  TokenExpired: [];
}

/**
 * An option left out keeps its present value when these are passed to `setParameters`.
 */
export interface InstanceOptions {
  enableLogUpload?: boolean;
  logFilter?: LogFilter;
}

/**
 * Changed in place by `setParameters` and read anew by each login, so a change made during a login
 * counts from the next one.
 */
interface ClientConfig {
  enableLogUpload: boolean;
}

/**
 * The types bind only TypeScript callers, so `checkLogin` tests the same shape again at run time.
 */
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
  /**
   * Holds the session and the connection state for the client and its helpers alike. Replace the
   * session inside it, never this object, or the helpers keep looking at the old one.
   */
  private readonly current: CurrentLogin;
  /**
   * Set only while a login is running. `logout` waits for it, and `beginLogin` compares it to find
   * out whether its own login is still the latest.
   */
  private loginPromise?: Promise<void>;
  private readonly peerStatuses: PeerStatuses;
  private readonly invitationManager: InvitationManager;
  // No class needs these two.
  private readonly loadAttributes = onDemand(async () => {
    const { Attributes } = await import('./attributes/attributes');
    // Field initialisers run before the constructor body has set `current`. Reading it inside this
    // function puts that off until the loader is called.
    return new Attributes(this.current);
  });
  /**
   * Uploads and downloads share this loader, and each passes its own error code to it.
   */
  private readonly loadMedia = onDemand(async () => {
    const { MediaMessages } = await import('./files/media-messages');
    return new MediaMessages(this.current, this.logger);
  });

  constructor(
    private readonly context: RtmContext,
    logger: Logger,
    private readonly config: ClientConfig,
  ) {
    super(logger, 'RtmClient');
    // Has to come before the two helpers below, which take it in their constructors.
    this.current = new CurrentLogin(context);
    this.peerStatuses = new PeerStatuses(this.current, this, (states) =>
      this.emit('PeersOnlineStatusChanged', states),
    );
    this.invitationManager = new InvitationManager(this.current);
    this.invitationManager.on('remoteInvitationInstance', (call) =>
      this.emit('RemoteInvitationReceived', call),
    );
  }

  get connectionState(): ConnectionState {
    return this.current.connectionState;
  }

  /**
   * Present from the start of CONNECTING and still there after ABORTED, so having a session
   * doesn't mean being connected.
   */
  get session(): Session | undefined {
    return this.current.session;
  }

  /** Changes options that the client was made with. */
  readonly setParameters = ({ enableLogUpload, logFilter }: InstanceOptions): void => {
    // `??` passes over only undefined and null: `enableLogUpload: false` does switch it off.
    this.config.enableLogUpload = enableLogUpload ?? this.config.enableLogUpload;
    this.logger.filter = logFilter ?? this.logger.filter;
  };
  /**
   * The same function under a second name. It must stay below `setParameters`, as fields are
   * filled in order.
   */
  readonly updateConfig = this.setParameters;

  async login(options: LoginOptions): Promise<void> {
    const instanceId = newInstanceId();
    const { enableLogUpload } = this.config;
    // Runs before the arguments are checked, so a refused login is reported too. That is why
    // `options` may still be missing here and needs the `?.`.
    reportSession(this.context, String(instanceId), options?.uid, enableLogUpload);
    const token = this.checkLogin(options);
    // The clock starts after the argument check: bad arguments reject without a link report, while
    // a login refused for its state does get one.
    const start = steadyNow();
    try {
      await this.beginLogin(options.uid, token, instanceId);
    } catch (error) {
      // Only an `RtmError` has the codes that the report needs. Anything else is passed on
      // unreported.
      if (error instanceof RtmError) this.reportLink(error, start);
      throw error;
    }
  }

  async logout(): Promise<void> {
    // A login still under way is allowed to finish first. If it fails, this logout rejects with
    // the same error and goes no further.
    await this.loginPromise;
    const session = this.leaveSession();
    if (!session) return;
    await session.logoutHandler();
    // The session may have been replaced or removed during the goodbye, for instance by
    // `logoutSync`. Without this check a newer login would be reset here.
    if (this.session === session) this.onLoggedOut();
    this.info('Log out success');
  }

  /** For pages that are about to close: the state is right on return, the goodbye runs on. */
  logoutSync(): void {
    // Unlike `logout` this doesn't wait for a running login but cuts it short. The checks for the
    // latest login and the same session elsewhere exist for this case.
    const session = this.leaveSession();
    if (!session) return;
    // The second handler catches a failed goodbye, which nobody awaits and which would otherwise
    // be an unhandled rejection.
    session.logoutHandler().then(
      () => this.info('Log out success'),
      (error: unknown) => this.logError(error),
    );
    this.onLoggedOut();
  }

  renewToken(token: string): Promise<void> {
    // The bare name means the imported function, not this method, so nothing calls itself. The
    // same holds for `getChannelMemberCount`.
    return renewToken(this.current, this, token);
  }

  createChannel(channelId: string): RtmChannel {
    // No login is needed to make a channel: it gets the current-login object, not a session.
    if (isValidId(channelId)) return new RtmChannel(channelId, this.current, this.logger);
    throw new RtmInvalidArgumentError(
      ['The %s in the arguments is invalid', 'channelId'],
      CreateChannelError.CREATE_CHANNEL_ERR_INVALID_ARGUMENT,
    );
  }

  getChannelMemberCount(channelIds: string[]): Promise<Record<string, number>> {
    return getChannelMemberCount(this.current, channelIds);
  }

  createMessage = createMessage;

  async sendMessageToPeer(
    message: OutgoingMessage,
    peerId: string,
    options: SendOptions = {},
  ): Promise<SendResult> {
    // Checked before the state, so a bad message is refused as such even when logged out.
    validateRtmMessage(message, PeerMessageError.PEER_MESSAGE_ERR_INVALID_MESSAGE);
    // Read once, since the state may change during the wait below. CONNECTING, ABORTED and
    // DISCONNECTED are all refused.
    const isWaiting = this.connectionState === 'RECONNECTING';
    if (!isWaiting && this.connectionState !== 'CONNECTED')
      throw new RtmInvalidStateError(
        'Failed to send the peer-to-peer message. The client is not logged in',
        PeerMessageError.PEER_MESSAGE_ERR_USER_NOT_LOGGED_IN,
      );
    // Taken before the wait, so the message stays with the session it was sent in and can't slip
    // into a later login.
    const session = this.current.getSession();
    try {
      // The result of the wait goes along with the request; a client that is already connected
      // passes 0.
      const waited = isWaiting ? await this.current.afterReconnection(session) : 0;
      const request = { message, target: peerId, toPeer: true, options, waited };
      return await session.sender.checkAndDispatchMessage(request);
    } catch (error) {
      // The rxjs timeout is no `RtmError` and must be translated before the general case. An
      // `RtmError` then passes unchanged, and a `TypeError`, say, becomes an `RtmFailureError`
      // that keeps it as `originalError`.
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

  /**
   * Like the attribute methods below, this waits for the attribute code to load and then hands the
   * call over unchanged.
   */
  async setLocalUserAttributes(attributes: AttributeRecord): Promise<void> {
    return (await this.attributes()).setLocalUserAttributes(attributes);
  }

  async addOrUpdateLocalUserAttributes(attributes: AttributeRecord): Promise<void> {
    return (await this.attributes()).addOrUpdateLocalUserAttributes(attributes);
  }

  async deleteLocalUserAttributesByKeys(keys: string[]): Promise<void> {
    return (await this.attributes()).deleteLocalUserAttributesByKeys(keys);
  }

  async clearLocalUserAttributes(): Promise<void> {
    return (await this.attributes()).clearLocalUserAttributes();
  }

  /**
   * Reading takes a user id, whereas the changes above take none and concern the local user.
   */
  async getUserAttributes(userId: string): Promise<AttributeRecord> {
    return (await this.attributes()).getUserAttributes(userId);
  }

  async getUserAttributesByKeys(userId: string, keys: string[]): Promise<AttributeRecord> {
    return (await this.attributes()).getUserAttributesByKeys(userId, keys);
  }

  async setChannelAttributes(
    channelId: string,
    attributes: AttributeRecord,
    options?: ChangeOptions,
  ): Promise<void> {
    return (await this.attributes()).setChannelAttributes(channelId, attributes, options);
  }

  async addOrUpdateChannelAttributes(
    channelId: string,
    attributes: AttributeRecord,
    options?: ChangeOptions,
  ): Promise<void> {
    return (await this.attributes()).addOrUpdateChannelAttributes(channelId, attributes, options);
  }

  async deleteChannelAttributesByKeys(
    channelId: string,
    keys: string[],
    options?: ChangeOptions,
  ): Promise<void> {
    return (await this.attributes()).deleteChannelAttributesByKeys(channelId, keys, options);
  }

  async clearChannelAttributes(channelId: string, options?: ChangeOptions): Promise<void> {
    return (await this.attributes()).clearChannelAttributes(channelId, options);
  }

  async getChannelAttributes(channelId: string): Promise<ChannelAttributes> {
    return (await this.attributes()).getChannelAttributes(channelId);
  }

  async getChannelAttributesByKeys(channelId: string, keys: string[]): Promise<ChannelAttributes> {
    return (await this.attributes()).getChannelAttributesByKeys(channelId, keys);
  }

  /** Stores a file on the chunk servers; the message that comes back is sent like any other. */
  async createMediaMessageByUploading(
    file: Blob,
    params?: UploadParams,
    handler?: TransferHandler,
  ): Promise<MediaMessage> {
    // A failed load is to count as a failed upload, hence this code; `downloadMedia` passes its
    // own.
    const media = await this.loadMedia(UploadMediaError.UPLOAD_MEDIA_ERR_FAILURE);
    return media.createMediaMessageByUploading(file, params, handler);
  }

  async downloadMedia(mediaId: string, handler?: TransferHandler): Promise<Blob> {
    const media = await this.loadMedia(DownloadMediaError.DOWNLOAD_MEDIA_ERR_FAILURE);
    return media.downloadMedia(mediaId, handler);
  }

  /**
   * One place for the error code that the attribute methods give to the loader.
   */
  private attributes() {
    return this.loadAttributes(AttributeOperationError.ATTRIBUTE_OPERATION_ERR_FAILURE);
  }

  private checkLogin(options: LoginOptions): string {
    const refuse = (text: string) => new RtmInvalidArgumentError(text, LoginError.LOGIN_ERR_INVALID_ARGUMENT);
    // The record test comes first because reading `uid` from null or undefined would throw a plain
    // `TypeError`.
    if (!isPlainRecord(options) || !isValidId(options.uid)) throw refuse('not a valid user id');
    const token = options.token ?? '';
    if (typeof token !== 'string') throw refuse('The "token" is not a valid string.');
    // The app id given as token counts as no token, so `beginLogin` falls back to the one in the
    // context.
    return token === this.context.appId ? '' : token;
  }

  /**
   * Only DISCONNECTED lets a login through; after ABORTED the caller has to log out first.
   */
  private async beginLogin(uid: string, token: string, instanceId: bigint): Promise<void> {
    // The running session needs the context for its next connection: leave it alone.
    if (this.connectionState !== 'DISCONNECTED')
      throw new RtmInvalidStateError(
        'The client has to be logged out first',
        LoginError.LOGIN_ERR_ALREADY_LOGIN,
      );
    // Must precede `loginImpl`, whose session is built on this context and logs in with its `uid`
    // and `token`.
    Object.assign(this.context, { uid, sid: String(instanceId), token: token || this.context.token });
    this.info(`RTM Client logging in as ${uid}`);
    // Runs without a pause up to its first await, by which time the state is CONNECTING. A second
    // `login` called right after this one is therefore refused.
    const login = this.loginImpl(instanceId);
    this.loginPromise = login;
    // A logout may end this login and a newer one begin: then both fields are the newer one's.
    const isLatest = () => this.loginPromise === login;
    try {
      await login;
    } catch (error) {
      // Forgets the token of the failed login, so that a later login without a token doesn't pick
      // it up.
      if (isLatest()) this.context.token = '';
      throw error;
    } finally {
      if (isLatest()) this.loginPromise = undefined;
    }
  }

  private async loginImpl(instanceId: bigint): Promise<void> {
    const session = new Session(this.context, instanceId, this.logger);
    // Set before the state changes, so listeners that hear of CONNECTING already find the session.
    this.current.session = session;
    session
      .on('connected', () => this.onConnected(session))
      .on('interrupted', () => this.onConnectionStateChanged('RECONNECTING', 'INTERRUPTED'))
      .on('dropped', (code) => this.userDropHandler(code))
      .on('ended', () => this.current.emit('sessionEnded'))
      .on('tokenExpired', () => this.onTokenExpired())
      .on('peerMessage', (...message) => this.emit('MessageFromPeer', ...message))
      .on('callMessage', (...message) => this.invitationManager.onCallMessage(...message))
      .on('peerNotice', (...notice) => this.peerStatuses.onNotice(...notice));
    this.onConnectionStateChanged('CONNECTING', 'LOGIN');
    try {
      // Called only after the listeners are attached, so no event of the login is missed.
      await session.loginHandler();
    } catch (cause) {
      const error = loginFailure(cause);
      // Neither after a logout nor after being thrown out is there anything left to take back.
      if (this.session === session && this.connectionState === 'CONNECTING') {
        // Cleared before the event goes out, because a listener may log in again at once. That
        // login sets its own session and promise, and the catch in `beginLogin` then sees that it
        // is no longer the latest and leaves the new token alone.
        this.current.session = undefined;
        const isTimeout = error.code === LoginError.LOGIN_ERR_TIMEOUT;
        this.onConnectionStateChanged('DISCONNECTED', isTimeout ? 'LOGIN_TIMEOUT' : 'LOGIN_FAILURE');
      }
      throw error;
    }
  }

  private onConnected(session: Session): void {
    // Has to be read before the next line overwrites the state.
    const isBack = this.connectionState === 'RECONNECTING';
    this.onConnectionStateChanged('CONNECTED', 'LOGIN_SUCCESS');
    // Sent after the state change, so whoever was waiting for it finds CONNECTED.
    if (isBack) this.current.emit('RECONNECTED');
    // Runs after the first login as well as after each reconnection.
    this.peerStatuses.restore(session);
  }

  private onConnectionStateChanged(state: ConnectionState, reason: ConnectionChangeReason): void {
    // The field first, then the listeners inside, then the application's: whoever hears of a state
    // can already read it from `connectionState`.
    this.current.connectionState = state;
    this.current.emit('connectionStateChanged', state);
    this.emit('ConnectionStateChanged', state, reason);
  }

  private onTokenExpired(): void {
    this.warn('The token has expired: renew it');
    this.emit('TokenExpired');
  }

  private userDropHandler(code: number): void {
    const unknown = { line: `User kicked off for unknown code: ${code}`, reason: 'INTERRUPTED' } as const;
    // A code for a login elsewhere gives REMOTE_LOGIN; one that the table lacks gives INTERRUPTED.
    // Both end in ABORTED.
    const { line, reason } = DROPS[code] ?? unknown;
    this.logError(line);
    this.onConnectionStateChanged('ABORTED', reason);
  }

  /** The session that needs a goodbye. Where there is none, the client is logged out on return. */
  private leaveSession(): Session | null {
    if (this.connectionState === 'DISCONNECTED') {
      this.logError('Already in logout state');
      // Rejects the promise of `logout`, but is thrown straight at the caller of `logoutSync`.
      throw new RtmInvalidStateError(
        'Logout failure. The client has already been logged out',
        LogoutError.LOGOUT_ERR_USER_NOT_LOGGED_IN,
      );
    }
    // After ABORTED the session object is still there, but the service has already ended it, so it
    // gets no goodbye and is only cleared away.
    if (this.session && this.connectionState !== 'ABORTED') {
      this.current.report('Logout');
      return this.session;
    }
    this.info('Reset connection state from "ABORTED" to "DISCONNECTED"');
    this.onLoggedOut();
    return null;
  }

  private onLoggedOut(): void {
    // Session and invitations go before the event, so a listener that logs in again on
    // DISCONNECTED doesn't have its new session wiped. The token in the context stays for a login
    // without one.
    this.current.session = undefined;
    this.invitationManager.clear();
    this.onConnectionStateChanged('DISCONNECTED', 'LOGOUT');
  }

  private reportLink(error: RtmError, start: number): void {
    // An error without a code is reported as 1. The duration is rounded: from 1000.2 to 1250.9
    // gives 251.
    this.current.report('Link', {
      ackedServerIp: '',
      destServerIp: '',
      ec: error.code ?? 1,
      sc: error.serverCode,
      responseTime: Math.round(steadyNow() - start),
    });
  }
}
