/*
 * Walks one browser page from the home page through the device test into a class, then to the host
 * page, and weighs the scripts that came at each stage. One watcher listens all the way: asking it
 * waits for quiet, hands over what has gathered and empties it, so a script counts for the stage
 * in which it came. The sizes are those of the built files in dist/web, gzipped here one by one.
 */
import { existsSync, readFileSync } from 'node:fs';
import { setTimeout as sleep } from 'node:timers/promises';
import { gzipSync } from 'node:zlib';
import type { Page } from 'playwright-core';
import { approach } from '../tests/class/entering';
import { closeBrowser, openPerson } from '../tests/support/browser';
import { startServices } from '../tests/support/services';
import type { Row } from './row';

/** How much script comes until each screen stands, as it travels. */

/** Ms without a new script after which a screen has all of its own. */
const QUIET_MS = 2000;

const kilobytes = (files: string[]): string => {
  const sizes = files.map((file) => gzipSync(readFileSync(file)).length);
  return `${Math.round(sizes.reduce((sum, size) => sum + size, 0) / 1000)} kB`;
};

/** Which scripts of the page have come since the last question. */
function watchScripts(page: Page): () => Promise<string[]> {
  const files = new Set<string>();
  page.on('response', (response) => {
    const file = `dist/web${new URL(response.url()).pathname}`;
    // Scripts without a file of that path in the build don't count, and the Set keeps one that
    // comes twice in a stage from counting twice.
    if (response.request().resourceType() === 'script' && existsSync(file)) files.add(file);
  });
  return async () => {
    // Playwright's "networkidle" comes once for each document, and these screens share one.
    let count;
    // A new script that comes during the wait starts another one, so an answer takes at least 2 s.
    do {
      count = files.size;
      await sleep(QUIET_MS);
    } while (files.size > count);
    const loaded = [...files];
    files.clear();
    return loaded;
  };
}

async function measure(origin: string): Promise<Row[]> {
  // An empty page first: the watcher has to listen before the home page asks for its scripts.
  const { page } = await openPerson('about:blank');
  const loaded = watchScripts(page);
  await page.goto(origin);
  const home = await loaded();
  await approach(page, { room: 'math', name: 'amy', role: 'Teacher' });
  await page.getByText('Device Setting').waitFor();
  const classroom = await loaded();
  await page.getByRole('button', { name: 'Finish' }).click();
  await page.locator('#pennet').waitFor();
  const rest = await loaded();
  await page.goto(`${origin}/record.html`);
  const recorder = await loaded();
  return [
    { name: 'home page', value: kilobytes(home), note: 'scripts, gzipped; 300 kB at most' },
    {
      name: 'classroom and whiteboard, when they are launched',
      value: kilobytes(classroom),
      note: "the device test doesn't wait for the whiteboard",
    },
    { name: 'the rest, when the class is entered', value: kilobytes(rest) },
    { name: 'host page before a launch', value: kilobytes(recorder) },
  ];
}

export default async function sizes(): Promise<Row[]> {
  const services = await startServices();
  try {
    return await measure(services.origin);
  } finally {
    await closeBrowser();
    await services.close();
  }
}
