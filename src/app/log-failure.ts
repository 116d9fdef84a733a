import { redact } from '../base/redact';

/** For what a click starts: the stores tell the user what failed, so nothing else waits for its end. */
export function logFailure(action: Promise<unknown>): void {
  action.catch((error: unknown) => console.error('an action of the classroom failed', redact(error)));
}
