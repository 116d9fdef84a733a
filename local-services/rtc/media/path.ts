import type { PeerConfig, RTCIceTransport } from 'werift';

type Request = Parameters<NonNullable<PeerConfig['iceFilterStunResponse']>>;

/**
 * A browser tries every way to this machine and may change its mind, half way through the handshake or
 * when a cable is plugged in. The connection by itself would stay with the first way and talk to an
 * address where nobody listens any more; this makes it follow.
 */
export function followPath({ connection }: RTCIceTransport, [message, address, protocol]: Request): void {
  const isChoice = message.attributesKeys.includes('USE-CANDIDATE');
  const user = `${connection.localUsername}:${connection.remoteUsername}`;
  if (!isChoice || message.getAttributeValue('USERNAME') !== user) return;
  // The connection has to work through this very request first: it may be the first one from there.
  queueMicrotask(() => {
    const pair = connection.candidatePairs.find(
      ({ protocol: own, remoteAddr: [host, port] }) =>
        own === protocol && host === address[0] && port === address[1],
    );
    if (pair && connection.nominated) connection.nominated = pair;
  });
}
