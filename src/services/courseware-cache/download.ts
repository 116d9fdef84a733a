import { PROGRESS_CHANNEL, type ProgressMessage } from './addresses';

/** `progress` is a whole number that only rises. It is 100 when the package is stored. */
export type OnProgress = (progress: number, controller: AbortController) => void;

/** The last byte has come, but the package isn't unpacked yet. */
const ALL_RECEIVED = 99;

/** Ms. Firefox ends a worker a minute after its last event, also in the middle of a download. */
const KEEP_AWAKE_MS = 5000;

/** Any message will do, and this one is ignored. */
const keepWorkerAwake = () => navigator.serviceWorker?.controller?.postMessage({ type: 'KEEP_AWAKE' });

/** One package on its way, and those who wait for it. */
export class Download {
  readonly controller = new AbortController();
  private readonly followers: OnProgress[] = [];
  private progress = 0;
  private done?: Promise<void>;

  constructor(
    readonly url: string,
    private readonly work: () => Promise<void>,
  ) {}

  get isCancelled(): boolean {
    return this.controller.signal.aborted;
  }

  /** The first call starts it. A follower hears at once where it stands, and so can cancel from the start. */
  follow(onProgress?: OnProgress): Promise<void> {
    if (onProgress) this.followers.push(onProgress);
    this.done ??= this.run();
    onProgress?.(this.progress, this.controller);
    return this.done;
  }

  advance(received: number): void {
    this.report(Math.min(received, ALL_RECEIVED));
  }

  private async run(): Promise<void> {
    const channel = new BroadcastChannel(PROGRESS_CHANNEL);
    channel.onmessage = ({ data }: MessageEvent<ProgressMessage>) => {
      if (data.url === new URL(this.url).href) this.advance(data.progress);
    };
    const waking = setInterval(keepWorkerAwake, KEEP_AWAKE_MS);
    try {
      await this.work();
      this.report(100);
    } finally {
      clearInterval(waking);
      channel.close();
    }
  }

  private report(progress: number): void {
    if (progress <= this.progress || this.isCancelled) return;
    this.progress = progress;
    for (const follower of this.followers) follower(progress, this.controller);
  }
}
