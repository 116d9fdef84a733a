import {
  defaultLocalAudioStats,
  defaultLocalVideoStats,
  logger,
  PromiseMutex,
  randomId,
  SdkEventEmitter,
  type CloudProxyMode,
  type CustomReportItem,
  type JoinInfo,
  type LocalAudioTrackStats,
  type LocalVideoTrackStats,
  type MediaKind,
  type NetworkQualityStats,
  type RemoteAudioTrackStats,
  type RemoteVideoTrackStats,
  type RTCStats,
  type TurnServerConfig,
  type TurnServerEntry,
  type Uid,
} from '../foundation';
import type { LocalTrack, RemoteAudioTrack, RemoteVideoTrack } from '../media';
import {
  GatewayClient,
  type ClientRole,
  type ClientRoleOptions,
  type GatewayConnectionState,
  type RemoteStreamType,
} from '../signalling/gateway';
import type {
  InjectStreamConfig,
  TranscodingConfig,
} from '../signalling/workers/live-streaming/configuration';
import type { LiveStreamingClient } from '../signalling/workers/live-streaming/live-streaming-client';
import type { ChannelMediaRelayConfiguration } from '../signalling/workers/relay/configuration';
import type { ChannelMediaRelayClient } from '../signalling/workers/relay/relay-client';
import {
  StatsCollector,
  type LocalTrackPublisher,
  type LowStreamParameter,
  type RemoteTrackSubscriber,
} from '../transport';
import type { ClientEvents } from './client-events';
import type { ClientConfig } from './config';
import { setUpClient } from './construction';
import * as dataMessages from './data-messages';
import * as dualStream from './dual-stream';
import { joinChannel } from './join';
import { leaveChannel } from './leave';
import { onDemand } from './on-demand';
import * as publishing from './publish';
import type { RemoteUser } from './remote-user';
import * as settings from './settings';
import * as subscribing from './subscribe';
import { enableVolumeIndicator } from './volume-indicator';

type Events = ClientEvents<RemoteUser>;

const CLIENT_ID_DIGITS = 5;

const liveStreaming = (client: OrvanaRTCClient) => onDemand(client, import('./live-streaming'));
const mediaRelay = (client: OrvanaRTCClient) => onDemand(client, import('./media-relay'));

/**
 * One presence in one channel. Fields that begin with an underscore belong to the files of this
 * folder, which do the work; an application uses the methods and the events.
 */
export class OrvanaRTCClient extends SdkEventEmitter<Events> {
  readonly _clientId = randomId(CLIENT_ID_DIGITS, 'client-');
  readonly _statsCollector = new StatsCollector(this._clientId);
  readonly _gateway: GatewayClient;
  readonly _leaveMutex = new PromiseMutex('client-leave');

  // The join. A reset clears it.
  _sessionId: string | null = null;
  _joinInfo?: JoinInfo;
  /** The token, or the app id of a join without one. */
  _key?: string;
  _channelName?: string;
  _uid?: Uid;
  /** Ends every request of this join to the access points. */
  _requestCancelSource = new AbortController();
  /** What this join has started and a reset ends: timers and listeners. */
  readonly _undoOnReset: (() => void)[] = [];
  _audioVolumeIndicationInterval?: ReturnType<typeof setInterval>;

  readonly _users: RemoteUser[] = [];
  /** End the wait for what the gateway confirms after a reconnection; every change of state stops them. */
  _confirmationTimers: ReturnType<typeof setTimeout>[] = [];

  _publishMutex = new PromiseMutex('client-publish');
  _highStream?: LocalTrackPublisher;
  _lowStream?: LocalTrackPublisher;
  /** Published tracks whose switching on and off the client follows, and how it stops to. */
  readonly _bindEnabledTracks = new Map<LocalTrack, () => void>();
  _isDualStreamEnabled = false;
  _lowStreamParameter?: LowStreamParameter;

  _isMediaBlocked = false;

  _subscribeMutex = new Map<Uid, PromiseMutex>();
  _remoteStream = new Map<Uid, RemoteTrackSubscriber>();
  /** What the application chose for each user; told again after a reconnection. */
  readonly _remoteStreamTypeCacheMap = new Map<Uid, RemoteStreamType>();
  readonly _streamFallbackTypeCacheMap = new Map<Uid, 0 | 1 | 2>();

  _liveRawStreamingClient?: LiveStreamingClient;
  _liveTranscodeStreamingClient?: LiveStreamingClient;
  _injectStreamingClient?: LiveStreamingClient;
  _channelMediaRelayClient?: ChannelMediaRelayClient;

  // Settings. They outlive a join.
  _turnServer: TurnServerConfig = { servers: [], mode: 'auto' };
  /** This one ends with the join. */
  _proxyServer?: string;
  _cloudProxyServerMode: CloudProxyMode = 'disabled';
  _encryptionMode = 'none';
  _encryptionSecret: string | null = null;
  /** Base64. */
  _encryptionSalt: string | null = null;

  constructor(readonly _config: ClientConfig) {
    super();
    this._gateway = setUpClient(this, _config);
  }

  /** A fault in the application's listener must not pass for one of the gateway or of the network. */
  override emit<K extends keyof Events>(event: K, ...args: Events[K]): void {
    try {
      super.emit(event, ...args);
    } catch (error) {
      logger.error(`[${this._clientId}] a listener of "${event}" failed`, error);
    }
  }

  get connectionState(): GatewayConnectionState {
    return this._gateway.state;
  }

  get remoteUsers(): RemoteUser[] {
    return this._users;
  }

  get localTracks(): LocalTrack[] {
    return this._highStream?.getAllTracks() ?? [];
  }

  get uid(): Uid | undefined {
    return this._uid;
  }

  get channelName(): string | undefined {
    return this._channelName;
  }

  /**
   * The gateway answers, but the network lets neither picture nor sound through, as one without UDP
   * does. Looked at with each "network-quality".
   */
  get isMediaBlocked(): boolean {
    return this._isMediaBlocked;
  }

  get isStringUID(): boolean {
    return Boolean(this._joinInfo?.stringUid);
  }

  /** Resolves with the number under which the channel knows the user. */
  join(
    appid: string,
    channel: string,
    token: string | null,
    uid?: Uid | null,
    optionalInfo?: string,
  ): Promise<number> {
    return joinChannel(this, { appid, channel, token, uid, optionalInfo });
  }

  /** Never rejects. */
  leave(): Promise<void> {
    return leaveChannel(this);
  }

  /** `isUserAction` is false when a published track was switched on again. */
  publish(tracks: LocalTrack | LocalTrack[], isUserAction = true): Promise<void> {
    return publishing.publish(this, tracks, isUserAction);
  }

  /** Without tracks: all of them. They go on capturing; closing them is the application's part. */
  unpublish(tracks?: LocalTrack | LocalTrack[], isUserAction = true): Promise<void> {
    return publishing.unpublish(this, tracks, isUserAction);
  }

  /** For the next low stream. */
  setLowStreamParameter(parameter: LowStreamParameter): void {
    dualStream.setLowStreamParameter(this, parameter);
  }

  /** Sends the video a second time, small, for receivers who ask for it. */
  enableDualStream(): Promise<void> {
    return dualStream.enableDualStream(this);
  }

  disableDualStream(): Promise<void> {
    return dualStream.disableDualStream(this);
  }

  subscribe(user: RemoteUser, mediaType: 'audio'): Promise<RemoteAudioTrack>;
  subscribe(user: RemoteUser, mediaType: 'video'): Promise<RemoteVideoTrack>;
  subscribe(user: RemoteUser, mediaType: MediaKind): Promise<RemoteAudioTrack | RemoteVideoTrack>;
  subscribe(user: RemoteUser, mediaType: MediaKind): Promise<RemoteAudioTrack | RemoteVideoTrack> {
    return subscribing.subscribe(this, user, mediaType);
  }

  /** Without a kind: both. */
  unsubscribe(user: RemoteUser, mediaType?: MediaKind): Promise<void> {
    return subscribing.unsubscribe(this, user, mediaType);
  }

  setClientRole(role: ClientRole, options?: ClientRoleOptions): Promise<void> {
    return settings.setClientRole(this, role, options);
  }

  /** Before a join. */
  setProxyServer(proxyServer: string): void {
    settings.setProxyServer(this, proxyServer);
  }

  /** Before a join. Media relays, or the browser's own ICE servers. */
  setTurnServer(turnServers: TurnServerEntry | TurnServerEntry[] | RTCIceServer | RTCIceServer[]): void {
    settings.setTurnServer(this, turnServers);
  }

  /**
   * Before a join: all goes through the network's own proxy. Media takes a relay: in mode "normal" over
   * UDP or TCP, "443only" port 443, "proxy3" UDP; "proxy4" (TCP) and "proxy5" (TLS) only when it must.
   */
  startProxyServer(mode?: Exclude<CloudProxyMode, 'disabled'>): void {
    settings.startProxyServer(this, mode);
  }

  stopProxyServer(): void {
    settings.stopProxyServer(this);
  }

  /** 0 high, 1 low. */
  setRemoteVideoStreamType(uid: Uid, streamType: RemoteStreamType): Promise<void> {
    return subscribing.setRemoteVideoStreamType(this, uid, streamType);
  }

  setStreamFallbackOption(uid: Uid, fallbackType: 0 | 1 | 2): Promise<void> {
    return subscribing.setStreamFallbackOption(this, uid, fallbackType);
  }

  /** For the next join. */
  setEncryptionConfig(encryptionMode: string, secret: string, salt?: Uint8Array): void {
    settings.setEncryptionConfig(this, encryptionMode, secret, salt);
  }

  renewToken(token: string): Promise<void> {
    return settings.renewToken(this, token);
  }

  /** From now until the client leaves, "volume-indicator" tells who is how loud. */
  enableAudioVolumeIndicator(): void {
    enableVolumeIndicator(this);
  }

  getRTCStats(): RTCStats {
    return this._statsCollector.getRTCStats();
  }

  /** Pushes to a CDN: the client's own stream, or with `transcoding` the channel as one picture. */
  async startLiveStreaming(url: string, transcoding?: boolean): Promise<void> {
    return (await liveStreaming(this)).startLiveStreaming(this, url, transcoding);
  }

  async setLiveTranscoding(config: TranscodingConfig): Promise<void> {
    return (await liveStreaming(this)).setLiveTranscoding(this, config);
  }

  async stopLiveStreaming(url: string): Promise<void> {
    return (await liveStreaming(this)).stopLiveStreaming(this, url);
  }

  /** Brings the stream at this address into the channel. */
  async addInjectStreamUrl(url: string, config?: Partial<InjectStreamConfig>): Promise<void> {
    return (await liveStreaming(this)).addInjectStreamUrl(this, url, config);
  }

  /** The oldest one. */
  async removeInjectStreamUrl(): Promise<void> {
    return (await liveStreaming(this)).removeInjectStreamUrl(this);
  }

  /** Shows a user of one channel in others. After a failure the next start needs a stop first. */
  async startChannelMediaRelay(configuration: ChannelMediaRelayConfiguration): Promise<void> {
    return (await mediaRelay(this)).startChannelMediaRelay(this, configuration);
  }

  /** Changes the destinations. */
  async updateChannelMediaRelay(configuration: ChannelMediaRelayConfiguration): Promise<void> {
    return (await mediaRelay(this)).updateChannelMediaRelay(this, configuration);
  }

  async stopChannelMediaRelay(): Promise<void> {
    return (await mediaRelay(this)).stopChannelMediaRelay(this);
  }

  /** At most 1024 bytes. */
  sendStreamMessage(message: string | Uint8Array): Promise<unknown> {
    return dataMessages.sendStreamMessage(this, message);
  }

  /** At most 1024 bytes. */
  sendMetadata(metadata: Uint8Array): Promise<unknown> {
    return dataMessages.sendMetadata(this, metadata);
  }

  sendCustomReportMessage(reports: CustomReportItem | CustomReportItem[]): Promise<void> {
    return settings.sendCustomReportMessage(this, reports);
  }

  getLocalAudioStats(): LocalAudioTrackStats {
    if (!this._highStream) return defaultLocalAudioStats();
    return this._statsCollector.getLocalAudioTrackStats(this._highStream.connectionId);
  }

  /** By uid, like the other remote statistics. */
  getRemoteAudioStats(): Record<Uid, RemoteAudioTrackStats> {
    return this._ofEachSubscriber((id) => this._statsCollector.getRemoteAudioTrackStats(id));
  }

  getLocalVideoStats(): LocalVideoTrackStats {
    if (!this._highStream) return defaultLocalVideoStats();
    return this._statsCollector.getLocalVideoTrackStats(this._highStream.connectionId);
  }

  getRemoteVideoStats(): Record<Uid, RemoteVideoTrackStats> {
    return this._ofEachSubscriber((id) => this._statsCollector.getRemoteVideoTrackStats(id));
  }

  getRemoteNetworkQuality(): Record<Uid, NetworkQualityStats> {
    return this._ofEachSubscriber((id) => this._statsCollector.getRemoteNetworkQualityStats(id));
  }

  pickSVCLayer(uid: Uid, layers: { spatialLayer: number; temporalLayer: number }): Promise<void> {
    return settings.pickSVCLayer(this, uid, layers);
  }

  private _ofEachSubscriber<T>(read: (connectionId: string) => T): Record<Uid, T> {
    const entries = [...this._remoteStream].map(([uid, { connectionId }]) => [uid, read(connectionId)]);
    return Object.fromEntries(entries) as Record<Uid, T>;
  }
}
