/**
 * Whether a device is wanted, apart from what it does. A device may take long to open; when it was
 * closed meanwhile and is wanted again by then, it has to be opened once more.
 */
export class DeviceWish {
  private isWanted = false;
  private closings = 0;

  want(): void {
    this.isWanted = true;
  }

  drop(): void {
    this.isWanted = false;
    this.closings++;
  }

  async fulfil(open: () => Promise<void>): Promise<void> {
    let closings: number;
    do {
      closings = this.closings;
      await open();
    } while (this.isWanted && closings !== this.closings);
  }
}
