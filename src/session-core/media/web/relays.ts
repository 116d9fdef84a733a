import type { MediaRelay } from '../../../wire/rest';
import { localServices } from '../../../wire/settings';
import type { RtcClient } from '../rtc';

type Relays = Parameters<RtcClient['setTurnServer']>[0];

/** The ways to one relay, the quickest first. Some networks let out nothing but TLS. */
export function waysTo({ host, port, username, password }: MediaRelay): Relays {
  const { relayUser, relayPassword } = localServices();
  const account =
    username && password
      ? { username, password }
      : { username: relayUser ?? '', password: relayPassword ?? '' };
  const relay = { turnServerURL: host, tcpport: port, ...account };
  return [
    { ...relay, udpport: port },
    { ...relay, security: true },
  ];
}
