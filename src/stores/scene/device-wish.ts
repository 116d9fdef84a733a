import { BizLogger } from '../../services/biz-logger';
import { GenericErrorWrapper } from '../../session-core';
import { untilHeard } from '../until-heard';
import { isUserRefusal } from './device-error';

/**
 * Whether a device is wanted, apart from what it does. A device may take long to open; when it was
 * closed meanwhile and is wanted again by then, it has to be opened once more.
 */
export class DeviceWish {
  isWanted = false;
  /** The last one. What the room says before it has heard of it is behind the user. */
  private click = { isOn: false, isHeard: true };
  private telling: Promise<void> = Promise.resolve();
  private closings = 0;
  private opening?: Promise<void>;
  private closing: Promise<unknown> = Promise.resolve();

  /** `send` tells the service. */
  constructor(private readonly send: (isOn: boolean) => Promise<void>) {}

  want(): void {
    this.isWanted = true;
  }

  get isSwitchedOn(): boolean {
    return this.click.isOn && !this.click.isHeard;
  }

  get isSwitchedOff(): boolean {
    return !this.click.isOn && !this.click.isHeard;
  }

  /**
   * The step tells the service, once there is something to be seen or heard. It may fail late, and must
   * leave the device to the next click when that switched it on again.
   */
  async switchOn(step: (isOnAgain: () => boolean) => Promise<void>): Promise<void> {
    const click = { isOn: true, isHeard: false };
    this.click = click;
    try {
      await step(() => this.click !== click && this.click.isOn);
    } finally {
      click.isHeard = true;
    }
  }

  /** Whoever clicked hears when the service doesn't answer. It is told again until it has heard. */
  async switchOff(): Promise<void> {
    const click = { isOn: false, isHeard: false };
    this.click = click;
    void untilHeard(
      () => this.tell(false),
      () => this.click === click && !click.isHeard,
    );
    await this.telling;
  }

  /** Nobody waits for it. */
  giveUp(): void {
    this.switchOff().catch((error: unknown) => BizLogger.warn(GenericErrorWrapper(error).message));
  }

  /** The room knows better than the user's last click. */
  forget(): void {
    this.click.isHeard = true;
  }

  /** One after the other: what the user wanted last has to arrive last. */
  tell(isOn: boolean): Promise<void> {
    const before = this.telling;
    this.telling = before.catch(() => {}).then(() => this.send(isOn));
    return this.telling;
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
    // Who refuses the browser a device wants to be off. One that is missing opens as soon as it is there.
    opening.catch((error: unknown) => {
      if (isUserRefusal(error)) this.giveUp();
    });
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
