import { steadyNow } from '../../../../base/steady-now';
import { Delayer } from '../../engine/index';

/**
 * Runs what it is given at most once per limit. Of several requests the latest runs: also of those that
 * come at once, since the browser hands over all points since the last frame together.
 */
export class UnderclockingInvoker {
  private latest: (() => void) | undefined;
  private invokedAt = -Infinity;
  private readonly delayer = new Delayer(() => this.run());

  constructor(public limitDuration: number) {}

  invoke(work: () => void): void {
    const isAwaited = this.latest !== undefined;
    this.latest = work;
    if (isAwaited) return;
    const wait = this.invokedAt + this.limitDuration - steadyNow();
    if (wait > 0) this.delayer.refreshAndInvokeAfterInterval(wait);
    else queueMicrotask(() => this.run());
  }

  /** Runs at once what still waits. */
  flush(): void {
    this.delayer.cancel();
    this.run();
  }

  cancel(): void {
    this.latest = undefined;
    this.delayer.cancel();
  }

  private run(): void {
    const work = this.latest;
    if (!work) return;
    this.latest = undefined;
    this.invokedAt = steadyNow();
    work();
  }
}
