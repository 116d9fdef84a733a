import { NO_ANSWER, ROOM_LOST, TOKEN_EXPIRED } from '../../services/error-texts';
import { GenericError, GenericErrorWrapper } from '../../session-core';
import { Unanswered } from '../../session-core/base/http';
import { SceneRefusal } from '../../session-core/room/scene-transport';
import { ReplyCode } from '../../wire/rest';

/** They may be over the next time. */
const PASSING: unknown[] = [ReplyCode.failed, ReplyCode.tooManyRequests].map(String);

function replyCodeOf(error: unknown): string | undefined {
  if (error instanceof SceneRefusal) return error.replyCode?.toString();
  return error instanceof GenericError ? error.errCode : undefined;
}

/** The service has said no, and will say it again. */
export function isRefusal(error: unknown): boolean {
  const code = replyCodeOf(error);
  return code !== undefined && !PASSING.includes(code);
}

/** Messaging asks again by itself until its time is up. */
const isLineFailure = (error: GenericError): boolean =>
  error instanceof Unanswered || error.name.startsWith('Rtm') || PASSING.includes(replyCodeOf(error));

const isTokenRefusal = (error: unknown): boolean => replyCodeOf(error) === String(ReplyCode.badToken);

/** So many refusals in a row are believed: whoever comes back after an outage is no member again for some seconds. */
const BELIEVED_REFUSALS = 4;

/** The same within the class. It outlasts its token, too: the host page may bring a newer one at any time. */
export const isLastingRefusal = (error: unknown, failures: number): boolean =>
  failures >= BELIEVED_REFUSALS && isRefusal(error) && !isTokenRefusal(error);

/** Why a class that was under way is over for the user. */
export const lossOf = (error: GenericError): GenericError =>
  new GenericError(error, { errCode: isTokenRefusal(error) ? TOKEN_EXPIRED : ROOM_LOST });

/** The same failure with the code of the text that explains it, where the service's own code has none. */
export function explained(cause: unknown): GenericError {
  const error = GenericErrorWrapper(cause);
  if (isTokenRefusal(error)) return new GenericError(error, { errCode: TOKEN_EXPIRED });
  return isLineFailure(error) ? new GenericError(error, { errCode: NO_ANSWER }) : error;
}
