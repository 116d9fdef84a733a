/**
 * Holds promises open until they are settled by key, rejected all together or overdue. Several may
 * wait for one key and are settled at once; a value for a key without a wait is dropped.
 */
interface Wait<Key, T> {
  key: Key;
  resolve(value: T): void;
  reject(error: unknown): void;
}

/** Those who wait for something that a worker says, each for so long at most. */
export class Waits<Key, T> {
  private readonly waits = new Set<Wait<Key, T>>();

  constructor(
    /** Ms. */
    private readonly patience: number,
    private readonly lateError: (key: Key) => Error,
  ) {}

  for(key: Key): Promise<T> {
    return new Promise<T>((resolve, reject) => {
      // Each way out passes through here, so the timer and the entry are gone before the promise
      // settles.
      const ending =
        <V>(settle: (value: V) => void) =>
        (value: V) => {
          clearTimeout(timer);
          this.waits.delete(wait);
          settle(value);
        };
      const wait: Wait<Key, T> = { key, resolve: ending<T>(resolve), reject: ending(reject) };
      const timer = setTimeout(() => wait.reject(this.lateError(key)), this.patience);
      this.waits.add(wait);
    });
  }

  resolve(key: Key, value: T): void {
    for (const wait of this.waits) if (wait.key === key) wait.resolve(value);
  }

  rejectAll(error: unknown): void {
    for (const wait of this.waits) wait.reject(error);
  }
}
