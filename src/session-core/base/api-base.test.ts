/*
 * Pins down how replies become results or errors, and which headers, body and log lines a request
 * produces. `scriptFetch` stands in for the network and records what was sent. The log is gathered
 * in `lines` from a silenced console, and each test gets a new client, so credentials set in one
 * don't reach the next.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { GenericError } from '../errors';
import { EduLogger } from '../logging/logger';
import { scriptFetch } from '../testing/scripted-fetch';
import { ApiBase } from './api-base';
import { path } from './path';
import { fetchWithTimeout, requestJson } from './timed-fetch';

let api: ApiBase;
let lines: string;
beforeEach(() => {
  // The check of the log further down needs the request lines to be written.
  EduLogger.setLogLevel('Debug');
  lines = '';
  vi.spyOn(console, 'log').mockImplementation((...args) => void (lines += args.join('')));
  api = new ApiBase({ appId: 'app', sdkDomain: 'http://x', rtmToken: 'rtm-secret', rtmUid: 'amy2' });
  api.prefix = 'http://x/edu';
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
  vi.useRealTimers();
});

// Only the number 0 is a success, so the string '0' fails too. `message` goes before `msg`, and a
// reply without a code has no `errCode`.
test.each([
  [
    { code: 20410100, msg: 'over' },
    { message: 'over', errCode: '20410100' },
  ],
  [
    { code: 5, message: 'first', msg: 'second' },
    { message: 'first', errCode: '5' },
  ],
  [{ code: '0' }, { message: '', errCode: '0' }],
  [{ error: 'x' }, { message: 'x', errCode: undefined }],
  ['<html>', { errCode: undefined }],
])('the reply %j fails', async (reply, error) => {
  scriptFetch(reply);
  await expect(api.fetch({ method: 'GET', url: '/a' })).rejects.toMatchObject(error);
  await expect(api.fetch({ method: 'GET', url: '/a' })).rejects.toBeInstanceOf(GenericError);
});

test('code 0 is a success whatever the HTTP status says', async () => {
  scriptFetch({ status: 500, code: 0, data: 1 });
  expect(await api.fetch({ method: 'GET', url: '/a' })).toEqual({ code: 0, data: 1, __status: 500 });
});

/**
 * An empty token counts as none, so the second row falls back to the user's. The basic credential
 * replaces both messaging headers but leaves `token` in place.
 */
const rtm = { 'x-orvana-token': 'rtm-secret', 'x-orvana-uid': 'amy2' };
test.each([
  ['its own token first', { token: 'own' }, { ...rtm, token: 'own' }],
  ['else that of the user', { token: '' }, { ...rtm, token: 'user-secret' }],
  [
    'a basic credential in place of the messaging ones',
    { restToken: 'b' },
    { authorization: 'Basic b', token: 'user-secret' },
  ],
])('a request carries %s', async (_what, request, headers) => {
  // Every credential that could leak here, in the reply as in the headers, contains the word
  // "secret", so one search of the log covers them.
  const sent = scriptFetch({ code: 0, data: { rtcToken: 'rtc-secret' } });
  api.userToken = 'user-secret';
  await api.fetch({ method: 'PUT', url: '/a', data: { n: 1 }, ...request });
  expect(sent).toEqual([
    {
      method: 'PUT',
      url: 'http://x/edu/a',
      headers: { 'Content-Type': 'application/json', ...headers },
      body: { n: 1 },
    },
  ]);
  // This has to hold as well, since an empty log would pass the next check.
  expect(lines).toContain('[http] PUT#http://x/edu/a response params: ');
  expect(lines).not.toContain('secret');
});

test('a form takes one field for each entry', async () => {
  const sent = scriptFetch({ code: 0 }, { code: 7, msg: 'no' });
  await api.fetchFormData({ method: 'POST', full_url: 'http://y', data: { name: 'a', size: 2 } });
  expect([...(sent[0]!.body as FormData)]).toEqual([
    ['name', 'a'],
    ['size', '2'],
  ]);
  const refused = api.fetchFormData({ method: 'POST', full_url: 'http://y' });
  // Unlike `fetch`, the form call passes on the message alone, so code 7 doesn't show up as
  // `errCode`.
  await expect(refused).rejects.toMatchObject({ message: 'no', errCode: undefined });
  expect(sent[1]!.body).toBeUndefined();
});

test('an id stays one piece of its path', () => {
  expect(path`/rooms/${'a/b?c#d%'}/users/${'x y'}`).toBe('/rooms/a%2Fb%3Fc%23d%25/users/x%20y');
  expect(path`/rooms/${'math-4_a.b'}`).toBe('/rooms/math-4_a.b');
  // Percent-encoding leaves dots as they are, and a URL parser would resolve these two as steps in
  // the path, so the request would go to another endpoint.
  for (const id of ['.', '..']) expect(() => path`/rooms/${id}/users`).toThrow('no valid id');
});

// These rules differ from those of `ApiBase.fetch`: 408 gives the data as 0 does, 401 resolves
// with nothing, and HTTP status 500 rejects even with code 0.
test.each([
  [{ code: 0, data: 1 }, { resolved: 1 }],
  [{ code: 408, data: 1 }, { resolved: 1 }],
  [{ code: 401, data: 1 }, { resolved: undefined }],
  [{ code: 7, data: 1 }, { rejected: { api_error: '7', isErrorCode: true } }],
  [{ status: 500, code: 0 }, { rejected: expect.any(GenericError) }],
])('the policy reply %j', async (reply, outcome) => {
  scriptFetch(reply);
  // Both outcomes become values under different keys, so a promise that settles the wrong way
  // fails the comparison.
  const settled = await requestJson({ url: 'http://y', method: 'POST' }).then(
    (resolved) => ({ resolved }),
    (rejected: unknown) => ({ rejected }),
  );
  expect(settled).toEqual(outcome);
});

test('a reply that takes longer than ten seconds is given up', async () => {
  vi.useFakeTimers();
  vi.stubGlobal('fetch', () => new Promise(() => {}));
  const reply = fetchWithTimeout('http://y', { method: 'GET', headers: {} });
  // Keeps the rejection from counting as unhandled while the clock runs; the real check attaches
  // only afterwards.
  reply.catch(() => {});
  await vi.advanceTimersByTimeAsync(10_000);
  await expect(reply).rejects.toMatchObject({ name: 'OrvanaFetch request timeout', message: '' });
});
