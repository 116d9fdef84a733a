type Release = () => void;

/** Runs asynchronous tasks one at a time, in the order they were handed in. */
export class AsyncMutex {
  /** Settles when everybody so far has released. It never rejects. */
  private mutex: Promise<void> = Promise.resolve();

  /** Resolves with the release once all earlier holders have released. */
  lock(): Promise<Release> {
    return new Promise((admit) => {
      this.mutex = this.mutex.then(() => new Promise<void>(admit));
    });
  }

  /** A failure reaches the caller alone; the next task runs. A task never dispatches another one. */
  async dispatch<T>(task: () => T | Promise<T>): Promise<T> {
    const release = await this.lock();
    try {
      return await task();
    } finally {
      release();
    }
  }
}
