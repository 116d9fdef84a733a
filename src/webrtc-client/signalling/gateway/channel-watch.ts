/*
 * Runs two timers for a channel: one fetches traffic statistics from the gateway, the other emits
 * a network quality. They meet in the client's `statsCollector`, where the first stores its answer
 * and the second finds the ratings. New statistics are also compared with the old ones to announce
 * peers whose stream type changed. The timeout flag follows the signal's events from construction
 * on, whether or not the timers run.
 */
import { steadyNow } from '../../../base/steady-now';
import type { TrafficStats } from '../../../wire/rtc';
import { errorText, logger, runMicrotask, type NetworkQualityStats } from '../../foundation';
import { GatewayEvent, SignalEvent, type RemoteStreamType } from './events';
import type { GatewayClient } from './gateway-client';
import { isOffline } from './page-network';

/** Ms. */
const TRAFFIC_STATS_INTERVAL = 3000;
const NETWORK_QUALITY_INTERVAL = 2000;

const Quality = { unknown: 0, bad: 5, offline: 6 } as const;

const bothWays = (quality: number): NetworkQualityStats => ({
  downlinkNetworkQuality: quality,
  uplinkNetworkQuality: quality,
});

/** Asks the gateway how the channel's media fares, and tells the client how good its network is. */
export class ChannelWatch {
  private timers: ReturnType<typeof setInterval>[] = [];
  /** A request got no answer, and none has since. */
  private _signalTimeout = false;

  constructor(private readonly gateway: GatewayClient) {
    gateway.signal.on(SignalEvent.REQUEST_SUCCESS, () => (this._signalTimeout = false));
    gateway.signal.on(SignalEvent.REQUEST_TIMEOUT, () => (this._signalTimeout = true));
  }

  start(): void {
    const { gateway } = this;
    const warn = (error: unknown) =>
      logger.warning(`[${gateway.clientId}] get traffic stats error`, errorText(error));
    // A second start would otherwise leave the earlier timers running with no one to clear them.
    this.stop();
    this.timers = [
      setInterval(() => void this.updateTrafficStats().catch(warn), TRAFFIC_STATS_INTERVAL),
      setInterval(() => gateway.emit(GatewayEvent.NETWORK_QUALITY, this.quality()), NETWORK_QUALITY_INTERVAL),
    ];
  }

  stop(): void {
    // `splice(0)` empties the list while handing it over, so a repeated stop finds nothing.
    for (const timer of this.timers.splice(0)) clearInterval(timer);
  }

  private quality(): NetworkQualityStats {
    // The order matters: being offline outranks a timeout, and both outrank statistics, which may
    // be left from before the trouble.
    if (isOffline()) return bothWays(Quality.offline);
    if (this._signalTimeout) return bothWays(Quality.bad);
    const { trafficStats } = this.gateway.spec.statsCollector;
    if (this.gateway.state !== 'CONNECTED' || !trafficStats) return bothWays(Quality.unknown);
    // The gateway rates with the client's own levels.
    return { uplinkNetworkQuality: trafficStats.B_unq, downlinkNetworkQuality: trafficStats.B_dnq };
  }

  private async updateTrafficStats(): Promise<void> {
    const { gateway } = this;
    if (gateway.state !== 'CONNECTED') return;
    const answer = await gateway.signal.request<TrafficStats>('TRAFFIC_STATS');
    const { statsCollector } = gateway.spec;
    // Without earlier statistics the map is empty, so the first answer announces nothing.
    const known = new Map(statsCollector.trafficStats?.peer_delay.map((peer) => [peer.peer_uid, peer.B_st]));
    for (const { peer_uid, B_st } of answer.peer_delay) {
      // Only a change counts: a known peer going from 0 to 1 is announced, a peer seen for the
      // first time is not.
      if (!known.has(peer_uid) || known.get(peer_uid) === B_st) continue;
      // Listeners find the new statistics in place.
      runMicrotask(() => gateway.emit(GatewayEvent.STREAM_TYPE_CHANGE, peer_uid, B_st as RemoteStreamType));
    }
    statsCollector.updateTrafficStats({ ...answer, timestamp: steadyNow() });
  }
}
