/*
 * Takes ConfigDistribute through its polling periods with fake timers and scripted replies,
 * checking what is emitted as well as what the getters hold. Each test has its own instance, since
 * the id of the last limit decides whether the next one is told.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { SdkParameters, setParameter } from '../../foundation/parameters';
import { logger, LogLevel } from '../../foundation/reporting/logger';
import { scriptHttp } from '../../foundation/testing/scripted-http';
import { ConfigDistribute, type BitrateLimit } from './config-distribute';
import { testJoin } from '../testing/join-info';

const limit = (id: string, uplink: object = { max_bitrate: 800, min_bitrate: 100 }) => ({
  id,
  uplink,
  low_stream_uplink: { bitrate: 50 },
});
/**
 * Mirrors the form that readTags expects: the setting is the second item of a JSON array, and its
 * name follows a tag of four characters. The space at the end shows that names are trimmed, so
 * 'dev_limit_bitrate ' is read as limit_bitrate.
 */
const reply = (setting: object) => ({ test_tags: { 'dev_limit_bitrate ': JSON.stringify([1, setting]) } });
const defaults = { ...SdkParameters };

let distribute: ConfigDistribute;
const onLimit = vi.fn<(limit: BitrateLimit) => void>();
beforeEach(() => {
  vi.useFakeTimers();
  logger.setLogLevel(LogLevel.NONE);
  setParameter('CDS_AP', ['config.example']);
  distribute = new ConfigDistribute();
  distribute.on('update_bitrate_limit', onLimit);
});
// The polling is stopped before the real timers return, because its interval belongs to the fake
// ones.
afterEach(() => {
  distribute.stopGetConfigDistribute();
  Object.assign(SdkParameters, defaults);
  onLimit.mockClear();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const start = (token = new AbortController().signal) =>
  distribute.startGetConfigDistribute(testJoin(), token);
/**
 * The async form also lets promises run, so a reply that is ready gets handled within the period.
 */
const nextPeriod = () => vi.advanceTimersByTimeAsync(SdkParameters.CONFIG_DISTRIBUTE_INTERVAL);

test('a limit is told once for each id, and a lame one only kept', async () => {
  // Without min_bitrate the limit is incomplete: it is not emitted, yet it becomes the stored one.
  const lame = limit('c', { max_bitrate: 1 });
  const answers = [reply(limit('a')), reply(limit('a')), reply(limit('b')), reply(lame)];
  const sent = scriptHttp(() => answers.shift() ?? {});
  start();
  await distribute.awaitConfigDistributeComplete();
  expect(sent[0]).toMatchObject({
    url: 'https://config.example/api/v1?action=config',
    headers: { 'X-Packet-URI': '54' },
    body: { flag: 64, features: { vendor: 'app', cname: 'room', version: '4.5.0' } },
  });
  expect(distribute.getBitrateLimit()).toEqual(limit('a'));
  expect(distribute.getLowStreamConfigDistribute()).toEqual({ bitrate: 50 });
  // The first reply went to the request made by start. These three periods take the rest: a again
  // is not news, b is told, c is incomplete.
  for (let period = 0; period < 3; period++) await nextPeriod();
  expect(onLimit.mock.calls).toEqual([[limit('a')], [limit('b')]]);
  expect(distribute.getBitrateLimit()).toEqual(lame);
  // The replies are used up and {} comes in. An empty answer replaces the settings instead of
  // keeping the old limit.
  await nextPeriod();
  expect(distribute.getBitrateLimit()).toBeUndefined();
});

test('waiting for the settings takes a second at most, and a cancelled request leaves the old ones', async () => {
  const source = new AbortController();
  // The two promises never settle, so the second request can end only by the abort and the third
  // only by its time limit.
  const answers = [reply(limit('a')), new Promise(() => {}), new Promise(() => {})];
  scriptHttp(() => answers.shift());
  start(source.signal);
  await nextPeriod();
  source.abort();
  await distribute.awaitConfigDistributeComplete();
  // An abort makes the request throw before the settings are assigned. A timeout, tested below,
  // yields empty settings instead, and those do overwrite the limit.
  expect(distribute.getBitrateLimit()).toEqual(limit('a'));

  start();
  const complete = distribute.awaitConfigDistributeComplete();
  // 1000 ms is the time limit of a request, and with one attempt per host nothing follows it. The
  // wait is begun before the clock moves but awaited after, as awaiting it first would hang under
  // fake timers.
  await vi.advanceTimersByTimeAsync(1000);
  await complete;
  expect(distribute.getBitrateLimit()).toBeUndefined();
});
