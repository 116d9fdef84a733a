/*
 * Builds the configuration that a browser connection starts with. The owner's list is returned as
 * it is; otherwise STUN comes first, followed by the relays from the settings and then those from
 * the gateway, with one entry per transport. A single relay with `forceturn` restricts the whole
 * connection to relayed candidates.
 */
import { hosts } from '../../../../wire/settings';
import { isValidIceServerList, type TurnServerConfig, type TurnServerEntry } from '../../../foundation';
import { certifiedHost } from '../../../signalling/access';

const STUN_PORT = 3478;

export interface PeerConnectionSpec {
  /** The whole list, when the owner has one. */
  iceServers?: RTCIceServer[];
  turnServer?: TurnServerConfig;
}

function relayUrls({ turnServerURL: host, udpport, tcpport, security }: TurnServerEntry): string[] {
  // A relay over TLS is reached by TCP alone: with `udpport` 1 and no `tcpport` it gives no entry.
  if (security) return tcpport ? [`turns:${certifiedHost(host)}:${tcpport}?transport=tcp`] : [];
  return [
    ...(udpport ? [`turn:${host}:${udpport}?transport=udp`] : []),
    ...(tcpport ? [`turn:${host}:${tcpport}?transport=tcp`] : []),
  ];
}

const iceServersOf = (relay: TurnServerEntry): RTCIceServer[] =>
  relayUrls(relay).map((urls) => {
    // Older browsers ask for the kind of credential; the standard has only one left.
    const account = { username: relay.username, credential: relay.password, credentialType: 'password' };
    return { ...account, urls };
  });

export function iceConfiguration({ iceServers, turnServer }: PeerConnectionSpec): RTCConfiguration {
  // An empty list is a list too, and then not even STUN is used.
  if (iceServers) return { iceServers };
  const stun = { urls: `stun:${hosts.stun}:${STUN_PORT}` };
  if (!turnServer || turnServer.mode === 'off') return { iceServers: [stun] };
  const { servers, serversFromGateway = [] } = turnServer;
  if (isValidIceServerList(servers)) return { iceServers: servers };
  const relays = [...(servers as TurnServerEntry[]), ...serversFromGateway];
  return {
    iceServers: [stun, ...relays.flatMap(iceServersOf)],
    ...(relays.some(({ forceturn }) => forceturn) && { iceTransportPolicy: 'relay' }),
  };
}
