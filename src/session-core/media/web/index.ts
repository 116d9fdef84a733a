import { GenericError, GenericErrorWrapper } from '../../errors';
import { EduLogger } from '../../logging/logger';
import type {
  CameraOptions,
  EncoderConfig,
  MicrophoneOptions,
  ScreenShareOptions,
  ScreenShareStart,
} from '../options';
import type { NamedDevice } from '../media-wrapper';
import type { Camera, Microphone, RtcClient, RtcTrack, RtcUser, ScreenAudio, ScreenVideo } from '../rtc';
import { ClassDevices } from './class-devices';
import { VOLUME_INTERVAL, type WebWrapperConfig } from './main-channel';
import { ScreenShare } from './screen-share';
import { type SubscriptionAction, Subscriptions } from './subscriptions';

const TEST_ENCODER: EncoderConfig = { width: 320, height: 240, frameRate: 15 };
const TEST_VOLUME = 'test-volume';

/** The media of a class in a page: the room's channel, the devices, their test, and the shared screen. */
export class OrvanaWebRtcWrapper extends ClassDevices {
  private readonly screen: ScreenShare;
  private readonly pictures = new Subscriptions('video', this);
  private readonly sounds = new Subscriptions('audio', this);

  constructor(config: WebWrapperConfig) {
    super(config);
    this.screen = new ScreenShare({
      factory: this.orvanaWebSdk,
      createClient: () => this.createClient(),
      join: (client, { channel, token, uid }) => client.join(this.appId, channel, token, uid),
      ended: () => this.emit('track-ended', { screen: true }),
    });
  }

  get cameraTestTrack(): Camera | undefined {
    return this.testCamera.track;
  }

  get microphoneTestTrack(): Microphone | undefined {
    return this.testMicrophone.track;
  }

  /** A page can't know the speaker's. */
  labelOf(device: NamedDevice): string {
    const tracks: Partial<Record<NamedDevice, Camera | Microphone>> = {
      camera: this.cameraTrack,
      microphone: this.microphoneTrack,
      testCamera: this.cameraTestTrack,
      testMicrophone: this.microphoneTestTrack,
    };
    return tracks[device]?.getTrackLabel() ?? '';
  }

  getPlaybackVolume(): number {
    return 100;
  }

  get screenVideoTrack(): ScreenVideo | undefined {
    return this.screen.video;
  }

  get screenAudioTrack(): ScreenAudio | undefined {
    return this.screen.audio;
  }

  /** Of devices and of the shared screen. */
  get publishedTrackIds(): string[] {
    const tracks = [this.client, this.screenClient].flatMap((client) => client?.localTracks ?? []);
    return tracks.map((track) => track.getTrackId());
  }

  get screenClient(): RtcClient | undefined {
    return this.screen.client;
  }

  get localScreenUid(): number | undefined {
    return this.screen.uid;
  }

  get videoMuted(): boolean {
    return this.pictures.areAllMuted;
  }

  get audioMuted(): boolean {
    return this.sounds.areAllMuted;
  }

  get subscribeVideoList(): number[] {
    return this.pictures.list('subscribe');
  }

  get unsubscribeVideoList(): number[] {
    return this.pictures.list('unsubscribe');
  }

  get subscribeAudioList(): number[] {
    return this.sounds.list('subscribe');
  }

  get unsubscribeAudioList(): number[] {
    return this.sounds.list('unsubscribe');
  }

  subscribeVideo(user: RtcUser): Promise<void> {
    EduLogger.info('subscribe user', user.uid);
    return this.pictures.change(user, 'subscribe');
  }

  unsubscribeVideo(user: RtcUser): Promise<void> {
    return this.pictures.change(user, 'unsubscribe');
  }

  subscribeAudio(user: RtcUser): Promise<void> {
    return this.sounds.change(user, 'subscribe');
  }

  unsubscribeAudio(user: RtcUser): Promise<void> {
    return this.sounds.change(user, 'unsubscribe');
  }

  updateVideoList(uid: number, action: SubscriptionAction): void {
    this.pictures.note(uid, action);
  }

  updateAudioList(uid: number, action: SubscriptionAction): void {
    this.sounds.note(uid, action);
  }

  muteRemoteVideo(uid: number | string, mute: boolean): Promise<void> {
    return this.pictures.mute(uid, mute);
  }

  muteRemoteAudio(uid: number | string, mute: boolean): Promise<void> {
    return this.sounds.mute(uid, mute);
  }

  /** The own camera, and the pictures that were subscribed here. */
  muteAllVideo(mute: boolean): Promise<void> {
    return this.pictures.muteAll(mute, this.muteLocalVideo(mute));
  }

  muteAllAudio(mute: boolean): Promise<void> {
    return this.sounds.muteAll(mute, this.muteLocalAudio(mute));
  }

  async openTestCamera(options: CameraOptions = {}): Promise<void> {
    EduLogger.info(' test camera', JSON.stringify(options));
    if (this.cameraTestTrack) throw new GenericError('camera test track already exists');
    await this.acquireCameraTrack('cameraTestRenderer', options);
  }

  closeTestCamera(): void {
    this.testCamera.close();
  }

  async changeTestCamera(deviceId: string): Promise<void> {
    const { cameraTestTrack } = this;
    if (!cameraTestTrack) {
      EduLogger.info('change test camera try open test camera ', deviceId);
      return this.openTestCamera({ deviceId, encoderConfig: TEST_ENCODER });
    }
    EduLogger.info('change test camera try setDevice ', deviceId);
    await cameraTestTrack.setDevice(deviceId);
    EduLogger.info('change test camera setDevice success');
    EduLogger.info('change test camera try checkVideoTrackIsActive');
    void this.orvanaWebSdk
      .checkVideoTrackIsActive(cameraTestTrack)
      .then(() => EduLogger.info('change test camera checkVideoTrackIsActive success'));
  }

  async changeTestResolution(config: EncoderConfig | string): Promise<void> {
    await this.cameraTestTrack?.setEncoderConfiguration(config);
  }

  async openTestMicrophone(options: MicrophoneOptions = {}): Promise<void> {
    if (this.microphoneTestTrack) throw new GenericError('microphone test track already exists');
    const track = await this.acquireMicrophoneTrack('microphoneTestTrack', options);
    if (track) this.addInterval(() => this.tellTestVolume(), TEST_VOLUME, undefined, VOLUME_INTERVAL);
  }

  closeTestMicrophone(): void {
    this.closeInterval(TEST_VOLUME);
    this.testMicrophone.close();
  }

  /** Closes a track of the device test. A newer one in its place stays. */
  closeTestTrack(track: RtcTrack): void {
    if (this.testMicrophone.release(track)) this.closeInterval(TEST_VOLUME);
    else if (!this.testCamera.release(track)) track.close();
  }

  async changeTestMicrophone(deviceId: string): Promise<void> {
    const { microphoneTestTrack } = this;
    if (microphoneTestTrack) await this.moveMicrophone(microphoneTestTrack, deviceId);
    else await this.openTestMicrophone({ deviceId });
  }

  async prepareScreenShare(options: ScreenShareOptions = {}): Promise<void> {
    try {
      await this.screen.prepare(options);
    } catch (error) {
      throw GenericErrorWrapper(error);
    }
  }

  startScreenShare({ params }: ScreenShareStart): Promise<void> {
    return this.screen.start(params);
  }

  stopScreenShare(): Promise<void> {
    return this.screen.stop();
  }

  closeScreenTrack(track: ScreenVideo | ScreenAudio): void {
    this.screen.closeTrack(track);
  }

  /** On a dead line each of the two waits for its answer, and neither for the other. */
  override async leave(): Promise<void> {
    const steps = await Promise.allSettled([this.stopScreenShare(), super.leave()]);
    for (const step of steps) if (step.status === 'rejected') throw step.reason;
  }

  /** The screen's capture ends with its client: nobody could stop it from being sent. */
  override releaseAllClient(): void {
    super.releaseAllClient();
    if (this.screenClient) EduLogger.info('call web media service screenClient client removeAllListeners');
    this.screen.release();
  }

  reset(): void {
    this.forgetChannel();
    this.camera.close();
    this.microphone.close();
    this.closeTestCamera();
    this.closeTestMicrophone();
    this.publishedVideo = this.publishedAudio = false;
    this.hasCamera = this.hasMicrophone = undefined;
    this.deviceList = [];
    this.pictures.reset();
    this.sounds.reset();
  }

  release(): void {
    this.reset();
  }

  /** The microphone may have been unplugged. */
  private tellTestVolume(): void {
    const { microphoneTestTrack } = this;
    if (microphoneTestTrack)
      this.emit('local-audio-volume', { totalVolume: microphoneTestTrack.getVolumeLevel() });
    else this.closeInterval(TEST_VOLUME);
  }
}
