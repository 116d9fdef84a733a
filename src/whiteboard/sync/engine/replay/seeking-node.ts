/**
 * Runs seeks one after another, so that several requests during a running seek shrink to the
 * newest. A request becomes the pending task under a new id, and the loop works until no task is
 * left. A task stays pending while it runs; when its result comes, the id tells whether it is
 * still wanted. An overtaken seek isn't interrupted: its result goes to `cancelSeeking`.
 */
enum SeekingMode {
  FrameId,
  ProgressTime,
}

interface SeekingTask {
  id: number;
  mode: SeekingMode;
  value: number;
}

export interface SeekingCallbacks<Result> {
  updateIsSeeking(): void;
  startSeekingToFrameId(taskId: number, frameId: number): Promise<Result>;
  startSeekingToProgressTime(taskId: number, ms: number): Promise<Result>;
  afterSeeking(result: Result): void;
  /** The seek was overtaken. */
  cancelSeeking(result: Result): void;
}

/** Runs one seek at a time, and always ends on the newest. */
export class SeekingNode<Result> {
  private readonly callbacks: Readonly<SeekingCallbacks<Result>>;
  private isLoopRunning = false;
  private pending: SeekingTask | undefined;
  private id = 0;

  constructor(callbacks: SeekingCallbacks<Result>) {
    this.callbacks = Object.freeze({ ...callbacks });
  }

  get currentTaskId(): number {
    return this.id;
  }

  get isSeeking(): boolean {
    return this.isLoopRunning;
  }

  seekToFrameId(frameId: number): void {
    this.request(SeekingMode.FrameId, frameId);
  }

  seekToProgressTime(ms: number): void {
    this.request(SeekingMode.ProgressTime, ms);
  }

  /** The running seek is overtaken, and none follows it. */
  stopSeeking(): void {
    this.id++;
    this.pending = undefined;
  }

  private request(mode: SeekingMode, value: number): void {
    // This also matches the running task, so asking again for what is under way starts nothing.
    if (this.pending?.mode === mode && this.pending.value === value) return;
    this.pending = { id: ++this.id, mode, value };
    if (!this.isLoopRunning) this.loop().catch((error: unknown) => console.error(error));
  }

  private async loop(): Promise<void> {
    this.isLoopRunning = true;
    try {
      this.callbacks.updateIsSeeking();
      while (this.pending) await this.run(this.pending);
    } finally {
      // After a failure the same seek may be asked for again.
      this.pending = undefined;
      this.isLoopRunning = false;
      this.callbacks.updateIsSeeking();
    }
  }

  private async run({ id, mode, value }: SeekingTask): Promise<void> {
    const { callbacks } = this;
    const result = await (mode === SeekingMode.FrameId
      ? callbacks.startSeekingToFrameId(id, value)
      : callbacks.startSeekingToProgressTime(id, value));
    // For seeks 1, 2, 3 in a row the first returns with id 1 while `this.id` is 3; task 3 is still
    // pending and the loop takes it next.
    if (id !== this.id) return callbacks.cancelSeeking(result);
    // Cleared before the callback, so a seek that `afterSeeking` asks for is kept and the loop
    // goes on with it.
    this.pending = undefined;
    callbacks.afterSeeking(result);
  }
}
