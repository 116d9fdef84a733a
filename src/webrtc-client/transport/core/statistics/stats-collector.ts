/*
 * Keeps the latest statistics of a client's connections and rebuilds them on one shared interval.
 * Each tick reads every connection's current sample, combines it with the entry's previous record
 * and the gateway's last push, and feeds the result to the exception detector. The getters hand
 * out the last record, or defaults before the first tick. The interval runs only while there is a
 * connection, so whatever changes the two maps has to call `run` afterwards.
 */
import { steadyNow } from '../../../../base/steady-now';
import type { PeerDelay, ServerPushes, TrafficStats } from '../../../../wire/rtc';
import {
  defaultLocalAudioStats,
  defaultLocalVideoStats,
  defaultNetworkQuality,
  defaultRemoteAudioStats,
  defaultRemoteVideoStats,
  logger,
  type LocalAudioTrackStats,
  type LocalVideoTrackStats,
  type NetworkQualityStats,
  type RemoteAudioTrackStats,
  type RemoteVideoTrackStats,
  type RTCStats,
  type Uid,
} from '../../../foundation';
import type { LocalAudioTrack, LocalVideoTrack } from '../../../media';
import type { PeerConnectionWrapper } from '../peer/peer-connection';
import type { ReceivedUser, SubscribeOptions } from '../subscription';
import { StatsExceptionDetector } from './exception-detector';
import { isRemoteVideoFreeze } from './freeze';
import { localAudioStats, localVideoStats } from './local-stats';
import { remoteAudioStats, remoteVideoStats } from './remote-stats';
import type { StatsFilterResult } from './result';

/** Pushed by the gateway. */
export type UplinkStats = ServerPushes['ON_UPLINK_STATS'];

/** Ms. Bitrates and durations count on a second. */
const UPDATE_INTERVAL = 1000;
const BITS_PER_KBIT = 1000;

interface Connection {
  readonly connectionId: string;
  readonly pc: PeerConnectionWrapper;
  getUserId(): Uid;
}
export interface LocalConnection extends Connection {
  readonly audioTrack?: LocalAudioTrack;
  readonly videoTrack?: LocalVideoTrack;
}
export interface RemoteConnection extends Connection {
  /**
   * Compared with `Date.now()`, so it has to be ms since the epoch and not a steady time.
   */
  readonly startTime: number;
  readonly user: ReceivedUser;
  readonly subscribeOptions: SubscribeOptions;
}

/**
 * The records are missing until the first tick; after that each one is the input for the next,
 * which is how totals and durations add up.
 */
interface LocalEntry {
  connection: LocalConnection;
  audioStats?: LocalAudioTrackStats;
  videoStats?: LocalVideoTrackStats;
}
interface RemoteEntry {
  connection: RemoteConnection;
  audioStats?: RemoteAudioTrackStats;
  videoStats?: RemoteVideoTrackStats;
  /**
   * The last raw sample, kept because the picture's freeze check compares two of them.
   */
  pcStats?: StatsFilterResult;
  networkStats?: NetworkQualityStats;
}
type ReceivedTrafficStats = TrafficStats & { timestamp: number };

/** The statistics of one client, made anew each second. */
export class StatsCollector {
  /** `timestamp`: when the record arrived, by `steadyNow`. */
  trafficStats?: ReceivedTrafficStats;
  onStatsException?: (code: number, msg: string, uid: Uid) => void;
  onUploadPublishDuration?: (
    uid: Uid,
    audioPublishDuration: number,
    videoPublishDuration: number,
    subscribeElapse: number,
  ) => void;
  private uplinkStats?: UplinkStats;
  /**
   * Shared by all connections, so each call has to say which user the numbers belong to.
   */
  private readonly exceptionMonitor = new StatsExceptionDetector();
  private readonly localConnectionsMap = new Map<string, LocalEntry>();
  private readonly remoteConnectionsMap = new Map<string, RemoteEntry>();
  /** Whose publish durations have been told. */
  private readonly trafficStatsPeerList = new Set<Uid>();
  /**
   * Undefined means that nothing is ticking; `run` relies on this to avoid a second interval.
   */
  private updateStatsInterval?: ReturnType<typeof setInterval>;

  constructor(private readonly clientId: string) {
    // The callback is looked up when an exception comes, so it can be set or replaced after
    // construction. Without one the exception is dropped.
    this.exceptionMonitor.on('exception', (...exception) => this.onStatsException?.(...exception));
  }

  addLocalConnection(connection: LocalConnection): void {
    // Adding a known id again keeps the first connection and its totals.
    if (this.localConnectionsMap.has(connection.connectionId)) return;
    this.localConnectionsMap.set(connection.connectionId, { connection });
    this.run();
  }

  addRemoteConnection(connection: RemoteConnection): void {
    if (this.remoteConnectionsMap.has(connection.connectionId)) return;
    this.remoteConnectionsMap.set(connection.connectionId, { connection });
    this.run();
  }

  removeConnection(connectionId: string): void {
    // The caller needn't know the direction: deleting an id that a map doesn't hold does nothing.
    this.localConnectionsMap.delete(connectionId);
    this.remoteConnectionsMap.delete(connectionId);
    this.run();
  }

  /** What the detector knows stays: trouble that goes on after a new join isn't told again. */
  reset(): void {
    this.localConnectionsMap.clear();
    this.remoteConnectionsMap.clear();
    // Publish durations are told anew for users met after this.
    this.trafficStatsPeerList.clear();
    this.trafficStats = undefined;
    this.uplinkStats = undefined;
    this.run();
  }

  getLocalAudioTrackStats(connectionId: string): LocalAudioTrackStats {
    // An unknown id and a connection that hasn't had its first tick look the same to the caller:
    // both give defaults.
    return this.localConnectionsMap.get(connectionId)?.audioStats ?? defaultLocalAudioStats();
  }

  getLocalVideoTrackStats(connectionId: string): LocalVideoTrackStats {
    return this.localConnectionsMap.get(connectionId)?.videoStats ?? defaultLocalVideoStats();
  }

  getRemoteAudioTrackStats(connectionId: string): RemoteAudioTrackStats {
    const entry = this.remoteConnectionsMap.get(connectionId);
    if (!entry?.audioStats) return defaultRemoteAudioStats();
    // The duration is filled in on reading and not on the tick, since it goes on growing between
    // two ticks.
    return this.withDuration(entry.audioStats, entry, 'B_ppad');
  }

  getRemoteVideoTrackStats(connectionId: string): RemoteVideoTrackStats {
    const entry = this.remoteConnectionsMap.get(connectionId);
    if (!entry?.videoStats) return defaultRemoteVideoStats();
    return this.withDuration(entry.videoStats, entry, 'B_ppvd');
  }

  getRemoteNetworkQualityStats(connectionId: string): NetworkQualityStats {
    return this.remoteConnectionsMap.get(connectionId)?.networkStats ?? defaultNetworkQuality();
  }

  getRTCStats(): RTCStats {
    const entries = [...this.localConnectionsMap.values()];
    // A missing record becomes an empty list, which `flat` removes, so connections without numbers
    // add nothing to the sums.
    const sent = entries.flatMap(({ audioStats, videoStats }) => [audioStats ?? [], videoStats ?? []].flat());
    const received = [...this.remoteConnectionsMap.values()].flatMap(({ audioStats, videoStats }) =>
      [audioStats ?? [], videoStats ?? []].flat(),
    );
    const total = (values: number[]) => values.reduce((sum, value) => sum + value, 0);
    // `UserCount` is the client itself plus the peers in the last push, so it is 1 before any
    // push. `RTT` is twice `B_acd`: 5 gives 10.
    return {
      Duration: 0,
      UserCount: 1 + (this.trafficStats?.peer_delay.length ?? 0),
      SendBytes: total(sent.map(({ sendBytes }) => sendBytes)),
      SendBitrate: total(sent.map(({ sendBitrate }) => sendBitrate)),
      RecvBytes: total(received.map(({ receiveBytes }) => receiveBytes)),
      RecvBitrate: total(received.map(({ receiveBitrate }) => receiveBitrate)),
      OutgoingAvailableBandwidth: (this.uplinkStats?.B_uab ?? 0) / BITS_PER_KBIT,
      RTT: 2 * (this.trafficStats?.B_acd ?? 0),
    };
  }

  updateTrafficStats(stats: ReceivedTrafficStats): void {
    // Users already told are skipped. The others stay candidates for each push until one brings
    // both of their durations.
    stats.peer_delay
      .filter(({ peer_uid: uid }) => !this.trafficStatsPeerList.has(uid))
      .forEach(this.tellDuration);
    this.trafficStats = stats;
  }

  updateUplinkStats(stats: UplinkStats): void {
    // The first push has nothing to differ from, so only later changes are logged.
    if (this.uplinkStats && this.uplinkStats.B_fir !== stats.B_fir)
      logger.debug(`[${this.clientId}]: Period fir changes to ${stats.B_fir}`);
    this.uplinkStats = stats;
  }

  /** Nothing ticks for a client without connections. */
  private run(): void {
    const isNeeded = this.localConnectionsMap.size + this.remoteConnectionsMap.size > 0;
    // `??=` leaves a running interval alone. A second one would update the records twice a second
    // and make the durations count double.
    if (isNeeded) this.updateStatsInterval ??= setInterval(() => this.updateStats(), UPDATE_INTERVAL);
    else {
      clearInterval(this.updateStatsInterval);
      // Clearing alone isn't enough: with the old handle still in place, `??=` wouldn't start an
      // interval for the next connection.
      this.updateStatsInterval = undefined;
    }
  }

  private updateStats(): void {
    for (const entry of this.remoteConnectionsMap.values()) this.updateRemote(entry);
    for (const entry of this.localConnectionsMap.values()) this.updateLocal(entry);
  }

  private updateLocal(entry: LocalEntry): void {
    const { audioTrack, videoTrack, pc } = entry.connection;
    const uid = entry.connection.getUserId();
    // Only the first stream of each kind goes into the records, even if the sample lists more.
    const { audioSend, videoSend } = pc.getStats();
    // The entry's old record is read as input before the new one replaces it.
    entry.audioStats = localAudioStats(audioSend[0], entry.audioStats, audioTrack);
    entry.videoStats = localVideoStats(videoSend[0], entry.videoStats, videoTrack);
    // The record is made even without a track, but the detector hears only of tracks that exist.
    if (audioTrack) this.exceptionMonitor.setLocalAudioStats(uid, entry.audioStats);
    if (videoTrack) this.exceptionMonitor.setLocalVideoStats(uid, videoTrack, entry.videoStats);
  }

  private updateRemote(entry: RemoteEntry): void {
    const { user, pc, subscribeOptions } = entry.connection;
    const { audioTrack, videoTrack } = user;
    // Undefined until a push names this user; the delays then keep their defaults.
    const delays = this.delaysOf(user.uid);
    const stats = pc.getStats();
    const [video] = stats.videoRecv;
    // No stream, no video subscription or a filter that isn't ready all count as not frozen. The
    // previous sample is undefined on the first tick.
    const isFrozen =
      !!video &&
      subscribeOptions.video &&
      pc._statsFilter.videoIsReady &&
      isRemoteVideoFreeze(videoTrack, video, entry.pcStats?.videoRecv[0]);
    entry.audioStats = remoteAudioStats(stats.audioRecv[0], entry.audioStats, audioTrack, delays);
    entry.videoStats = remoteVideoStats(video, isFrozen, entry.videoStats, videoTrack, delays);
    // Has to come after the freeze check above, which would otherwise compare the sample with
    // itself.
    entry.pcStats = stats;
    // A missing quality, or no push for this user yet, reads as 0.
    entry.networkStats = {
      uplinkNetworkQuality: delays?.B_punq || 0,
      downlinkNetworkQuality: delays?.B_pdnq || 0,
    };
    if (audioTrack) this.exceptionMonitor.setRemoteAudioStats(user.uid, entry.audioStats);
    if (videoTrack) this.exceptionMonitor.setRemoteVideoStats(user.uid, entry.videoStats);
  }

  private delaysOf(uid: Uid): PeerDelay | undefined {
    // Looks only at the latest push, so a user that it leaves out has no delays even if an earlier
    // one named them.
    return this.trafficStats?.peer_delay.find(({ peer_uid }) => peer_uid === uid);
  }

  private withDuration<S extends { publishDuration: number }>(
    stats: S,
    { connection }: RemoteEntry,
    field: 'B_ppad' | 'B_ppvd',
  ): S {
    const delays = this.delaysOf(connection.user.uid);
    // The timestamp has to come from the same steady clock, or the difference means nothing.
    const age = steadyNow() - (this.trafficStats?.timestamp ?? 0);
    // Set on the stored record itself, but always from the pushed value, so repeated reads don't
    // add up: 600 pushed one second ago gives 600 + 1000 = 1600. Without delays the record's value
    // stays as it is.
    if (delays) stats.publishDuration = delays[field] + Math.round(age);
    return stats;
  }

  /** An entry without both durations is looked at again with the next answer. */
  private readonly tellDuration = ({ peer_uid: uid, B_ppad: audio, B_ppvd: video }: PeerDelay): void => {
    // Returning before the user is marked is what lets a later push try again. A duration of 0 is
    // a real value and passes.
    if (audio === undefined || video === undefined) return;
    const entries = [...this.remoteConnectionsMap.values()];
    const connection = entries.find(({ connection: { user } }) => user.uid === uid)?.connection;
    // The elapsed time is 0 for a user that no remote connection belongs to.
    this.onUploadPublishDuration?.(uid, audio, video, connection ? Date.now() - connection.startTime : 0);
    // Marks the user as told even when no callback is set.
    this.trafficStatsPeerList.add(uid);
  };
}
