import { GenericErrorWrapper } from '../../errors';
import type { MediaKind, RtcClient, RtcUser } from '../rtc';
import type { StreamCoordinator } from '../stream-coordinator';

export type SubscriptionAction = 'subscribe' | 'unsubscribe';

interface Owner {
  readonly client?: RtcClient;
  readonly streamCoordinator?: StreamCoordinator;
}

/** Whose picture, or whose sound, a caller has asked for or let go by name, beside the stream coordinator. */
export class Subscriptions {
  areAllMuted = false;
  /** What was done last, by uid. */
  private readonly actions = new Map<number, SubscriptionAction>();
  /** Whom muting all has let go: they are no longer subscribed, and come back when it ends. */
  private silenced: number[] = [];

  constructor(
    private readonly kind: MediaKind,
    private readonly owner: Owner,
  ) {}

  list(action: SubscriptionAction): number[] {
    return [...this.actions].filter(([, last]) => last === action).map(([uid]) => uid);
  }

  note(uid: number, action: SubscriptionAction): void {
    if (action === 'subscribe' || action === 'unsubscribe') this.actions.set(uid, action);
  }

  async change(user: RtcUser, action: SubscriptionAction): Promise<void> {
    await this.owner.client?.[action](user, this.kind);
    this.note(Number(user.uid), action);
  }

  /** A new subscription may bring a new track, which nobody plays yet. */
  async mute(uid: number | string, mute: boolean): Promise<void> {
    const user = this.owner.client?.remoteUsers.find((each) => each.uid === Number(uid));
    if (!user) return;
    // Whoever sends nothing now is subscribed by the coordinator when he begins.
    const isSent = this.kind === 'video' ? user.hasVideo : user.hasAudio;
    if (!mute && !isSent) return this.note(Number(uid), 'subscribe');
    await this.change(user, mute ? 'unsubscribe' : 'subscribe');
    if (!mute) this.owner.streamCoordinator?.resume(user, this.kind);
  }

  /** `own` is the step that does the same to the own device. */
  async muteAll(mute: boolean, own: Promise<void>): Promise<void> {
    const uids = [...new Set([...this.silenced, ...this.list('subscribe')])];
    this.silenced = uids;
    try {
      await Promise.all([own, ...uids.map((uid) => this.mute(uid, mute))]);
    } catch (error) {
      throw GenericErrorWrapper(error);
    }
    if (!mute) this.silenced = [];
    this.areAllMuted = mute;
  }

  reset(): void {
    this.actions.clear();
    this.silenced = [];
    this.areAllMuted = false;
  }
}
