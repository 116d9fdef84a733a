import { steadyNow } from './steady-now';

/** The service's clock, as its messages told it. This computer's own may be wrong, or be set meanwhile. */
export class ServiceClock {
  /** Ms by which it is ahead of the steady one that runs it forward. */
  private lead: number | undefined;

  /** Messages may be old, those that a bad line held back: the quickest one is right. */
  see(timestamp: number): void {
    this.lead = Math.max(this.lead ?? -Infinity, timestamp - steadyNow());
  }

  /** Ms; by this computer until the service has told. */
  get now(): number {
    return this.lead === undefined ? Date.now() : steadyNow() + this.lead;
  }
}
