import type { Host } from '../host';
import type { Service } from '../main';
import { releaseSeats, type IsAbsent } from './absence';
import { accessPoints } from './access-points';
import { Channels } from './channels';
import { Gateway } from './gateway';

export interface RtcService extends Service {
  keepOut(isAbsent: IsAbsent): void;
  /** Takes the seats of those of these users who stay absent. */
  release(channel: string, uids: number[]): void;
  /** Throws these users out of the channel; their uids are never let in again. */
  remove(channel: string, uids: number[]): void;
  /** Ends the channel with everything that is known of it. */
  end(channel: string): void;
}

/** Camera, microphone and screen: where pages ask for the gateway, and the gateway itself. */
export function createRtc(host: Host): RtcService {
  const channels = new Channels(host);
  const gateway = new Gateway(host, channels);
  return {
    routes: (router) => accessPoints(router, host, channels),
    ownsSocket: (path) => path === '/',
    socket: (_path, socket) => gateway.accept(socket),
    remove: (channel, uids) => channels.remove(channel, uids),
    keepOut: (isAbsent) => void (channels.isAbsent = isAbsent),
    release: (channel, uids) => releaseSeats(channels.find(channel), uids, channels.isAbsent),
    end: (channel) => channels.end(channel),
    close: () => channels.reset(),
    control: channels,
  };
}
