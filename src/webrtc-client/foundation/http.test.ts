import { afterEach, expect, test, vi } from 'vitest';
import { postBinary, postJson } from './http';
import { SdkParameters } from './parameters';
import { scriptHttp } from './testing/scripted-http';

afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

const never = () => new Promise(() => {});
const ADDRESS = 'http://localhost/api';

test('posts JSON and gives the answer, whatever it says', async () => {
  const sent = scriptHttp((_request, index) => (index ? 'not JSON' : { code: 7 }));
  await expect(postJson(ADDRESS, { data: { a: 1 }, headers: { 'X-Packet-URI': '69' } })).resolves.toEqual({
    code: 7,
  });
  expect(sent[0]).toMatchObject({
    url: ADDRESS,
    body: { a: 1 },
    headers: { 'Content-Type': 'application/json', 'X-Packet-URI': '69' },
  });
  await expect(postJson(ADDRESS, {})).resolves.toBe('not JSON');
});

test.each([
  ['a refusal', () => new Response('', { status: 404 }), 'NETWORK_RESPONSE_ERROR', /: 404$/],
  ['a dead line', () => Promise.reject(new TypeError('fetch failed')), 'NETWORK_ERROR', /fetch failed/],
])('%s becomes an error with its code', async (_name, answer, code, message) => {
  scriptHttp(answer);
  await expect(postJson(ADDRESS, {})).rejects.toMatchObject({
    code,
    message: expect.stringMatching(message),
  });
});

test('an answer that stays away ends the request after the default time', async () => {
  vi.useFakeTimers();
  scriptHttp(never);
  const failure = postJson(ADDRESS, {}).catch((error: unknown) => error);
  await vi.advanceTimersByTimeAsync(SdkParameters.HTTP_CONNECT_TIMEOUT);
  expect(await failure).toMatchObject({ code: 'NETWORK_TIMEOUT' });
  expect(vi.getTimerCount()).toBe(0);
});

test('a cancelled token ends the running request and refuses the next one', async () => {
  const sent = scriptHttp(never);
  const source = new AbortController();
  const request = postJson(ADDRESS, { cancelToken: source.signal });
  source.abort();
  const cancelled = { code: 'OPERATION_ABORTED', message: expect.stringMatching(/cancel token canceled$/) };
  await expect(request).rejects.toMatchObject(cancelled);
  await expect(postJson(ADDRESS, { cancelToken: source.signal })).rejects.toMatchObject(cancelled);
  expect(sent).toHaveLength(1);
});

test('bytes go out as they are', async () => {
  const sent = scriptHttp(() => '');
  const data = new Uint8Array([1, 2, 3]);
  await postBinary(ADDRESS, { data });
  expect(sent[0]?.body).toBe(data);
});
