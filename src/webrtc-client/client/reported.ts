import { ApiTag } from '../foundation/reporting/api-invoke';
import { ApiName } from '../foundation/reporting/api-names';
import { reportedCall } from '../foundation/reporting/event-reporter';

/**
 * Runs a public operation and reports how it ended, under the client's session. The options never
 * hold a token, a password or a secret.
 */
export const reported = <T>(
  client: { readonly _sessionId: string | null } | null,
  name: keyof typeof ApiName,
  options: unknown,
  work: () => T,
): T => reportedCall(client?._sessionId ?? null, { name: ApiName[name], options, tag: ApiTag.TRACER }, work);
