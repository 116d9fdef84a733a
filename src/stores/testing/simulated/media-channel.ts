/*
 * Plays a media gateway and its clients in one process. A published track travels over the
 * client's line and becomes part of `told`, and the channel then sends each other client the full
 * list of who sends what. The receiver turns the differences from what it knew into
 * `user-published` and `user-unpublished` events, after which `subscribe` brings the track. `join`
 * has to come before `publish`; `beat` is set only between join and leave, which is how several
 * methods know that the client is in.
 */
import type { MediaKind, RtcTrack, RtcUser } from '../../../session-core/media/rtc';
import type { ClientEvents } from '../../../webrtc-client/client/client-events';
import { SdkEventEmitter } from '../../../webrtc-client/foundation';
import { inPage } from './clock';
import type { Line } from './line';

/** Ms of silence after which the gateway forgets a page, and how often pages say that they are there. */
const SILENCE = 10_000;
const SIGN_OF_LIFE = 3000;
/** Ms that the gateway waits for the media of a new connection. */
const UP_WITHIN = 15_000;

const KINDS = ['video', 'audio'] as const;

const sleep = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms));

/** What arrives of somebody else. */
class ReceivedTrack extends SdkEventEmitter<{ 'first-frame-decoded': [] }> {
  isPlaying = false;
  play(): void {
    this.isPlaying = true;
  }
  stop(): void {
    this.isPlaying = false;
  }
  setVolume(): void {}
}

/** Somebody else, as one client knows him. */
class Sender {
  /**
   * What the gateway says he sends; `tracks` holds only what was subscribed, so `hasVideo` can be
   * true while `videoTrack` is undefined.
   */
  readonly sends = new Set<MediaKind>();
  readonly tracks: Partial<Record<MediaKind, ReceivedTrack>> = {};
  /** One change of what is received at a time. */
  turn: Promise<unknown> = Promise.resolve();

  constructor(readonly uid: number) {}

  get videoTrack(): ReceivedTrack | undefined {
    return this.tracks.video;
  }

  get audioTrack(): ReceivedTrack | undefined {
    return this.tracks.audio;
  }

  get hasVideo(): boolean {
    return this.sends.has('video');
  }

  get hasAudio(): boolean {
    return this.sends.has('audio');
  }
}

/** The gateway: it knows who sends what, and tells the others in the order in which it happened. */
export class MediaChannel {
  readonly seats = new Map<number, SimulatedClient>();

  constructor(readonly random: () => number) {}

  /** Sent by everybody in the channel but `listener`. */
  sentTo(listener: SimulatedClient): Map<number, MediaKind[]> {
    const others = [...this.seats].filter(([, client]) => client !== listener);
    return new Map(others.map(([uid, client]) => [uid, client.told]));
  }

  announce(from: SimulatedClient): void {
    for (const client of this.seats.values()) if (client !== from) client.hear(this.sentTo(client));
  }

  enter(uid: number, client: SimulatedClient): void {
    this.seats.set(uid, client);
    client.hear(this.sentTo(client));
    this.announce(client);
  }

  drop(client: SimulatedClient): void {
    // The seat may belong to a newer client with the same uid by now, and a late drop of the old
    // one must not throw that one out.
    if (this.seats.get(client.uid) !== client) return;
    this.seats.delete(client.uid);
    this.announce(client);
  }
}

/** The WebRTC client of a page, as far as the media service uses it, over a line that may be cut. */
export class SimulatedClient extends SdkEventEmitter<ClientEvents<RtcUser>> {
  uid = 0;
  localTracks: RtcTrack[] = [];
  /** What the gateway has heard that it sends. */
  told: MediaKind[] = [];
  readonly isMediaBlocked = false;
  private readonly senders = new Map<number, Sender>();
  private news: Promise<unknown> = Promise.resolve();
  private publishing: Promise<unknown> = Promise.resolve();
  private heardAt = 0;
  /** From the join to the leave. */
  private stay?: object;
  private beat?: ReturnType<typeof setInterval>;
  private isAway = false;

  constructor(
    private readonly channel: MediaChannel,
    private readonly line: Line,
  ) {
    super();
  }

  get remoteUsers(): RtcUser[] {
    return [...this.senders.values()] as unknown as RtcUser[];
  }

  async join(_appId: string, _channel: string, _token: string, uid: number): Promise<number> {
    // A fresh object marks this very join: if `leave` or another `join` replaces it during the
    // travel, this one gives up before it takes a seat.
    const stay = (this.stay = {});
    await this.travel();
    if (this.stay !== stay) throw new Error('join abort');
    this.uid = uid;
    // Has to be set before `watch` starts, as the initial 0 would count as a long silence at the
    // first check.
    this.heardAt = Date.now();
    this.channel.enter(uid, this);
    this.beat = setInterval(() => void this.live(), SIGN_OF_LIFE);
    inPage(undefined, () => void this.watch());
    return uid;
  }

  async leave(): Promise<void> {
    this.stay = undefined;
    clearInterval(this.beat);
    this.beat = undefined;
    this.localTracks = [];
    this.senders.clear();
    // On a cut line the travel may take very long, so after 3000 ms the seat is given up without
    // it.
    await Promise.race([this.travel(), sleep(3000)]);
    this.channel.drop(this);
  }

  publish(wanted: RtcTrack | RtcTrack[]): Promise<void> {
    const tracks = [wanted].flat();
    const publishing = this.publishing.then(() => this.send(tracks));
    // The chain swallows the failure so that the next publish still runs; the caller gets it from
    // `publishing`.
    this.publishing = publishing.catch(() => {});
    return publishing;
  }

  /** The last tracks go at once; some of several wait for what is being published. */
  async unpublish(wanted: RtcTrack | RtcTrack[]): Promise<void> {
    const tracks = [wanted].flat();
    if (!this.localTracks.every((track) => tracks.includes(track))) await this.publishing;
    // Taken out before the gateway hears of it: a `send` still under way finds its track missing
    // and ends with 'publish abort'.
    this.localTracks = this.localTracks.filter((track) => !tracks.includes(track));
    await this.tell();
  }

  async subscribe(user: RtcUser, kind: MediaKind): Promise<void> {
    const sender = user as unknown as Sender;
    const step = sender.turn.then(async () => {
      this.check(sender, kind);
      await this.travel();
      if (this.channel.random() < 0.1) {
        await sleep(UP_WITHIN);
        throw new Error('no way');
      }
      this.check(sender, kind);
      // A second subscription keeps the track that is there, and with it whether it plays.
      sender.tracks[kind] ??= new ReceivedTrack();
    });
    sender.turn = step.catch(() => {});
    return step;
  }

  unsubscribe(user: RtcUser, kind: MediaKind): Promise<void> {
    const sender = user as unknown as Sender;
    const step = sender.turn.then(() => {
      delete sender.tracks[kind];
      return this.travel();
    });
    sender.turn = step;
    return step;
  }

  setEncryptionConfig(): void {}
  setTurnServer(): void {}
  enableAudioVolumeIndicator(): void {}

  /** The gateway tells what everybody sends. */
  hear(all: Map<number, MediaKind[]>): void {
    inPage(this.line, () => {
      // A list sets out only when the one before it was taken. Delays differ, so lists could
      // otherwise overtake each other and an old one would win.
      this.news = this.news.then(() => this.travel()).then(() => this.take(all));
    });
  }

  private take(all: Map<number, MediaKind[]>): void {
    if (!this.beat) return;
    // Endings come first. Somebody missing from the list loses both kinds, then his `Sender`; if
    // he comes back he gets a new one, and `check` refuses the old object.
    for (const [uid, sender] of this.senders) {
      for (const kind of KINDS) if (!all.get(uid)?.includes(kind)) this.end(sender, kind);
      if (!all.has(uid)) this.senders.delete(uid);
    }
    for (const [uid, kinds] of all) {
      const sender = this.senders.get(uid) ?? new Sender(uid);
      this.senders.set(uid, sender);
      for (const kind of kinds) {
        if (sender.sends.has(kind)) continue;
        sender.sends.add(kind);
        this.emit('user-published', sender as unknown as RtcUser, kind);
      }
    }
  }

  private end(sender: Sender, kind: MediaKind): void {
    if (!sender.sends.delete(kind)) return;
    delete sender.tracks[kind];
    this.emit('user-unpublished', sender as unknown as RtcUser, kind);
  }

  private check(sender: Sender, kind: MediaKind): void {
    if (this.senders.get(sender.uid) !== sender || !sender.sends.has(kind))
      throw new Error('subscribe abort');
  }

  private async send(tracks: RtcTrack[]): Promise<void> {
    const isTaken = (track: RtcTrack) =>
      this.localTracks.some((sent) => sent.trackMediaType === 'video' && track.trackMediaType === 'video');
    if (!this.beat) throw new Error('not joined');
    if (tracks.some(isTaken)) throw new Error('can not publish multiple video tracks');
    this.localTracks = [...this.localTracks, ...tracks];
    await this.travel();
    // The fourth power makes most waits short and a few long: a draw of 0.5 gives 937.5 ms, one of
    // 0.9 about 9.8 s.
    await sleep(this.channel.random() ** 4 * UP_WITHIN);
    if (!tracks.every((track) => this.localTracks.includes(track))) throw new Error('publish abort');
    await this.tell();
  }

  private async tell(): Promise<void> {
    await this.travel();
    // Read after the travel, so the gateway learns what is sent at arrival. The array is a new
    // one, which leaves lists already under way unchanged.
    this.told = this.localTracks.map((track) => track.trackMediaType);
    this.channel.announce(this);
  }

  private async travel(): Promise<void> {
    await sleep(this.line.delay());
    await new Promise<void>((resolve) => this.line.pass(resolve));
  }

  /** Says that it is there, and notices when nobody answers. */
  private async live(): Promise<void> {
    const impatience = setTimeout(() => this.lose(), SIGN_OF_LIFE);
    await this.travel();
    clearTimeout(impatience);
    this.heardAt = Date.now();
    if (!this.beat) return;
    // The gateway has dropped it during a silence: it takes its seat again, gets a fresh list, and
    // the others hear what it sends.
    if (this.channel.seats.get(this.uid) !== this) this.channel.enter(this.uid, this);
    if (!this.isAway) return;
    this.isAway = false;
    this.emit('connection-state-change', 'CONNECTED', 'RECONNECTING');
  }

  private lose(): void {
    if (this.isAway || !this.beat) return;
    this.isAway = true;
    this.emit('connection-state-change', 'RECONNECTING', 'CONNECTED');
  }

  /** In the gateway: until the page has left, or was silent for too long. */
  private async watch(): Promise<void> {
    while (this.beat && !this.line.isGone) {
      await sleep(SIGN_OF_LIFE);
      // Looks every 3000 ms, so a silent page falls out somewhere between 10 and about 13 s after
      // its last sign.
      if (Date.now() - this.heardAt > SILENCE) this.channel.drop(this);
    }
    // After a leave the seat is usually empty already and `drop` does nothing; a page that
    // vanished without one keeps it this much longer.
    await sleep(SILENCE);
    this.channel.drop(this);
  }
}
