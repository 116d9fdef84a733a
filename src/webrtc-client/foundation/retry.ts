import { ErrorCode, OrvanaRTCError } from './errors';
import { sleep } from './timing';

export interface RetryConfig {
  /** Ms before the second attempt. */
  timeout: number;
  /** Each later wait is the one before times this. */
  timeoutFactor: number;
  /** Number of attempts, the first one included. */
  maxRetryCount: number;
  /** Ms, cap of a wait. */
  maxRetryTimeout: number;
}

export const DEFAULT_RETRY_CONFIG: RetryConfig = {
  timeout: 500,
  timeoutFactor: 1.5,
  maxRetryCount: Infinity,
  maxRetryTimeout: 10_000,
};

/** `cancel` keeps the next attempt from starting; one under way may still settle the promise. */
export interface Cancellable<T> extends Promise<T> {
  cancel(): void;
}

export type RetryTest<T> = (outcome: T, index: number) => boolean;

/**
 * Tries until a predicate is content. The last allowed attempt settles the promise with its own
 * outcome. `shouldRetryOnResult` may throw: its error then counts as the attempt's.
 */
export function runWithRetry<T>(
  attempt: () => Promise<T>,
  shouldRetryOnResult: RetryTest<T> = () => false,
  shouldRetryOnError: RetryTest<unknown> = () => true,
  config: Partial<RetryConfig> = {},
): Cancellable<T> {
  const {
    timeout = DEFAULT_RETRY_CONFIG.timeout,
    timeoutFactor = DEFAULT_RETRY_CONFIG.timeoutFactor,
    maxRetryCount = DEFAULT_RETRY_CONFIG.maxRetryCount,
    maxRetryTimeout = DEFAULT_RETRY_CONFIG.maxRetryTimeout,
  } = config;
  let cancelled = false;

  async function run(): Promise<T> {
    let wait = timeout;
    for (let index = 0; index < maxRetryCount && !cancelled; index++) {
      const isLast = index + 1 >= maxRetryCount;
      try {
        const result = await attempt();
        if (!shouldRetryOnResult(result, index) || isLast) return result;
      } catch (error) {
        if (!shouldRetryOnError(error, index) || isLast) throw error;
      }
      await sleep(wait);
      wait = Math.min(wait * timeoutFactor, maxRetryTimeout);
    }
    throw new OrvanaRTCError(ErrorCode.OPERATION_ABORTED);
  }

  return Object.assign(run(), { cancel: () => void (cancelled = true) });
}

/** The first value that any of them delivers. When all fail: the list of errors, in input order. */
export const firstFulfilled = <T>(promises: Iterable<Promise<T>>): Promise<T> =>
  Promise.any(promises).catch((failure: AggregateError) => Promise.reject(failure.errors));

export interface FragmentedRace<Item, T> {
  /** How many items race at a time. */
  fragementLength: number;
  referenceList: readonly Item[];
  asyncMapHandler(item: Item): Cancellable<T>;
  /** Gets the errors of the last slice and throws the one to fail with. */
  allFailedhandler(errors: unknown[]): never;
}

/** Races the items slice by slice; a slice starts when the one before has failed as a whole. */
export async function fragmentedRace<Item, T>(race: FragmentedRace<Item, T>): Promise<T> {
  const { referenceList } = race;
  const length = Math.max(1, race.fragementLength);
  let errors: unknown[] = [];
  for (let start = 0; start < referenceList.length; start += length) {
    const running = referenceList.slice(start, start + length).map((item) => race.asyncMapHandler(item));
    try {
      return await firstFulfilled(running);
    } catch (failures) {
      errors = failures as unknown[];
    } finally {
      for (const promise of running) promise.cancel();
    }
  }
  return race.allFailedhandler(errors);
}
