import { GenericErrorWrapper } from '../../errors';
import type { MediaKind, RtcClient, RtcUser } from '../rtc';

export type SubscriptionAction = 'subscribe' | 'unsubscribe';

/** Whose picture, or whose sound, a caller has asked for or let go by name, beside the stream coordinator. */
export class Subscriptions {
  areAllMuted = false;
  /** What was done last, by uid. */
  private readonly actions = new Map<number, SubscriptionAction>();
  /** Whom muting all has let go: they are no longer subscribed, and come back when it ends. */
  private silenced: number[] = [];

  constructor(
    private readonly kind: MediaKind,
    private readonly client: () => RtcClient | undefined,
  ) {}

  list(action: SubscriptionAction): number[] {
    return [...this.actions].filter(([, last]) => last === action).map(([uid]) => uid);
  }

  note(uid: number, action: SubscriptionAction): void {
    if (action === 'subscribe' || action === 'unsubscribe') this.actions.set(uid, action);
  }

  async change(user: RtcUser, action: SubscriptionAction): Promise<void> {
    await this.client()?.[action](user, this.kind);
    this.note(Number(user.uid), action);
  }

  async mute(uid: number | string, mute: boolean): Promise<void> {
    const user = this.client()?.remoteUsers.find((each) => each.uid === Number(uid));
    if (user) await this.change(user, mute ? 'unsubscribe' : 'subscribe');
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
