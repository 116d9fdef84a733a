import { redact } from '../base/redact';

/**
 * For what a click starts: the stores tell the user what failed. Gives the promise of the end, without its failure,
 * for the control that was clicked; nobody else has to wait for it.
 */
export function logFailure(action: Promise<unknown>): unknown {
  return action.catch((error: unknown) => console.error('an action of the classroom failed', redact(error)));
}
