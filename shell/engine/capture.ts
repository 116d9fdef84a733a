import { within } from '../../src/base/within';
import type { NativeDevice } from '../../src/session-core/media/desktop/engine';
import type { CameraVideoTrack, MicrophoneAudioTrack } from '../../src/webrtc-client';
import { CaptureState, Result } from './codes';
import { describe } from './library';
import { Settler } from './settler';

/** Ms. On a dead line nobody answers, and a device must be off all the same when the user says so. */
const UNPUBLISH_PATIENCE = 1000;

interface Surroundings<T> {
  devices(): NativeDevice[];
  /** An empty id stands for the system's choice. */
  open(deviceId: string): Promise<T>;
  /** Brings an open track to the settings other than its device. */
  tune(track: T): Promise<void> | void;
  /** The track came or went. Resolves when the channel has taken note. */
  changed(): Promise<void>;
  report(state: number, error: string | 0): void;
}

/** The engine's one camera, or its one microphone: open exactly while it is enabled. */
export class Capture<T extends CameraVideoTrack | MicrophoneAudioTrack> {
  track?: T;
  private isEnabled = false;
  private chosenId = '';
  /** Of the track's device. */
  private openId = '';
  private readonly settler = new Settler(
    () => this.step(),
    (error) => this.fail(error),
  );

  constructor(private readonly surroundings: Surroundings<T>) {}

  /** The chosen device, or the first one while that is unplugged. */
  get deviceId(): string {
    const ids = this.surroundings.devices().map(({ deviceid }) => deviceid);
    return ids.includes(this.chosenId) ? this.chosenId : (ids[0] ?? '');
  }

  enable(isEnabled: boolean): void {
    this.isEnabled = isEnabled;
    if (isEnabled) this.refresh();
    else this.close(CaptureState.stopped, 0);
  }

  choose(deviceId: string): number {
    if (!this.surroundings.devices().some(({ deviceid }) => deviceid === deviceId))
      return Result.invalidArgument;
    this.chosenId = deviceId;
    this.refresh();
    return Result.ok;
  }

  /** After a change of its settings, or of the devices that there are. */
  refresh(): void {
    void this.settler.settle();
  }

  private async step(): Promise<void> {
    if (!this.isEnabled) return;
    if (!this.track) return this.open();
    const { track, deviceId } = this;
    if (deviceId !== this.openId) {
      await track.setDevice(deviceId);
      this.openId = deviceId;
    }
    if (track === this.track) await this.surroundings.tune(track);
  }

  private async open(): Promise<void> {
    const { surroundings, deviceId } = this;
    const track = await surroundings.open(deviceId);
    // Switched off while the system took its time.
    if (!this.isEnabled) return track.close();
    this.track = track;
    this.openId = deviceId;
    track.on('track-ended', () => track === this.track && this.close(CaptureState.failed, 'unplugged'));
    await surroundings.tune(track);
    if (track !== this.track) return;
    surroundings.report(CaptureState.encoding, 0);
    void surroundings.changed();
  }

  private close(state: number, error: string | 0): void {
    const { track } = this;
    if (!track) return;
    this.track = undefined;
    // Nothing more is seen or heard from here on, though the device stays open until it is unpublished.
    track.getMediaStreamTrack().enabled = false;
    void within(UNPUBLISH_PATIENCE, this.surroundings.changed()).then(() => track.close());
    this.surroundings.report(state, error);
  }

  /** A track whose new device can't be used goes on with the one from before. */
  private fail(error: unknown): void {
    if (!this.isEnabled) return;
    if (this.track) this.chosenId = this.openId;
    this.surroundings.report(this.track ? CaptureState.encoding : CaptureState.failed, describe(error));
  }
}
