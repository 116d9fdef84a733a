/*
 * Reduces the browser's statistics reports to one `StatsFilterResult` per sample. The new reports
 * go into the window first, then each is handed to the method for its type, which appends to the
 * lists or adds to the sums of the result in progress, and the loss over all streams is worked out
 * last. Codecs, sources, tracks and the other side's view are separate reports, looked up by id in
 * the current sample. Totals are copied as they are, while rates come from the window.
 */
import { type BrowserReport, type BrowserReports, type ReportField, ReportWindow } from './report-window';
import {
  emptyAudioRecv,
  emptyAudioSend,
  emptyResult,
  emptyVideoRecv,
  emptyVideoSend,
  type FrameStats,
  type StatsFilterResult,
} from './result';
import { StatsFilter } from './stats-filter';

const MS_PER_SECOND = 1000;

/**
 * A missing duration counts as 0 ms.
 */
const inMs = (seconds = 0): number => MS_PER_SECOND * seconds;

/**
 * A missing or zero side gives undefined and not an empty frame, so readers can fall back to the
 * track's own size. A missing rate becomes 0.
 */
const frameOf = (width?: number, height?: number, frameRate = 0): FrameStats | undefined =>
  width && height ? { width, height, frameRate } : undefined;

/** Part of what was sent or should have come. */
const lossRate = (lost: number, packets: number): number => (lost ? Math.min(1, lost / packets) : 0);

/** Reads the reports that the WebRTC standard names. */
export class StandardStatsFilter extends StatsFilter {
  /**
   * Field initialisers run after the base constructor has returned, so `options` can be read here.
   */
  private readonly window = new ReportWindow(this.options.lossRateInterval);
  private reports: BrowserReports = new Map();
  private next = emptyResult();

  protected async sample(): Promise<StatsFilterResult> {
    const reports: BrowserReports = new Map();
    (await this.read()).forEach((report: BrowserReport) => reports.set(report.id, report));
    // This has to come before the processing: growth and bitrates are measured up to the newest
    // sample in the window.
    this.window.add(reports);
    // Set only once the browser has answered, since the methods below look up linked reports here.
    this.reports = reports;
    // A new object for each sample, so a result handed out earlier doesn't change under its
    // reader.
    this.next = { ...emptyResult(), timestamp: Date.now() };
    for (const report of reports.values()) this.process(report);
    this.rateLosses();
    return this.next;
  }

  protected read(): Promise<RTCStatsReport> {
    return this.pc.getStats();
  }

  private process(report: BrowserReport): void {
    // An RTP report that isn't marked as video is taken for audio, even without a kind. Codec,
    // source, track and remote reports match no branch; they are only looked up from others.
    if (report.type === 'inbound-rtp' && report.kind === 'video') this.processVideoInboundStats(report);
    else if (report.type === 'inbound-rtp') this.processAudioInboundStats(report);
    else if (report.type === 'outbound-rtp' && report.kind === 'video')
      this.processVideoOutboundStats(report);
    else if (report.type === 'outbound-rtp') this.processAudioOutboundStats(report);
    else if (report.type === 'candidate-pair') this.processCandidatePairStats(report);
  }

  private processVideoInboundStats(inbound: BrowserReport): void {
    const report = this.withTrack(inbound);
    const frame = frameOf(report.frameWidth, report.frameHeight, report.framesPerSecond);
    // Later parts override earlier ones: zeros first, then what the report holds. Without a frame
    // size the three frame fields stay absent.
    const stats = {
      ...emptyVideoRecv(),
      ...this.received(report),
      ...feedbackOf(report),
      framesDecodeCount: report.framesDecoded ?? 0,
      ...(frame && { receivedFrame: frame, decodedFrame: frame, outputFrame: frame }),
      jitterBufferMs: this.jitterBufferMs(report),
      currentDelayMs: this.window.msPer(report, 'totalProcessingDelay', 'framesDecoded'),
      ...(report.totalDecodeTime !== undefined && { decodeMs: inMs(report.totalDecodeTime) }),
      ...(report.framerateMean !== undefined && { framesRateFirefox: report.framerateMean }),
    };
    this.followVideo(stats);
    // Computed from the filled-in record, so it can replace the 0 of `emptyVideoRecv` only now.
    stats.decodeFrameRate = this.decoding.frameRate(stats);
    this.next.videoRecv.push(stats);
  }

  private processAudioInboundStats(inbound: BrowserReport): void {
    const report = this.withTrack(inbound);
    const stats = {
      ...emptyAudioRecv(),
      ...this.received(report),
      outputLevel: report.audioLevel,
      jitterMs: inMs(report.jitter),
      jitterBufferMs: this.jitterBufferMs(report) ?? 0,
      receivedFrames: report.packetsReceived ?? 0,
      droppedFrames: report.packetsLost ?? 0,
    };
    // Both values are running counts, so the two flags say whether anything has come at all, not
    // whether it came in this sample.
    this.followAudio(stats.packets > 0, (report.jitterBufferEmittedCount ?? 0) > 0);
    this.next.audioRecv.push(stats);
  }

  private processVideoOutboundStats(outbound: BrowserReport): void {
    const report = this.withTrack(outbound);
    const source = this.sourceOf(report);
    // Several outbound video reports give several entries, while their bitrates are added up
    // below.
    this.next.videoSend.push({
      ...emptyVideoSend(),
      ...this.sent(report),
      ...feedbackOf(report),
      frameCount: report.framesEncoded ?? 0,
      adaptionChangeReason: report.qualityLimitationReason,
      avgEncodeMs: this.window.msPer(report, 'totalEncodeTime', 'framesEncoded'),
      inputFrame: frameOf(source?.width, source?.height, source?.framesPerSecond),
      sentFrame: frameOf(report.frameWidth, report.frameHeight, report.framesPerSecond),
    });
    const { bitrate } = this.next;
    // `bytesSent` includes retransmitted payload but no headers. With 1000 kbit/s sent, 100 of it
    // retransmitted, and 50 of headers, 900 count as encoded and 1050 as transmitted.
    const retransmit = this.window.bitrate(report, 'retransmittedBytesSent');
    const sent = this.window.bitrate(report, 'bytesSent');
    bitrate.actualEncoded += sent - retransmit;
    bitrate.transmit += sent + this.window.bitrate(report, 'headerBytesSent');
    bitrate.retransmit = (bitrate.retransmit ?? 0) + retransmit;
    // Stays undefined unless a stream names a target, so an unknown target isn't shown as 0.
    if (report.targetBitrate) bitrate.targetEncoded = (bitrate.targetEncoded ?? 0) + report.targetBitrate;
  }

  private processAudioOutboundStats(report: BrowserReport): void {
    const source = this.sourceOf(report);
    // The source's level comes first; the track's report is asked only when the source has none.
    this.next.audioSend.push({
      ...emptyAudioSend(),
      ...this.sent(report),
      inputLevel: source?.audioLevel ?? this.withTrack(report).audioLevel,
    });
  }

  private processCandidatePairStats(pair: BrowserReport): void {
    // The transport's report names the pair in use; some browsers flag the pair itself instead.
    // Either is enough, and other pairs are skipped so they can't overwrite the round trip and
    // bandwidth.
    const isSelected = [...this.reports.values()].some(
      (report) => report.selectedCandidatePairId === pair.id,
    );
    if (!isSelected && !pair.selected) return;
    if (pair.currentRoundTripTime !== undefined) this.next.rtt = inMs(pair.currentRoundTripTime);
    this.next.sendBandwidth = pair.availableOutgoingBitrate;
  }

  private rateLosses(): void {
    // Adds up the growth within the window over all streams of one type, audio and video alike.
    const total = (type: string, field: ReportField) => {
      const reports = [...this.reports.values()].filter((report) => report.type === type);
      return reports.reduce((sum, report) => sum + this.window.growth(report, field), 0);
    };
    // The receiver's counter leaves out what was lost, so the two are added to get what should
    // have come: 5 missed and 95 received give 5 / 100 = 0.05.
    const missed = total('inbound-rtp', 'packetsLost');
    this.next.recvPacketLossRate = lossRate(missed, missed + total('inbound-rtp', 'packetsReceived'));
    // Only the other side knows what it missed. Packets sent already include the lost ones, so
    // here nothing is added to the divisor.
    const lost = total('remote-inbound-rtp', 'packetsLost');
    this.next.sendPacketLossRate = lossRate(lost, total('outbound-rtp', 'packetsSent'));
  }

  private received(report: BrowserReport) {
    const { ssrc = 0, packetsReceived: packets = 0, packetsLost = 0, bytesReceived: bytes = 0 } = report;
    // The record carries the total loss, but its rate uses recent growth, so an old burst of loss
    // fades once it leaves the window.
    const lost = this.window.growth(report, 'packetsLost');
    const packetLostRate = lossRate(lost, lost + this.window.growth(report, 'packetsReceived'));
    return { ssrc, packets, packetsLost, packetLostRate, bytes, codec: this.codecOf(report) };
  }

  private sent(report: BrowserReport) {
    const { ssrc = 0, packetsSent: packets = 0, bytesSent: bytes = 0 } = report;
    // The other side's report on this stream. Until there is one, loss and round trip read as 0.
    const remote = this.reports.get(report.remoteId ?? '');
    const lost = this.window.growth(remote, 'packetsLost');
    return {
      ssrc,
      packets,
      bytes,
      packetsLost: remote?.packetsLost ?? 0,
      packetLostRate: lossRate(lost, this.window.growth(report, 'packetsSent')),
      rttMs: inMs(remote?.roundTripTime),
      codec: this.codecOf(report),
    };
  }

  private jitterBufferMs(report: BrowserReport): number | undefined {
    return this.window.msPer(report, 'jitterBufferDelay', 'jitterBufferEmittedCount');
  }

  /** Firefox doesn't say which source it sends; a connection has one of each kind. */
  private sourceOf({ mediaSourceId, kind }: BrowserReport): BrowserReport | undefined {
    if (mediaSourceId) return this.reports.get(mediaSourceId);
    return [...this.reports.values()].find(
      (report) => report.type === 'media-source' && report.kind === kind,
    );
  }

  private codecOf(report: BrowserReport): string | undefined {
    // 'video/VP8' gives 'VP8'; an unknown codec gives undefined.
    return this.reports.get(report.codecId ?? '')?.mimeType?.split('/')[1];
  }

  /** Browsers of earlier years keep levels, frame sizes and delays in a report about the track. */
  private withTrack(report: BrowserReport): BrowserReport {
    // The stream's own fields are spread last and win, its id among them, by which the window
    // finds its earlier report.
    return { ...this.reports.get(report.trackId ?? ''), ...report };
  }
}

/**
 * Used only inside methods, which run after the module has loaded, so it may stand below the
 * class.
 */
const feedbackOf = (report: BrowserReport) => ({
  firsCount: report.firCount ?? 0,
  nacksCount: report.nackCount ?? 0,
  plisCount: report.pliCount ?? 0,
});
