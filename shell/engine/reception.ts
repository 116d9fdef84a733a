/*
 * Decides for each remote user and kind whether to subscribe, and joins the received tracks to
 * views and loudspeaker. Client events, mutes and the regular `settle` all end in `settleOne`,
 * which compares what is wanted with `taken` and acts only on a difference. `follow` has to come
 * before the client joins, and `clear` ends the stay.
 */
import type { MediaKind, OrvanaRTCClient, RemoteUser } from '../../src/webrtc-client';
import { View } from './view';

const KINDS = ['video', 'audio'] as const;

interface Surroundings {
  /** Somebody who is the engine itself: its video source. */
  isOwn(uid: number): boolean;
  /** From 0 to 100. */
  volume(): number;
  joined(uid: number): void;
  left(uid: number): void;
  failed(error: unknown): void;
  /**
   * Optional, like `firstPicture`: a channel that doesn't report these leaves them out.
   */
  changed?(uid: number, kind: MediaKind, isSent: boolean): void;
  firstPicture?(uid: number): void;
}

/** The others in one channel. Whatever they send is received, unless it is muted here. */
export class Reception {
  private client?: OrvanaRTCClient;
  private readonly views = new Map<number, View>();
  /**
   * Outlasts the user's leaving: somebody who comes back is still muted, until the channel itself
   * is left.
   */
  private readonly muted = { video: new Set<number>(), audio: new Set<number>() };
  /** Subscribed, or about to be. Each attempt has a mark of its own, by which a late answer is known. */
  private readonly taken = { video: new Map<number, symbol>(), audio: new Map<number, symbol>() };
  /**
   * Users who have been announced. The engine's own video source is kept out, so its events are
   * ignored from here on.
   */
  private readonly present = new Set<number>();

  constructor(private readonly surroundings: Surroundings) {}

  get users(): RemoteUser[] {
    // The client may give uids as text or number; the sets here hold numbers.
    return this.client?.remoteUsers.filter(({ uid }) => this.present.has(Number(uid))) ?? [];
  }

  follow(client: OrvanaRTCClient): void {
    this.client = client;
    client.on('user-joined', ({ uid }) => this.welcome(Number(uid)));
    client.on('user-left', ({ uid }) => this.forget(Number(uid)));
    client.on('user-published', (user, kind) => this.change(user, kind, true));
    client.on('user-unpublished', (user, kind) => this.change(user, kind, false));
  }

  viewOf(uid: number): View {
    const view = this.views.get(uid) ?? new View();
    this.views.set(uid, view);
    return view;
  }

  /** The picture goes on being received. */
  hide(uid: number): void {
    this.views.get(uid)?.change({ element: undefined });
  }

  mute(uid: number, kind: MediaKind, isMuted: boolean): void {
    // Works for a uid that isn't present too, and then takes effect when the user publishes.
    this.muted[kind][isMuted ? 'add' : 'delete'](uid);
    this.settle();
  }

  /** Subscribes and lets go as is wanted now; what has failed before is tried again. */
  settle(): void {
    for (const user of this.users) for (const kind of KINDS) this.settleOne(user, kind);
  }

  applyVolume(): void {
    for (const { audioTrack } of this.users) audioTrack?.setVolume(this.surroundings.volume());
  }

  /** The channel was left. */
  clear(): void {
    // The views let go of their tracks before the map that leads to them is emptied.
    for (const view of this.views.values()) view.change({ track: undefined });
    const { views, present, muted, taken } = this;
    // Emptying `taken` also makes the answers to subscriptions still under way count as late.
    for (const kept of [views, present, ...Object.values(muted), ...Object.values(taken)]) kept.clear();
    this.client = undefined;
  }

  private welcome(uid: number): void {
    if (this.surroundings.isOwn(uid)) return;
    this.present.add(uid);
    this.surroundings.joined(uid);
  }

  private forget(uid: number): void {
    // False for somebody never announced, so the own video source also leaves without an event.
    if (!this.present.delete(uid)) return;
    // Before the view is deleted, since `drop` needs it to take the picture off.
    for (const kind of KINDS) this.drop(uid, kind);
    this.views.delete(uid);
    this.surroundings.left(uid);
  }

  private change(user: RemoteUser, kind: MediaKind, isSent: boolean): void {
    const uid = Number(user.uid);
    if (!this.present.has(uid)) return;
    // The client has ended this subscription by itself.
    if (!isSent) this.drop(uid, kind);
    // After an end this finds the kind neither wanted nor taken, and so sends no needless
    // unsubscribe.
    this.settleOne(user, kind);
    // Told even if the user is muted here: it says what they send, not what is received.
    this.surroundings.changed?.(uid, kind, isSent);
  }

  private settleOne(user: RemoteUser, kind: MediaKind): void {
    const uid = Number(user.uid);
    const isWanted = (kind === 'video' ? user.hasVideo : user.hasAudio) && !this.muted[kind].has(uid);
    if (isWanted === this.taken[kind].has(uid)) return;
    if (isWanted) return void this.take(user, kind);
    // First removes the mark, so a subscription still under way no longer starts to play.
    this.drop(uid, kind);
    if (kind === 'audio') user.audioTrack?.stop();
    // `failed` is passed without its object and so must not depend on `this`.
    this.client?.unsubscribe(user, kind).catch(this.surroundings.failed);
  }

  private async take(user: RemoteUser, kind: MediaKind): Promise<void> {
    const [uid, mark, taken] = [Number(user.uid), Symbol(), this.taken[kind]];
    // Set before the wait, so that a settle in the meantime doesn't subscribe a second time.
    taken.set(uid, mark);
    try {
      await this.client?.subscribe(user, kind);
      // After a mute and unmute during the wait, the map holds the second attempt's mark, and only
      // that one plays.
      if (taken.get(uid) === mark) this.play(user, kind);
    } catch (error) {
      if (taken.get(uid) !== mark) return;
      // Without the mark the next `settle` sees a difference again and retries.
      taken.delete(uid);
      this.surroundings.failed(error);
    }
  }

  private play({ uid, audioTrack, videoTrack }: RemoteUser, kind: MediaKind): void {
    if (kind === 'video') {
      videoTrack?.once('first-frame-decoded', () => this.surroundings.firstPicture?.(Number(uid)));
      // Makes a view even if no element has been given yet; one set up later finds the track
      // there.
      return this.viewOf(Number(uid)).change({ track: videoTrack });
    }
    // Set before playing, so the sound doesn't start at another level.
    audioTrack?.setVolume(this.surroundings.volume());
    if (!audioTrack?.isPlaying) audioTrack?.play();
  }

  /**
   * Changes only what is kept here; unsubscribing is up to the caller. The view keeps its element,
   * so a picture that returns shows in the same place.
   */
  private drop(uid: number, kind: MediaKind): void {
    this.taken[kind].delete(uid);
    if (kind === 'video') this.views.get(uid)?.change({ track: undefined });
  }
}
