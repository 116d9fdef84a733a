/** The time in ms, but never the same twice: clients tell a notice from its double by it. */
export function risingClock(now: () => number): () => bigint {
  let last = 0;
  return () => BigInt((last = Math.max(last + 1, now())));
}
