/*
 * Fakes of an RTC library, with which the real OrvanaWebRtcWrapper runs in a test without devices
 * or a network. wrapperOver hands the wrapper a factory from FakeRtc, and the clients and tracks
 * which that factory makes also stay in FakeRtc's arrays, where a test reaches them. A client
 * notes joins, leaves, publishing and subscriptions as lines of text in calls, then waits for
 * answer, which a test replaces to delay or refuse a call. FakeRtc's device does the same for the
 * opening of a track.
 */
import type { ClientEvents } from '../../webrtc-client/client/client-events';
import type { LocalTrackEvents } from '../../webrtc-client/media';
import type { MediaKind, RtcClient, RtcFactory, RtcTrack, RtcUser } from '../media/rtc';
import { OrvanaWebRtcWrapper } from '../media/web';
import { SdkEventEmitter } from '../../webrtc-client/foundation';

/** A device in use, as far as the media service touches it. */
export class FakeTrack extends SdkEventEmitter<LocalTrackEvents> {
  isClosed = false;
  readonly isPlaying = false;

  constructor(
    readonly trackMediaType: MediaKind,
    private readonly id: string,
  ) {
    super();
  }

  getTrackId(): string {
    return this.id;
  }

  getTrackLabel(): string {
    return this.id;
  }

  stop(): void {}

  getVolumeLevel(): number {
    return 0.5;
  }

  close(): void {
    this.isClosed = true;
  }
}

/** Notes what it is asked for, and answers at once unless `hold` or `fail` say otherwise. */
export class FakeClient extends SdkEventEmitter<ClientEvents<RtcUser>> {
  readonly calls: string[] = [];
  localTracks: RtcTrack[] = [];
  remoteUsers: RtcUser[] = [];
  encryption?: string;
  counters = { audio: [0, 0], video: [0, 0] };
  /**
   * Gets the line just noted, so a test can choose by its text: throwing on "leave" alone makes
   * leave reject and lets the rest pass, and a pending promise keeps a call open.
   */
  answer: (call: string) => Promise<void> | void = () => {};

  async join(_appId: string, channel: string): Promise<number> {
    await this.run(`join ${channel}`);
    return 7;
  }

  leave(): Promise<void> {
    return this.run('leave');
  }

  async publish(tracks: RtcTrack | RtcTrack[]): Promise<void> {
    // String joins the ids with commas: tracks audio0 and video1 are noted as "publish
    // audio0,video1".
    await this.run(`publish ${String([tracks].flat().map((track) => track.getTrackId()))}`);
    // Reached only once the answer has resolved, so a refused publish leaves localTracks as it
    // was.
    this.localTracks = [...this.localTracks, ...[tracks].flat()];
  }

  async unpublish(tracks: RtcTrack | RtcTrack[]): Promise<void> {
    await this.run(`unpublish ${String([tracks].flat().map((track) => track.getTrackId()))}`);
    this.localTracks = this.localTracks.filter((track) => ![tracks].flat().includes(track));
  }

  subscribe(user: RtcUser, kind: MediaKind): Promise<void> {
    return this.run(`subscribe ${user.uid} ${kind}`);
  }

  unsubscribe(user: RtcUser, kind: MediaKind): Promise<void> {
    return this.run(`unsubscribe ${user.uid} ${kind}`);
  }

  setEncryptionConfig(mode: string): void {
    this.encryption = mode;
  }

  enableAudioVolumeIndicator(): void {}

  /** The client as the media service sees it. */
  get client(): RtcClient {
    return this as unknown as RtcClient;
  }

  private async run(call: string): Promise<void> {
    // Noted before the answer, so a call that fails or hangs is in the list too.
    this.calls.push(call);
    await this.answer(call);
  }
}

/** Makes fake clients and tracks. */
export class FakeRtc {
  readonly clients: FakeClient[] = [];
  readonly tracks: FakeTrack[] = [];
  /** Devices open when it resolves. */
  device: () => Promise<void> | void = () => {};

  get factory(): RtcFactory {
    const make = (kind: MediaKind) => async () => {
      // The number counts tracks of both kinds together: a microphone and then a camera give
      // audio0 and video1.
      const track = new FakeTrack(kind, `${kind}${this.tracks.length}`);
      // Kept before the device opens, so a test finds the track even while device is pending or
      // after it has rejected.
      this.tracks.push(track);
      await this.device();
      return track;
    };
    const list = (kind: string) => async () => [{ kind, deviceId: 'a', label: 'A' }];
    return {
      setArea() {},
      setParameter() {},
      createClient: () => {
        const fake = new FakeClient();
        this.clients.push(fake);
        return fake.client;
      },
      createCameraVideoTrack: make('video'),
      createMicrophoneAudioTrack: make('audio'),
      createScreenVideoTrack: make('video'),
      getCameras: list('videoinput'),
      getMicrophones: list('audioinput'),
    } as unknown as RtcFactory;
  }
}

/** The wrapper of a page, over fakes. */
export const wrapperOver = ({ factory }: FakeRtc): OrvanaWebRtcWrapper =>
  new OrvanaWebRtcWrapper({
    orvanaWebSdk: factory,
    webConfig: { mode: 'live', codec: 'vp8', role: 'host' },
    appId: 'app',
    area: 'GLOBAL',
  });
