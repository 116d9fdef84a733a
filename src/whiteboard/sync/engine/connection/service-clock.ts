/** The service's clock, as its newest frame told it. */
export class ServiceClock {
  private ack = 0;
  private latest = 0;

  see(timestamp: number): void {
    this.ack = timestamp;
    this.latest = Date.now();
  }

  /** Run forward by the local one, ms. */
  get now(): number {
    return this.ack + Date.now() - this.latest;
  }
}
