import { GenericError, GenericErrorWrapper } from '../../errors';
import type { EngineListener, NativeChannel, NativeEngine } from './engine';

export const SENDER = 1;
export const RECEIVER = 2;

/** The profile in which roles count. */
export const LIVE_PROFILE = 1;

/** The engine's negative result becomes the failure's code. */
export function check(code: number, message: string): void {
  if (code < 0) throw new GenericError({ message, code });
}

/** Also what the engine itself throws reaches the caller as a `GenericError`. */
export function wrapped<T>(step: () => T): T {
  try {
    return step();
  } catch (error) {
    throw GenericErrorWrapper(error);
  }
}

/** The result takes the listeners off again. */
export function listen(
  source: NativeEngine | NativeChannel,
  listeners: Record<string, EngineListener>,
): () => void {
  const entries = Object.entries(listeners);
  for (const [event, listener] of entries) source.on(event, listener);
  return () => {
    for (const [event, listener] of entries) source.off(event, listener);
  };
}
