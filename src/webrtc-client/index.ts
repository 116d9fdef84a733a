/**
 * The WebRTC client: `OrvanaRTC` makes clients and tracks, a client joins a channel, publishes and
 * subscribes. Everything an application needs is here.
 *
 *     const client = OrvanaRTC.createClient({ mode: 'live', codec: 'vp8', role: 'host' });
 *     // Before the join, which tells at once of everybody who is there.
 *     client.on('user-published', async (user, mediaType) => {
 *       const track = await client.subscribe(user, mediaType);
 *       track.play('element-id');
 *     });
 *     await client.join(appId, 'channel', token, uid);
 *     const tracks = await OrvanaRTC.createMicrophoneAndCameraTracks();
 *     await client.publish(tracks);
 */
export { OrvanaRTC, type OrvanaRTCFactory } from './client/factory';
export { ErrorCode, OrvanaRTCError } from './foundation';

export type { ClientEvents } from './client/client-events';
export type { ClientConfig } from './client/config';
export type { OrvanaRTCClient } from './client/orvana-rtc-client';
export type { RemoteUser } from './client/remote-user';
export type { CustomAudioConfig, CustomVideoConfig, ScreenVideoConfig } from './client/track-factory';
export type {
  ClientRole,
  ClientRoleOptions,
  DisconnectedReason,
  GatewayConnectionState,
} from './signalling/gateway';
export type {
  InjectStreamConfig,
  TranscodingConfig,
} from './signalling/workers/live-streaming/configuration';
export type {
  ChannelMediaInfo,
  ChannelMediaRelayConfiguration,
} from './signalling/workers/relay/configuration';
export type { RelayErrorCode, RelayEvent, RelayState } from './signalling/workers/relay/relay-client';
export type { LowStreamParameter } from './transport';
export type {
  AudioEncoderConfiguration,
  CloudProxyMode,
  CustomReportItem,
  LocalAudioTrackStats,
  LocalVideoTrackStats,
  MediaKind,
  NetworkQualityStats,
  OptimizationMode,
  RemoteAudioTrackStats,
  RemoteVideoTrackStats,
  RTCStats,
  TurnServerEntry,
  Uid,
  VideoCodec,
  VideoEncoderConfiguration,
} from './foundation';
export type {
  BeautyEffectOptions,
  BufferSourceAudioTrack,
  BufferSourceConfig,
  BufferSourceOptions,
  CameraOptions,
  CameraVideoTrack,
  DesktopSource,
  DeviceChangeInfo,
  LocalAudioTrack,
  LocalTrack,
  LocalVideoTrack,
  MicrophoneAudioTrack,
  MicrophoneOptions,
  RemoteAudioTrack,
  RemoteVideoTrack,
  ScreenAudioChoice,
  VideoPlayOptions,
} from './media';
