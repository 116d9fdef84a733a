interface Counters {
  sendPackets: number;
  sendPacketsLost: number;
}

type Kind = 'audio' | 'video';

const NOTHING_SENT: Counters = { sendPackets: 0, sendPacketsLost: 0 };

const count = (value: unknown): number => (typeof value === 'number' ? value || 0 : 0);

/** In per cent, with two decimals. */
function lossBetween(before: Counters, now: Counters): number {
  const lost = now.sendPacketsLost - before.sendPacketsLost;
  const rate = (lost / (lost + now.sendPackets - before.sendPackets)) * 100;
  return Number.isNaN(rate) ? 0 : Math.round(rate * 100) / 100;
}

/** How much of what is sent gets lost between two looks at the counters. */
export class LossMeter {
  private last: Record<Kind, Counters> = { audio: NOTHING_SENT, video: NOTHING_SENT };

  measure(counters: Record<Kind, Partial<Counters>>): Record<Kind, number> {
    const before = this.last;
    const audio = this.step('audio', before.audio, counters.audio);
    const video = this.step('video', before.video, counters.video);
    return { audio, video };
  }

  reset(kind?: Kind): void {
    const both = { audio: NOTHING_SENT, video: NOTHING_SENT };
    this.last = kind ? { ...this.last, [kind]: NOTHING_SENT } : both;
  }

  private step(kind: Kind, before: Counters, counters: Partial<Counters>): number {
    const now = {
      sendPackets: count(counters.sendPackets),
      sendPacketsLost: count(counters.sendPacketsLost),
    };
    // A connection that was made anew counts from 0.
    if (now.sendPackets < before.sendPackets || now.sendPacketsLost < before.sendPacketsLost) {
      this.reset();
      return 0;
    }
    this.last = { ...this.last, [kind]: now };
    return lossBetween(before, now);
  }
}
