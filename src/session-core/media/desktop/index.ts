/*
 * Carries out a class's media calls on one native engine and passes the engine's events on as its
 * own. The constructor picks the device calls that fit the engine, starts it, listens to it and
 * tunes it; join then opens the channel and takes the sender's role, and leave gives both up. The
 * joined flag steers much of the rest: publishing needs it, stream mutes follow it, and the device
 * test is refused while it is set. Sub-channels and the shared window are left to helpers that
 * hold this wrapper. Event listeners write their latest figures into its fields, from which
 * quality reports are put together.
 */
import { Emitter } from '../../../base/emitter';
import { GenericErrorWrapper } from '../../errors';
import { EduLogger } from '../../logging/logger';
import type { MediaWrapper, MediaWrapperEvents, NamedDevice } from '../media-wrapper';
import {
  VideoDimensions,
  type CameraOptions,
  type ChannelJoin,
  type EncoderConfig,
  type EncryptionConfig,
  type MediaDevice,
  type MicrophoneOptions,
  type ScreenShareStart,
  type ShareableWindow,
} from '../options';
import { areaCodeOf } from './areas';
import { check, listen, RECEIVER, SENDER, wrapped } from './calls';
import { managedDevices, moduleDevices, type NativeDevices } from './devices';
import { NativeEncoderConfiguration } from './encoding';
import type { DeviceManagers, NativeDevice, NativeEngine } from './engine';
import { engineListeners } from './events';
import { NativeScreenShare } from './screen-share';
import { type DesktopWrapperConfig, startEngine, tuneEngine } from './set-up';
import { SubChannels } from './sub-channels';

declare global {
  /** Where the engine was told to log. */
  // eslint-disable-next-line no-var
  var setNativeAddonLogPath: string | undefined;
}

/**
 * The top of the engine's playback scale; callers of the wrapper count from 0 to 100.
 */
const FULL_VOLUME = 255;

const asRecords = (devices: NativeDevice[], kind: MediaDevice['kind']): MediaDevice[] =>
  devices.map(({ deviceid, devicename }) => ({ deviceId: deviceid, label: devicename, kind }));

/**
 * The media of a class on the desktop. The engine has one camera and one microphone, which serve the
 * device test too, receives everybody by itself, and sends as long as its role is that of a sender.
 */
export class OrvanaDesktopRTCWrapper extends Emitter<MediaWrapperEvents> implements MediaWrapper {
  readonly client: NativeEngine;
  readonly _cefClient?: unknown;
  readonly devices: NativeDevices;
  readonly appId: string;
  readonly area: number;
  logPath: string;
  videoSourceLogPath: string;
  /**
   * Set by join and cleared by leaveChannel or resetState.
   */
  joined = false;
  /** The engine calls the local user 0, and the main channel too. */
  localUid?: number = 0;
  channel?: number = 0;
  /**
   * This and the figures below are written by the engine's listeners in events.ts and read when a
   * quality report is made.
   */
  cpuUsage?: number = 0;
  lastMileDelay?: number = 0;
  _localAudioStats = { audioLossRate: 0 };
  _localVideoStats = { videoLossRate: 0 };
  /** By uid. */
  readonly _remoteAudioStats: Record<string, object> = {};
  readonly _remoteVideoStats: Record<string, object> = {};
  /**
   * An empty object while the microphone is open, undefined otherwise: a mark, not a real track.
   */
  microphoneTrack?: Record<string, never>;
  /**
   * Empty until getCameras has run; each run puts a new array here. The microphones' list works
   * alike.
   */
  cameraList: MediaDevice[] = [];
  microphoneList: MediaDevice[] = [];
  private readonly subChannels = new SubChannels(this);
  private readonly screen = new NativeScreenShare(this);
  /** Each begins to listen to something that outlives the class, and returns how to stop. */
  private readonly subscriptions = [() => listen(this.client, engineListeners(this))];
  /**
   * What undoes the running subscriptions. Empty means that nothing is listened to, which is how
   * init knows whether to begin.
   */
  private unsubscriptions: (() => void)[] = [];

  constructor(config: DesktopWrapperConfig) {
    super();
    const { OrvanaRtcEngine: engine, cefClient } = config;
    this.client = engine;
    this._cefClient = cefClient;
    // The presence of cefClient alone decides; the cast relies on the engine then having the
    // device managers.
    this.devices = cefClient
      ? managedDevices(engine as NativeEngine & DeviceManagers)
      : moduleDevices(engine);
    this.appId = config.appId;
    this.area = areaCodeOf(config.area);
    this.logPath = config.logPath ?? '';
    this.videoSourceLogPath = config.videoSourceLogPath ?? '';
    // The client and the log paths are set before this, as init subscribes through this.client.
    // Listening starts between starting and tuning, so events that tuning sets off are heard.
    wrapped(() => {
      startEngine(config);
      this.init();
      tuneEngine(config);
    });
  }

  /**
   * Cameras come first, then microphones, as they were last fetched; the engine is not asked.
   */
  get deviceList(): MediaDevice[] {
    return [...this.cameraList, ...this.microphoneList];
  }

  /** The device test has no devices of its own. */
  labelOf(device: NamedDevice): string {
    // The speaker's label comes straight from the engine. For the others the current id is looked
    // up in a fresh list; an id that is not listed gives an empty label.
    if (device === 'speaker') return this.devices.speakerLabel();
    const isCamera = device === 'camera' || device === 'testCamera';
    const id = isCamera ? this.devices.currentCamera() : this.devices.currentMicrophone();
    const listed = isCamera ? this.devices.cameras() : this.devices.microphones();
    return listed.find(({ deviceid }) => deviceid === id)?.devicename ?? '';
  }

  /** The engine finds its way by itself. */
  useRelay(): void {}

  /** Listens to the engine, unless it does already. */
  init(): void {
    // Without this a second call, such as the one in join after the constructor's, would register
    // each listener twice and every event would be fired twice.
    if (this.unsubscriptions.length) return;
    EduLogger.info('start observing the engine');
    this.unsubscriptions = this.subscriptions.map((subscribe) => subscribe());
  }

  /** For listeners on the engine or the shell: the next class in this window must not find them. */
  whileInClass(subscribe: () => () => void): void {
    // Kept as well as run: after a reset, init runs the whole list again, so the callback must
    // bear being called more than once.
    this.subscriptions.push(subscribe);
    this.unsubscriptions.push(subscribe());
  }

  /**
   * The way in for listeners outside the class. Only users coming and going are logged, as the
   * figures arrive too often.
   */
  fire<K extends keyof MediaWrapperEvents>(event: K, ...payload: MediaWrapperEvents[K]): void {
    if (event === 'user-published' || event === 'user-unpublished')
      EduLogger.info(`[orvana-viruz] ${event} ${JSON.stringify(payload)}`);
    this.emit(event, ...payload);
  }

  /**
   * Only stores the paths; enableLogPersist has to follow before the engine learns of the main
   * one.
   */
  setAddonLogPath({ logPath, videoSourceLogPath }: { logPath: string; videoSourceLogPath: string }): void {
    this.logPath = logPath;
    this.videoSourceLogPath = videoSourceLogPath;
  }

  enableLogPersist(): void {
    // With no path yet, the engine keeps its present log file and the global stays as it was.
    if (!this.logPath) return;
    this.client.setLogFile(this.logPath);
    globalThis.setNativeAddonLogPath = this.logPath;
  }

  prepare(): NativeEngine {
    return this.client;
  }

  /** The engine goes on joining after this. */
  async join({ token, channel, info, uid }: ChannelJoin): Promise<void> {
    wrapped(() => {
      // Listens again if a reset has taken the listeners off, and does so before joining, so that
      // the first events of the channel are not missed.
      this.init();
      const result = this.client.joinChannel(token, channel, info, uid);
      EduLogger.info('joinChannel', channel, uid, result);
      check(result, 'joinSubChannel failure');
      // Set only once check has seen the result. The role is taken last, and a later publish
      // merely repeats it.
      this.joined = true;
      this.takeRole(SENDER);
    });
  }

  /** A shared window would go on being sent: it has a connection of its own. */
  async leave(): Promise<void> {
    try {
      wrapped(() => this.leaveChannel());
    } finally {
      // Stands in finally so that the sharing ends even when leaving the channel throws.
      await this.screen.stop();
    }
  }

  async joinSubChannel(join: ChannelJoin): Promise<void> {
    wrapped(() => this.subChannels.join(join));
  }

  async leaveSubChannel(channel: string): Promise<void> {
    wrapped(() => this.subChannels.leave(channel));
  }

  async publish(): Promise<void> {
    EduLogger.info('Raw Message: media-service#publish, prepare');
    if (!this.joined) return EduLogger.info('before invoke publish, please join channel first');
    EduLogger.info('Raw Message: media-service#publish, publish');
    // Sending hangs on the role alone: no track is handed over, and camera and microphone stay as
    // they are.
    this.takeRole(SENDER);
  }

  async unpublish(): Promise<void> {
    if (this.joined) this.takeRole(RECEIVER);
    else EduLogger.info('before invoke unpublish, please join channel first');
  }

  enableMediaEncryptionConfig(enable: boolean, { mode, key }: EncryptionConfig): number {
    return this.client.enableEncryption(enable, { encryptionMode: mode, encryptionKey: key });
  }

  changePlaybackVolume(volume: number): void {
    // The engine wants a whole number: 50 gives 127.5, which is rounded to 128.
    this.client.setAudioPlaybackVolume(Math.round((volume * FULL_VOLUME) / 100));
  }

  /** From 0 to 100, with one decimal. */
  getPlaybackVolume(): number {
    // Multiplying by 1000 and dividing by 10 after rounding keeps one decimal: 128 of 255 gives
    // 502, then 50.2. A volume set as 50 is therefore not read back exactly.
    return Math.round((this.client.getAudioPlaybackVolume() / FULL_VOLUME) * 1000) / 10;
  }

  async muteLocalVideo(mute: boolean): Promise<void> {
    // Switches the local video itself off or on, not just its sending; the results of the engine
    // are not looked at.
    this.client.enableLocalVideo(!mute);
  }

  async muteLocalAudio(mute: boolean): Promise<void> {
    // Two steps: first the sent stream, then the local audio as a whole.
    EduLogger.info('muteLocalAudio ret', this.client.muteLocalAudioStream(mute));
    this.client.enableLocalAudio(!mute);
  }

  async muteRemoteVideo(uid: number, mute: boolean): Promise<void> {
    EduLogger.info('muteRemoteVideo ret', this.client.muteRemoteVideoStream(uid, mute));
  }

  async muteRemoteAudio(uid: number, mute: boolean): Promise<void> {
    EduLogger.info('muteRemoteAudio ret', this.client.muteRemoteAudioStream(uid, mute));
  }

  /**
   * Throws at once rather than returning a rejected promise.
   */
  muteRemoteVideoByClient(..._values: unknown[]): never {
    throw new Error('Method not implemented.');
  }

  muteRemoteAudioByClient(..._values: unknown[]): never {
    throw new Error('Method not implemented.');
  }

  async openCamera({ deviceId, encoderConfig }: CameraOptions = {}): Promise<void> {
    wrapped(() => {
      // The camera is enabled first, then chosen, then given its encoding. Without a deviceId the
      // engine stays with its current camera, without an encoderConfig with its current settings.
      check(this.client.enableLocalVideo(true), 'enableLocalVideo failure');
      if (deviceId) check(this.devices.chooseCamera(deviceId), 'setVideoDevice failure');
      if (encoderConfig) this.encodeAs(encoderConfig);
      // Before joining there is no stream to unmute, as in a device test.
      if (this.joined) EduLogger.info('muteLocalVideoStream ret', this.client.muteLocalVideoStream(false));
    });
  }

  closeCamera(): void {
    wrapped(() => {
      check(this.client.enableLocalVideo(false), 'enableLocalVideo failure');
      if (this.joined) check(this.client.muteLocalVideoStream(true), 'enableLocalVideo failure');
    });
  }

  async changeCamera(deviceId: string): Promise<void> {
    wrapped(() => check(this.devices.chooseCamera(deviceId), 'changeCamera failure'));
  }

  async changeResolution(config: EncoderConfig | string): Promise<void> {
    EduLogger.warn('changeResolution need implement', config);
  }

  async openMicrophone({ deviceId }: MicrophoneOptions = {}): Promise<void> {
    wrapped(() => {
      check(this.client.enableLocalAudio(true), 'enableLocalAudio failure');
      // Without an id the engine stays with its current microphone.
      if (deviceId) this.devices.chooseMicrophone(deviceId);
      this.microphoneTrack = {};
      if (this.joined) EduLogger.info('muteLocalAudioStream ret', this.client.muteLocalAudioStream(false));
    });
  }

  closeMicrophone(): void {
    // Cleared before the engine is called, so the microphone counts as closed even if one of the
    // calls below fails.
    this.microphoneTrack = undefined;
    wrapped(() => {
      check(this.client.enableLocalAudio(false), 'enableLocalAudio failure');
      this.devices.stopRecordingTest();
      if (this.joined) this.client.muteLocalAudioStream(true);
    });
  }

  async changeMicrophone(deviceId: string): Promise<void> {
    wrapped(() => check(this.devices.chooseMicrophone(deviceId), 'setAudioRecordingDevice failure'));
  }

  async getCameras(): Promise<MediaDevice[]> {
    // An engine without devicesListed gives undefined here, and the await passes at once. Asking
    // earlier could yield a list that is not ready.
    await this.client.devicesListed;
    this.cameraList = asRecords(this.devices.cameras(), 'videoinput');
    return this.cameraList;
  }

  async getMicrophones(): Promise<MediaDevice[]> {
    await this.client.devicesListed;
    this.microphoneList = asRecords(this.devices.microphones(), 'audioinput');
    return this.microphoneList;
  }

  async openTestCamera(options?: CameraOptions): Promise<void> {
    // The test calls go to the ordinary device calls once mayTest agrees. While joined they only
    // log a warning and resolve, so a caller cannot tell a refusal by an error.
    if (this.mayTest('openTestCamera')) await this.openCamera(options);
  }

  closeTestCamera(): void {
    if (this.mayTest('closeTestCamera')) this.closeCamera();
  }

  async changeTestCamera(deviceId: string): Promise<void> {
    if (this.mayTest('changeTestCamera')) await this.changeCamera(deviceId);
  }

  async changeTestResolution(config: EncoderConfig | string): Promise<void> {
    if (this.mayTest('changeTestResolution')) await this.changeResolution(config);
  }

  async openTestMicrophone(options?: MicrophoneOptions): Promise<void> {
    if (this.mayTest('openTestMicrophone')) await this.openMicrophone(options);
  }

  closeTestMicrophone(): void {
    if (this.mayTest('closeTestMicrophone')) this.closeMicrophone();
  }

  async changeTestMicrophone(deviceId: string): Promise<void> {
    if (this.mayTest('changeTestMicrophone')) await this.changeMicrophone(deviceId);
  }

  async prepareScreenShare(): Promise<ShareableWindow[]> {
    try {
      // The await is needed: a bare return would let a rejection pass by the catch, and the error
      // would not be wrapped.
      return await this.screen.listWindows();
    } catch (error) {
      throw GenericErrorWrapper(error);
    }
  }

  startScreenShare(start: ScreenShareStart): Promise<number> {
    return this.screen.start(start);
  }

  stopScreenShare(): Promise<void> {
    return this.screen.stop();
  }

  /** The class is over. The engine stays for the next one, without this wrapper's listeners. */
  reset(): void {
    this.resetState();
    this.unsubscribe();
  }

  resetState(): void {
    this.joined = false;
    // Undefined, not the 0 they began with; join does not set them again.
    this.localUid = this.channel = undefined;
    // The loss records are left alone, so figures by uid outlast a reset.
    this.cpuUsage = this.lastMileDelay = 0;
    // The main channel is not left here: the flag is cleared without a call to the engine, so
    // leave has to come before.
    this.releaseSubChannels();
  }

  release(): void {
    // Unlike reset, this ends the engine itself and not only the wrapper's use of it.
    wrapped(() => check(this.client.release(), 'release failure'));
    this.reset();
  }

  /** Takes everybody's listeners off the engine. */
  releaseAllClient(): void {
    this.unsubscribe();
    this.client.removeAllListeners();
    this.releaseSubChannels();
  }

  releaseSubChannels(): void {
    this.subChannels.release();
  }

  private unsubscribe(): void {
    // splice empties the list before the first undo runs, so a second call finds nothing to undo
    // and init may subscribe anew.
    for (const undo of this.unsubscriptions.splice(0)) undo();
  }

  private leaveChannel(): void {
    // Taken even when no channel is joined, so that sending stops in either case.
    this.takeRole(RECEIVER);
    if (!this.joined) return EduLogger.info('the channel is left already');
    check(this.client.leaveChannel(), 'leaveSubChannel failure');
    // Comes after the check, so the flag tells of a channel that the engine has agreed to leave.
    this.joined = false;
  }

  private takeRole(role: typeof SENDER | typeof RECEIVER): void {
    // The engine's answer is logged, not checked: a refused role does not stop joining or leaving.
    EduLogger.info(`setClientRole(${role})`, this.client.setClientRole(role));
  }

  private encodeAs({ width, height, frameRate }: Partial<EncoderConfig>): void {
    // A missing frameRate falls back to the default of 15, and the remaining settings keep their
    // defaults, such as a bitrate of 0.
    const encoding = new NativeEncoderConfiguration(new VideoDimensions(width, height), frameRate);
    check(this.client.setVideoEncoderConfiguration(encoding), 'setVideoEncoderConfiguration failure');
  }

  /** A test would take camera or microphone from the class. */
  private mayTest(operation: string): boolean {
    if (this.joined) EduLogger.warn(`joined mode not support ${operation}`);
    return !this.joined;
  }
}
