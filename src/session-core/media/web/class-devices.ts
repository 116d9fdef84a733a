import { within } from '../../../base/within';
import { GenericError, GenericErrorWrapper } from '../../errors';
import { EduLogger } from '../../logging/logger';
import type { CameraOptions, EncoderConfig, MediaDevice, MicrophoneOptions } from '../options';
import type { TrackEnded } from '../reports';
import type { Camera, MediaKind, Microphone, RtcFactory, RtcTrack } from '../rtc';
import { DeviceSlot } from './device-slot';
import { MainChannel } from './main-channel';

/** Ms. On a dead line nobody answers, and whoever has switched a device off must not wait for that. */
const UNPUBLISH_PATIENCE = 1000;

const FRAME_RATE = 15;

const DEVICE_NAMES = { video: 'camera', audio: 'microphone' };

type Tag = NonNullable<TrackEnded['tag']>;
type CameraConfig = NonNullable<Parameters<RtcFactory['createCameraVideoTrack']>[0]>;

const ENDED_NAMES: Partial<Record<Tag, string>> = {
  cameraRenderer: 'camera renderer',
  cameraTestRenderer: 'test camera renderer',
};

/** What the caller left open stays open; an empty id stands for the browser's choice. */
function cameraConfig({ deviceId, encoderConfig = {} }: CameraOptions): CameraConfig {
  const given = Object.entries(encoderConfig).filter(([, value]) => value !== undefined);
  const encoding = { frameRate: FRAME_RATE, ...Object.fromEntries(given) };
  return { ...(deviceId && { cameraId: deviceId }), encoderConfig: encoding };
}

/** The camera and the microphone of the class: a device that is open in the channel is sent. */
export abstract class ClassDevices extends MainChannel {
  /** Whether a device that opens in the channel is sent. */
  publishedVideo = false;
  publishedAudio = false;
  /** None: nobody has looked yet. */
  hasCamera?: boolean;
  hasMicrophone?: boolean;
  /** Listed last. */
  deviceList: MediaDevice[] = [];
  protected readonly camera = this.slot<Camera>('video', 'cameraRenderer');
  protected readonly microphone = this.slot<Microphone>('audio', 'microphoneTrack');
  /** The device test has tracks of its own, which are never sent. */
  protected readonly testCamera = this.slot<Camera>('video', 'cameraTestRenderer');
  protected readonly testMicrophone = this.slot<Microphone>('audio', 'microphoneTestTrack');

  get cameraTrack(): Camera | undefined {
    return this.camera.track;
  }

  get microphoneTrack(): Microphone | undefined {
    return this.microphone.track;
  }

  async openCamera(options: CameraOptions = {}): Promise<void> {
    EduLogger.info('[orvana-web] invoke web#openCamera');
    const track = await this.acquireCameraTrack('cameraRenderer', options).catch((error: unknown) => {
      this.emit('localVideoStateChanged', { state: 3, error: 0 });
      throw error;
    });
    if (!track) return;
    await this.orClose(this.camera, track, async () => {
      if (this.hasCamera === undefined) await this.lookForCameras();
      if (this.joined && this.publishedVideo) await this.send(track, 'camera');
    });
  }

  async closeCamera(): Promise<void> {
    EduLogger.info('[orvana-web] invoke close#openCamera');
    await this.takeOff(this.camera, (trackId) => {
      EduLogger.info(`[orvana-web] close camera [${trackId}] success`);
      this.emit('track-ended', { video: true, trackId, type: 'localCameraRenderer' });
    });
  }

  async changeCamera(deviceId: string): Promise<void> {
    EduLogger.info('[orvana-web] invoke close#changeCamera');
    const { cameraTrack } = this;
    if (!cameraTrack) throw new GenericError('no camera track found');
    await cameraTrack.setDevice(deviceId);
    // It goes to the log alone, and behind a covered lens it takes seconds.
    void this.orvanaWebSdk.checkVideoTrackIsActive(cameraTrack);
    EduLogger.info(`[orvana-web] changeCamera by deviceId: ${deviceId} success`);
  }

  async changeResolution(config: EncoderConfig): Promise<void> {
    await this.cameraTrack?.setEncoderConfiguration(config);
  }

  async openMicrophone(options: MicrophoneOptions = {}): Promise<void> {
    if (this.microphoneTrack) throw new GenericError('microphone track already exists');
    EduLogger.info('[orvana-web] invoke web#openMicrophone');
    const track = await this.acquireMicrophoneTrack('microphoneTrack', options);
    if (!track) return;
    track.stop();
    EduLogger.info(`[orvana-web] create audio track stop playback [${track.getTrackId()}] success`);
    await this.orClose(this.microphone, track, async () => {
      if (this.hasMicrophone === undefined) await this.lookForMicrophones();
      if (this.joined && this.publishedAudio) await this.send(track, 'audio track');
    });
  }

  async closeMicrophone(): Promise<void> {
    EduLogger.info('[orvana-web] close microphone');
    await this.takeOff(this.microphone, () => EduLogger.info('[orvana-web] close microphone success'));
  }

  async changeMicrophone(deviceId: string): Promise<void> {
    const { microphoneTrack } = this;
    if (!microphoneTrack) throw new GenericError('no microphone track found');
    await this.moveMicrophone(microphoneTrack, deviceId);
  }

  /** Sends what is open and isn't sent yet. */
  async publish(): Promise<void> {
    for (const track of this.openTracks) {
      if (!this.isSent(track)) await this.client?.publish(track);
      if (track.trackMediaType === 'video') this.publishedVideo = true;
      else this.publishedAudio = true;
    }
  }

  async unpublish(): Promise<void> {
    for (const track of this.openTracks) {
      if (!this.isSent(track)) continue;
      await this.client?.unpublish(track);
      EduLogger.info(`[orvana-web] unpublish ${DEVICE_NAMES[track.trackMediaType]} track success`);
    }
  }

  /** For the class's camera or microphone, which stays open. */
  async unpublishTrack(track: RtcTrack): Promise<void> {
    if (this.openTracks.includes(track)) await this.withdraw(track);
  }

  /** Closes a track of the class's camera or microphone. A newer one in its place stays. */
  closeMediaTrack(track: RtcTrack): void {
    if (!this.camera.release(track) && !this.microphone.release(track)) track.close();
  }

  /** Tells that a device's track has ended by itself. */
  fireTrackEnd({ resource, tag, trackId }: { resource: MediaKind; tag: Tag; trackId: string }): void {
    if (this.joined) this.losses.reset(resource);
    this.emit('track-ended', { resource, tag, trackId });
  }

  async muteLocalVideo(mute: boolean): Promise<void> {
    await this.cameraTrack?.setEnabled(!mute);
  }

  async muteLocalAudio(mute: boolean): Promise<void> {
    await this.microphoneTrack?.setEnabled(!mute);
  }

  /** Of what is heard; the own microphone stays as loud as it is. */
  changePlaybackVolume(volume: number): void {
    this.streamCoordinator?.changePlaybackVolume(volume);
  }

  getDevices(): Promise<MediaDevice[]> {
    return this.list(this.orvanaWebSdk.getDevices());
  }

  getCameras(): Promise<MediaDevice[]> {
    return this.list(this.orvanaWebSdk.getCameras());
  }

  getMicrophones(): Promise<MediaDevice[]> {
    return this.list(this.orvanaWebSdk.getMicrophones());
  }

  /** Opens a camera and sends nothing. No track comes for a slot that is no camera's, or was closed meanwhile. */
  async acquireCameraTrack(tag: Tag, options: CameraOptions = {}): Promise<Camera | undefined> {
    const slot = [this.camera, this.testCamera].find((each) => each.tag === tag);
    if (!slot) return undefined;
    const track = await slot.open(() => this.orvanaWebSdk.createCameraVideoTrack(cameraConfig(options)));
    const name = slot === this.camera ? 'camera' : 'test camera';
    EduLogger.info(`open ${name} create track ${track?.getTrackId()} option ${JSON.stringify(options)}`);
    return track;
  }

  async acquireMicrophoneTrack(
    tag: Tag,
    { deviceId }: MicrophoneOptions = {},
  ): Promise<Microphone | undefined> {
    const slot = [this.microphone, this.testMicrophone].find((each) => each.tag === tag);
    if (!slot) return undefined;
    const config = deviceId ? { microphoneId: deviceId } : undefined;
    const track = await slot.open(() => this.orvanaWebSdk.createMicrophoneAudioTrack(config));
    const device = deviceId ? `by deviceId: ${deviceId} ` : 'by default deviceId: ';
    EduLogger.info(`[orvana-web] create audio track with  ${device}[${track?.getTrackId()}] success`);
    return track;
  }

  protected async moveMicrophone(track: Microphone, deviceId: string): Promise<void> {
    await track.setDevice(deviceId);
    // It goes to the log alone, and where nobody speaks it takes seconds.
    void this.orvanaWebSdk.checkAudioTrackIsActive(track);
  }

  private slot<T extends RtcTrack>(resource: MediaKind, tag: Tag): DeviceSlot<T> {
    return new DeviceSlot<T>(tag, (trackId) => {
      EduLogger.info(`${ENDED_NAMES[tag] ?? tag} track-ended ${trackId}`);
      this.fireTrackEnd({ resource, tag, trackId });
    });
  }

  private async lookForCameras(): Promise<void> {
    EduLogger.info('[orvana-web] prepare attempt open camera in web');
    this.hasCamera = this.publishedVideo = (await this.getCameras()).length > 0;
    EduLogger.info('[orvana-web] prepare open camera success');
  }

  private async lookForMicrophones(): Promise<void> {
    EduLogger.info('[orvana-web] prepare attempt open microphone in web');
    this.hasMicrophone = this.publishedAudio = (await this.getMicrophones()).length > 0;
    EduLogger.info('[orvana-web] prepare open microphone success');
  }

  private get openTracks(): RtcTrack[] {
    return [this.cameraTrack, this.microphoneTrack].filter((track) => track !== undefined);
  }

  private isSent(track: RtcTrack): boolean {
    return this.client?.localTracks.includes(track) ?? false;
  }

  /** Takes the place of whatever was sent of that kind before. */
  private async send(track: RtcTrack, name: string): Promise<void> {
    const { client } = this;
    const isOther = (sent: RtcTrack): boolean =>
      sent !== track && sent.trackMediaType === track.trackMediaType;
    const others = client?.localTracks.filter(isOther) ?? [];
    if (others.length) await client?.unpublish(others);
    await client?.publish(track);
    EduLogger.info(`[orvana-web] publish ${name} [${track.getTrackId()}] success`);
  }

  /** A device that nobody sees or hears must not stay on. */
  private async orClose<T extends RtcTrack>(
    slot: DeviceSlot<T>,
    track: T,
    step: () => Promise<void>,
  ): Promise<void> {
    try {
      await step();
    } catch (error) {
      const wasWanted = slot.release(track);
      // Closed on purpose while it was being sent: that is no failure.
      if (wasWanted) throw error;
    }
  }

  /** The device is off at once. The channel may be busy with another one, and is told in its turn. */
  private async takeOff(slot: DeviceSlot<RtcTrack>, tell: (trackId: string) => void): Promise<void> {
    const track = slot.empty();
    if (!track) return;
    track.close();
    try {
      await this.withdraw(track);
    } catch (error) {
      throw GenericErrorWrapper(error);
    } finally {
      tell(track.getTrackId());
    }
  }

  private async withdraw(track: RtcTrack): Promise<void> {
    const kind = track.trackMediaType;
    if (this.isSent(track)) await within(UNPUBLISH_PATIENCE, this.client!.unpublish(track));
    this.losses.reset(kind);
    EduLogger.info(`[orvana-web] unpublish ${DEVICE_NAMES[kind]} track [${track.getTrackId()}] success`);
  }

  private async list(devices: Promise<MediaDeviceInfo[]>): Promise<MediaDevice[]> {
    this.deviceList = (await devices) as MediaDevice[];
    return this.deviceList;
  }
}
