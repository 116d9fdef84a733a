import type { NetworkQualityReport } from '../../session-core/media/reports';

export type NetworkQualityLabel = 'unknown' | 'excellent' | 'good' | 'bad';

const LABELS: NetworkQualityLabel[] = ['unknown', 'excellent', 'good', 'bad', 'bad', 'bad', 'bad'];

/** The worse direction counts. */
export const qualityLabel = (downlink: unknown, uplink: unknown): NetworkQualityLabel =>
  LABELS[Math.max(Number(downlink), Number(uplink))] ?? 'unknown';

export type Statistics = NonNullable<NetworkQualityReport['remotePacketLoss']>['audioStats'];

export interface SignalStatus {
  uid: string;
  /** From 0 to 1, of whatever arrives worse: picture or sound. */
  packetLossRate: number;
}

interface Losses {
  packetLossRate?: number;
  /** The desktop engine's are in per cent. */
  audioLossRate?: number;
  videoLossRate?: number;
}

function lossOf(record: unknown): number {
  const { packetLossRate, audioLossRate, videoLossRate } = (record ?? {}) as Losses;
  return Number(packetLossRate ?? Number(audioLossRate ?? videoLossRate) / 100) || 0;
}

/** By uid, from 0 to 1. */
export type RemoteLosses = Record<string, number>;

export function worseLosses(audioStats: Statistics, videoStats: Statistics): RemoteLosses {
  const uids = Object.keys({ ...audioStats, ...videoStats });
  return Object.fromEntries(
    uids.map((uid) => [uid, Math.max(lossOf(audioStats[uid]), lossOf(videoStats[uid]))]),
  );
}
