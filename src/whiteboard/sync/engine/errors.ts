/** Anything may be thrown; callers want an error. */
export const asError = (error: unknown): Error => (error instanceof Error ? error : new Error(String(error)));
