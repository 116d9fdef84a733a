/*
 * Keeps the wanted settings of the own camera and microphone and the callbacks by which two
 * Captures open and tune the tracks. A setter stores its value and refreshes the Capture
 * concerned. When a track comes or goes, the preview is updated and `changed` lets the main
 * channel read `tracks` again.
 */
import type { EngineEncoding } from '../../src/session-core/media/desktop/engine';
import type {
  CameraVideoTrack,
  LocalTrack,
  MicrophoneAudioTrack,
  VideoEncoderConfiguration,
} from '../../src/webrtc-client';
import { Capture } from './capture';
import { DeviceList } from './device-list';
import type { Tell } from './events';
import { library } from './library';
import { View } from './view';

/** In per cent. */
const UNCHANGED_VOLUME = 100;

/** The own camera and microphone, and the look at oneself. */
export class LocalMedia {
  readonly preview = new View();
  /**
   * The keys are the tracks' media types. Whoever changes one has to settle the channel
   * afterwards, since nothing here does.
   */
  readonly muted = { video: false, audio: false };
  /**
   * A device plugged in or pulled out refreshes both captures, once the new list is there.
   */
  readonly devices = new DeviceList(() => this.refresh());
  private encoding: VideoEncoderConfiguration = { width: 640, height: 480, frameRate: 15 };
  /** What the open camera was last set to, as text. */
  private cameraEncoding = '';
  private recordingVolume = UNCHANGED_VOLUME;
  /**
   * Stays true even when the volume goes back to 100: after 200, the 100 still has to reach the
   * track.
   */
  private isVolumeAdjusted = false;

  readonly camera = new Capture<CameraVideoTrack>({
    devices: () => this.devices.of('videoinput'),
    open: (cameraId) => this.openCamera(cameraId),
    tune: (track) => this.tuneCamera(track),
    changed: () => {
      // Also runs when the camera closes, and the preview then gets undefined.
      this.preview.change({ track: this.camera.track });
      return this.changed();
    },
    report: (state, error) => this.tell('localVideoStateChanged', state, error),
  });

  readonly microphone = new Capture<MicrophoneAudioTrack>({
    devices: () => this.devices.of('audioinput'),
    open: async (microphoneId) => (await library()).OrvanaRTC.createMicrophoneAudioTrack({ microphoneId }),
    // A volume sends the sound through the audio graph, which an untouched microphone doesn't need.
    tune: (track) => (this.isVolumeAdjusted ? track.setVolume(this.recordingVolume) : undefined),
    changed: () => this.changed(),
    report: (state, error) => this.tell('localAudioStateChanged', state, error),
  });

  constructor(
    private readonly tell: Tell,
    /** A track came or went. Resolves when the channel has taken note. */
    private readonly changed: () => Promise<void>,
  ) {}

  /** What is open and not muted. */
  get tracks(): LocalTrack[] {
    // Gives the track objects themselves, because Presence compares them by identity to find what
    // to publish or take back.
    const open = [this.camera.track, this.microphone.track].filter((track) => track !== undefined);
    return open.filter(({ trackMediaType }) => !this.muted[trackMediaType]);
  }

  setEncoding(config: EngineEncoding): void {
    // The size comes either nested in `dimensions` or directly on the object.
    const { width, height } = 'dimensions' in config ? config.dimensions : config;
    const { frameRate, bitrate = 0 } = config;
    // Replaces everything, so an earlier limit doesn't linger. A bitrate of 0 or less sets no
    // limit.
    this.encoding = { width, height, frameRate, ...(bitrate > 0 && { bitrateMax: bitrate }) };
    this.camera.refresh();
  }

  setRecordingVolume(volume: number): void {
    this.recordingVolume = Math.round(volume);
    this.isVolumeAdjusted = true;
    this.microphone.refresh();
  }

  /** The chosen devices stay chosen. */
  reset(): void {
    this.camera.enable(false);
    this.microphone.enable(false);
    this.preview.change({ element: undefined, isOn: false });
    // The volume's number may stay, as it isn't used while `isVolumeAdjusted` is false.
    this.muted.video = this.muted.audio = this.isVolumeAdjusted = false;
  }

  private refresh(): void {
    this.camera.refresh();
    this.microphone.refresh();
  }

  private async openCamera(cameraId: string): Promise<CameraVideoTrack> {
    const { OrvanaRTC } = await library();
    // Noted together with the settings the camera is opened with. If they change during the
    // opening, the texts differ and `tuneCamera` catches up.
    this.cameraEncoding = JSON.stringify(this.encoding);
    return OrvanaRTC.createCameraVideoTrack({ cameraId, encoderConfig: { ...this.encoding } });
  }

  private async tuneCamera(track: CameraVideoTrack): Promise<void> {
    const wanted = JSON.stringify(this.encoding);
    // Comparing text works because the encoding is built with its keys in one fixed order.
    if (wanted === this.cameraEncoding) return;
    // Noted before the wait, so a second call with the same settings meanwhile does nothing.
    this.cameraEncoding = wanted;
    await track.setEncoderConfiguration({ ...this.encoding });
  }
}
