/**
 * What the folders of the WebRTC client know of each other: types only. A class stands behind each
 * face; whoever needs nothing but the face takes it from here.
 */
import type { ChooseServerReply, ServerPushes, SignalRequestType, TrafficStats } from '../../wire/rtc';
import type { RelayFailure } from '../../wire/rtc-workers';
import type { Question, SdkEventEmitter } from './emitter';
import type { OrvanaRTCError } from './errors';
import type { StatsUploadKind, TrackHint } from './enums';
import type { AudioEncoderConfiguration, SvcConfig, VideoEncoderConfiguration } from './presets';
import type {
  LocalAudioTrackStats,
  LocalVideoTrackStats,
  NetworkQualityStats,
  RemoteAudioTrackStats,
  RemoteVideoTrackStats,
  RTCStats,
} from './stats';

export type MediaKind = 'audio' | 'video';
/** A text where the application gave its users names. */
export type Uid = number | string;
export type VideoCodec = 'vp8' | 'vp9' | 'av1' | 'h264';
export type ClientMode = 'rtc' | 'live';
export type ClientRole = 'audience' | 'host';
/** 0 high, 1 low. */
export type RemoteStreamType = 0 | 1;

// The join

export type CloudProxyMode = 'disabled' | 'normal' | '443only' | 'proxy3' | 'proxy4' | 'proxy5';

/** One media relay. A port of 0 or none isn't offered. */
export interface TurnServerEntry {
  turnServerURL: string;
  username: string;
  password: string;
  udpport?: number;
  tcpport?: number;
  /** Over TLS. */
  security?: boolean;
  /** Media goes through relays only. */
  forceturn?: boolean;
}

export interface TurnServerConfig {
  mode: 'auto' | 'manual' | 'original-manual' | 'off';
  /** In mode "original-manual" the browser's own records. */
  servers: TurnServerEntry[] | RTCIceServer[];
  serversFromGateway?: TurnServerEntry[];
}

/**
 * One join. Everybody holds the same record, so that a renewed session id or token reaches all who
 * work for this join.
 */
export interface JoinInfo {
  clientId: string;
  appId: string;
  /** Session id: 32 upper-case hexadecimal digits. */
  sid: string;
  cname: string;
  /** 0 while a text user id isn't resolved yet. */
  uid: number;
  stringUid?: string;
  /** The app id when the application joins without a token. */
  token: string;
  turnServer: TurnServerConfig;
  proxyServer?: string;
  cloudProxyServer: CloudProxyMode;
  optionalInfo?: string;
  aesmode?: string;
  /** The media secret, wrapped for the service. */
  aespassword?: string;
  aessalt?: string;

  // Known once a gateway has been chosen.
  cid?: number;
  vid?: string;
  apResponse?: ChooseServerReply;
  uni_lbs_ip?: string;
  /** "host:port". */
  gatewayAddrs?: string[];
  /** Written by the gateway client when the gateway sends it to other addresses. */
  multiIP?: { uni_lbs_ip?: string; gateway_ip?: string };
}

/** Bounds that the service sets for what is sent, in kbps. A limit is new when its id is. */
export interface BitrateLimit {
  id: string | number;
  uplink: UplinkLimit;
  low_stream_uplink?: { bitrate?: number };
}
export interface UplinkLimit {
  max_bitrate: number;
  min_bitrate: number;
}

// Tracks

export type OptimizationMode = 'motion' | 'detail' | 'balanced';

export interface LocalTrackEvents {
  'track-ended': [];
  'source-state-change': [state: string];
  'beauty-effect-overload': [];
  '@need_renegotiate': Question;
  '@need_replace_track': Question<[track: MediaStreamTrack]>;
  '@need_close': [];
  '@need_add_track': Question<[track: LocalTrackFace]>;
  '@need_remove_track': Question<[track: LocalTrackFace]>;
  '@need_sid': Question<[], string>;
  '@set_optimization_mode': Question<[mode: OptimizationMode]>;
  '@get_stats': Question<[], LocalAudioTrackStats | LocalVideoTrackStats>;
  '@need_reset_remote_sdp': Question;
}

export interface RemoteTrackEvents {
  'first-frame-decoded': [];
  '@get_stats': Question<[], RemoteAudioTrackStats | RemoteVideoTrackStats>;
}

interface TrackFace {
  readonly trackMediaType: MediaKind;
  /** What is sent or played now. */
  _mediaStreamTrack: MediaStreamTrack;
  /** What was captured or received. */
  _originMediaStreamTrack: MediaStreamTrack;
  _hints: TrackHint[];
  getTrackId(): string;
  getMediaStreamTrack(skipReport?: boolean): MediaStreamTrack;
}

export interface LocalTrackFace extends TrackFace, SdkEventEmitter<LocalTrackEvents> {
  getTrackLabel(): string;
  setEnabled(enabled: boolean): Promise<void>;
  close(): void;
}

/** Levels run from 0 to 1. */
interface Audible {
  _source: { getAudioAvgLevel(): number };
  getVolumeLevel(): number;
}

export interface LocalAudioTrackFace extends LocalTrackFace, Audible {
  _encoderConfig?: AudioEncoderConfiguration;
  /** Only of a microphone track. */
  _config?: { DTX?: boolean };
}

/** Several published audio tracks, sent as one. */
export interface MixingAudioTrackFace extends LocalAudioTrackFace {
  readonly trackList: LocalAudioTrackFace[];
  addAudioTrack(track: LocalAudioTrackFace): void;
  removeAudioTrack(track: LocalAudioTrackFace): void;
}

export interface LocalVideoTrackFace extends LocalTrackFace {
  _encoderConfig?: VideoEncoderConfiguration;
  _scalabiltyMode?: SvcConfig;
  _optimizationMode?: OptimizationMode;
  /** Size of the captured picture; 0 or none while unknown. */
  _videoWidth?: number;
  _videoHeight?: number;
  clone(
    encoderConfig?: VideoEncoderConfiguration,
    scalabilityMode?: SvcConfig,
    optimizationMode?: OptimizationMode,
    trackId?: string,
  ): LocalVideoTrackFace;
  setBitrateLimit(limit: UplinkLimit): Promise<void>;
}

interface RemoteTrackFace extends TrackFace, SdkEventEmitter<RemoteTrackEvents> {
  getUserId(): Uid;
  _updateOriginMediaStreamTrack(track: MediaStreamTrack): void;
  _destroy(): void;
}

export interface RemoteAudioTrackFace extends RemoteTrackFace, Audible {
  _isFreeze(): boolean;
}

export interface RemoteVideoTrackFace extends RemoteTrackFace {
  _videoWidth?: number;
  _videoHeight?: number;
  /** Frozen ms of each full 6 s of playback, oldest first; whoever reports one takes it off. */
  _player?: { freezeTimeCounterList: number[] };
}

/** Somebody else in the channel. */
export interface RemoteUserFace {
  readonly uid: Uid;
  /** The user's number inside the gateway. */
  _uintid: number;
  _audioTrack?: RemoteAudioTrackFace;
  _videoTrack?: RemoteVideoTrackFace;
  readonly hasAudio: boolean;
  readonly hasVideo: boolean;
  /** The tracks while the user sends that kind. */
  readonly audioTrack?: RemoteAudioTrackFace;
  readonly videoTrack?: RemoteVideoTrackFace;
}

// Media connections

export type P2PConnectionState = 'disconnected' | 'connecting' | 'connected';

export interface OfferMessage {
  messageType: 'OFFER';
  sdp: string;
  offererSessionId: 104;
  /** A refused offer may be sent once more. */
  retry: boolean;
}
export interface AnswerMessage {
  sdp: string;
}

/** Events of a media connection by their `ConnectionEvent`. */
export interface ConnectionEvents {
  'connection-state-change': [state: P2PConnectionState, previous: P2PConnectionState];
  'need-answer': Question<[offer: OfferMessage], AnswerMessage>;
  'need-renegotiate': Question<[sdp: string], AnswerMessage>;
  /** True: the gateway is away, so the next negotiation has to wait for it. */
  'need-unpub': Question<[], boolean>;
  'need-unsub': Question<[], boolean>;
  'need-upload': [kind: StatsUploadKind, record: Record<string, unknown>];
  /** Ms. */
  'need-signal-rtt': Question<[], number>;
  'p2p-lost': [];
  /** The id of the peer connection that the gateway misses. */
  'gateway-p2p-lost': [p2pid: number];
}

export interface P2PConnectionFace extends SdkEventEmitter<ConnectionEvents> {
  readonly ID: number;
  readonly connectionId: string;
  readonly connectionState: P2PConnectionState;
  /** Ms since the epoch. */
  readonly startTime: number;
  readonly readyToReconnect: boolean;
  readonly disconnectedReason?: OrvanaRTCError;
  /** The gateway knows the peer connection by this id. */
  readonly pc: { readonly ID: number };
  getUserId(): Uid;
  /** 1 best to 5 worst. */
  getNetworkQuality(): number;
  startP2PConnection(): Promise<void>;
  /** With the flag the gateway isn't told. */
  closeP2PConnection(skipSignal?: boolean): Promise<void>;
  createWaitConnectionConnectedPromise(): Promise<void>;
  /** Parks the connection until the gateway is back; `reconnectPC` ends that. */
  readyToReconnectPC(): void;
  reconnectPC(reason?: OrvanaRTCError): Promise<void>;
}

export interface LowStreamParameter {
  width?: number;
  height?: number;
  framerate?: number;
  /** Kbps. */
  bitrate?: number;
}

export interface LocalTrackPublisherFace extends P2PConnectionFace {
  readonly isLowStreamConnection: boolean;
  readonly audioTrack?: LocalAudioTrackFace;
  readonly videoTrack?: LocalVideoTrackFace;
  lowStreamConnection?: LocalTrackPublisherFace;
  lowStreamParameter?: LowStreamParameter;
  /** A track was added in the last 8 s: too early to judge the uplink. */
  readonly detecting: boolean;
  readonly _waitingSuccessResponse: boolean;
  getAllTracks(): LocalTrackFace[];
  addTracks(tracks: LocalTrackFace[]): Promise<void>;
  removeTracks(tracks: LocalTrackFace[], isUnpublish: boolean): Promise<void>;
  reportPublishEvent(succ: boolean, ec: string | null, extend?: string): void;
  handleUpdateBitrateLimit(limit: UplinkLimit): Promise<void>;
}

export interface SubscribeOptions {
  audio: boolean;
  video: boolean;
}

export interface RemoteTrackSubscriberFace extends P2PConnectionFace {
  readonly user: RemoteUserFace;
  readonly subscribeOptions: SubscribeOptions;
  readonly pc: { readonly ID: number; readonly _statsFilter: { setVideoIsReady(ready: boolean): void } };
  setSubscribeOptions(options: SubscribeOptions): Promise<void>;
}

/** Pushed by the gateway. */
export type UplinkStats = ServerPushes['ON_UPLINK_STATS'];

export interface StatsCollectorFace {
  /** `timestamp`: ms, when the record arrived. */
  readonly trafficStats?: TrafficStats & { timestamp: number };
  onStatsException?: (code: number, msg: string, uid: Uid) => void;
  onUploadPublishDuration?: (
    uid: Uid,
    audioPublishDuration: number,
    videoPublishDuration: number,
    subscribeElapse: number,
  ) => void;
  updateTrafficStats(stats: TrafficStats & { timestamp: number }): void;
  updateUplinkStats(stats: UplinkStats): void;
  getLocalAudioTrackStats(connectionId: string): LocalAudioTrackStats;
  getLocalVideoTrackStats(connectionId: string): LocalVideoTrackStats;
  getRemoteAudioTrackStats(connectionId: string): RemoteAudioTrackStats;
  getRemoteVideoTrackStats(connectionId: string): RemoteVideoTrackStats;
  getRemoteNetworkQualityStats(connectionId: string): NetworkQualityStats;
  getRTCStats(): RTCStats;
  reset(): void;
}

// The gateway

export type GatewayConnectionState =
  | 'DISCONNECTED'
  | 'CONNECTING'
  | 'CONNECTED'
  | 'RECONNECTING'
  | 'DISCONNECTING';

export type DisconnectedReason =
  | 'LEAVE'
  | 'NETWORK_ERROR'
  | 'SERVER_ERROR'
  | 'UID_BANNED'
  | 'IP_BANNED'
  | 'CHANNEL_BANNED';

type StateChange<S> = [state: S, previous: S, reason?: DisconnectedReason];

export interface GatewayEvents {
  'connection-state-change': StateChange<GatewayConnectionState>;
  'network-quality': [quality: NetworkQualityStats];
  'stream-type-change': [uid: Uid, streamType: RemoteStreamType];
  'is-p2p-dis': Question<[], boolean>;
  'dis-p2p': [];
  'req-gate-url': Question<[], string[]>;
  'need-sid': [];
}

export interface ClientRoleOptions {
  /** 1 low latency, 2 very low. */
  level?: 1 | 2;
}

export interface GatewayClientFace extends SdkEventEmitter<GatewayEvents> {
  state: GatewayConnectionState;
  readonly role: ClientRole;
  readonly joinInfo?: JoinInfo;
  readonly signal: {
    request(type: SignalRequestType, message?: Record<string, unknown>): Promise<Record<string, unknown>>;
  };
  /** Resolves with the user id that the gateway confirms. */
  join(joinInfo: JoinInfo, key: string): Promise<number>;
  leave(skipRequest?: boolean): Promise<void>;
  publish(connection: LocalTrackPublisherFace, streamType: 'high' | 'low'): Promise<void>;
  subscribe(connection: RemoteTrackSubscriberFace): Promise<void>;
  subscribeChange(connection: RemoteTrackSubscriberFace, options: SubscribeOptions): Promise<void>;
  unsubscribe(connection: RemoteTrackSubscriberFace): Promise<void>;
  setClientRole(role: ClientRole, options?: ClientRoleOptions): Promise<void>;
  setRemoteVideoStreamType(uid: Uid, streamType: RemoteStreamType): Promise<unknown>;
  setStreamFallbackOption(uid: Uid, fallbackType: 0 | 1 | 2): Promise<unknown>;
  pickSVCLayer(uid: Uid, layers: { spatialLayer: number; temporalLayer: number }): Promise<unknown>;
  renewToken(token: string): Promise<unknown>;
}

// The relay into other channels

export type RelayState = `RELAY_STATE_${'IDLE' | 'CONNECTING' | 'RUNNING' | 'FAILURE'}`;
export type RelayErrorCode = 'RELAY_OK' | 'SERVER_CONNECTION_LOST' | RelayFailure;
export type RelayEvent =
  | 'NETWORK_CONNECTED'
  | 'PACKET_JOINED_SRC_CHANNEL'
  | 'PACKET_JOINED_DEST_CHANNEL'
  | 'PACKET_SENT_TO_DEST_CHANNEL'
  | 'PACKET_UPDATE_DEST_CHANNEL';

// The client

export type UserInfoUpdate =
  | `${'mute' | 'unmute'}-${MediaKind}`
  | `${'enable' | 'disable'}-local-${MediaKind}`;

/** Events of a client by their `ClientEvent`. */
export interface ClientEvents<User = RemoteUserFace> {
  'user-joined': [user: User];
  'user-left': [user: User, reason?: string];
  'user-published': [user: User, mediaType: MediaKind];
  'user-unpublished': [user: User, mediaType: MediaKind];
  'user-info-updated': [uid: Uid, message: UserInfoUpdate];
  'connection-state-change': StateChange<GatewayConnectionState>;
  'network-quality': [quality: NetworkQualityStats];
  /** By rising level. */
  'volume-indicator': [volumes: { level: number; uid: Uid }[]];
  exception: [exception: { code: number; msg: string; uid: Uid }];
  'stream-fallback': [uid: Uid, state: 'fallback' | 'recover'];
  'token-privilege-will-expire': [];
  'token-privilege-did-expire': [];
  'media-reconnect-start': [uid: Uid];
  'media-reconnect-end': [uid: Uid];
  'stream-type-changed': [uid: Uid, streamType: RemoteStreamType];
  'crypt-error': [];
  'is-using-cloud-proxy': [isUsing: boolean];
  'live-streaming-error': [url: string, error: OrvanaRTCError];
  'live-streaming-warning': [url: string, warning: OrvanaRTCError];
  /** 0: the stream is in the channel. 5: it was removed. 1, 2, 3 and 10: it has failed. */
  'inject-status-change': [status: number, uid: number, url: string];
  'media-relay-state': [state: RelayState, errorCode: RelayErrorCode];
  'media-relay-progress': [event: RelayEvent];
  error: [error: { reason: unknown }];
}
