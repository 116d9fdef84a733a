/*
 * Turns the callback reports of old Chrome into one result per sample. A sample fetches the
 * reports, starts an empty result, sorts each stream report into it by media type and direction,
 * adds the bandwidth figures, and finally works out the loss rates. The result under construction
 * is shared by these steps through a field, so their order matters. Only the history of packet
 * totals is carried by this class from sample to sample.
 */
import {
  audioRecvOf,
  audioSendOf,
  numbersOf,
  type SsrcReport,
  videoRecvOf,
  videoSendOf,
} from './legacy-reports';
import { emptyResult, type StatsFilterResult } from './result';
import { StatsFilter } from './stats-filter';

interface OldReport {
  id: string;
  type: string;
  names(): string[];
  stat(name: string): string;
}
type CallbackStats = (
  success: (response: { result(): OldReport[] }) => void,
  failure: (error: unknown) => void,
) => void;

/**
 * The id is written last, so a value that happens to have this name can't replace it.
 */
const recordOf = (report: OldReport): SsrcReport => ({
  ...Object.fromEntries(report.names().map((name) => [name, report.stat(name)])),
  id: report.id,
});

type Losses = Record<'packets' | 'packetsLost', number>;
/**
 * Without streams both totals are 0.
 */
const sumOf = (streams: Losses[]): Losses => ({
  packets: streams.reduce((sum, { packets }) => sum + packets, 0),
  packetsLost: streams.reduce((sum, { packetsLost }) => sum + packetsLost, 0),
});

/** Reads the reports that Chrome gave to a callback before it knew the standard ones. */
export class LegacyStatsFilter extends StatsFilter {
  /**
   * Replaced at the start of each sample and then filled in place; processSSRCStats adds to
   * whatever it holds.
   */
  private next = emptyResult();
  /**
   * Running totals, oldest first, not the growth per sample.
   */
  private readonly history: { sent: Losses; received: Losses }[] = [];

  processSSRCStats(reports: SsrcReport[]): StatsFilterResult {
    for (const report of reports) {
      const isSent = report.id.includes('send');
      // The method is picked as a bare function and would lose its this without call.
      if (report.mediaType === 'video') (isSent ? this.addVideoSend : this.addVideoRecv).call(this, report);
      if (report.mediaType === 'audio') (isSent ? this.addAudioSend : this.addAudioRecv).call(this, report);
    }
    return this.next;
  }

  protected async sample(): Promise<StatsFilterResult> {
    const reports = await this._getStats();
    // Set only after the reports have arrived, so a failed read leaves the former result in place.
    this.next = { ...emptyResult(), timestamp: Date.now() };
    this.processSSRCStats(reports.filter(({ type }) => type === 'ssrc').map(recordOf));
    const bandwidth = reports.find(({ type }) => type === 'VideoBwe');
    if (bandwidth) this.addBandwidth(recordOf(bandwidth));
    // Has to come last, because it sums the streams added above.
    this.rateLosses();
    return this.next;
  }

  private _getStats(): Promise<OldReport[]> {
    const getStats = this.pc.getStats.bind(this.pc) as unknown as CallbackStats;
    return new Promise((resolve, reject) => getStats((response) => resolve(response.result()), reject));
  }

  private addVideoSend(report: SsrcReport): void {
    const stats = videoSendOf(report);
    this.next.videoSend.push(stats);
    // Audio and video both write this value, so the last sent stream in the reports decides.
    this.next.rtt = stats.rttMs;
  }

  private addVideoRecv(report: SsrcReport): void {
    const stats = videoRecvOf(report);
    this.followVideo(stats);
    this.next.videoRecv.push(stats);
  }

  private addAudioSend(report: SsrcReport): void {
    const stats = audioSendOf(report);
    this.next.audioSend.push(stats);
    this.next.rtt = stats.rttMs;
  }

  private addAudioRecv(report: SsrcReport): void {
    const stats = audioRecvOf(report);
    this.followAudio(stats.receivedFrames > 0, (stats.decodingNormal ?? 0) > 0);
    this.next.audioRecv.push(stats);
  }

  private addBandwidth(report: SsrcReport): void {
    const n = numbersOf(report);
    this.next.bitrate = {
      actualEncoded: n('googActualEncBitrate'),
      transmit: n('googTransmitBitrate'),
      retransmit: n('googRetransmitBitrate'),
      targetEncoded: n('googTargetEncBitrate'),
    };
    this.next.sendBandwidth = n('googAvailableSendBandwidth');
  }

  private rateLosses(): void {
    const { next, history } = this;
    const sent = sumOf([...next.videoSend, ...next.audioSend]);
    const received = sumOf([...next.videoRecv, ...next.audioRecv]);
    history.push({ sent, received });
    // One entry more than the interval is needed: nine totals enclose eight steps when the
    // interval is 8.
    if (history.length > this.options.lossRateInterval + 1) history.shift();
    // Newest total minus oldest. A first sample is both and gives 0, and a total that shrinks, as
    // when a stream ends, counts as 0 and not as negative.
    const growth = (side: 'sent' | 'received', count: keyof Losses) =>
      Math.max(0, (history.at(-1)?.[side][count] ?? 0) - (history[0]?.[side][count] ?? 0));
    const missed = growth('received', 'packetsLost');
    // Packets sent already include the lost ones, while packets received don't. So 10 lost of 200
    // sent give 0.05, and 10 lost beside 190 received give 10 / 200, also 0.05. The 1 prevents a
    // division by zero.
    next.sendPacketLossRate = growth('sent', 'packetsLost') / (growth('sent', 'packets') || 1);
    next.recvPacketLossRate = missed / (missed + growth('received', 'packets') || 1);
  }
}
