/**
 * What the session core and the stores see of the media service. The service runs over one of two
 * wrappers: the WebRTC client in a page, the native engine in the desktop shell.
 */
import type { Emitter } from '../../base/emitter';
import type { LocalVideoRenderState, MediaEncryptionMode, RemoteVideoRenderState } from '../enums';
import type { EduStreamData } from '../room/records';
import type { OrvanaDesktopRTCWrapper } from './desktop';
import type { CaptureRect } from './desktop/engine';

export interface MediaServiceConfig {
  platform: 'web' | 'desktop';
  /** An embedded-browser client, when the desktop setting has one. */
  cefClient?: unknown;
  /** The native engine on the desktop; in a page the WebRTC client's factory, which is the default. */
  orvanaSdk?: unknown;
  codec: string;
  appId: string;
  rtcArea: string;
  rtmArea?: string;
  /** Desktop only. */
  desktopLogPath?: { logPath: string; videoSourceLogPath: string };
}

export interface ChannelJoin {
  channel: string;
  token: string;
  uid: number;
  info?: unknown;
}

/** A picture's size in pixels. */
export class VideoDimensions {
  constructor(
    readonly width = 640,
    readonly height = 480,
  ) {}
}

export interface EncoderConfig extends VideoDimensions {
  frameRate: number;
}

export interface CameraOptions {
  deviceId?: string;
  /** What is left out is the browser's choice. */
  encoderConfig?: Partial<EncoderConfig>;
}

export interface MicrophoneOptions {
  deviceId?: string;
}

export interface MediaDevice {
  deviceId: string;
  label: string;
  kind: 'videoinput' | 'audioinput';
}

export interface EncryptionConfig {
  mode: MediaEncryptionMode;
  /** Passed through, never logged. */
  key: string;
}

/** A window that the desktop engine can share. */
export interface ShareableWindow {
  ownerName: string;
  name: string;
  windowId: number | string;
  /** Base64 text. */
  image: string;
}

export interface ScreenShareOptions {
  shareAudio?: 'auto' | 'enable' | 'disable';
  encoderConfig?: string;
}

export interface ScreenShareStart {
  /** Desktop only. */
  windowId?: number | string;
  params: ChannelJoin & { joinInfo?: string };
  /** Desktop only. */
  config?: { profile?: number; rect?: CaptureRect };
}

export interface VideoPlayOptions {
  fit?: 'cover' | 'contain' | 'fill';
}

/** A track of the WebRTC client, as far as renderers and stores touch it. */
export interface VideoTrack {
  readonly isPlaying: boolean;
  play(element: HTMLElement | string, options?: VideoPlayOptions): void;
  stop(): void;
  getTrackId(): string;
}

export interface LocalVideoTrack extends VideoTrack {
  getTrackLabel(): string;
}

export interface AudioTrack {
  readonly isPlaying: boolean;
  play(): void;
  stop(): void;
}

export interface LocalAudioTrack extends AudioTrack {
  getTrackLabel(): string;
  getVolumeLevel(): number;
}

export interface RemoteUser {
  uid: number;
  videoTrack?: VideoTrack;
  audioTrack?: AudioTrack;
}

/** Binds one video source to one page element. */
interface VideoRenderer {
  /** 0 for local renderers. */
  readonly uid: number;
  readonly channel: string | number;
  readonly sourceType: 'default' | 'screen';
  videoTrack?: VideoTrack;
  readonly renderFrameRate: number;
  /** Reports without a frame while the renderer waited for its first one. */
  readonly freezeCount: number;
  readonly _playing: boolean;
  getUuid(): string;
  play(element: HTMLElement, fit?: boolean): void;
  setFPS(frameRate: number): void;
}

export interface LocalRenderer extends VideoRenderer {
  readonly local: true;
  readonly renderState: LocalVideoRenderState;
  stop(preview?: boolean): void;
}

export interface RemoteRenderer extends VideoRenderer {
  readonly local: false;
  readonly renderState: RemoteVideoRenderState;
  stop(): void;
}

interface LossRates {
  audioStats: { audioLossRate?: number };
  videoStats: { videoLossRate?: number };
}

export interface NetworkQualityReport {
  downlinkNetworkQuality: number;
  uplinkNetworkQuality: number;
  rtt?: number;
  localPacketLoss?: LossRates;
  /** Records keyed by remote uid. */
  remotePacketLoss?: { audioStats: Record<string, unknown>; videoStats: Record<string, unknown> };
  channel?: string;
  /** Desktop only. */
  cpuUsage?: number;
}

export interface ConnectionChange {
  /** The native engine numbers its states. */
  curState: string | number;
  revState?: string;
  reason?: string | number;
  channel?: string;
}

export interface VolumeReport {
  speakers: { uid: number; volume: number }[];
  speakerNumber: number;
  totalVolume: number;
  channel?: string;
}

/** A local track ended: a device's, the screen's, or the camera's own after `closeCamera`. */
export interface TrackEnded {
  resource?: 'video' | 'audio';
  tag?: 'cameraRenderer' | 'cameraTestRenderer' | 'microphoneTrack' | 'microphoneTestTrack';
  trackId?: string;
  screen?: true;
  video?: true;
  type?: 'localCameraRenderer';
}

export interface VideoStateChange {
  state: number;
  error?: number;
  type?: 'video';
  msg?: unknown;
}

interface RenderFigures {
  renderState?: number;
  renderFrameRate?: number;
  freezeCount?: number;
}

export interface LocalVideoStats {
  stats?: { encoderOutputFrameRate?: number; [figure: string]: unknown };
}

export interface RemoteVideoStats {
  user: { uid: number };
  stats: { uid?: number; decoderOutputFrameRate?: number; [figure: string]: unknown };
}

/** Fired again by the service just as the wrapper sends them. */
interface SharedEvents {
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

/** The public events of the media service. */
export interface MediaServiceEvents extends SharedEvents {
  /** `curState` holds the wrapper's whole record. */
  'connection-state-change': [change: { curState: ConnectionChange }];
  'user-published': [event: { user: RemoteUser; remoteUserRender: RemoteRenderer }];
  'user-unpublished': [event: { user: RemoteUser; remoteUserRender: RemoteRenderer }];
  localVideoStats: [stats: RenderFigures & LocalVideoStats];
  remoteVideoStats: [stats: { user: { uid: number }; stats: RenderFigures & RemoteVideoStats['stats'] }];
  'audio-device-changed': [change?: unknown];
  'video-device-changed': [change?: unknown];
  'audio-autoplay-failed': [];
}

/** Lists of stream uuids; a key given as `undefined` clears the list kept so far. */
export interface SubscribeOptions {
  includeAudioStreams?: string[];
  includeVideoStreams?: string[];
  excludeAudioStreams?: string[];
  excludeVideoStreams?: string[];
}

/** Decides which remote streams a page receives: those that both the class and the media channel know. */
export interface StreamCoordinator {
  addEduStreams(streams: EduStreamData[]): void;
  removeEduStreams(streams: EduStreamData[]): void;
  updateSubscribeOptions(options: SubscribeOptions): void;
}

/** Operations that the service offers just as its wrapper does. */
interface MediaOperations {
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

/** The contract of both wrappers. */
export interface MediaWrapper extends Emitter<MediaWrapperEvents>, MediaOperations {
  /** Page: the main WebRTC client. Desktop: the native engine. */
  readonly client: unknown;
  /** Pages only. */
  readonly streamCoordinator?: StreamCoordinator;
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
}

/** What pages have beyond the common contract. */
export interface WebMediaWrapper extends MediaWrapper {
  readonly cameraTrack?: LocalVideoTrack;
  readonly microphoneTrack?: LocalAudioTrack;
  readonly cameraTestTrack?: LocalVideoTrack;
  readonly microphoneTestTrack?: LocalAudioTrack;
  readonly screenVideoTrack?: LocalVideoTrack;
  publishedVideo: boolean;
  publishedAudio: boolean;
}

/** The one media facade of a class. `EduManager` builds it and hands it out as `mediaService`. */
export interface MediaService extends Emitter<MediaServiceEvents>, MediaOperations {
  readonly sdkWrapper: MediaWrapper;
  readonly isWeb: boolean;
  readonly isDesktopShell: boolean;
  /** The wrapper, seen as the one or the other. */
  readonly web: WebMediaWrapper;
  readonly desktop: OrvanaDesktopRTCWrapper;
  cameraRenderer?: LocalRenderer;
  cameraTestRenderer?: LocalRenderer;
  screenRenderer?: LocalRenderer;
  remoteUsersRenderer: RemoteRenderer[];
  /** Set while the microphone is open; the desktop setting keeps an empty record there. */
  microphoneTrack?: LocalAudioTrack | Record<string, never>;
  fire<K extends keyof MediaServiceEvents>(event: K, ...payload: MediaServiceEvents[K]): void;
  join(join: ChannelJoin): Promise<void>;
  joinSubChannel(join: ChannelJoin): Promise<void>;
  closeCamera(): Promise<void>;
  closeMicrophone(): Promise<void>;
  startScreenShare(start: ScreenShareStart): Promise<void>;
  destroyAllRenderers(): void;
  getCameraLabel(): string;
  getMicrophoneLabel(): string;
  getSpeakerLabel(): string;
  getTestCameraLabel(): string;
  getTestMicrophoneLabel(): string;
  getPlaybackVolume(): number;
  changePlaybackVolume(volume: number): Promise<void>;
}
