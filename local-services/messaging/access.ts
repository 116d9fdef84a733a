/*
 * Answers the request with which a client asks for access to messaging. The app, the token and the
 * client's number are checked in turn, and the first failure decides the code. Refusal and success
 * have the same shape of reply, but only a success carries a ticket and the addresses. The ticket
 * names the user, the client and the token's room as its channel.
 */
import { AccessCode, SERVICE_ACCOUNT, type AccessReply } from '../../src/wire/rtm';
import { wsBase } from '../../src/wire/scheme';
import type { Host } from '../host';
import { Bare, type Router } from '../http';
import type { Claims } from '../tokens';
import type { Messaging } from './messaging';

type Refused = { code: number };

function check(
  host: Host,
  body: Record<string, unknown>,
): { claims: Claims['rtm']; expires: number } | Refused {
  if (body.appId !== host.settings.appId) return { code: AccessCode.unknownApp };
  const opened = host.tokens.open('rtm', body.token);
  if ('error' in opened)
    return { code: opened.error === 'expired' ? AccessCode.tokenExpired : AccessCode.badToken };
  if (opened.claims.user !== body.uid) return { code: AccessCode.tokenOfAnother };
  // It stays a string: a number of 20 digits would lose some of them as a JavaScript number.
  const isInstance = typeof body.instance === 'string' && /^\d{1,20}$/.test(body.instance);
  if (!isInstance || body.uid === SERVICE_ACCOUNT) return { code: AccessCode.refused };
  return opened;
}

/** Where a client learns which sockets to open, and gets its ticket for them. */
export const accessRoutes = (host: Host, messaging: Messaging) => (router: Router) => {
  router.on('POST', '/rtm/access', ({ body }) => {
    const checked = check(host, body);
    const reply: AccessReply = { code: AccessCode.ok, ticket: '', edges: [], isAreaCN: false };
    if ('code' in checked) return new Bare({ ...reply, code: checked.code });
    const user = String(body.uid);
    const instance = String(body.instance);
    if (!messaging.renewed(user, instance, checked))
      return new Bare({ ...reply, code: AccessCode.tokenOfAnother });
    // The ticket ends with the token. Both times are in ms, and the rest is rounded up: 1,500 ms
    // give 2 seconds.
    const seconds = Math.ceil((checked.expires - host.now()) / 1000);
    const edge = `${wsBase(`${host.settings.publicHost}:${host.settings.port}`)}/rtm`;
    return new Bare({
      ...reply,
      ticket: host.tokens.sign('ticket', { user, instance, channel: checked.claims.room }, seconds),
      edges: [edge, edge],
    });
  });
};
