/*
 * Drives both kinds of edge allocation through scripted HTTP answers, with fake timers and two
 * access points, and checks which hosts are asked and what comes back. Parameters are global, so a
 * copy taken at load is written back after each test. The sequence counters of the tested module
 * are not reset, so the numbers expected here depend on how many requests ran before.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { SdkParameters, setParameter } from '../../foundation/parameters';
import { logger, LogLevel } from '../../foundation/reporting/logger';
import { scriptHttp } from '../../foundation/testing/scripted-http';
import { requestCrossChannelEdge, requestEdgeAllocation } from './edge-allocation';
import { testJoin } from '../testing/join-info';

const defaults = { ...SdkParameters };
beforeEach(() => {
  vi.useFakeTimers();
  logger.setLogLevel(LogLevel.NONE);
  vi.stubGlobal('LOCAL_SERVICES', { edgeDomain: 'one.example' });
  setParameter('UAP_AP', ['a.example', 'b.example']);
});
afterEach(() => {
  Object.assign(SdkParameters, defaults);
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const allocation = (inner: object) => ({ code: 0, json_body: JSON.stringify(inner) });
const EDGES = allocation({
  code: 200,
  servers: [{ address: '1.2.3.4', wss: 4433 }],
  workerToken: 'w',
  vid: 9,
});
const token = new AbortController().signal;

test('live streaming asks one access point after the other', async () => {
  // The first answer has the outer code 5, which is marked for retry; the second request gets the
  // workers.
  const sent = scriptHttp((_request, index) => (index ? EDGES : { code: 5 }));
  const edges = requestEdgeAllocation('push it', testJoin(), token, {});
  // The wait before a retry runs on the fake clock, so time has to be moved before the result is
  // awaited.
  await vi.advanceTimersByTimeAsync(500);
  await expect(edges).resolves.toMatchObject({
    addressList: ['wss://1-2-3-4.edge.one.example:4433?serviceName=push%20it'],
    workerToken: 'w',
    vid: 9,
  });
  expect(sent.map(({ url }) => url)).toEqual([
    'https://a.example/api/v1?action=uap',
    'https://b.example/api/v1?action=uap',
  ]);
  // The counter starts at 1 and is raised before use, so the first request bears 2.
  expect(JSON.parse(String(sent[0]?.body.json_body))).toMatchObject({ uid: '666', seq: 2, requestId: 2 });
});

test('a service that is not offered is not asked for again', async () => {
  const sent = scriptHttp(() => allocation({ code: 404, reason: 'not offered' }));
  await expect(requestEdgeAllocation('push', testJoin(), token, {})).rejects.toThrow(
    'live streaming app center error, code: 404, reason: not offered',
  );
  expect(sent).toHaveLength(1);
});

test('a relay takes the first access point that answers', async () => {
  // The first host never answers, so a result proves that the second was not kept waiting.
  const sent = scriptHttp(({ url }) => (url.includes('b.example') ? EDGES : new Promise(() => {})));
  await expect(requestCrossChannelEdge(testJoin(), token, {})).resolves.toEqual({
    addressList: ['wss://1-2-3-4.edge.one.example:4433'],
    workerToken: 'w',
    vid: 9,
  });
  const numbers = sent.map(({ body }) => (JSON.parse(String(body.json_body)) as { seq: number }).seq);
  expect(numbers).toEqual([1, 2]);
});
