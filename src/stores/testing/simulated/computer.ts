/*
 * Plays the media SDK for one page: its factory hands out clients on a shared channel and fake
 * tracks, which are remembered to tell later what is still open. Unplugging a device announces the
 * end of its tracks, makes later attempts to open it fail and calls the handler that the page has
 * put on the factory.
 */
import type { MediaKind, RtcClient, RtcFactory } from '../../../session-core/media/rtc';
import { FakeTrack } from '../../../session-core/testing/rtc';
import type { Line } from './line';
import { type MediaChannel, SimulatedClient } from './media-channel';

/** What a page finds on the computer under it: devices that may be unplugged, and the way to the gateway. */
export class Computer {
  readonly tracks: FakeTrack[] = [];
  private readonly missing = new Set<MediaKind>();
  /**
   * One object for all reads of `factory`: change handlers set on it must survive, as `tellOf`
   * looks for them here.
   */
  private readonly made: Partial<RtcFactory> = {};

  constructor(
    private readonly channel: MediaChannel,
    private readonly line: Line,
  ) {}

  /** Of each device that is open, its kind. */
  get captured(): MediaKind[] {
    return this.tracks.filter(({ isClosed }) => !isClosed).map(({ trackMediaType }) => trackMediaType);
  }

  get factory(): RtcFactory {
    const open = (kind: MediaKind) => () => this.open(kind);
    const list = (kind: MediaKind) => async () =>
      this.missing.has(kind) ? [] : [{ kind: `${kind}input`, deviceId: kind, label: kind }];
    return Object.assign(this.made, {
      setArea() {},
      setParameter() {},
      createClient: () => new SimulatedClient(this.channel, this.line) as unknown as RtcClient,
      createCameraVideoTrack: open('video'),
      createMicrophoneAudioTrack: open('audio'),
      createScreenVideoTrack: open('video'),
      getCameras: list('video'),
      getMicrophones: list('audio'),
    }) as unknown as RtcFactory;
  }

  unplug(kind: MediaKind): void {
    // Marked first, so that a listener reacting at once no longer finds the device. With 'video' a
    // shared screen ends too.
    this.missing.add(kind);
    for (const track of this.tracks)
      if (track.trackMediaType === kind && !track.isClosed) track.emit('track-ended');
    this.tellOf(kind);
  }

  plug(kind: MediaKind): void {
    if (this.missing.delete(kind)) this.tellOf(kind);
  }

  private tellOf(kind: MediaKind): void {
    const { onCameraChanged, onMicrophoneChanged } = this.made;
    (kind === 'video' ? onCameraChanged : onMicrophoneChanged)?.({} as never);
  }

  /** Now and then the browser asks the user first. */
  private async open(kind: MediaKind): Promise<FakeTrack> {
    const { random } = this.channel;
    // One in ten takes up to 40 s: draws of 0.05 and 0.5 give 20 s, 0.6 and 0.5 give 500 ms.
    const ms = random() < 0.1 ? random() * 40_000 : random() * 1000;
    await new Promise((resolve) => setTimeout(resolve, ms));
    // Looked up after the wait, so that unplugging meanwhile makes it fail too.
    if (this.missing.has(kind)) throw Object.assign(new Error('missing'), { code: 'DEVICE_NOT_FOUND' });
    const track = new FakeTrack(kind, `${kind}${this.tracks.length}`);
    this.tracks.push(track);
    return track;
  }
}
