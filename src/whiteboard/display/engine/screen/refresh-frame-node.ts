import { AnimationPriority, onNextFrame } from '../../../sync/engine/animation-frames';

/** One call of its handler at the next frame, however often it was asked for. */
export class RefreshFrameNode {
  private cancelFrame: (() => void) | undefined;
  private isTransition = true;

  constructor(private readonly handler: (isTransition: boolean) => void) {}

  /** One request outside a transition makes the whole frame one. */
  fire(isTransition = false): void {
    this.isTransition &&= isTransition;
    this.cancelFrame ??= onNextFrame(AnimationPriority.Rendering, () => this.run());
  }

  /** What was asked for runs now. */
  flush(): void {
    if (!this.cancelFrame) return;
    this.cancelFrame();
    this.run();
  }

  release(): void {
    this.cancelFrame?.();
    this.cancelFrame = undefined;
  }

  private run(): void {
    const { isTransition } = this;
    this.cancelFrame = undefined;
    this.isTransition = true;
    this.handler(isTransition);
  }
}
