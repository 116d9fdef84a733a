/** Share of a peak that is left one measurement later: levels fall smoothly and rise at once. */
const DECAY = 1 / 4;

/** The decaying peak of a sound, 0 to 1, with its recent history. */
export class LevelMeter {
  audioOutputLevel = 0;
  private audioLevelBase = 0;
  /** Kept from the first time that somebody asks for the average. */
  private audioOutputLevelCache?: number[];

  constructor(private readonly audioOutputLevelCacheMaxLength: number) {}

  /** Takes one window of samples, each from -1 to 1. */
  measure(samples: ArrayLike<number>): void {
    for (let i = 0; i < samples.length; i++) {
      const magnitude = Math.abs(samples[i] ?? 0);
      if (magnitude > this.audioLevelBase) this.audioLevelBase = Math.min(magnitude, 1);
    }
    this.audioOutputLevel = this.audioLevelBase;
    this.audioLevelBase *= DECAY;
    this.remember(this.audioOutputLevel);
  }

  average(): number {
    const levels = (this.audioOutputLevelCache ??= [this.audioOutputLevel]);
    return levels.reduce((sum, level) => sum + level, 0) / levels.length;
  }

  reset(): void {
    this.audioLevelBase = 0;
    this.audioOutputLevel = 0;
  }

  private remember(level: number): void {
    const levels = this.audioOutputLevelCache;
    if (!levels) return;
    levels.push(level);
    if (levels.length > this.audioOutputLevelCacheMaxLength) levels.shift();
  }
}
