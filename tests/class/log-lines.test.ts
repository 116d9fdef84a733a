/*
 * Checks what becomes of a class's log: lines are kept in the page's IndexedDB, an upload sends
 * them to the services, and the sent ones then leave the page. `teach` opens a page and fetches
 * the logger out of its loaded scripts, and the tests call the upload on that. The results are
 * read from both ends, the database in the page and the files in the services' data folder.
 * Secrets planted in the address and the configuration show whether masking works.
 */
import { readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, expect, it } from 'vitest';
import { temporaryFolder } from '../../local-services/testing/services';
import type { EduLogger } from '../../src/session-core';
import { usePeople, useServices } from '../support/use';
import { enter } from './entering';

/**
 * A folder of its own, so that the tests can read the stored files straight from the disk.
 */
const data = temporaryFolder();
afterAll(data.remove);
const services = useServices({ env: { DATA_DIR: data.folder } });
const people = usePeople();

/** Ms. The machine may be busy with other tests. */
const PATIENCE = { timeout: 15_000 };

/** What a log upload would take along. */
const keptLines = (page: Page): Promise<string[]> =>
  page.evaluate(async () => {
    // Defined in here because the function runs in the page, where nothing from this module's
    // scope exists.
    const settled = <T>(request: IDBRequest<T>) =>
      new Promise<T>((resolve, reject) => {
        request.addEventListener('success', () => resolve(request.result));
        request.addEventListener('error', () => reject(request.error!));
      });
    const database = await settled(indexedDB.open('OrvanaEduLogger'));
    const rows = await settled(database.transaction('logs').objectStore('logs').getAll());
    // A connection left open would block a later upgrade or deletion of the database.
    database.close();
    return rows.map(({ content }: { content: string }) => content);
  });

/** The storage access that the configuration of a real service brings. */
const oss = { region: '', bucket: '', folder: '', endpoint: '' };
/**
 * Both values end in `-secret`, as does the key in the address that `teach` opens, so one pattern
 * finds any of them.
 */
const configuration = {
  pennet: { appId: 'app', oss: { ...oss, accessKey: 'acc3ss-secret', secretKey: 's3cret-secret' } },
};

/** Every token of the services is a record in base64, and they all begin like this. */
const SECRET = /-secret|eyJ\w{20}/;

/** No screen uploads a log, so the logger is looked up in the scripts that the page has loaded. */
const FIND_LOGGER = `(async () => {
  const scripts = performance.getEntriesByType('resource').filter(({ name }) => /assets.*\\.js$/.test(name));
  const modules = await Promise.all(scripts.map(({ name }) => import(name)));
  return modules.flatMap(Object.values).find((value) => value?.enableUpload);
})()`;

const storedLogs = (): string[] => readdirSync(path.join(data.folder, 'logs')).toSorted();

function storedLog(id: string): string {
  // A stored name begins with the id that the upload returned.
  const name = storedLogs().find((name) => name.startsWith(id))!;
  return readFileSync(path.join(data.folder, 'logs', name), 'utf8');
}

async function teach(allow?: RegExp) {
  const { page } = await people.open(`${services().origin}/?encryptionKey=k3y-secret&encryptionMode=1`, {
    allow,
  });
  const printed: string[] = [];
  page.on('console', (message) => printed.push(message.text()));
  // Importing a module that the page has already loaded gives the same instance, so this is the
  // logger that the class itself writes to.
  const logger = await page.evaluateHandle<typeof EduLogger>(FIND_LOGGER);
  return { page, printed, logger };
}

it('uploads the log of a class without its tokens and keys, and keeps it until that has worked', async () => {
  const match = `GET /na/edu/apps/${services().settings.appId}/v2/client/configs`;
  // Has to be in place before entering, when the class asks for its configuration.
  await services().stage({ match, body: { code: 0, msg: '', ts: 0, data: configuration } });
  const { page, printed, logger } = await teach(/^500 for .*storage/);
  await enter(page, { name: 'tom', room: 'math', role: 'Teacher' });
  const joined = expect.stringMatching(/\[initState\].*math4/);
  await expect.poll(() => keptLines(page), PATIENCE).toContainEqual(joined);
  const upload = (vendor?: number) =>
    logger.evaluate((log, vendor) => log.enableUpload('math4', true, vendor), vendor);

  // The upload can fail at its start, by the HTTP status of the storage, or by a refusal in the
  // body of its answer. Each has to reject.
  for (const failure of [
    { match: 'POST /monitor/', body: { code: 401 } },
    { match: 'PUT /storage/', status: 500 },
    { match: 'PUT /storage/', body: { code: 20401000, msg: 'The callback was refused', data: {} } },
  ]) {
    await services().stage(failure);
    await expect(upload()).rejects.toThrow();
  }
  expect(await upload(3)).toBe('#');
  // Neither the failures nor the upload that returned no ids may remove the kept lines.
  expect(await keptLines(page)).toContainEqual(joined);

  // A line that is written while the file is on its way waits for the next upload.
  await page.route('**/storage/*', async (route) => {
    await page.evaluate(() => console.log('meanwhile'));
    // Holds the file back until the new line is in the database, so the line surely falls between
    // sending and clearing.
    await expect.poll(() => keptLines(page), PATIENCE).toContain('["meanwhile"]');
    await route.continue();
  });
  // The answer has two ids around a `#`. For `#abc` the first is empty and the file is
  // `abc-math4.log`. It must be the only file, so the failed tries have left none.
  const [native, id] = (await upload()).split('#');
  expect([native, storedLogs()]).toEqual(['', [`${id}-math4.log`]]);
  const lines = storedLog(id!).split('\n');
  expect(lines).toContainEqual(joined);
  expect(lines).toContainEqual(expect.stringMatching(/ossCallbackUrl .*token\W+\*\*\*/));
  const left = await keptLines(page);
  expect(left).toContain('["meanwhile"]');
  expect(left).not.toContainEqual(joined);

  expect([...lines, ...left].filter((line) => SECRET.test(line))).toEqual([]);
  expect(printed).toContainEqual(expect.stringMatching(/client\/configs.*secretKey\W+\*\*\*/));
});

it("leaves the page's console alone after the class; a shell's logs follow the class's", async () => {
  const { page, logger } = await teach(/^404 for .*orvanasdk/);
  // A handle to the function itself, taken before the class, so that the page can compare
  // identities later.
  const own = await page.evaluateHandle(() => console.log);
  const isOwn = () => own.evaluate((log) => log === console.log);
  await enter(page, { name: 'ann', room: 'art', role: 'Teacher' });
  expect(await isOwn()).toBe(false);
  await page.evaluate(() => controller.getAppClassRoom().destroy());
  expect(await isOwn()).toBe(true);
  const farewell = '["toast.leave_rtc_channel"]';
  await expect.poll(() => keptLines(page), PATIENCE).toContain(farewell);

  // Plays the shell around the page: with these two globals, the uploads below bring an archive as
  // well.
  await page.evaluate(() => {
    globalThis.orvanaBridge = {};
    globalThis.doGzip = async () => new TextEncoder().encode('an archive');
  });
  const upload = (room: string) => logger.evaluate((log, room) => log.enableUpload(room, true, 1), room);
  // `abc-without.zip` splits into `abc` and `zip`, and the ending is kept. Names of other rooms
  // don't split and give nothing; the dot keeps `with` from matching `without`.
  const endings = (room: string) => storedLogs().flatMap((name) => name.split(`-${room}.`).slice(1));

  const [archive, text] = (await upload('without')).split('#');
  expect(endings('without')).toEqual(['zip', 'log']);
  expect([storedLog(archive!), storedLog(text!)]).toEqual([
    'an archive',
    expect.stringContaining('toast.leave_rtc_channel'),
  ]);
  expect(await keptLines(page)).not.toContain(farewell);

  // Until now this file was answered with 404, which the test allows. Now that it exists, a third
  // file has to follow.
  await page.route('**/orvanasdk.log', (route) => route.fulfill({ body: 'of the embedded browser' }));
  await upload('with');
  expect(endings('with')).toEqual(['zip', 'log', 'log']);
  expect(storedLog(storedLogs().at(-1)!)).toBe('of the embedded browser');
});
