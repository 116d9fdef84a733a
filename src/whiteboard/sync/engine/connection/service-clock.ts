/** The service's clock, as its newest frame told it. */
export class ServiceClock {
  private ack = 0;
  private latest = 0;

  /** Frames may be old: the last one of a quiet room at a reconnection, those that a bad line held back. */
  see(timestamp: number): void {
    if (this.latest && timestamp < this.now) return;
    this.ack = timestamp;
    this.latest = Date.now();
  }

  /** Run forward by the local one, ms. */
  get now(): number {
    return this.ack + Date.now() - this.latest;
  }
}
