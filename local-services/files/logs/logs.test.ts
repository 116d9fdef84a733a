/*
 * Runs the log routes against real services that all tests here share, started with a salt of
 * their own. `ask` signs a request for a permission, `put` sends a file to the address received,
 * and `post` plays the callback. One test compares the whole log folder, so no test before it may
 * shelve a log.
 */
import { readdirSync } from 'node:fs';
import path from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { digest } from '../../../src/wire/digest';
import { ReplyCode, type Envelope, type LogPolicy } from '../../../src/wire/rest';
import type { Running } from '../../main';
import { startServices } from '../../testing/services';

let services: Running;
beforeAll(async () => void (services = await startServices({ LOG_SALT: 'pepper' })));
afterAll(() => services.close());

async function post<T>(route: string, body: string, headers = {}): Promise<Envelope<T>> {
  const reply = await fetch(`${services.address}/monitor/v1/log/oss/${route}`, {
    method: 'POST',
    body,
    headers,
  });
  return (await reply.json()) as Envelope<T>;
}

/**
 * `salt` and `age` shape the signature and stay out of the body; other fields replace the defaults
 * there.
 */
function ask({
  salt = 'pepper',
  age = 0,
  ...fields
}: Record<string, unknown> & { salt?: string; age?: number } = {}) {
  const body = JSON.stringify({
    appId: services.host.settings.appId,
    fileExt: 'log',
    tag: { roomId: '../up' },
    ...fields,
  });
  const timestamp = String(Date.now() - age);
  return post<LogPolicy>('policy', body, { timestamp, sign: digest(salt + body + timestamp) });
}

const put = async ({ preSignedUrl }: LogPolicy) =>
  (await fetch(preSignedUrl, { method: 'PUT', body: 'lines' })).status;

// The first two fail at the signature. The others are signed correctly and so reach the checks of
// the body.
test.each([
  ['with another salt', { salt: 'local' }, ReplyCode.badToken],
  ['that was overheard yesterday', { age: 86_400_000 }, ReplyCode.badToken],
  ['of another application', { appId: 'other' }, ReplyCode.notAllowed],
  ['for a page', { fileExt: 'html' }, ReplyCode.malformed],
])('a request %s gets no permission', async (_name, request, code) => {
  expect((await ask(request)).code).toBe(code);
});

test('a log is taken once, when it has arrived, and no address leads to it', async () => {
  const { data: policy } = await ask();
  const callBack = () => post<string>('callback', policy.callbackBody);
  // Coming too early doesn't use up the permission: the same token works after the file is put.
  expect((await callBack()).code).toBe(ReplyCode.notFound);
  await put(policy);
  const { data: id } = await callBack();
  // In `../up` two dots and a slash each become an underscore, which gives `___up`.
  expect(readdirSync(path.join(services.host.settings.dataDir, 'logs'))).toEqual([`${id}-___up.log`]);
  expect((await callBack()).code).toBe(ReplyCode.badToken);
  expect((await fetch(`${services.address}/${policy.ossKey}`)).status).toBe(404);
});

test("files that nobody calls back for don't pile up", async () => {
  const { data: oldest } = await ask();
  expect(await put(oldest)).toBe(200);
  // With the first one this makes 21 open permissions, one more than may stay.
  for (let i = 0; i < 20; i++) await ask();
  expect((await fetch(`${services.address}/${oldest.ossKey}`)).status).toBe(404);
});
