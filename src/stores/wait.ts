import { steadyNow } from '../base/steady-now';

export const pause = (ms: number): Promise<void> => new Promise((resolve) => setTimeout(resolve, ms));

/** Resolves as soon as the test holds, or when the time is up: what comes later is no failure. */
export async function waitFor(test: () => boolean, timeoutMs: number, intervalMs: number): Promise<void> {
  const deadline = steadyNow() + timeoutMs;
  while (!test() && steadyNow() < deadline) await pause(intervalMs);
}

export class TooLate extends Error {}

/** Rejects when the step takes too long. The step itself goes on. */
export async function inTime<T>(step: Promise<T>, timeoutMs: number, complaint: string): Promise<T> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const limit = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new TooLate(complaint)), timeoutMs);
  });
  return Promise.race([step, limit]).finally(() => clearTimeout(timer));
}

/** Waits for every step, and fails with what failed: one doesn't keep the others from ending. */
export async function allOf(...steps: Promise<void>[]): Promise<void> {
  const results = await Promise.allSettled(steps);
  const failures = results.flatMap((result) =>
    result.status === 'rejected' ? [result.reason as unknown] : [],
  );
  if (failures.length) throw failures.length > 1 ? new AggregateError(failures) : failures[0];
}
