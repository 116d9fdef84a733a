const MINUTE = 60;
const HOUR = 60 * MINUTE;

/**
 * Watches a remaining time run down and tells when it passes certain minutes of an hour. Ticks are
 * late now and then, and come once a minute in a background tab: what counts is that the minute
 * was passed since the last look.
 */
export class MinuteNotices {
  private phase?: number;
  private last = 0;

  /** `remaining` in ms; each phase of the class has a countdown of its own. */
  passes(phase: number, remaining: number, minutes: readonly number[]): boolean {
    const now = Math.floor(remaining / 1000);
    // The first look of a phase sees only the very second.
    const before = this.phase === phase ? this.last : now + 1;
    this.phase = phase;
    // A corrected clock gives some seconds back: what was told in them isn't news again.
    this.last = Math.min(before, now);
    return now >= 0 && minutes.some((minute) => passed(before, now, minute * MINUTE));
  }

  forget(): void {
    this.phase = undefined;
  }
}

/** Whether `mark`, or an hour more of it, lies at or above `now` and below `before`. */
function passed(before: number, now: number, mark: number): boolean {
  const hours = Math.max(0, Math.ceil((now - mark) / HOUR));
  return mark + hours * HOUR < before;
}
