import { steadyNow } from '../../../base/steady-now';
import { AnimationPriority, onNextFrame } from './animation-frames';

/** A restartable one-shot timer. */
export class Delayer {
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly invoker: () => void) {}

  get isRunning(): boolean {
    return this.timer !== undefined;
  }

  refreshAndInvokeAfterInterval(ms: number): void {
    this.cancel();
    this.timer = setTimeout(() => {
      this.timer = undefined;
      this.invoker();
    }, ms);
  }

  cancel(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
  }
}

/** Runs its invoker at most once per limit; requests in between become one run at the limit's end. */
export class InvokeFrequencyLimiter {
  private invokedAt = -Infinity;
  private readonly delayer = new Delayer(() => this.run());

  constructor(
    public limitDuration: number,
    private readonly invoker: () => void,
  ) {}

  invoke(): void {
    if (this.delayer.isRunning) return;
    const wait = this.invokedAt + this.limitDuration - steadyNow();
    if (wait <= 0) this.run();
    else this.delayer.refreshAndInvokeAfterInterval(wait);
  }

  /** The same, but not before other work of the moment is done. */
  invokeLater(): void {
    if (!this.delayer.isRunning) this.delayer.refreshAndInvokeAfterInterval(this.limitDuration);
  }

  cancel(): void {
    this.delayer.cancel();
  }

  private run(): void {
    this.invokedAt = steadyNow();
    this.invoker();
  }
}

/** A hidden page gets no animation frames, but the board must go on behind it. */
const WITHOUT_FRAMES_MS = 100;

/** One call at the next animation frame, however many were asked for. */
export class AnimationFrameTicker {
  private cancelFrame: (() => void) | undefined;
  private readonly delayer = new Delayer(() => this.run());

  constructor(private readonly invoker: () => void) {}

  invoke(): void {
    if (this.delayer.isRunning) return;
    if (typeof requestAnimationFrame === 'function')
      this.cancelFrame = onNextFrame(AnimationPriority.Playout, () => this.run());
    this.delayer.refreshAndInvokeAfterInterval(this.cancelFrame ? WITHOUT_FRAMES_MS : 0);
  }

  cancel(): void {
    this.delayer.cancel();
    this.cancelFrame?.();
    this.cancelFrame = undefined;
  }

  private run(): void {
    this.cancel();
    this.invoker();
  }
}
