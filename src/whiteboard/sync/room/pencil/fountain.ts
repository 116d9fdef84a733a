import { Delayer } from '../../engine/index';

/** Ms that the pointer must rest before the first gush ... */
const SleepDuration = 68;
/** ... and between two: an animation frame. */
const GushInterval = 17;

/** Gushes while the pointer rests. */
export class Fountain {
  private readonly delayer = new Delayer(() => this.gush());

  constructor(private readonly onGush: () => void) {}

  touch(): void {
    this.delayer.refreshAndInvokeAfterInterval(SleepDuration);
  }

  stop(): void {
    this.delayer.cancel();
  }

  /** The handler may stop it. */
  private gush(): void {
    this.delayer.refreshAndInvokeAfterInterval(GushInterval);
    this.onGush();
  }
}
