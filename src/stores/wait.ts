export const pause = (ms: number): Promise<void> => new Promise((resolve) => setTimeout(resolve, ms));

/** Resolves as soon as the test holds, or when the time is up: what comes later is no failure. */
export async function waitFor(test: () => boolean, timeoutMs: number, intervalMs: number): Promise<void> {
  const deadline = Date.now() + timeoutMs;
  while (!test() && Date.now() < deadline) await pause(intervalMs);
}

/** Rejects when the step takes too long. The step itself goes on. */
export async function inTime<T>(step: Promise<T>, timeoutMs: number, complaint: string): Promise<T> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const limit = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new Error(complaint)), timeoutMs);
  });
  return Promise.race([step, limit]).finally(() => clearTimeout(timer));
}
