/*
 * Passes a room's connection figures on to three committers. Connections and disconnections are
 * committed at once, while samples are gathered by name and sent as means when a timer runs out.
 * The owner must dispose of it at the end, or the last samples wait for the timer.
 */
import type { ConnectionStatistics } from '../connection/vennor-options';
import { Delayer } from '../timing';
import type { Committer } from './logger';

export interface QualityCommitters {
  connection: Committer;
  disconnection: Committer;
  sample: Committer;
}

type Sample = { rtt: number } | { illusionQueueLength: number } | { frameReceivedInterval: number };

/** Each action gives samples: their means go out this often, ms. */
const SAMPLING_MS = 10_000;

/** Reports how well one room is connected. */
export class RoomRepoter {
  /**
   * Keeps a sum and a count for each name, so memory does not grow with the number of samples.
   */
  private samples = new Map<string, { sum: number; count: number }>();
  private readonly delayer = new Delayer(() => this.commitSamples());

  constructor(private readonly committers: QualityCommitters) {}

  commitConnection(statistics: ConnectionStatistics & { isReconnection: boolean }): void {
    this.committers.connection.commit({ ...statistics });
  }

  commitDisconnection(statistics: { isReconnection: boolean; duration: number }): void {
    this.committers.disconnection.commit(statistics);
  }

  commitStatistics(sample: Sample): void {
    for (const [name, value] of Object.entries(sample)) {
      const { sum, count } = this.samples.get(name) ?? { sum: 0, count: 0 };
      this.samples.set(name, { sum: sum + value, count: count + 1 });
    }
    // The first sample starts the timer and later ones leave it alone; restarting it each time
    // would let a steady stream put off the report.
    if (!this.delayer.isRunning) this.delayer.refreshAndInvokeAfterInterval(SAMPLING_MS);
  }

  /** Sends what is there and ends. */
  dispose(): void {
    // Cancelled first, so the timer cannot commit again after the last report.
    this.delayer.cancel();
    if (this.samples.size) this.commitSamples();
  }

  private commitSamples(): void {
    // Samples of 40 and 51 give 91 / 2 = 45.5, sent as 46. An entry exists only after a sample, so
    // the count is never zero.
    const means = [...this.samples].map(([name, { sum, count }]) => [name, Math.round(sum / count)]);
    this.samples = new Map();
    this.committers.sample.commit(Object.fromEntries(means));
  }
}
