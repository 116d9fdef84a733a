/*
 * Runs the access modules against the project's own local services, started here on free ports,
 * instead of scripted answers. `LOCAL_SERVICES` points the client at them, and one instance serves
 * all the tests. The first test follows a join from user id to gateway; the others check that a
 * forged token and services not on offer are refused.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { type Running, start } from '../../../../local-services/main';
import { readSettings } from '../../../../local-services/settings';
import { reporter } from '../../foundation/reporting/event-reporter';
import { logger, LogLevel } from '../../foundation/reporting/logger';
import { applyAreas } from './areas';
import { chooseServer } from './choose-server';
import { getCloudProxyServer } from './cloud-proxy';
import { ConfigDistribute } from './config-distribute';
import { requestEdgeAllocation } from './edge-allocation';
import { testJoin } from '../testing/join-info';
import { getUserAccount } from './user-account';

const dataDir = mkdtempSync(path.join(tmpdir(), 'access-points-'));
const cancelToken = new AbortController().signal;
let services: Running;

beforeAll(async () => {
  logger.setLogLevel(LogLevel.NONE);
  // Port 0 lets the system pick a free one; the real numbers are read back from the settings
  // afterwards, so the stub can only follow the start.
  services = await start({ ...readSettings({}, ['--test']), port: 0, reportPort: 0, cdnPort: 0, dataDir });
  const { port, reportPort } = services.host.settings;
  vi.stubGlobal('LOCAL_SERVICES', { port, reportPort });
  applyAreas(['GLOBAL']);
});
afterAll(async () => {
  // Closed first, so that the services no longer use the directory when it is removed.
  await services.close();
  rmSync(dataDir, { recursive: true });
  vi.unstubAllGlobals();
});

test('the way of a join: user id, settings, gateway', async () => {
  const { host } = services;
  const uid = await getUserAccount('anna', testJoin(), cancelToken, {});
  // The token is signed for the number just received, so the user id has to be asked for first.
  const token = host.tokens.sign('rtc', { channel: 'room', uid });
  const join = testJoin({ appId: host.settings.appId, uid, token });

  const settings = new ConfigDistribute();
  // Not awaited here: it runs beside the choice of a gateway, and its end is awaited below.
  settings.startGetConfigDistribute(join, cancelToken);
  const { gatewayInfo } = await chooseServer(join, cancelToken, {});
  await settings.awaitConfigDistributeComplete();
  settings.stopGetConfigDistribute();

  expect(gatewayInfo).toMatchObject({ uid, vid: '1', gatewayAddrs: [`localhost:${host.settings.port}`] });
  expect(gatewayInfo.res.addresses[0]?.ticket).toBeTruthy();
});

test('a stranger is refused', async () => {
  const refused = chooseServer(testJoin({ token: 'forged' }), cancelToken, {});
  // `chooseServer` rejects with a list, whose first entry is the error.
  await expect(refused).rejects.toMatchObject([{ code: 'CAN_NOT_GET_GATEWAY_SERVER' }, {}]);
});

test('what is not offered is refused, and reports are taken', async () => {
  await expect(requestEdgeAllocation('push', testJoin(), cancelToken, {})).rejects.toThrow('no such service');
  for (const cloudProxyServer of ['normal', '443only', 'proxy3'] as const)
    await expect(getCloudProxyServer(testJoin({ cloudProxyServer }), cancelToken, {})).rejects.toThrow(
      'CAN_NOT_GET_PROXY_SERVER',
    );
  const report = { reportId: '1', category: 'c', event: 'e', label: 'l', value: 1 };
  // Passes if the report is taken without a rejection; nothing is compared.
  await reporter.sendCustomReportMessage('s', [report]);
});
