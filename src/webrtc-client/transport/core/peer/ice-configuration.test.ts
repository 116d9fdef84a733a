/*
 * Checks which servers a connection is given for each kind of relay entry and mode. `relay` fills
 * in the fields that a case leaves out, and `urls` reduces the result to its addresses, so that
 * STUN and the order can be compared at a glance.
 */
import { expect, test } from 'vitest';
import { logger, LogLevel, type TurnServerConfig, type TurnServerEntry } from '../../../foundation';
import { iceConfiguration } from './ice-configuration';

logger.setLogLevel(LogLevel.NONE);
const STUN = 'stun:localhost:3478';
const relay = (entry: Partial<TurnServerEntry>): TurnServerEntry => ({
  turnServerURL: '192.0.2.7',
  username: 'u',
  password: 'p',
  ...entry,
});
const urls = (turnServer: TurnServerConfig) =>
  iceConfiguration({ turnServer }).iceServers?.map((server) => server.urls);

// With `security` an IPv4 address becomes a host name with dashes, while the name `relay` passes
// unchanged. A port of 0 counts as none.
test.each<[Partial<TurnServerEntry>, string[]]>([
  [{ security: true, tcpport: 443, udpport: 1 }, ['turns:192-0-2-7.edge.localhost:443?transport=tcp']],
  [{ security: true, tcpport: 443, turnServerURL: 'relay' }, ['turns:relay:443?transport=tcp']],
  [{ security: true, udpport: 1 }, []],
  [{ udpport: 1, tcpport: 2 }, ['turn:192.0.2.7:1?transport=udp', 'turn:192.0.2.7:2?transport=tcp']],
  [{ udpport: 0, tcpport: 2 }, ['turn:192.0.2.7:2?transport=tcp']],
])('a relay %j is reached at %j', (entry, expected) => {
  expect(urls({ mode: 'manual', servers: [relay(entry)] })).toEqual([STUN, ...expected]);
  expect(urls({ mode: 'off', servers: [relay(entry)] })).toEqual([STUN]);
});

test("the gateway's relay can be the only way out; the application's own list stands alone", () => {
  const serversFromGateway = [relay({ udpport: 1, forceturn: true })];
  const forced = iceConfiguration({ turnServer: { mode: 'auto', servers: [], serversFromGateway } });
  // Only the named fields are compared, but the lists must be equally long: STUN plus one entry
  // for the single UDP port.
  expect(forced).toMatchObject({
    iceTransportPolicy: 'relay',
    iceServers: [{ urls: STUN }, { username: 'u', credential: 'p' }],
  });
  const servers = [{ urls: 'turn:mine' }];
  // Neither STUN nor the relay policy may appear here, although the gateway's entry has
  // `forceturn` set.
  expect(iceConfiguration({ turnServer: { mode: 'original-manual', servers, serversFromGateway } })).toEqual({
    iceServers: servers,
  });
});
