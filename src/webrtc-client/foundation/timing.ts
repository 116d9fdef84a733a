import { ErrorCode, OrvanaRTCError } from './errors';

export const sleep = (ms: number): Promise<void> => new Promise((resolve) => setTimeout(resolve, ms));

/** Fails after `ms`: the other side of a race against an answer that may never come. */
export const timeoutReject = (ms: number): Promise<never> =>
  new Promise((_resolve, reject) => {
    setTimeout(() => reject(new OrvanaRTCError(ErrorCode.TIMEOUT, `no answer within ${ms} ms`)), ms);
  });

/** Runs `fn` when the current call has returned, before any timer. */
export const runMicrotask = (fn: () => void): void => queueMicrotask(fn);
