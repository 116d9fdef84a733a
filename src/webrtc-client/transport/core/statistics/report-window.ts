/*
 * Turns the browser's running counters into growth, bitrates and averages over a sliding row of
 * samples. A sample has to be added before its reports are measured, because the newest entry ends
 * the time span and the oldest one starts it. Reports are matched across samples by their id.
 */
import { steadyNow } from '../../../../base/steady-now';

const MS_PER_SECOND = 1000;
const BITS_PER_BYTE = 8;

/** What is read from the browser's reports. Which fields are there depends on type and browser. */
export interface BrowserReport extends RTCStats {
  kind?: string;
  ssrc?: number;
  codecId?: string;
  trackId?: string;
  remoteId?: string;
  mediaSourceId?: string;
  mimeType?: string;

  bytesSent?: number;
  headerBytesSent?: number;
  retransmittedBytesSent?: number;
  bytesReceived?: number;
  packetsSent?: number;
  packetsReceived?: number;
  packetsLost?: number;
  firCount?: number;
  nackCount?: number;
  pliCount?: number;
  /** Seconds. */
  jitter?: number;
  roundTripTime?: number;
  jitterBufferDelay?: number;
  jitterBufferEmittedCount?: number;
  audioLevel?: number;

  width?: number;
  height?: number;
  frameWidth?: number;
  frameHeight?: number;
  framesPerSecond?: number;
  framerateMean?: number;
  framesEncoded?: number;
  framesDecoded?: number;
  totalEncodeTime?: number;
  totalDecodeTime?: number;
  totalProcessingDelay?: number;
  targetBitrate?: number;
  qualityLimitationReason?: 'none' | 'cpu' | 'bandwidth' | 'other';

  selected?: boolean;
  selectedCandidatePairId?: string;
  currentRoundTripTime?: number;
  availableOutgoingBitrate?: number;
}

/**
 * Picks the keys whose values can be any number. `-?` keeps undefined out of the union; strings,
 * booleans and fixed sets of words drop out as never.
 */
export type ReportField = {
  [K in keyof BrowserReport]-?: number extends BrowserReport[K] ? K : never;
}[keyof BrowserReport];

export type BrowserReports = Map<string, BrowserReport>;

/** The browser only counts; rates are the growth since the oldest sample that is kept. */
export class ReportWindow {
  private readonly samples: { at: number; reports: BrowserReports }[] = [];

  constructor(private readonly size: number) {}

  add(reports: BrowserReports): void {
    this.samples.push({ at: steadyNow(), reports });
    // One sample more than `size` is kept, since 4 samples enclose 3 intervals.
    if (this.samples.length > this.size + 1) this.samples.shift();
  }

  growth(report: BrowserReport | undefined, field: ReportField): number {
    if (!report) return 0;
    const before = this.samples[0]?.reports.get(report.id);
    // A report that the oldest sample lacks, or that is itself the object stored there, counts
    // from 0.
    const earlier = before && before !== report ? (before[field] ?? 0) : 0;
    // A counter that has fallen gives 0 instead of a negative growth.
    return Math.max(0, (report[field] ?? 0) - earlier);
  }

  bitrate(report: BrowserReport, field: ReportField): number {
    // A single sample spans 0 seconds and gives 0. With 3000 more bytes over 3 seconds the result
    // is 8 * 3000 / 3 = 8000 bits per second.
    const seconds = ((this.samples.at(-1)?.at ?? 0) - (this.samples[0]?.at ?? 0)) / MS_PER_SECOND;
    return seconds > 0 ? Math.round((BITS_PER_BYTE * this.growth(report, field)) / seconds) : 0;
  }

  /** Growth of a duration in ms for each of what is counted; none while nothing is. */
  msPer(report: BrowserReport, duration: ReportField, count: ReportField): number | undefined {
    // If 25 more frames took 0.5 seconds more, the result is 1000 * 0.5 / 25 = 20 ms each.
    const counted = this.growth(report, count);
    return counted ? (MS_PER_SECOND * this.growth(report, duration)) / counted : undefined;
  }
}
