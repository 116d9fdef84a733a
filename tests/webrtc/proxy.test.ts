/*
 * Checks that a call works through the cloud proxy, with media over a TURN server and signalling
 * over one socket address. The TURN server starts first, because the services need its port.
 * Besides the media, the test looks at the sockets the pages open and at the requests and events
 * the services have received.
 */
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { localServices } from '../../src/wire/settings';
import { startServices, type Services } from '../support/services';
import { hasTurnServer, startTurnServer } from '../support/turn';
import { usePeople } from '../support/use';
import { join, openClient, publish, toldTo } from './client-page';
import { seesAndHears, useClientPage, waysOf } from './use';

const ACCOUNT = { TURN_USER: 'school', TURN_PASSWORD: 'treasure' };
/** Ms. */
const PATIENCE = 30_000;

describe.skipIf(!hasTurnServer)('the cloud proxy (skipped where coturn is not installed)', () => {
  const page = useClientPage();
  const people = usePeople();
  let turn: Awaited<ReturnType<typeof startTurnServer>>;
  let services: Services;

  beforeAll(async () => {
    const { relayUser, relayPassword } = localServices();
    // Accounts are given as user:password, here `school:treasure`, so in `ACCOUNT` the user has to
    // stay ahead of the password.
    turn = await startTurnServer([Object.values(ACCOUNT).join(':'), `${relayUser}:${relayPassword}`]);
    services = await startServices({ env: { ...page, ...ACCOUNT, TURN_PORT: `${turn.port}` } });
  });
  afterAll(() => Promise.all([turn.close(), services.close()]));

  it('carries a call of two people who reach nothing else', async () => {
    const [anna, ben] = [await openClient(services, people), await openClient(services, people)];
    const sockets: string[] = [];
    // Listens before anybody joins, so that the sockets of the join are recorded too.
    for (const { page } of [anna, ben]) page.on('websocket', (socket) => sockets.push(socket.url()));
    await anna.page.evaluate(() => client.startProxyServer());
    await ben.page.evaluate(() => client.startProxyServer('proxy3'));
    await join(services, anna, 'firewall', 1);
    await join(services, ben, 'firewall', 2);
    await Promise.all([publish(anna), publish(ben)]);
    await Promise.all([seesAndHears(anna, PATIENCE), seesAndHears(ben, PATIENCE)]);

    expect([await waysOf(anna), await waysOf(ben)]).toEqual([
      ['relay', 'relay'],
      ['relay', 'relay'],
    ]);
    // A set, because reconnecting or a second person may open the same address again. Any other
    // address fails the test.
    expect(new Set(sockets)).toEqual(
      new Set([`${services.socketOrigin}/ws/?h=localhost&p=${services.settings.port}`]),
    );
    await expect.poll(() => toldTo(anna)).toContain('is-using-cloud-proxy true');
    const events = async () => JSON.stringify(await services.received('events'));
    // The pattern also fixes the order: the proxy is asked for before the gateway is joined.
    await expect.poll(events).toMatch(/REQUEST_PROXY_WORKER_MANAGER.*JOIN_GATEWAT/);
    expect(await events()).not.toMatch(/school|treasure/);
    const posts = await services.received<{ url: string }>('rest');
    // Drops what came by way of the proxy's paths. A url like `/api/v1?action=x` would remain,
    // since `/ap/` needs its second slash, and fail the test.
    const direct = posts.map(({ record }) => record.url).filter((url) => !/^\/(ap|rs|ls)\//.test(url));
    expect(direct.filter((url) => url.includes('action='))).toEqual([]);
  });
});
