import { map, type Observable } from 'rxjs';
import { fromFetch } from 'rxjs/fetch';
import { AccessCode, type AccessReply, type AccessRequest } from '../../wire/rtm';
import { hosts } from '../../wire/settings';
import type { RtmContext } from '../foundation/context';
import { RtmFailureError } from '../foundation/errors';

/** The access point has answered, and said no. */
class AccessRefusal extends RtmFailureError {
  constructor(readonly accessCode: number) {
    super(['The access point refused the login, code %d', accessCode], { serverCode: accessCode });
  }
}

const TOKEN_CODES: number[] = [AccessCode.badToken, AccessCode.tokenOfAnother, AccessCode.tokenExpired];

/** Asking again is of no use before there is another token. */
export const isTokenRefusal = (error: unknown): boolean =>
  error instanceof AccessRefusal && TOKEN_CODES.includes(error.accessCode);

function accept(reply: AccessReply): AccessReply {
  // Somebody in between has answered; the access point itself may still do.
  if (typeof reply.code !== 'number') throw new Error('No answer of the access point');
  if (reply.code !== AccessCode.ok) throw new AccessRefusal(reply.code);
  if (!reply.edges.length) throw new Error('No available edge address to connect');
  return reply;
}

/** Where the sockets of this login connect to, and the ticket that lets them in. */
export function getApEdgeInfo$(context: RtmContext, instanceId: bigint): Observable<AccessReply> {
  const request: AccessRequest = {
    appId: context.appId,
    uid: context.uid,
    token: context.token,
    area: context.areaConfig.areas,
    instance: String(instanceId),
  };
  return fromFetch(hosts.messagingAccessPoint, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify(request),
    selector: (response) => response.json() as Promise<AccessReply>,
  }).pipe(map(accept));
}
