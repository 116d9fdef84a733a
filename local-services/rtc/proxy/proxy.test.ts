/*
 * Starts the services once, with TURN settings, and calls them over HTTP and WebSocket as a page
 * would; both tests share that one running instance.
 */
import { once } from 'node:events';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { WebSocket } from 'ws';
import { ReplyCode } from '../../../src/wire/rest';
import type { Running } from '../../main';
import { startServices } from '../../testing/services';

let services: Running;
let port: number;

beforeAll(async () => {
  services = await startServices({ TURN_PORT: '3478', TURN_USER: 'school', TURN_PASSWORD: 'treasure' });
  port = services.host.settings.port;
});
afterAll(() => services.close());

const post = async (path: string, body: object = {}): Promise<string> =>
  (await fetch(services.address + path, { method: 'POST', body: JSON.stringify(body) })).text();

it('leads to the services themselves and nowhere else', async () => {
  const own = `localhost:${port}`;
  // The action is found in both places: here behind the whole address, next inside the url value
  // after a second question mark.
  expect(await post(`/ap/?url=${own}/api/v1&action=stringuid`)).toContain('"uid"');
  expect(await post(`/ap/?url=${own}/api/v1?action=config`)).toBe('{}');
  expect(await post(`/ls/?h=${own}&p=443&d=upload/v1`)).toBe('OK');
  // In the second address, what stands before the @ counts as a user name, so the host is
  // other.example. The fourth and sixth name the right host but a path that isn't allowed.
  const elsewhere = [
    '/ap/?url=other.example/api/v1',
    `/ap/?url=${own}@other.example/api/v1`,
    '/ap/?url=localhost:1/api/v1',
    `/ap/?url=${own}/test/reset`,
    '/ap/',
    '/rs/?h=localhost&d=/test/reset',
    '/ls/?h=other.example&d=upload/v1',
  ];
  for (const path of elsewhere)
    expect([path, JSON.parse(await post(path))]).toMatchObject([path, { code: ReplyCode.notAllowed }]);
  const [code] = await once(new WebSocket(`ws://${own}/ws/?h=other.example&p=${port}`), 'close');
  expect(code).toBe(1008);
});

it('gives the account at the relay only to a session that has shown its token', async () => {
  // Only 32 digits or capitals A to F are remembered as a session; with another form even the good
  // token below would not open the account.
  const sid = 'A'.repeat(32);
  const ask = (token: string) =>
    post('/api/v1', {
      service_name: 'webrtc_proxy',
      json_body: JSON.stringify({ sid, cname: 'math', uid: 1, token }),
    });
  await ask('forged');
  expect(await post('/v2/machine', { sid })).not.toContain('treasure');
  await ask(services.host.tokens.sign('rtc', { channel: 'math', uid: 1 }));
  expect(await post('/v2/machine', { sid })).toContain('treasure');
});
