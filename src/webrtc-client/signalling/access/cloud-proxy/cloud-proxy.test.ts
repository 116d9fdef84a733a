/*
 * Runs getCloudProxyServer over scripted HTTP, from the access points to the turnServer written
 * into the join. The function network plays the servers and tells requests apart by URL and body;
 * find runs one search and hands back the join beside the error, so that a test can look at both.
 * With a single access point configured, the number of allocation requests equals the number of
 * tries.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import {
  DEFAULT_TURN_CONFIG,
  logger,
  LogLevel,
  SdkParameters,
  type CloudProxyMode,
} from '../../../foundation';
import { reporter } from '../../../foundation/reporting/event-reporter';
import { scriptHttp, type SentRequest } from '../../../foundation/testing/scripted-http';
import { testJoin } from '../../testing/join-info';
import { getCloudProxyServer } from '.';

/**
 * maxRetryCount includes the first attempt: replies that may be retried are expected to be asked
 * for 2 times, not 3.
 */
const RETRY = { timeout: 1, maxRetryCount: 2 };
const MANAGER = '10-0-0-1.edge.example';
const { username, password } = DEFAULT_TURN_CONFIG;

/**
 * The token lies inside the nested JSON text, so the report test also covers secrets below the top
 * level of an answer.
 */
const allocation = (fields: object) => ({
  json_body: JSON.stringify({ workerToken: 'treasure', ...fields }),
});

/**
 * The flag of a request comes back as the relay's ip, so the expected turnServerURL proves which
 * flag a mode sent: 1048576 for proxy3 and proxy4, 4194304 for proxy5.
 */
function network({ url, body }: SentRequest) {
  if (url === `https://${MANAGER}:4000/v2/machine`)
    return { serverResponse: { tcpport: 1, udpport: 2, username: 'anna', password: 'treasure' } };
  if (body.service_name) return allocation({ code: 200, servers: [{ address: '10.0.0.1', tcp: 443 }] });
  return { code: 0, addresses: [{ ip: `flag${String(body.flag)}`, port: 7 }] };
}

/**
 * A failure is returned as a value, undefined on success, because the join must be examined after
 * a failed search as well.
 */
async function find(cloudProxyServer: CloudProxyMode, cancelToken = new AbortController().signal) {
  const joinInfo = testJoin({ cloudProxyServer });
  const error = await getCloudProxyServer(joinInfo, cancelToken, RETRY).catch((failure: unknown) => failure);
  return { joinInfo, error };
}

// The reporter is shared by all cases. Without clearing its proxy here, a host set by an earlier
// case would break the later ones that expect undefined.
beforeEach(() => {
  logger.setLogLevel(LogLevel.NONE);
  vi.stubGlobal('LOCAL_SERVICES', { edgeDomain: 'example' });
  Object.assign(SdkParameters, { PROXY_CS: ['ap'], PROXY_SERVER_TYPE2: 'two', PROXY_SERVER_TYPE3: 'three' });
  reporter.setProxyServer();
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

// A row lists only what differs from the default server, and relay is spread last so that its
// forceturn: false wins over true. A port missing from a row must not be set: proxy3 has UDP only,
// proxy4 TCP only. In mode 443only the search supplies just tcpport 443, so 3478 is the default
// UDP port.
it.each([
  [
    'normal',
    MANAGER,
    { turnServerURL: MANAGER, tcpport: 1, udpport: 2, username: 'anna', password: 'treasure' },
  ],
  ['443only', 'two', { turnServerURL: MANAGER, tcpport: 443, udpport: 3478 }],
  ['proxy3', 'three', { turnServerURL: 'flag1048576', udpport: 7 }],
  ['proxy4', 'three', { turnServerURL: 'flag1048576', tcpport: 7, forceturn: false }],
  [
    'proxy5',
    'three',
    { turnServerURL: 'flag4194304', tcpport: 7, udpport: 7, forceturn: false, security: true },
  ],
] as const)('in mode %s goes through %s', async (mode, proxy, relay) => {
  scriptHttp(network);
  const { joinInfo } = await find(mode);
  const servers = [{ username, password, forceturn: true, security: false, ...relay }];
  expect(joinInfo.turnServer).toEqual({ mode: 'manual', servers });
  expect([joinInfo.proxyServer, reporter.proxyServer]).toEqual([proxy, proxy]);
});

it('reports every answer, failed ones too, without the secrets in it', async () => {
  const spies = [
    vi.spyOn(reporter, 'requestProxyAppCenter'),
    vi.spyOn(reporter, 'requestProxyWorkerManager'),
  ];
  // Only the first request, index 0, is refused with 503. The expected reports follow from that:
  // the failed allocation, the second try that succeeds, and the worker manager's answer.
  scriptHttp((request, index) => (index ? network(request) : allocation({ code: 503 })));
  await find('normal');
  const told = spies.flatMap(({ mock }) => mock.calls.map(([, { succ, response }]) => `${succ} ${response}`));
  expect(told).toEqual([
    expect.stringMatching(/^false .*503/),
    expect.stringMatching(/^true .*10.0.0.1/),
    expect.stringMatching(/^true .*udpport/),
  ]);
  expect(told.join()).not.toMatch(/anna|treasure/);
});

// An empty list is a valid answer and ends the search after one try, whereas a missing servers
// list counts as a refusal and is tried again. Codes 110 and 10 are both failures, but only the
// second allows a retry.
it.each([
  ['normal', allocation({ code: 200, servers: [] }), 1],
  ['443only', allocation({ code: 200, servers: [] }), 1],
  ['normal', allocation({ code: 200 }), 2],
  ['proxy3', { code: 0, addresses: [] }, 1],
  ['proxy3', { code: 110 }, 1],
  ['proxy3', { code: 10 }, 2],
] as const)('in mode %s gives up at %j after %i tries, and changes nothing', async (mode, reply, tries) => {
  const sent = scriptHttp(() => reply);
  const { joinInfo, error } = await find(mode);
  expect(error).toMatchObject({ code: 'CAN_NOT_GET_PROXY_SERVER' });
  expect(sent).toHaveLength(tries);
  expect([joinInfo, reporter.proxyServer]).toEqual([testJoin({ cloudProxyServer: mode }), undefined]);
});

it('ends as aborted when the join is given up', async () => {
  const leaving = new AbortController();
  // The answer itself never comes, so nothing but the abort, one microtask after the request, can
  // end the search.
  scriptHttp(() => new Promise(() => queueMicrotask(() => leaving.abort())));
  expect((await find('normal', leaving.signal)).error).toMatchObject({ code: 'OPERATION_ABORTED' });
});
