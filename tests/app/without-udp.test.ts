/*
 * Checks that a student whose browser may not use direct UDP can still take part through a TURN
 * relay, by plain TCP and by TLS. Her traffic enters a local TCP forwarder, which passes it on to
 * the relay. The services are given the forwarder's port, not the relay's, so relay, forwarder and
 * services have to start in that order. The teacher's browser has no such limit and must do
 * without the relay.
 */
import { once } from 'node:events';
import { connect, createServer, type AddressInfo } from 'node:net';
import { networkInterfaces } from 'node:os';
import { pipeline } from 'node:stream';
import type { Browser } from 'playwright-core';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { enter } from '../class/entering';
import { launchBrowser } from '../support/browser';
import { startServices, type Services } from '../support/services';
import { hasTurnServer, startTurnServer, type TurnServer } from '../support/turn';
import { usePeople } from '../support/use';
import { seesAndHears, waysOf } from '../webrtc/use';

/**
 * The order of the keys matters: the values joined by a colon are the account given to the relay.
 */
const ACCOUNT = { TURN_USER: 'school', TURN_PASSWORD: 'treasure' };
/** Ms. A browser tries every way out before it takes the last one. */
const PATIENCE = 60_000;
const TEST_TIMEOUT = 180_000;

const TLS_HANDSHAKE = 0x16;

/** The relay sends from the address at which it was reached, and from loopback it reaches nobody else. */
const outerAddress = (): string =>
  Object.values(networkInterfaces())
    .flatMap((addresses) => addresses ?? [])
    .find(({ family, internal }) => family === 'IPv4' && !internal)?.address ?? '127.0.0.1';

/** Lets TCP through to a port of this machine; with `takesOnlyTls` it looks into what it lets out. */
async function openFirewall(to: number) {
  // The caller gets this very object, and the handler reads `takesOnlyTls` from it for each
  // connection, so a test can switch it while the server runs.
  const firewall = { port: 0, takesOnlyTls: false, close: () => void server.close() };
  const server = createServer((socket) => {
    // Without a listener, a reset before the first data would be an uncaught error and end the
    // process.
    socket.on('error', () => {});
    socket.once('data', (first: Buffer) => {
      if (firewall.takesOnlyTls && first[0] !== TLS_HANDSHAKE) return void socket.destroy();
      const relay = connect(to, outerAddress());
      // The listener has already taken this chunk off the stream, so the pipeline won't carry it.
      // The socket keeps it until the connection stands.
      relay.write(first);
      // The client is both source and end, so bytes go to the relay and its answers come back. A
      // failure on one side closes both.
      pipeline(socket, relay, socket, () => {});
    });
  }).listen(0);
  await once(server, 'listening');
  firewall.port = (server.address() as AddressInfo).port;
  return firewall;
}

describe.skipIf(!hasTurnServer)('a network without UDP (skipped where coturn is not installed)', () => {
  const people = usePeople();
  let turn: TurnServer;
  let firewall: Awaited<ReturnType<typeof openFirewall>>;
  let services: Services;
  let school: Browser;
  beforeAll(async () => {
    turn = await startTurnServer([Object.values(ACCOUNT).join(':')]);
    firewall = await openFirewall(turn.port);
    services = await startServices({ env: { ...ACCOUNT, TURN_PORT: `${firewall.port}` } });
    school = await launchBrowser(['--webrtc-ip-handling-policy=disable_non_proxied_udp', turn.trust]);
  });
  afterAll(() => {
    firewall.close();
    return Promise.all([turn.close(), services.close(), school.close()]);
  });

  it.each([
    ['tcp', false],
    ['tls', true],
  ])(
    'lets a student take part by %s through the relay, and his teacher at home go without',
    async (room, takesOnlyTls) => {
      // Set before anybody enters, because a connection is looked at only once, at its first
      // bytes.
      firewall.takesOnlyTls = takesOnlyTls;
      const lesson = { room, kind: 'One to One Classroom' } as const;
      const tom = await people.open(services.origin);
      await enter(tom.page, { ...lesson, name: 'tom', role: 'Teacher' });
      const amy = await people.open(services.origin, { browser: school });
      await enter(amy.page, { ...lesson, name: 'amy', role: 'Student' });
      await Promise.all([seesAndHears(tom, PATIENCE), seesAndHears(amy, PATIENCE)]);
      // As a set, several connections count as one; a single way other than the relay, or none at
      // all, fails.
      expect(new Set(await waysOf(amy))).toEqual(new Set(['relay']));
      expect(await waysOf(tom)).not.toContain('relay');
    },
    TEST_TIMEOUT,
  );
});
