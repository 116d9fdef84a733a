/*
 * Keeps one client's membership of a channel and turns the events of its signal into a connection
 * state that listeners can follow. A join takes the uid, stores the join info and key, then opens
 * the signal, which asks back for join, rejoin or recovery data whenever it needs them. Publishing
 * and subscribing depend on that stored join info and hand their media connections to the
 * negotiation before starting them. While the signal reconnects, connections are parked instead of
 * started. Leaving and a closed signal both end in the same reset, which gives the uid back and
 * drops the key and the join info.
 */
import { wsBase } from '../../../wire/scheme';
import {
  emitAsPromise,
  ErrorCode,
  errorText,
  logger,
  OrvanaRTCError,
  safeEmitAsInvoker,
  SdkEventEmitter,
  type JoinInfo,
  type RetryConfig,
  type TurnServerEntry,
  type Uid,
} from '../../foundation';
import { reporter } from '../../foundation/reporting/event-reporter';
import type {
  LocalTrackPublisher,
  RemoteTrackSubscriber,
  StatsCollector,
  SubscribeOptions,
} from '../../transport';
import { reportCodeOf, reportJoin, reportQuit } from './channel-reports';
import { ChannelWatch } from './channel-watch';
import {
  DisconnectReason,
  GatewayEvent,
  SignalEvent,
  type DisconnectedReason,
  type GatewayConnectionState,
  type GatewayEvents,
  type RemoteStreamType,
} from './events';
import {
  joinMessage,
  rejoinMessage,
  type ClientTraits,
  type JoinMessage,
  type RejoinMessage,
} from './gateway-messages';
import { GatewaySignal, type MultiIpOption } from './gateway-signal';
import { releaseUid, takeUid } from './joined-uids';
import { Negotiation } from './negotiation';
import type { ClientRole, ClientRoleOptions } from './roles';

/** Ms that a leaving user waits for the gateway's good-bye. */
const LEAVE_TIMEOUT = 3000;

/** The gateway's relay listens this far above its socket. */
const RELAY_PORT_OFFSET = 30;

/**
 * Without a role the client starts as 'audience'. The mode and codec inherited from ClientTraits
 * go into the join message.
 */
export interface GatewaySpec extends ClientTraits {
  clientId: string;
  websocketRetryConfig: Partial<RetryConfig>;
  forceWaitGatewayResponse: boolean;
  statsCollector: StatsCollector;
  role?: ClientRole;
  clientRoleOptions?: ClientRoleOptions;
}

/** Where the gateway's socket is, for each "host:port" of it. */
export const gatewayUrls = (addresses: string[], proxyServer?: string): string[] =>
  addresses.map((address) => {
    // Without a proxy the address itself is the socket's place. With proxy "p", the address
    // "a:4000" becomes the base of "p" followed by "/ws/?h=a&p=4000", so the proxy learns the real
    // target from the query.
    if (!proxyServer) return wsBase(address);
    const [host, port] = address.split(':');
    return `${wsBase(proxyServer)}/ws/?h=${host}&p=${port}`;
  });

/** A client's presence in its channel, and the voice of its media connections at the gateway. */
export class GatewayClient extends SdkEventEmitter<GatewayEvents> {
  readonly clientId: string;
  readonly signal: GatewaySignal;
  role: ClientRole;
  joinInfo?: JoinInfo;
  /**
   * Sent as channel_key in the join message. It lives from join to reset, and getJoinMessage
   * throws without it.
   */
  private key?: string;
  private _state: GatewayConnectionState = 'DISCONNECTED';
  /**
   * Has to be set before the state becomes DISCONNECTED, because the state setter reads it while
   * it emits the change.
   */
  private _disconnectedReason?: DisconnectedReason;
  private _clientRoleOptions?: ClientRoleOptions;
  private readonly negotiation: Negotiation;
  /**
   * joinAt is null outside a channel, while duration keeps the length of the last stay in ms.
   */
  private readonly inChannelInfo: { joinAt: number | null; duration: number } = { joinAt: null, duration: 0 };
  /** Once the media took another way than the first access point named, the gateway wants to know. */
  private hasChangeBGPAddress = false;
  /** A new gateway was asked for since the last drop was reported. */
  private isSignalRecover = false;
  /**
   * Start of the join or of the latest reconnection, in ms. Join reports count from here, so a
   * reconnection isn't charged with the time since the first join.
   */
  private joinGatewayStartTime = 0;
  private readonly watch: ChannelWatch;

  constructor(readonly spec: GatewaySpec) {
    super();
    this.clientId = spec.clientId;
    this.role = spec.role ?? 'audience';
    this._clientRoleOptions = spec.clientRoleOptions;
    const { clientId, websocketRetryConfig: retryConfig, forceWaitGatewayResponse } = spec;
    this.signal = new GatewaySignal({ clientId, retryConfig, forceWaitGatewayResponse });
    this.negotiation = new Negotiation(this);
    this.watch = new ChannelWatch(this);
    // Both sets of listeners are attached before any join can open the signal, since its questions
    // for join info need somebody to answer them.
    this.handleConnection();
    this.handleQuestions();
  }

  get state(): GatewayConnectionState {
    return this._state;
  }

  /**
   * Setting the current state again does nothing, so listeners hear of real changes only. A reason
   * is passed along with DISCONNECTED alone, and just when one is known.
   */
  set state(state: GatewayConnectionState) {
    const previous = this._state;
    if (state === previous) return;
    this._state = state;
    const reason = state === 'DISCONNECTED' ? this._disconnectedReason : undefined;
    if (reason) this.emit(GatewayEvent.CONNECTION_STATE_CHANGE, state, previous, reason);
    else this.emit(GatewayEvent.CONNECTION_STATE_CHANGE, state, previous);
  }

  /** Resolves with the user id that the gateway confirms. */
  async join(joinInfo: JoinInfo, key: string): Promise<number> {
    const start = Date.now();
    // Going through a cloud proxy counts as another way from the start. Nothing in this class
    // clears the flag, so later joins of the same client report has_changed_gateway too.
    if (joinInfo.cloudProxyServer !== 'disabled') this.hasChangeBGPAddress = true;
    this.joinGatewayStartTime = start;
    try {
      // Comes before anything of this join is stored. When the uid can't be taken, the failure is
      // reported with null for the url and there is nothing to undo.
      takeUid(joinInfo);
    } catch (error) {
      reportJoin(joinInfo, start, null, error);
      throw error;
    }
    // Both must be in place before the signal opens, because it asks for the join message while
    // init is still pending and getJoinMessage throws without them.
    this.joinInfo = joinInfo;
    this.key = key;
    try {
      const urls = gatewayUrls(joinInfo.gatewayAddrs ?? [], joinInfo.proxyServer);
      const { uid } = await this.signal.init(urls);
      // The stay in the channel counts from the gateway's confirmation, not from the start of the
      // join, which the reports use.
      this.inChannelInfo.joinAt = Date.now();
      logger.debug(`[${this.clientId}] Connected to gateway server`);
      this.watch.start();
      return uid;
    } catch (error) {
      logger.error(`[${this.clientId}] User join failed`, errorText(error));
      reportJoin(joinInfo, start, this.signal.url, error);
      // A signal that closed by itself has ended this join already, and another may have begun.
      if (this.joinInfo === joinInfo) this.signal.close();
      throw error;
    }
  }

  async leave(skipRequest = false): Promise<void> {
    // Leaving twice, or without a join, returns at once and emits nothing.
    if (this.state === 'DISCONNECTED') return;
    // Set before the good-bye, so that a socket lost while waiting for it can't move the state to
    // RECONNECTING: onReconnecting checks for this value.
    this.state = 'DISCONNECTING';
    // The good-bye needs a connected signal. During a reconnection there is no one to tell, so the
    // signal is closed straight away.
    if (!skipRequest && this.signal.connectionState === 'CONNECTED') await this.sayGoodBye();
    this.signal.close();
    this.reset();
    // A join that hadn't reached the gateway leaves the signal nothing to tell.
    this._disconnectedReason = 'LEAVE';
    // If the closing signal has already run onClosed, the setter ignores this second DISCONNECTED
    // and listeners hear it once.
    this.state = 'DISCONNECTED';
  }

  /**
   * Needs a join, but not a live connection: during a reconnection the negotiation still takes the
   * connection over and start only parks it. In states other than CONNECTED and RECONNECTING the
   * call fails.
   */
  async publish(connection: LocalTrackPublisher, streamType: 'high' | 'low'): Promise<void> {
    this.checkJoined('publish');
    this.negotiation.servePublisher(connection, streamType);
    await this.start(connection, 'publish');
  }

  async subscribe(connection: RemoteTrackSubscriber): Promise<void> {
    this.checkJoined('subscribe');
    this.negotiation.serveSubscriber(connection);
    await this.start(connection, 'subscribe');
  }

  async subscribeChange(connection: RemoteTrackSubscriber, options: SubscribeOptions): Promise<void> {
    this.checkJoined('subscribe');
    await connection.setSubscribeOptions(options);
    // A change made during a reconnection is not refused. It goes on to the negotiation like one
    // made while connected.
    if (this.state !== 'RECONNECTING') this.checkConnected('subscribe change');
    await this.negotiation.tellKinds(connection);
  }

  /** The connection tells the gateway while it closes. */
  unsubscribe(connection: RemoteTrackSubscriber): Promise<void> {
    return connection.closeP2PConnection();
  }

  /** Before a join the role is only kept: the join tells it. */
  async setClientRole(role: ClientRole, options?: ClientRoleOptions): Promise<void> {
    if (options) this._clientRoleOptions = { ...options };
    if (this.state === 'CONNECTED') {
      // A host is told as level 0. An audience member gets the level kept from the latest options,
      // or 2 when none was ever given: options { level: 1 } send 1, no options send 2.
      const level = role === 'host' ? 0 : (this._clientRoleOptions?.level ?? 2);
      await this.signal.request('SET_CLIENT_ROLE', { role, level });
    }
    // Reached only after the gateway has answered, so a failed request leaves the old role in
    // place for the next join message.
    this.role = role;
  }

  setRemoteVideoStreamType(uid: Uid, streamType: RemoteStreamType): Promise<unknown> {
    return this.signal.request('SWITCH_VIDEO_STREAM', { stream_id: uid, stream_type: streamType });
  }

  setStreamFallbackOption(uid: Uid, fallbackType: 0 | 1 | 2): Promise<unknown> {
    return this.signal.request('SET_FALLBACK_OPTION', { stream_id: uid, fallback_type: fallbackType });
  }

  pickSVCLayer(uid: Uid, layers: { spatialLayer: number; temporalLayer: number }): Promise<unknown> {
    const { spatialLayer: spatial_layer, temporalLayer: temporal_layer } = layers;
    return this.signal.request('PICK_SVC_LAYER', { stream_id: uid, spatial_layer, temporal_layer });
  }

  /** A later join of the same session shows the new token too: the old one will have expired. */
  async renewToken(token: string): Promise<void> {
    await this.signal.request('RENEW_TOKEN', { token });
    // Both copies change only once the request has succeeded. The key goes into the join message
    // as channel_key, while joinInfo.token becomes the password of the relay entry at the next
    // connect.
    this.key = token;
    if (this.joinInfo) this.joinInfo.token = token;
  }

  getGatewayInfo(): Promise<{ version: string }> {
    return this.signal.request('GATEWAY_INFO');
  }

  async getGatewayVersion(): Promise<string> {
    return (await this.getGatewayInfo()).version;
  }

  getInChannelInfo(): { joinAt: number | null; duration: number } {
    const { inChannelInfo: info } = this;
    // The duration is refreshed at each call while in the channel. Joined at 1000 and asked at
    // 6000 it is 5000; after leaving at 9000 it stays 8000, with joinAt null. The caller gets a
    // copy, so changing it doesn't touch the client's own record.
    if (info.joinAt) info.duration = Date.now() - info.joinAt;
    return { ...info };
  }

  /**
   * Built anew each time the signal asks, so a later join carries the current role, the renewed
   * key and the index of the url now in use. That index picks the ticket in ap_response.
   */
  getJoinMessage(): JoinMessage {
    const { joinInfo, key, role, signal, spec } = this;
    if (!joinInfo || !key) throw noJoinInfo('generate join message');
    const { mode, codec } = spec;
    const hasChangedGateway = this.hasChangeBGPAddress;
    const urlIndex = signal.currentURLIndex;
    return joinMessage(joinInfo, { mode, codec, key, role, hasChangedGateway, urlIndex });
  }

  getRejoinMessage(): RejoinMessage {
    if (!this.joinInfo) throw noJoinInfo('generate rejoin message');
    return rejoinMessage(this.joinInfo);
  }

  private async sayGoodBye(): Promise<void> {
    let timer: ReturnType<typeof setTimeout> | undefined;
    // Whichever comes first ends the wait, the answer or 3000 ms. A request that fails is logged
    // and swallowed, so leave goes on to close the signal in either case.
    const patience = new Promise<void>((resolve) => (timer = setTimeout(resolve, LEAVE_TIMEOUT)));
    try {
      await Promise.race([this.signal.request('LEAVE'), patience]);
    } catch (error) {
      logger.warning(`[${this.clientId}] leave request failed, ignore`, errorText(error));
    } finally {
      // After a quick answer the timer would otherwise keep running for the rest of its 3 seconds.
      clearTimeout(timer);
    }
  }

  /**
   * Join info is there from the start of a join and through reconnections, so this check alone
   * doesn't prove that the gateway can be reached. That is what checkConnected is for.
   */
  private checkJoined(what: string): void {
    if (!this.joinInfo) throw new OrvanaRTCError(ErrorCode.UNEXPECTED_ERROR, `${what} no joinInfo`);
  }

  private checkConnected(what: string): void {
    if (this.state !== 'CONNECTED')
      new OrvanaRTCError(
        ErrorCode.INVALID_OPERATION,
        `can not ${what} when connection state is ${this.state}`,
      ).throw();
  }

  /** While the gateway is away the connection is parked; the owner starts it later. */
  private async start(connection: LocalTrackPublisher | RemoteTrackSubscriber, what: string): Promise<void> {
    // Has to come before checkConnected, which would refuse the RECONNECTING state.
    if (this.state === 'RECONNECTING') return connection.readyToReconnectPC();
    this.checkConnected(what);
    await connection.startP2PConnection();
  }

  /**
   * Runs on leave and on a closed signal, possibly both for one session. A second run finds joinAt
   * null and no join info, so the duration stays and the uid isn't released twice.
   */
  private reset(): void {
    const { inChannelInfo: info } = this;
    if (info.joinAt) {
      info.duration = Date.now() - info.joinAt;
      info.joinAt = null;
    }
    this.watch.stop();
    // The uid is released with the same join info that took it, so this must happen before
    // joinInfo is cleared below.
    if (this.joinInfo) releaseUid(this.joinInfo);
    this.negotiation.forgetAll();
    this.key = undefined;
    this.joinInfo = undefined;
  }

  private handleConnection(): void {
    const { signal, spec } = this;
    signal.on(SignalEvent.WS_CONNECTED, () => this.onConnected());
    signal.on(SignalEvent.WS_RECONNECTING, (reason) => this.onReconnecting(reason));
    signal.on(SignalEvent.WS_CLOSED, (reason) => this.onClosed(reason));
    signal.on('ON_UPLINK_STATS', (stats) => spec.statsCollector.updateUplinkStats(stats));
    signal.on(SignalEvent.REPORT_JOIN_GATEWAY, (error, url) => {
      if (this.joinInfo) reportJoin(this.joinInfo, this.joinGatewayStartTime, url, error);
    });
  }

  private handleQuestions(): void {
    const { signal } = this;
    signal.on(SignalEvent.REQUEST_JOIN_INFO, (answer) => answer(this.getJoinMessage()));
    signal.on(SignalEvent.REQUEST_REJOIN_INFO, (answer) => answer(this.getRejoinMessage()));
    // The outcome of recover goes back through the two callbacks: the new urls to answer, a
    // missing join info or a failed request for gateways to fail.
    signal.on(
      SignalEvent.REQUEST_RECOVER,
      (option, answer, fail) => void this.recover(option).then(answer, fail),
    );
    // When no owner gives an answer, the media counts as disconnected.
    signal.on(SignalEvent.IS_P2P_DISCONNECTED, (answer) =>
      answer(safeEmitAsInvoker(this, GatewayEvent.IS_P2P_DISCONNECTED) ?? true),
    );
    signal.on(SignalEvent.DISCONNECT_P2P, () => {
      // Forgetting comes before the event, so streams that a listener starts in reply to it aren't
      // wiped with the old ones.
      this.negotiation.forgetStreams();
      this.emit(GatewayEvent.DISCONNECT_P2P);
    });
    signal.on(SignalEvent.NEED_RENEW_SESSION, () => this.emit(GatewayEvent.NEED_RENEW_SESSION));
  }

  private async recover(option?: MultiIpOption): Promise<string[]> {
    if (!this.joinInfo) throw noJoinInfo('recover', 'gateway: ');
    // Addresses offered by the gateway are kept in the join info for the request that follows, and
    // the next join message then tells has_changed_gateway.
    if (option) {
      this.joinInfo.multiIP = option;
      this.hasChangeBGPAddress = true;
    }
    // Read and cleared by the next onReconnecting, which then reports the new session as a
    // recovery and not as a rejoin.
    this.isSignalRecover = true;
    return emitAsPromise(this, GatewayEvent.REQUEST_NEW_GATEWAY_LIST);
  }

  private onConnected(): void {
    // The relay entry is written before the state changes, so whoever starts a media connection on
    // CONNECTED already finds it in joinInfo.turnServer.
    this.updateTurnConfigFromSignal();
    this.state = 'CONNECTED';
    this.negotiation.catchUp();
    if (!this.joinInfo) return;
    this.tellRoleAgain();
    reportJoin(this.joinInfo, this.joinGatewayStartTime, this.signal.url);
  }

  /** The gateway forgets the level of an audience member with the connection. */
  private tellRoleAgain(): void {
    const { role, _clientRoleOptions: options } = this;
    // Only an audience member with a level of its own needs this. With no level, or level 0,
    // nothing is sent.
    if (role !== 'audience' || !options?.level) return;
    const what = `role: ${role}, type: ${options.level}`;
    logger.debug(`[${this.clientId}] patch to send set client role, ${what}`);
    this.setClientRole(role, options).catch(() => {
      // The next connection tells it again.
    });
  }

  private onReconnecting(reason: string): void {
    // A reason can be the empty string, as after a plain socket loss, and is then reported as
    // NETWORK_ERROR.
    if (this.joinInfo) reportQuit(this.joinInfo, reason || DisconnectReason.NETWORK_ERROR);
    // A leaving user waits for nothing any more.
    if (this.state !== 'DISCONNECTING') this.state = 'RECONNECTING';
    if (this.joinInfo) {
      const { sid, cname, appId: appid } = this.joinInfo;
      const extend = this.isSignalRecover ? { recover: true } : { rejoin: true };
      reporter.sessionInit(sid, { cname, appid, mode: this.spec.mode, extend });
    }
    this.isSignalRecover = false;
    // Restarts the clock, so that the join report sent by onConnected measures this reconnection
    // alone.
    this.joinGatewayStartTime = Date.now();
  }

  private onClosed(reason: DisconnectedReason): void {
    const code = reportCodeOf(reason);
    logger.debug(`[signal] websocket closed, reason: ${code}`);
    // The order matters: the quit report needs the join info that reset clears, and the reason
    // must be stored before the state setter emits it.
    if (this.joinInfo) reportQuit(this.joinInfo, code);
    this.reset();
    this._disconnectedReason = reason;
    this.state = 'DISCONNECTED';
  }

  /** Media may go through the gateway's own relay when it can't reach the gateway itself. */
  private updateTurnConfigFromSignal(): void {
    const { joinInfo, signal } = this;
    if (!joinInfo) return;
    const { turnServer, cloudProxyServer, proxyServer, uid, token } = joinInfo;
    // A relay entry needs all of three things: no cloud proxy, a TURN mode other than 'off' and a
    // known signal url.
    const url = cloudProxyServer === 'disabled' && turnServer.mode !== 'off' && signal.url;
    // The address of a proxy that names no port says nothing about a relay.
    const isKnown = url && (!proxyServer || /:\d+$/.test(proxyServer));
    // The list is replaced at each connect, so a relay of an earlier gateway doesn't linger. With
    // a proxy set, "p:443" yields an entry and plain "p" yields none.
    turnServer.serversFromGateway = isKnown ? [relayOf(url, String(uid), token)] : [];
  }
}

const noJoinInfo = (what: string, prefix = '') =>
  new OrvanaRTCError(ErrorCode.UNEXPECTED_ERROR, `${prefix}can not ${what}, no join info`);

function relayOf(url: string, username: string, password: string): TurnServerEntry {
  const { hostname, port, protocol } = new URL(url);
  // URL leaves the port empty when it is the protocol's default, so it is filled in here. Port
  // 4000 gives relay port 4030, a wss url without a port gives 473 and a ws url without one gives
  // 110.
  const relayPort = Number(port || (protocol === 'wss:' ? 443 : 80)) + RELAY_PORT_OFFSET;
  return {
    turnServerURL: hostname,
    tcpport: relayPort,
    udpport: relayPort,
    username,
    password,
    forceturn: false,
  };
}
