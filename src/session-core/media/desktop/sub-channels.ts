import { EduLogger } from '../../logging/logger';
import type { ChannelJoin } from '../options';
import { listen, SENDER } from './calls';
import type { NativeChannel } from './engine';
import type { OrvanaDesktopRTCWrapper } from './index';

/** Channels beside the room's own. */
export class SubChannels {
  private readonly held = new Map<string, { client: NativeChannel; unlisten: () => void }>();

  constructor(private readonly wrapper: Pick<OrvanaDesktopRTCWrapper, 'client' | 'fire'>) {}

  /** A channel that is held already is left first: nobody could leave it afterwards. */
  join({ channel, token, info, uid }: ChannelJoin): void {
    EduLogger.info('joinSubChannel', channel, uid, [...this.held.keys()]);
    this.leave(channel);
    const { wrapper } = this;
    const client = wrapper.client.createChannel(channel);
    const eventOf = (who: number | string) => ({ user: { uid: Number(who) }, channel });
    const unlisten = listen(client, {
      joinChannelSuccess: (who: number) => EduLogger.info('joined sub channel', channel, who),
      userJoined: (who: number) => wrapper.fire('user-published', eventOf(who)),
      userOffline: (who: number) => wrapper.fire('user-unpublished', eventOf(who)),
    });
    this.held.set(channel, { client, unlisten });
    client.setClientRole(SENDER);
    EduLogger.info('joinSubChannel result', client.joinChannel(token, info, uid, {}));
  }

  leave(channel: string): void {
    const entry = this.held.get(channel);
    if (!entry) return;
    EduLogger.info('leaveSubChannel', channel, entry.client.leaveChannel());
    entry.unlisten();
    this.held.delete(channel);
  }

  /** Makes no channel leave. */
  release(): void {
    for (const { client } of this.held.values()) client.removeAllListeners();
    this.held.clear();
  }
}
