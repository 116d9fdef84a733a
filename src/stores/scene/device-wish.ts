/**
 * Whether a device is wanted, apart from what it does. A device may take long to open; when it was
 * closed meanwhile and is wanted again by then, it has to be opened once more.
 */
export class DeviceWish {
  private isWanted = false;
  private closings = 0;
  private opening?: Promise<void>;

  want(): void {
    this.isWanted = true;
  }

  drop(): void {
    this.isWanted = false;
    this.closings++;
    this.opening = undefined;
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
      closings = this.closings;
      await open();
    } while (this.isWanted && closings !== this.closings);
  }
}
