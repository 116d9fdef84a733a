import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { usePeople, useServices } from '../support/use';
import { enter } from './entering';

const services = useServices();
const people = usePeople();

/** Ms. The machine may be busy with other tests. */
const PATIENCE = { timeout: 15_000 };

/** What a log upload would take along. */
const keptLines = (page: Page): Promise<string[]> =>
  page.evaluate(async () => {
    const settled = <T>(request: IDBRequest<T>) =>
      new Promise<T>((resolve, reject) => {
        request.addEventListener('success', () => resolve(request.result));
        request.addEventListener('error', () => reject(request.error!));
      });
    const database = await settled(indexedDB.open('OrvanaEduLogger'));
    const rows = await settled(database.transaction('logs').objectStore('logs').getAll());
    database.close();
    return rows.map(({ content }: { content: string }) => content);
  });

/** The storage access that the configuration of a real service brings. */
const oss = { region: '', bucket: '', folder: '', endpoint: '' };
const configuration = {
  pennet: { appId: 'app', oss: { ...oss, accessKey: 'acc3ss-secret', secretKey: 's3cret-secret' } },
};

/** Every token of the services is a record in base64, and they all begin like this. */
const SECRET = /-secret|eyJ\w{20}/;

it('keeps the log lines of a class without its tokens and keys', async () => {
  const { origin, settings } = services();
  const match = `GET /na/edu/apps/${settings.appId}/v2/client/configs`;
  await services().stage({ match, body: { code: 0, msg: '', ts: 0, data: configuration } });
  const { page } = await people.open(`${origin}/?encryptionKey=k3y-secret&encryptionMode=1`);
  const joinClass = async (room: string) => {
    await enter(page, { name: 'tom', room, role: 'Teacher' });
    const members = { rtm: { members: ['tom1'] } };
    await expect.poll(() => services().state(`${room}4`), PATIENCE).toMatchObject(members);
  };
  await joinClass('math');
  // Lines are kept from the first class on: only the second one's configuration is among them.
  await page.goBack();
  await joinClass('music');
  const joined = expect.stringMatching(/\[initState\].*music4/);
  await expect.poll(() => keptLines(page), PATIENCE).toContainEqual(joined);

  const lines = await keptLines(page);
  expect(lines.filter((line) => SECRET.test(line))).toEqual([]);
  expect(lines).toContainEqual(expect.stringMatching(/client\/configs.*secretKey\W+\*\*\*/));
});
