import { Emitter } from '../../base/emitter';
import type { LocalAudioTrack } from '../../webrtc-client';
import type { MediaRelay } from '../../wire/rest';
import { GenericError, GenericErrorWrapper } from '../errors';
import { EduLogger } from '../logging/logger';
import { reportService } from '../setup';
import type { OrvanaDesktopRTCWrapper } from './desktop';
import type { NativeDevice, NativeEngine } from './desktop/engine';
import type { MediaWrapper, SharedEvents } from './media-wrapper';
import type {
  CameraOptions,
  ChannelJoin,
  EncoderConfig,
  EncryptionConfig,
  MicrophoneOptions,
  ScreenShareOptions,
  ScreenShareStart,
  ShareableWindow,
} from './options';
import { LocalUserRenderer, type RemoteUserRenderer } from './renderers';
import type { ConnectionChange, LocalVideoStats, RemoteVideoStats, RenderFigures } from './reports';
import type { RemoteUser, VideoTrack } from './tracks';
import type { OrvanaWebRtcWrapper } from './web';
import { followWrapper } from './wrapper-events';
import { createWrapper, unfollowDevices } from './wrappers';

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

/** The public events of the media service. */
export interface MediaServiceEvents extends SharedEvents {
  /** `curState` holds the wrapper's whole record. */
  'connection-state-change': [change: { curState: ConnectionChange }];
  'user-published': [event: { user: RemoteUser; remoteUserRender: RemoteUserRenderer }];
  'user-unpublished': [event: { user: RemoteUser; remoteUserRender: RemoteUserRenderer }];
  localVideoStats: [stats: RenderFigures & LocalVideoStats];
  remoteVideoStats: [stats: { user: { uid: number }; stats: RenderFigures & RemoteVideoStats['stats'] }];
  'audio-device-changed': [change?: unknown];
  'video-device-changed': [change?: unknown];
  'audio-autoplay-failed': [];
}

/** They come all the time. */
const UNLOGGED: (keyof MediaServiceEvents)[] = [
  'local-audio-volume',
  'volume-indication',
  'network-quality',
  'localVideoStats',
  'remoteVideoStats',
];

/** Users and renderers hold half of the page: their numbers are enough. */
const printable = (value: unknown): unknown =>
  value instanceof Object && 'remoteUserRender' in value
    ? { uid: (value.remoteUserRender as RemoteUserRenderer).uid }
    : value;

/**
 * The one media facade of a class: stores open devices and join channels here, get a renderer for
 * each picture, and listen to what happens to them. `EduManager` builds it and hands it out as
 * `mediaService`.
 */
export class MediaService extends Emitter<MediaServiceEvents> {
  cameraRenderer?: LocalUserRenderer;
  cameraTestRenderer?: LocalUserRenderer;
  screenRenderer?: LocalUserRenderer;
  remoteUsersRenderer: RemoteUserRenderer[] = [];
  /** Set while the microphone is open; the desktop setting keeps an empty record there. */
  microphoneTrack?: LocalAudioTrack | Record<string, never>;
  readonly sdkWrapper: MediaWrapper;
  readonly isDesktopShell: boolean;

  constructor(config: MediaServiceConfig) {
    super();
    EduLogger.info(`[rtcProvider] appId: ${config.appId}, platform: ${config.platform}`);
    this.isDesktopShell = config.platform === 'desktop';
    this.sdkWrapper = createWrapper(config, this);
    followWrapper(this, this.sdkWrapper);
  }

  get isWeb(): boolean {
    return !this.isDesktopShell;
  }

  /** The wrapper, in a page. */
  get web(): OrvanaWebRtcWrapper | undefined {
    return this.isWeb ? (this.sdkWrapper as OrvanaWebRtcWrapper) : undefined;
  }

  /** The wrapper, in the desktop shell. */
  get desktop(): OrvanaDesktopRTCWrapper | undefined {
    return this.isDesktopShell ? (this.sdkWrapper as OrvanaDesktopRTCWrapper) : undefined;
  }

  get engine(): NativeEngine | undefined {
    return this.desktop?.client;
  }

  fire<K extends keyof MediaServiceEvents>(event: K, ...payload: MediaServiceEvents[K]): void {
    const values = payload.map(printable);
    if (!UNLOGGED.includes(event)) EduLogger.info(values[0], values);
    this.emit(event, ...payload);
  }

  /** After the class: nothing that is plugged in or out concerns it any more. */
  dispose(): void {
    unfollowDevices(this);
  }

  async join(join: ChannelJoin): Promise<void> {
    const api = 'joinChannel';
    reportService.startTick('joinRoom', 'rtc', api);
    try {
      await this.sdkWrapper.join(join);
    } catch (error) {
      const { code, message } = GenericErrorWrapper(error);
      const errCode = String(code ?? message);
      void reportService.reportElapse('joinRoom', 'rtc', { api, result: false, errCode });
      throw error;
    }
    void reportService.reportElapse('joinRoom', 'rtc', { api, result: true });
  }

  async leave(): Promise<void> {
    try {
      await this.sdkWrapper.leave();
    } catch (error) {
      throw GenericErrorWrapper(error);
    } finally {
      this.destroyAllRenderers();
    }
  }

  /** The test camera isn't part of the class. */
  destroyAllRenderers(): void {
    this.cameraRenderer = dropRenderer(this.cameraRenderer, 'camera');
    this.screenRenderer = dropRenderer(this.screenRenderer, 'screen');
    this.dropMicrophone();
    if (!this.remoteUsersRenderer.length) return;
    for (const renderer of this.remoteUsersRenderer) if (renderer._playing) renderer.stop();
    this.remoteUsersRenderer = [];
    EduLogger.info('remove remote users renderer success');
  }

  async joinSubChannel(join: ChannelJoin): Promise<void> {
    if (!join.channel) throw 'channelName is invalid';
    await this.sdkWrapper.joinSubChannel(join);
  }

  async leaveSubChannel(channel: string): Promise<void> {
    EduLogger.info(`call leaveSubChannel ${JSON.stringify(channel)}`);
    if (!channel) throw new GenericError('channelName is invalid');
    await this.sdkWrapper.leaveSubChannel(channel);
  }

  publish(): Promise<void> {
    return this.sdkWrapper.publish();
  }

  unpublish(): Promise<void> {
    return this.sdkWrapper.unpublish();
  }

  async openCamera(options?: CameraOptions): Promise<void> {
    await this.sdkWrapper.openCamera(options);
    this.cameraRenderer = this.rendererOf(this.sdkWrapper.cameraTrack, this.cameraRenderer);
  }

  async closeCamera(): Promise<void> {
    try {
      await this.sdkWrapper.closeCamera();
    } finally {
      if (!this.sdkWrapper.cameraTrack) {
        this.cameraRenderer?.stop();
        this.cameraRenderer = undefined;
      }
    }
  }

  changeCamera(deviceId: string): Promise<void> {
    return this.sdkWrapper.changeCamera(deviceId);
  }

  changeResolution(config: EncoderConfig): Promise<void> {
    return this.sdkWrapper.changeResolution(config);
  }

  async openMicrophone(options?: MicrophoneOptions): Promise<void> {
    await this.sdkWrapper.openMicrophone(options);
    this.microphoneTrack = this.sdkWrapper.microphoneTrack;
  }

  async closeMicrophone(): Promise<void> {
    try {
      await this.sdkWrapper.closeMicrophone();
    } finally {
      this.microphoneTrack = this.sdkWrapper.microphoneTrack;
    }
  }

  changeMicrophone(deviceId: string): Promise<void> {
    return this.sdkWrapper.changeMicrophone(deviceId);
  }

  muteLocalVideo(mute: boolean): Promise<void> {
    return this.sdkWrapper.muteLocalVideo(mute);
  }

  muteLocalAudio(mute: boolean): Promise<void> {
    return this.sdkWrapper.muteLocalAudio(mute);
  }

  muteRemoteVideo(uid: number, mute: boolean): Promise<void> {
    return this.sdkWrapper.muteRemoteVideo(uid, mute);
  }

  muteRemoteAudio(uid: number, mute: boolean): Promise<void> {
    return this.sdkWrapper.muteRemoteAudio(uid, mute);
  }

  getCameras() {
    return this.sdkWrapper.getCameras();
  }

  getMicrophones() {
    return this.sdkWrapper.getMicrophones();
  }

  getCameraLabel(): string {
    return this.sdkWrapper.labelOf('camera');
  }

  getMicrophoneLabel(): string {
    return this.sdkWrapper.labelOf('microphone');
  }

  getTestCameraLabel(): string {
    return this.sdkWrapper.labelOf('testCamera');
  }

  getTestMicrophoneLabel(): string {
    return this.sdkWrapper.labelOf('testMicrophone');
  }

  /** A page can't know. */
  getSpeakerLabel(): string {
    return this.sdkWrapper.labelOf('speaker');
  }

  // Of the desktop. A page has no such devices.

  getNativeCurrentVideoDevice(): string {
    return this.sdkWrapper.devices?.currentCamera() ?? '';
  }

  getNativeVideoDevices(): NativeDevice[] {
    return this.sdkWrapper.devices?.cameras() ?? [];
  }

  getNativeCurrentAudioDevice(): string {
    return this.sdkWrapper.devices?.currentMicrophone() ?? '';
  }

  getNativeAudioDevices(): NativeDevice[] {
    return this.sdkWrapper.devices?.microphones() ?? [];
  }

  getNativeSpeakerLabel(): string {
    return this.sdkWrapper.devices?.speakerLabel() ?? '';
  }

  getPlaybackVolume(): number {
    return this.sdkWrapper.getPlaybackVolume();
  }

  async changePlaybackVolume(volume: number): Promise<void> {
    this.sdkWrapper.changePlaybackVolume(volume);
  }

  enableMediaEncryptionConfig(enable: boolean, config: EncryptionConfig): number {
    return this.sdkWrapper.enableMediaEncryptionConfig(enable, config);
  }

  /** For the joins that follow. */
  useRelay(relay: MediaRelay): void {
    this.sdkWrapper.useRelay(relay);
  }

  async openTestCamera(options?: CameraOptions): Promise<void> {
    await this.sdkWrapper.openTestCamera(options);
    this.cameraTestRenderer = this.rendererOf(this.sdkWrapper.cameraTestTrack, this.cameraTestRenderer);
  }

  closeTestCamera(): void {
    this.sdkWrapper.closeTestCamera();
    this.cameraTestRenderer?.stop();
    this.cameraTestRenderer = undefined;
  }

  async changeTestCamera(deviceId: string): Promise<void> {
    await this.sdkWrapper.changeTestCamera(deviceId);
    if (this.isWeb)
      this.cameraTestRenderer = this.rendererOf(this.sdkWrapper.cameraTestTrack, this.cameraTestRenderer);
  }

  changeTestResolution(config: EncoderConfig | string): Promise<void> {
    return this.sdkWrapper.changeTestResolution(config);
  }

  openTestMicrophone(options?: MicrophoneOptions): Promise<void> {
    return this.sdkWrapper.openTestMicrophone(options);
  }

  closeTestMicrophone(): void {
    this.sdkWrapper.closeTestMicrophone();
  }

  changeTestMicrophone(deviceId: string): Promise<void> {
    return this.sdkWrapper.changeTestMicrophone(deviceId);
  }

  /** On the desktop it resolves with the windows to choose from. */
  async prepareScreenShare(options: ScreenShareOptions = {}): Promise<ShareableWindow[] | void> {
    if (this.isDesktopShell) return this.sdkWrapper.prepareScreenShare();
    await this.sdkWrapper.prepareScreenShare(options);
    const { screenVideoTrack } = this.sdkWrapper;
    this.screenRenderer = screenVideoTrack && this.newRenderer('screen', screenVideoTrack);
  }

  async startScreenShare(start: ScreenShareStart): Promise<void> {
    await this.sdkWrapper.startScreenShare(start);
    if (this.isDesktopShell) this.screenRenderer = this.newRenderer('screen');
  }

  /** The renderer stays until its owner has stopped it. */
  stopScreenShare(): Promise<void> {
    return this.sdkWrapper.stopScreenShare();
  }

  init(): Promise<void> | void {
    return this.sdkWrapper.init();
  }

  release(): Promise<void> | void {
    return this.sdkWrapper.release();
  }

  /** Renderers stay as they are. */
  reset(): void {
    this.sdkWrapper.reset();
  }

  prepare(): unknown {
    return this.sdkWrapper.prepare();
  }

  private dropMicrophone(): void {
    if (!this.microphoneTrack) return;
    if (this.microphoneTrack.isPlaying) this.microphoneTrack.stop();
    this.microphoneTrack = undefined;
    EduLogger.info('remove local microphone track success');
  }

  /** The engine draws by itself. In a page, a device that was closed while it opened has nothing to show. */
  private rendererOf(videoTrack?: VideoTrack, held?: LocalUserRenderer): LocalUserRenderer | undefined {
    if (this.isWeb && !videoTrack) return undefined;
    if (!held) return this.newRenderer('default', videoTrack);
    held.videoTrack = videoTrack;
    return held;
  }

  private newRenderer(sourceType: 'default' | 'screen', videoTrack?: VideoTrack): LocalUserRenderer {
    return new LocalUserRenderer({ context: this, uid: 0, channel: 0, videoTrack, sourceType });
  }
}

function dropRenderer(renderer: LocalUserRenderer | undefined, name: string): undefined {
  if (!renderer) return;
  if (renderer._playing) renderer.stop();
  EduLogger.info(`remove local ${name} renderer success`);
}
