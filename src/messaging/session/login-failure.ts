/*
 * Turns whatever made a login fail into an RtmError with a login code. Timeouts and logouts are
 * recognised by their class, foreign errors are wrapped, and an RtmError without a code gets one
 * from the access code the server gave.
 */
import { TimeoutError } from 'rxjs';
import { AccessCode } from '../../wire/rtm';
import { LoginError } from '../foundation/error-codes';
import { RtmError, RtmFailureError, RtmTimeoutError } from '../foundation/errors';
import { SessionEnded } from './line';

const BY_ACCESS_CODE: Record<number, LoginError> = {
  [AccessCode.unknownApp]: LoginError.LOGIN_ERR_INVALID_APP_ID,
  [AccessCode.badToken]: LoginError.LOGIN_ERR_INVALID_TOKEN,
  [AccessCode.tokenOfAnother]: LoginError.LOGIN_ERR_INVALID_TOKEN,
  [AccessCode.tokenExpired]: LoginError.LOGIN_ERR_TOKEN_EXPIRED,
  [AccessCode.refused]: LoginError.LOGIN_ERR_REJECTED,
};

/** Puts the code of a login on whatever made it fail. */
export function loginFailure(cause: unknown): RtmError {
  if (cause instanceof TimeoutError)
    return new RtmTimeoutError('Login timed out', LoginError.LOGIN_ERR_TIMEOUT);
  if (cause instanceof SessionEnded)
    return new RtmFailureError('The login was ended by a logout', LoginError.LOGIN_ERR_ABORTED_BY_LOGOUT);
  if (!(cause instanceof RtmError))
    return new RtmFailureError('Login failure', {
      code: LoginError.LOGIN_ERR_UNKNOWN,
      originalError: cause,
    });
  if (cause.code !== undefined) return cause;
  const { serverCode } = cause;
  // Without a server code the lookup uses -1, which no entry has, so the result is
  // LOGIN_ERR_UNKNOWN, just as for a server code outside the table.
  const code = BY_ACCESS_CODE[serverCode ?? -1] ?? LoginError.LOGIN_ERR_UNKNOWN;
  return new RtmFailureError(cause.message, { code, serverCode });
}
