import { cpus } from 'node:os';

function readTimes(): { idle: number; all: number } {
  let [idle, all] = [0, 0];
  for (const { times } of cpus()) {
    idle += times.idle;
    all += times.user + times.nice + times.sys + times.irq + times.idle;
  }
  return { idle, all };
}

/** How busy the whole machine is; a page can't know. */
export class CpuMeter {
  private last = readTimes();

  /** In per cent, since the last call. */
  measure(): number {
    const [before, now] = [this.last, readTimes()];
    this.last = now;
    const passed = now.all - before.all;
    return passed > 0 ? Math.round(100 * (1 - (now.idle - before.idle) / passed)) : 0;
  }
}
