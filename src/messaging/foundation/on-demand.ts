import { RtmFailureError } from './errors';

/**
 * Loads a part of the client at its first use, and tries again at the next when that failed.
 * `code` is the calling operation's own for a failure.
 */
export function onDemand<T>(load: () => Promise<T>): (code: number) => Promise<T> {
  let loading: Promise<T> | undefined;
  return (code) =>
    (loading ??= load()).catch((originalError: unknown) => {
      loading = undefined;
      throw new RtmFailureError('A script of the messaging client could not be loaded', {
        code,
        originalError,
      });
    });
}
