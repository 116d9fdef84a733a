/*
 * Plays whole gateway searches against scripted access points on a fake clock. `script` records
 * each request with its time, so the tests can check who was asked, when, and that nobody is asked
 * once the search is over. By default there is one primary and one backup host; tests that need
 * other hosts set them before calling `choose`, as the lists are read during the search.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { SdkParameters, setParameter } from '../../foundation/parameters';
import { logger, LogLevel } from '../../foundation/reporting/logger';
import { DEFAULT_RETRY_CONFIG } from '../../foundation/retry';
import { scriptHttp, type SentRequest } from '../../foundation/testing/scripted-http';
import { chooseServer } from './choose-server';
import { testJoin } from '../testing/join-info';

const REPLY = {
  code: 0,
  uid: 5,
  cid: 7,
  addresses: [{ ip: 'gateway.example', port: 8300, ticket: 't' }],
  detail: { '1': '127.0.0.1', '8': '9', '502': '127.0.0.2' },
};
/**
 * Accepted with code 0 but without gateways, which counts as a reason to ask again.
 */
const EMPTY = { ...REPLY, addresses: [] };
const defaults = { ...SdkParameters };
const never = new Promise(() => {});

beforeEach(() => {
  // Starting at 0 lets the recorded times be read as ms since the search began.
  vi.useFakeTimers({ now: 0 });
  logger.setLogLevel(LogLevel.NONE);
  setParameter('WEBCS_DOMAIN', ['first.example']);
  setParameter('WEBCS_DOMAIN_BACKUP_LIST', ['backup.example']);
});
afterEach(() => {
  Object.assign(SdkParameters, defaults);
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/** The requests to the access points; reports of them go elsewhere. */
const script = (answer: (request: SentRequest, index: number) => unknown) => {
  const asked: SentRequest[] = [];
  // `push` returns the new length, so one less is the index of this request. Anything else, such
  // as a report, gets an empty answer and is not recorded.
  scriptHttp((request) => (request.url.includes('/api/v1') ? answer(request, asked.push(request) - 1) : {}));
  return asked;
};
const choose = (join = testJoin(), token = new AbortController().signal, retry = DEFAULT_RETRY_CONFIG) =>
  chooseServer(join, token, retry);

test('asks again while an access point has no gateway, or another page answers', async () => {
  // With a backup host, its request at 1000 ms would fall between the tries and use up the third
  // answer.
  setParameter('WEBCS_DOMAIN_BACKUP_LIST', []);
  const asked = script((_request, index) => ['<html>', EMPTY, REPLY][index]);
  const chosen = choose(
    testJoin({ stringUid: 'anna', multiIP: { uni_lbs_ip: '1.1.1.1', gateway_ip: '2.2.2.2' } }),
  );
  await vi.advanceTimersByTimeAsync(1250);
  const { gatewayInfo } = await chosen;
  expect(gatewayInfo).toMatchObject({
    gatewayAddrs: ['gateway.example:8300'],
    cid: 7,
    vid: '9',
    uni_lbs_ip: '127.0.0.1',
    csIp: '127.0.0.2',
    res: REPLY,
  });
  // The waits are 500 and then 750 ms; both the unreadable page and the empty list lead to another
  // try.
  expect(asked.map(({ at }) => at)).toEqual([0, 500, 1250]);
  expect(asked[2]).toMatchObject({
    url: 'https://first.example/api/v1?action=wrtc_gateway',
    headers: { 'X-Packet-Service-Type': '0', 'X-Packet-URI': '69' },
    body: {
      opid: 133,
      key: 'token',
      uid: 5,
      detail: { '6': 'anna', '11': 'GLOB', '5': '{"vocs_ip":["1.1.1.1"],"vos_ip":["2.2.2.2"]}' },
    },
  });
});

test('the backup access points are asked after a second, and whoever loses asks no more', async () => {
  const asked = script(({ url }) => (url.includes('backup') ? REPLY : Promise.reject(new Error('down'))));
  const chosen = choose();
  // Far longer than the search takes, so that a loser still retrying would show up in `asked`.
  await vi.advanceTimersByTimeAsync(60_000);
  await chosen;
  expect(asked.filter(({ url }) => url.includes('backup')).map(({ at }) => at)).toEqual([1000]);
  // The first host fails at 0 and 500 ms. Its third try would be due at 1250, but the backup has
  // won at 1000.
  expect(asked.filter(({ url }) => url.includes('first')).length).toBeLessThanOrEqual(2);
});

test('of many hosts, those that still wait for their turn are never asked', async () => {
  setParameter('WEBCS_DOMAIN_BACKUP_LIST', ['one', 'two', 'three', 'late']);
  // Comes after the backup hosts start at 1000 ms and before their first retry at 1500, so each
  // host asked appears once in the list.
  const slowly = new Promise((resolve) => setTimeout(() => resolve(REPLY), 1300));
  const asked = script(({ url }) => (url.includes('first') ? slowly : Promise.reject(new Error('down'))));
  const chosen = choose();
  await vi.advanceTimersByTimeAsync(60_000);
  await chosen;
  expect(asked.map(({ url }) => new URL(url).hostname)).toEqual(['first.example', 'one', 'two', 'three']);
});

test('an answer in time leaves the backup ones alone', async () => {
  // The answer at 300 ms is kept, and when the backup's turn comes at 1000 ms it takes that answer
  // instead of asking.
  const asked = script(() => new Promise((resolve) => setTimeout(() => resolve(REPLY), 300)));
  const chosen = choose();
  await vi.advanceTimersByTimeAsync(5000);
  await chosen;
  expect(asked).toHaveLength(1);
});

test.each([
  ['a final refusal', () => ({ ...REPLY, code: 15 }), 'CAN_NOT_GET_GATEWAY_SERVER', /K_IP_BANNED$/],
  ['a dead line, when retries are counted', () => never, 'NETWORK_TIMEOUT', /./],
])('%s ends both races with their errors', async (_name, answer, code, message) => {
  script(answer);
  // Network errors are always worth a retry to `mayRetry`, so only a limited count ends the search
  // on a dead line. The `catch` is attached before the clock moves, so the rejection never goes
  // unhandled.
  const failure = choose(testJoin(), undefined, { ...DEFAULT_RETRY_CONFIG, maxRetryCount: 1 }).catch(
    (errors: unknown) => errors,
  );
  await vi.advanceTimersByTimeAsync(20_000);
  const expected = expect.objectContaining({ code, message: expect.stringMatching(message) });
  // One error for the primary race and one for the backup race.
  expect(await failure).toEqual([expected, expected]);
});

test('cancelling ends the search', async () => {
  const asked = script(() => EMPTY);
  const source = new AbortController();
  const failure = choose(testJoin(), source.signal).catch((errors: unknown) => errors);
  // Late enough for the backup race to be running too, so both have a request to abort.
  await vi.advanceTimersByTimeAsync(1300);
  source.abort();
  const before = asked.length;
  await vi.advanceTimersByTimeAsync(10_000);
  expect(await failure).toMatchObject([{ code: 'OPERATION_ABORTED' }, { code: 'OPERATION_ABORTED' }]);
  expect(asked).toHaveLength(before);
});

test('numeric addresses get names below the edge domains, and a proxy takes the request', async () => {
  vi.stubGlobal('LOCAL_SERVICES', { edgeDomain: 'one.example', secondaryEdgeDomain: 'two.example' });
  setParameter('WEBCS_DOMAIN', ['ap.two.example']);
  const ips = ['1.2.3.4', '1:2:3', 'fe80::1'];
  const asked = script(() => ({ ...REPLY, addresses: ips.map((ip) => ({ ip, port: 443, ticket: 't' })) }));
  // No clock is moved here: the primary answer settles the search alone, and the backup delay
  // never runs out.
  const { gatewayInfo } = await choose(testJoin({ proxyServer: 'proxy.example' }));
  // The proxy address already has a query, so the action is joined with "&" where a direct address
  // takes "?".
  expect(asked[0]?.url).toBe('https://proxy.example/ap/?url=ap.two.example/api/v1&action=wrtc_gateway');
  // Dots and single colons become dashes in a name, whereas the address with "::" is expected
  // unchanged.
  expect(gatewayInfo.gatewayAddrs).toEqual([
    '1-2-3-4.edge.two.example:443',
    '1-2-3.edge.one.example:443',
    'fe80::1:443',
  ]);
});
