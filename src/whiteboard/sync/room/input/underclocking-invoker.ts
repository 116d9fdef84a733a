import { InvokeFrequencyLimiter } from '../../engine/index';

/** Runs what it is given at most once per limit; of several requests within one, the latest. */
export class UnderclockingInvoker {
  private latest: (() => void) | undefined;
  private readonly limiter: InvokeFrequencyLimiter;

  constructor(limitDuration: number) {
    this.limiter = new InvokeFrequencyLimiter(limitDuration, () => this.latest?.());
  }

  set limitDuration(ms: number) {
    this.limiter.limitDuration = ms;
  }

  invoke(work: () => void): void {
    this.latest = work;
    this.limiter.invoke();
  }

  cancel(): void {
    this.latest = undefined;
    this.limiter.cancel();
  }
}
