/**
 * Whether a device is wanted, apart from what it does. A device may take long to open; when it was
 * closed meanwhile and is wanted again by then, it has to be opened once more.
 */
export class DeviceWish {
  isWanted = false;
  /** Clicks on "on" that the room may not have heard of yet. */
  private readonly clicks = new Set<object>();
  private closings = 0;
  private opening?: Promise<void>;
  private closing: Promise<unknown> = Promise.resolve();

  want(): void {
    this.isWanted = true;
  }

  /** While this lasts, a room that still says "off" is behind the user. */
  get isSwitchedOn(): boolean {
    return this.clicks.size > 0;
  }

  async whileSwitchedOn(step: () => Promise<void>): Promise<void> {
    const click = {};
    this.clicks.add(click);
    try {
      await step();
    } finally {
      this.clicks.delete(click);
    }
  }

  switchOff(): void {
    this.clicks.clear();
  }

  /** Closes the device without waiting for an opening. The next opening waits for this. */
  async drop(close: () => Promise<void>): Promise<void> {
    this.isWanted = false;
    this.closings++;
    this.opening = undefined;
    const closing = close();
    this.closing = Promise.allSettled([this.closing, closing]);
    await closing;
  }

  /** An opening goes on when its caller loses patience; a second one beside it would take its device away. */
  fulfil(open: () => Promise<void>): Promise<void> {
    if (this.opening) return this.opening;
    const opening = this.openUntilSettled(open).finally(() => {
      if (this.opening === opening) this.opening = undefined;
    });
    this.opening = opening;
    return opening;
  }

  private async openUntilSettled(open: () => Promise<void>): Promise<void> {
    let closings: number;
    do {
      await this.closing;
      if (!this.isWanted) return;
      closings = this.closings;
      await open();
    } while (this.isWanted && closings !== this.closings);
  }
}
