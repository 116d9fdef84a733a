import { emptyResult, type StatsFilterResult, type VideoRecvSsrcStats } from './result';
import { VideoDecoding } from './video-decoding';

export interface StatsFilterOptions {
  /** Ms between two samples. */
  updateInterval: number;
  /** Over how many samples losses and bitrates are measured. */
  lossRateInterval: number;
  /** Ms without a new frame that count as frozen. */
  freezeRateLimit: number;
}

/**
 * Samples the statistics of one peer connection, so that readers get the latest numbers without
 * waiting for the browser. A result once handed out never changes.
 */
export abstract class StatsFilter {
  onFirstVideoReceived?: () => void;
  onFirstVideoDecoded?: (width: number, height: number) => void;
  onFirstAudioReceived?: () => void;
  onFirstAudioDecoded?: () => void;
  protected readonly decoding: VideoDecoding;
  private readonly first = {
    videoReceived: true,
    videoDecoded: true,
    audioReceived: true,
    audioDecoded: true,
  };
  private result = emptyResult();
  private timer?: ReturnType<typeof setTimeout>;
  private isDestroyed = false;

  constructor(
    protected readonly pc: RTCPeerConnection,
    protected readonly options: StatsFilterOptions,
  ) {
    this.decoding = new VideoDecoding(options.freezeRateLimit);
    this.scheduleSample();
  }

  protected abstract sample(): Promise<StatsFilterResult>;

  getStats(): StatsFilterResult {
    return this.result;
  }

  /** Until the first picture shows, a wait for video isn't a freeze. */
  get videoIsReady(): boolean {
    return this.decoding.isReady;
  }

  setVideoIsReady(isReady: boolean): void {
    this.decoding.isReady = isReady;
  }

  setIsFirstAudioDecoded(isDecoded: boolean): void {
    this.first.audioDecoded = !isDecoded;
  }

  destroy(): void {
    this.isDestroyed = true;
    clearTimeout(this.timer);
  }

  protected followAudio(hasReceived: boolean, hasDecoded: boolean): void {
    if (hasReceived && this.isFirst('audioReceived')) this.onFirstAudioReceived?.();
    if (hasDecoded && this.isFirst('audioDecoded')) this.onFirstAudioDecoded?.();
  }

  /** The decoded size has to be known by now: it is told with the first picture. */
  protected followVideo(stats: VideoRecvSsrcStats): void {
    const { width = 0, height = 0 } = stats.decodedFrame ?? {};
    if (stats.packets > 0 && this.isFirst('videoReceived')) this.onFirstVideoReceived?.();
    if (stats.framesDecodeCount > 0 && this.isFirst('videoDecoded'))
      this.onFirstVideoDecoded?.(width, height);
    this.decoding.accountFreeze(stats, !this.first.videoDecoded);
  }

  private isFirst(event: keyof typeof this.first): boolean {
    const isFirst = this.first[event];
    this.first[event] = false;
    return isFirst;
  }

  private scheduleSample(): void {
    this.timer = setTimeout(() => void this.update(), this.options.updateInterval);
  }

  private async update(): Promise<void> {
    try {
      const result = await this.sample();
      if (!this.isDestroyed) this.result = result;
    } catch {
      // A connection that is just closing gives none; the last sample holds.
    }
    if (!this.isDestroyed) this.scheduleSample();
  }
}
