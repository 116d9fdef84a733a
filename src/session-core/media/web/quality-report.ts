import type { LocalVideoStats, NetworkQualityReport, RemoteVideoStats } from '../reports';
import type { RtcClient, RtcUser } from '../rtc';
import type { LossMeter } from './loss-meter';

interface Tick {
  quality: { downlinkNetworkQuality: number; uplinkNetworkQuality: number };
  channel: string;
}

/** What the own camera delivers. The rate is missing while no picture is sent. */
export const localVideo = (client: RtcClient): LocalVideoStats => ({
  stats: { encoderOutputFrameRate: client.getLocalVideoStats().captureFrameRate },
});

/** Of everybody whose picture arrives. */
export function remoteVideos(client: RtcClient): RemoteVideoStats[] {
  const qualities = client.getRemoteNetworkQuality();
  return Object.entries(client.getRemoteVideoStats()).map(([key, { renderFrameRate = Number.NaN }]) => {
    const uid = Number(key);
    const uplinkNetworkQuality = qualities[key]?.uplinkNetworkQuality;
    return { user: { uid }, stats: { uid, decoderOutputFrameRate: renderFrameRate, uplinkNetworkQuality } };
  });
}

/**
 * The first picture is there, but the rates come with the next regular report: until then a tile
 * would go on showing that it loads.
 */
export const firstPicture = ({ uid }: RtcUser): RemoteVideoStats => ({
  user: { uid: Number(uid) },
  stats: { uid: Number(uid), decoderOutputFrameRate: 1 },
});

export function networkQuality(
  client: RtcClient,
  losses: LossMeter,
  { quality, channel }: Tick,
): NetworkQualityReport {
  const { audio, video } = losses.measure({
    audio: client.getLocalAudioStats(),
    video: client.getLocalVideoStats(),
  });
  const { downlinkNetworkQuality, uplinkNetworkQuality } = quality;
  return {
    downlinkNetworkQuality,
    uplinkNetworkQuality,
    channel,
    rtt: client.getRTCStats().RTT,
    isMediaBlocked: client.isMediaBlocked,
    localPacketLoss: { audioStats: { audioLossRate: audio }, videoStats: { videoLossRate: video } },
    remotePacketLoss: { audioStats: client.getRemoteAudioStats(), videoStats: client.getRemoteVideoStats() },
  };
}
