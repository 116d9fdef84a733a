/** Resolves with the step, or without it when it takes too long. */
export async function within(ms: number, step: Promise<unknown>): Promise<void> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const limit = new Promise<void>((resolve) => (timer = setTimeout(resolve, ms)));
  await Promise.race([step, limit]).finally(() => clearTimeout(timer));
}
