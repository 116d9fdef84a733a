/*
 * Checks how a text user id becomes a number, with scripted answers and two access points under
 * fake timers: which answers lead to another attempt, which host gets it, and how a final refusal
 * is worded. Changed parameters are put back after each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { SdkParameters, setParameter } from '../../foundation/parameters';
import { logger, LogLevel } from '../../foundation/reporting/logger';
import { scriptHttp } from '../../foundation/testing/scripted-http';
import { testJoin } from '../testing/join-info';
import { getUserAccount } from './user-account';

const defaults = { ...SdkParameters };
beforeEach(() => {
  vi.useFakeTimers();
  logger.setLogLevel(LogLevel.NONE);
  setParameter('ACCOUNT_REGISTER', ['a.example', 'b.example']);
});
afterEach(() => {
  Object.assign(SdkParameters, defaults);
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const account = (retry = {}) => getUserAccount('anna', testJoin(), new AbortController().signal, retry);

test('every retry goes to the next access point, until the number is a number', async () => {
  // In turn: below the range, a code that allows a retry, one above the range, and the largest
  // valid number, 4294967295.
  const answers = [
    { code: 0, uid: 0 },
    { code: 9, uid: 0 },
    { code: 0, uid: 2 ** 32 },
    { code: 0, uid: 2 ** 32 - 1 },
  ];
  const sent = scriptHttp(() => answers.shift());
  const uid = account();
  // Long enough on the fake clock for the waits before all three retries.
  await vi.advanceTimersByTimeAsync(10_000);
  await expect(uid).resolves.toBe(2 ** 32 - 1);
  expect(sent.map(({ url }) => url)).toEqual(
    ['a', 'b', 'a', 'b'].map((host) => `https://${host}.example/api/v1?action=stringuid`),
  );
  expect(sent[0]?.body).toEqual({ sid: testJoin().sid, opid: 10, appid: 'app', string_uid: 'anna' });
});

test('a final refusal names its reason', async () => {
  // Code 110 allows no retry, so this settles without moving the clock.
  scriptHttp(() => ({ code: 110, uid: 0 }));
  await expect(account()).rejects.toMatchObject({
    code: 'UNEXPECTED_RESPONSE',
    message: expect.stringMatching(/ERR_NO_AUTHORIZED$/),
  });
});
