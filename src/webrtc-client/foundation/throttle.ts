type Call = () => void;
interface Waiting {
  run: Call;
  skip?: Call;
  threshold: number;
  timer: ReturnType<typeof setTimeout>;
}

const waiting = new Map<string, Waiting>();

function fire(key: string): void {
  const entry = waiting.get(key);
  waiting.delete(key);
  entry?.run();
}

/**
 * Of all calls with one key within `threshold` ms only the last runs, at the end of the window that
 * the first one opened. `skipFn` is told of each call that was replaced.
 */
export function throttleByKey<A extends unknown[]>(
  fn: (...args: A) => void,
  key: string,
  threshold: number,
  skipFn?: (...args: A) => void,
  ...args: A
): void {
  const call = { run: () => fn(...args), skip: skipFn && (() => skipFn(...args)) };
  const entry = waiting.get(key);
  if (entry?.threshold === threshold) {
    entry.skip?.();
    Object.assign(entry, call);
    return;
  }
  if (entry) {
    clearTimeout(entry.timer);
    fire(key);
  }
  waiting.set(key, { ...call, threshold, timer: setTimeout(() => fire(key), threshold) });
}
