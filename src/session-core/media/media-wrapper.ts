import type { Emitter } from '../../base/emitter';
import type {
  CameraOptions,
  ChannelJoin,
  EncoderConfig,
  EncryptionConfig,
  MediaDevice,
  MicrophoneOptions,
  ScreenShareOptions,
  ScreenShareStart,
  ShareableWindow,
} from './options';
import type {
  ConnectionChange,
  LocalVideoStats,
  NetworkQualityReport,
  RemoteVideoStats,
  TrackEnded,
  VideoStateChange,
  VolumeReport,
} from './reports';
import type { LocalAudioTrack } from '../../webrtc-client';
import type { MediaRelay } from '../../wire/rest';
import type { NativeDevices } from './desktop/devices';
import type { StreamCoordinator } from './stream-coordinator';
import type { RemoteUser, VideoTrack } from './tracks';

/** Fired again by the service just as the wrapper sends them. */
export interface SharedEvents {
  'network-quality': [report: NetworkQualityReport];
  'volume-indication': [report: VolumeReport];
  'local-audio-volume': [report: { totalVolume: number }];
  exception: [error: unknown];
  'track-ended': [track: TrackEnded];
  /** Desktop only. */
  rtcStats: [stats: { cpuTotalUsage?: number; [figure: string]: unknown }];
  localVideoStateChanged: [change: VideoStateChange];
}

interface UserEvent {
  user: RemoteUser;
  mediaType?: 'video' | 'audio';
  channel?: string | number;
  /** Of an embedded-browser client: the event that it sent. */
  caller?: { name: string };
}

/** What both wrappers tell the service. */
export interface MediaWrapperEvents extends SharedEvents {
  'connection-state-change': [change: ConnectionChange];
  'user-published': [event: UserEvent];
  'user-unpublished': [event: UserEvent];
  localVideoStats: [stats: LocalVideoStats];
  remoteVideoStats: [stats: RemoteVideoStats];
  'stream-fallback': [
    event: { uid: number | string; isFallbackOrRecover: string | boolean; channel?: string },
  ];
  'token-privilege-will-expire': [];
  'token-privilege-did-expire': [];
  /** Desktop only: the own camera or microphone has changed its state. */
  'user-info-updated': [event: { uid: number; state: number; type: 'video' | 'audio'; msg: unknown }];
}

/** Devices that have a name, and those of the device test. */
export type NamedDevice = 'camera' | 'microphone' | 'speaker' | 'testCamera' | 'testMicrophone';

/** What the media service runs over: the WebRTC client in a page (web/), the native engine in the desktop shell (desktop/). */
export interface MediaWrapper extends Emitter<MediaWrapperEvents> {
  /** Page: the main WebRTC client. Desktop: the native engine. */
  readonly client: unknown;
  /** In the main channel. */
  readonly joined: boolean;
  /** In the desktop shell only. */
  readonly devices?: NativeDevices;

  // In a page only: the engine draws by itself.
  readonly streamCoordinator?: StreamCoordinator;
  readonly cameraTrack?: VideoTrack;
  readonly cameraTestTrack?: VideoTrack;
  readonly microphoneTestTrack?: LocalAudioTrack;
  readonly screenVideoTrack?: VideoTrack;
  /** Whether a device that opens in the channel is sent. */
  publishedVideo?: boolean;
  publishedAudio?: boolean;

  /** While the microphone is open; of the engine's an empty record. */
  readonly microphoneTrack?: LocalAudioTrack | Record<string, never>;
  /** Empty when it isn't open, or can't be known. */
  labelOf(device: NamedDevice): string;
  /** A page resolves with the local uid. */
  join(join: ChannelJoin): Promise<number | void>;
  /** A page resolves with the channel's new client. */
  joinSubChannel(join: ChannelJoin): Promise<unknown>;
  /** The native engine closes its devices at once. */
  closeCamera(): Promise<void> | void;
  closeMicrophone(): Promise<void> | void;
  /** The desktop resolves with the uid of the shared window. */
  startScreenShare(start: ScreenShareStart): Promise<number | void>;
  /** From 0 to 100. */
  changePlaybackVolume(volume: number): void;
  getPlaybackVolume(): number;
  /** For the joins that follow. */
  useRelay(relay: MediaRelay): void;

  // The service offers these just as its wrapper does.
  leaveSubChannel(channel: string): Promise<void>;
  leave(): Promise<void>;
  publish(): Promise<void>;
  unpublish(): Promise<void>;
  openCamera(options?: CameraOptions): Promise<void>;
  changeCamera(deviceId: string): Promise<void>;
  changeResolution(config: EncoderConfig): Promise<void>;
  openMicrophone(options?: MicrophoneOptions): Promise<void>;
  changeMicrophone(deviceId: string): Promise<void>;
  /** True stops sending. */
  muteLocalVideo(mute: boolean): Promise<void>;
  muteLocalAudio(mute: boolean): Promise<void>;
  /** True stops receiving. */
  muteRemoteVideo(uid: number, mute: boolean): Promise<void>;
  muteRemoteAudio(uid: number, mute: boolean): Promise<void>;
  getCameras(): Promise<MediaDevice[]>;
  getMicrophones(): Promise<MediaDevice[]>;
  enableMediaEncryptionConfig(enable: boolean, config: EncryptionConfig): number;
  openTestCamera(options?: CameraOptions): Promise<void>;
  closeTestCamera(): void;
  changeTestCamera(deviceId: string): Promise<void>;
  /** A record, or the name of a preset. */
  changeTestResolution(config: EncoderConfig | string): Promise<void>;
  openTestMicrophone(options?: MicrophoneOptions): Promise<void>;
  closeTestMicrophone(): void;
  changeTestMicrophone(deviceId: string): Promise<void>;
  /** Desktop: the windows to choose from. */
  prepareScreenShare(options?: ScreenShareOptions): Promise<ShareableWindow[] | void>;
  stopScreenShare(): Promise<void>;
  init(): Promise<void> | void;
  release(): Promise<void> | void;
  reset(): void;
  /** A page gets its new main client, the desktop shell its native engine. */
  prepare(): unknown;
}
