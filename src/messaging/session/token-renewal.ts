import { defer, retry, TimeoutError, throwError, timeout, timer } from 'rxjs';
import { AccessCode, type AccessReply } from '../../wire/rtm';
import { getApEdgeInfo$ } from '../connection/access-point';
import type { Log } from '../foundation/component';
import type { RtmContext } from '../foundation/context';
import { RenewTokenError } from '../foundation/error-codes';
import {
  RtmError,
  RtmFailureError,
  RtmInvalidArgumentError,
  RtmInvalidStateError,
  RtmTimeoutError,
  RtmTokenError,
} from '../foundation/errors';
import type { CurrentLogin } from './current-login';
import type { Session } from './session';

const RENEWAL_MS = 10_000;
const PAUSE_MS = 1500;
const RETRIES = 4;

/** Exchanges the token of a running login; its sockets use the new ticket from their next login on. */
export async function renewToken(login: CurrentLogin, logger: Log, token: string): Promise<void> {
  if (typeof token !== 'string' || !token)
    throw new RtmInvalidArgumentError('Invalid argument', RenewTokenError.RENEW_TOKEN_ERR_INVALID_ARGUMENT);
  if (login.connectionState !== 'CONNECTED' && login.connectionState !== 'RECONNECTING')
    throw new RtmInvalidStateError(
      'The client is not logged in',
      RenewTokenError.RENEW_TOKEN_ERR_USER_NOT_LOGGED_IN,
    );
  const { context } = login;
  const session = login.getSession();
  const oldToken = context.token;
  context.token = token;
  try {
    const { ticket } = await requestTicket(session, context);
    session.renewTicket(ticket);
  } catch (error) {
    // A newer renewal, or the login after a logout, has brought its own.
    if (context.token === token) context.token = oldToken;
    if (error instanceof TimeoutError) logger.warn('renewToken timed out');
    throw renewalFailure(error);
  }
}

function requestTicket(session: Session, context: RtmContext): Promise<AccessReply> {
  return session.line.wait(
    defer(() => getApEdgeInfo$(context, session.instanceId)).pipe(
      retry({
        count: RETRIES,
        delay: (error) => (error instanceof RtmError ? throwError(() => error) : timer(PAUSE_MS)),
      }),
      timeout({ first: RENEWAL_MS }),
    ),
  );
}

function renewalFailure(error: unknown): RtmError {
  if (error instanceof TimeoutError)
    return new RtmTimeoutError('Renew token timed out', RenewTokenError.RENEW_TOKEN_ERR_FAILURE);
  const serverCode = error instanceof RtmError ? error.serverCode : undefined;
  if (serverCode === AccessCode.badToken || serverCode === AccessCode.tokenOfAnother)
    return new RtmTokenError('Invalid token', {
      code: RenewTokenError.RENEW_TOKEN_ERR_INVALID_TOKEN,
      serverCode,
    });
  if (serverCode === AccessCode.tokenExpired)
    return new RtmTokenError('The token expired', {
      code: RenewTokenError.RENEW_TOKEN_ERR_TOKEN_EXPIRED,
      serverCode,
    });
  const details = { code: RenewTokenError.RENEW_TOKEN_ERR_FAILURE, originalError: error };
  return new RtmFailureError('Renew token failure', details);
}
