import type { Controlled } from '../control';
import type { Host } from '../host';
import type { Service } from '../service';
import { releaseSeats } from './absence';
import { accessPoints } from './access-points';
import type { Attendance } from './attendance';
import { Channels } from './channels';
import { Gateway } from './gateway';
import { leadsToGateway, passages, SOCKET_PASSAGE } from './proxy/passages';
import { Workers } from './workers/workers';

const POLICY_VIOLATION = 1008;
/** As `user` of a test's target: the workers' sockets of that channel. */
const WORKERS = 'worker';

export interface RtcService extends Service {
  attend(attendance: Attendance): void;
  /** Who may hear whom has changed. */
  review(channel: string): void;
  /** Takes the seats of those of these users, or of all, who stay absent. */
  release(channel: string, uids?: number[]): void;
  /** Throws these users out of the channel; their uids are never let in again. */
  remove(channel: string, uids: number[]): void;
  /** Ends the channel with everything that is known of it. */
  end(channel: string): void;
}

function controlOf(channels: Channels, workers: Workers): Required<Controlled> {
  const workerLines = ({ room, user }: { room: string; user?: string }) =>
    user === WORKERS ? workers.linesOf(room) : [];
  return {
    name: 'rtc',
    state: (room) => channels.state(room),
    drop(target) {
      channels.drop(target);
      for (const line of workerLines(target)) line.drop();
    },
    push(target) {
      channels.push(target);
      for (const line of workerLines(target)) line.send(target.message);
    },
    reset() {
      workers.reset();
      channels.reset();
    },
  };
}

/** Camera, microphone and screen: where pages ask for the gateway, the gateway, its proxy and workers. */
export function createRtc(host: Host): RtcService {
  const channels = new Channels(host);
  const workers = new Workers(host, channels);
  const gateway = new Gateway(host, channels, workers);
  const control = controlOf(channels, workers);
  return {
    routes(router) {
      accessPoints(router, host, channels);
      passages(router, host.settings);
    },
    ownsSocket: (path) => path === '/' || path === SOCKET_PASSAGE,
    socket(path, socket, query) {
      const isProxied = path === SOCKET_PASSAGE;
      if (!isProxied || leadsToGateway(host.settings, query)) gateway.accept(socket, isProxied);
      else socket.close(POLICY_VIOLATION, 'The proxy leads to these services only');
    },
    remove: (channel, uids) => channels.remove(channel, uids),
    attend: (attendance) => void (channels.attendance = attendance),
    review: (channel) => channels.find(channel)?.review(),
    release: (channel, uids) => releaseSeats(channels.find(channel), uids, channels.attendance),
    end: (channel) => channels.end(channel),
    close: control.reset,
    control,
  };
}
