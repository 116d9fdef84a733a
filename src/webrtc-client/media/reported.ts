import { ApiTag } from '../foundation/reporting/api-invoke';
import { ApiName } from '../foundation/reporting/api-names';
import { reportedCall } from '../foundation/reporting/event-reporter';

/** Runs an operation of a track and reports how it ended. Tracks belong to no session. */
export const reported = <T>(
  name: keyof typeof ApiName,
  options: unknown[] | undefined,
  work: () => T,
  throttleMs?: number,
): T => reportedCall(null, { name: ApiName[name], options, tag: ApiTag.TRACER }, work, throttleMs);
