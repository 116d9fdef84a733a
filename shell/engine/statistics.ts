/*
 * Turns the WebRTC client's figures into the engine's events. Each report tells the call, the
 * local and the remote figures and then the network quality, in that order, reading them from the
 * client as it goes. The CPU load comes from the host asynchronously, so a report uses the last
 * answer and asks for the next one at its end.
 */
import { LossMeter } from '../../src/session-core/media/web/loss-meter';
import type { CameraVideoTrack, NetworkQualityStats, OrvanaRTCClient } from '../../src/webrtc-client';
import { LOCAL_UID } from './codes';
import type { Tell } from './events';
import type { EngineHost } from './host';

/**
 * Keeps two decimals: 0.01234 becomes 123.4, is rounded to 123 and comes out as 1.23.
 */
const perCent = (fraction: number): number => Math.round(fraction * 10_000) / 100;
/**
 * Whole kbps, so anything below 500 bits per second is told as 0.
 */
const kbps = (bitsPerSecond: number): number => Math.round(bitsPerSecond / 1000);

/** What a camera is set to deliver: all that is known of one that isn't sent, or has only just opened. */
export const frameRateOf = (camera?: CameraVideoTrack): number =>
  camera?.getMediaStreamTrack().getSettings().frameRate ?? 0;

/** The client's figures as the engine's events. Bitrates are in kbps, losses in per cent, delays in ms. */
export class Statistics {
  private readonly losses = new LossMeter();
  /**
   * Stays 0 until the host has answered for the first time.
   */
  private cpuTotalUsage = 0;

  constructor(
    private readonly client: OrvanaRTCClient,
    private readonly tell: Tell,
    private readonly host: Pick<EngineHost, 'cpuUsage'>,
  ) {
    // Asked ahead, so that the first report can already have a figure.
    this.measureCpu();
  }

  report({ downlinkNetworkQuality, uplinkNetworkQuality }: NetworkQualityStats, camera?: CameraVideoTrack) {
    this.reportCall();
    this.reportLocal(camera);
    this.reportRemote();
    const { isMediaBlocked } = this.client;
    this.tell('networkquality', LOCAL_UID, downlinkNetworkQuality, uplinkNetworkQuality, isMediaBlocked);
    this.measureCpu();
  }

  /** For the next report. */
  private measureCpu(): void {
    // Nobody waits for this. When the host fails, the usage from before stays and is told again.
    this.host.cpuUsage().then(
      (usage) => (this.cpuTotalUsage = usage),
      () => {},
    );
  }

  private reportCall(): void {
    const call = this.client.getRTCStats();
    this.tell('rtcStats', {
      duration: call.Duration,
      userCount: call.UserCount,
      txBytes: call.SendBytes,
      rxBytes: call.RecvBytes,
      txKBitRate: kbps(call.SendBitrate),
      rxKBitRate: kbps(call.RecvBitrate),
      lastmileDelay: call.RTT,
      cpuTotalUsage: this.cpuTotalUsage,
    });
  }

  private reportLocal(camera?: CameraVideoTrack): void {
    const [audio, video] = [this.client.getLocalAudioStats(), this.client.getLocalVideoStats()];
    const lost = this.losses.measure({ audio, video });
    this.tell('localAudioStats', { sentBitrate: kbps(audio.sendBitrate), txPacketLossRate: lost.audio });
    // Without a camera the frame rate is 0. With one, the client's own count goes first, and the
    // camera's setting stands in while there is none.
    this.tell('localVideoStats', {
      sentBitrate: kbps(video.sendBitrate),
      encoderOutputFrameRate: camera ? (video.captureFrameRate ?? frameRateOf(camera)) : 0,
      txPacketLossRate: lost.video,
    });
  }

  private reportRemote(): void {
    // Object keys are strings, so each uid is turned back into a number for the event.
    for (const [uid, audio] of Object.entries(this.client.getRemoteAudioStats()))
      this.tell('remoteAudioStats', {
        uid: Number(uid),
        receivedBitrate: kbps(audio.receiveBitrate),
        audioLossRate: perCent(audio.packetLossRate),
        networkTransportDelay: audio.transportDelay,
      });
    // Read once for all users. One who has no entry here is still reported, with an undefined
    // quality.
    const qualities = this.client.getRemoteNetworkQuality();
    for (const [uid, video] of Object.entries(this.client.getRemoteVideoStats()))
      this.tell('remoteVideoStats', {
        uid: Number(uid),
        width: video.receiveResolutionWidth,
        height: video.receiveResolutionHeight,
        receivedBitrate: kbps(video.receiveBitrate),
        decoderOutputFrameRate: video.decodeFrameRate ?? 0,
        packetLossRate: perCent(video.packetLossRate),
        delay: video.receiveDelay,
        uplinkNetworkQuality: qualities[uid]?.uplinkNetworkQuality,
      });
  }
}
