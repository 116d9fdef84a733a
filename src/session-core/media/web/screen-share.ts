import type { ChannelJoin, ScreenShareOptions } from '../options';
import type { RtcClient, RtcFactory, ScreenAudio, ScreenVideo } from '../rtc';

interface Surroundings {
  factory: Pick<RtcFactory, 'createScreenVideoTrack'>;
  createClient: () => RtcClient;
  join: (client: RtcClient, join: ChannelJoin) => Promise<number>;
  /** The user ended the share in the browser's own control. */
  ended: () => void;
}

/** The shared screen is a second participant: it has a client, a uid and a token of its own. */
export class ScreenShare {
  client?: RtcClient;
  /** The main client must not receive what this page sends. */
  uid?: number;
  video?: ScreenVideo;
  audio?: ScreenAudio;
  /** Counts starts and ends: a picture that the user picks after an end is closed at once. */
  private turn = 0;

  constructor(private readonly surroundings: Surroundings) {}

  /** Asks the user what to share. */
  async prepare({ encoderConfig, shareAudio }: ScreenShareOptions): Promise<void> {
    const { factory, createClient } = this.surroundings;
    await this.stop();
    const turn = ++this.turn;
    const client = createClient();
    const made = await factory.createScreenVideoTrack({ encoderConfig }, shareAudio);
    const [video, audio] = Array.isArray(made) ? made : [made];
    if (turn !== this.turn) {
      video.close();
      audio?.close();
      return;
    }
    video.on('track-ended', () => {
      this.closeTracks();
      this.surroundings.ended();
    });
    Object.assign(this, { client, video, audio });
  }

  async start(join: ChannelJoin): Promise<void> {
    const { client } = this;
    if (!client) return;
    this.uid = join.uid;
    this.uid = await this.surroundings.join(client, join);
    // Ended while the join was under way.
    const tracks = [this.audio, this.video].filter((track) => track !== undefined);
    if (this.client === client && tracks.length) await client.publish(tracks);
  }

  /** Closed tracks leave the channel by themselves. */
  async stop(): Promise<void> {
    const client = this.drop();
    try {
      await client?.leave();
    } finally {
      client?.removeAllListeners();
      if (!this.client) this.uid = undefined;
    }
  }

  /** Like `stop`, but the client stays in the channel. */
  release(): void {
    this.drop()?.removeAllListeners();
    this.uid = undefined;
  }

  closeTrack(track: ScreenVideo | ScreenAudio): void {
    track.close();
    if (track === this.video) this.video = undefined;
    if (track === this.audio) this.audio = undefined;
  }

  /** Ends the capture and forgets the client. */
  private drop(): RtcClient | undefined {
    this.turn++;
    this.closeTracks();
    const { client } = this;
    this.client = undefined;
    return client;
  }

  private closeTracks(): void {
    for (const track of [this.audio, this.video]) if (track) this.closeTrack(track);
  }
}
