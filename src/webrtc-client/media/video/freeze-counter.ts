/** "timeupdate" events that pass before the first gap counts: playback starts unevenly. */
const WARM_UP_EVENTS = 10;
/** ms; a longer gap between two events is a frozen picture. */
const FREEZE_GAP = 500;
/** ms of playback that make one report. */
const WINDOW = 6000;

/** Measures how long a playing video stood still, from the times of its "timeupdate" events. */
export class FreezeCounter {
  /** Frozen ms per window, oldest first. Who reports a window takes it out. */
  readonly freezeTimeCounterList: number[] = [];
  private timeUpdatedCount = 0;
  private lastTimeUpdatedTime = 0;
  private playbackTime = 0;
  private freezeTime = 0;

  timeUpdated(now: number): void {
    const gap = now - this.lastTimeUpdatedTime;
    this.lastTimeUpdatedTime = now;
    if (++this.timeUpdatedCount < WARM_UP_EVENTS) return;
    if (gap > FREEZE_GAP) this.freezeTime += gap;
    this.playbackTime += gap;
    while (this.playbackTime >= WINDOW) this.closeWindow();
  }

  private closeWindow(): void {
    this.playbackTime -= WINDOW;
    this.freezeTimeCounterList.push(Math.min(WINDOW, this.freezeTime));
    this.freezeTime = Math.max(0, this.freezeTime - WINDOW);
  }
}
