import type { PeerConfig, RTCIceTransport } from 'werift';

type Request = Parameters<NonNullable<PeerConfig['iceFilterStunResponse']>>;

/** Only the page and this side know the two names. */
export const isFromPage = ({ connection }: RTCIceTransport, [message]: Request): boolean =>
  message.getAttributeValue('USERNAME') === `${connection.localUsername}:${connection.remoteUsername}`;

/**
 * A browser tries every way to this machine and may change its mind, half way through the handshake or
 * when a cable is plugged in. The connection by itself would stay with the first way and talk to an
 * address where nobody listens any more; this makes it follow.
 */
export function followPath(transport: RTCIceTransport, request: Request): void {
  const { connection } = transport;
  const [message, address, protocol] = request;
  const isChoice = message.attributesKeys.includes('USE-CANDIDATE');
  if (!isChoice || !isFromPage(transport, request)) return;
  // The connection has to work through this very request first: it may be the first one from there.
  queueMicrotask(() => {
    const pair = connection.candidatePairs.find(
      ({ protocol: own, remoteAddr: [host, port] }) =>
        own === protocol && host === address[0] && port === address[1],
    );
    if (pair && connection.nominated) connection.nominated = pair;
  });
}
