/*
 * Tests how decks are downloaded, unpacked into the browser's cache and served from there when the
 * CDN is gone. A real deck is published once, and every request for it passes a listener in front
 * of the CDN, which counts packages and lets a test put `fault` in the CDN's place. Pages are
 * driven through their global `files`, and `ask` then shows what a plain fetch gets. The same
 * checks run with and without the service worker, in Firefox if it is there, and on the site of a
 * host that embeds the page.
 */
import { randomBytes } from 'node:crypto';
import { readFileSync } from 'node:fs';
import type { RequestListener } from 'node:http';
import { unzipSync, zipSync } from 'fflate';
import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest';
import { film, makeDeck, picture, text } from '../../local-services/files/testing/deck';
import { smallMp4, smallPng } from '../../local-services/files/testing/media';
import { publishDeck } from '../../local-services/files/testing/publish';
import { CORS } from '../../local-services/http';
import { listen, type Listener } from '../../local-services/listen';
import type { Running } from '../../local-services/main';
import { startServices } from '../../local-services/testing/services';
import { firefoxPath } from '../../tools/firefox.js';
import { launchFirefox } from '../support/firefox';
import { usePage, usePeople } from '../support/use';
import { bringWorker, comeAgain, filesPage, writeFilesPage } from './files-page';

const site = usePage(writeFilesPage);
const people = usePeople();

const FILM = smallMp4();

let services: Running;
/** Stands before the real CDN, and does in its place what `fault` says. */
let cdn: Listener;
/**
 * Holds for all requests to the CDN, not just packages, until a test changes it or `beforeEach`
 * clears it.
 */
let fault: RequestListener | undefined;
let packagesAsked = 0;
let deck: { uuid: string; zip: Uint8Array; sizes: Record<string, number>; film: string; picture: string };

/**
 * A function, because the port isn't known before `beforeAll` has run.
 */
const folder = () => `http://localhost:${cdn.port}/dynamicConvert/`;

/**
 * Gives no reply at all, so a fetch rejects as it does without a network, instead of resolving
 * with a status.
 */
const stopped: RequestListener = (request) => request.socket.destroy();

/** Announces all of the bytes, and sends `length` of them. */
const sending =
  (
    bytes: Uint8Array,
    length = bytes.length,
    then: 'end' | 'destroy' | 'flushHeaders' = 'end',
  ): RequestListener =>
  (_request, response) =>
    response
      .writeHead(200, { ...CORS, 'Content-Length': bytes.length })
      .write(bytes.subarray(0, length), () => response[then]());

beforeAll(async () => {
  services = await startServices(site);
  cdn = await listen({ tls: null }, 0, (request, response) => {
    if (request.url?.endsWith('.zip')) packagesAsked++;
    (fault ?? services.conversions.cdn)(request, response);
  });
  // From here on the settings name the port of the listener in front, so that pages ask it and not
  // the CDN behind it.
  services.host.settings.cdnPort = cdn.port;

  const box: [number, number, number, number] = [0, 0, 320, 180];
  const slides = [text(2, box, 'One'), picture(2, box, 'cat.png'), film(2, box, 'film.mp4', 'cat.png')];
  const media = { 'cat.png': smallPng(), 'film.mp4': FILM };
  const { taskUuid: uuid } = await publishDeck(services, makeDeck(slides, { media }));
  // Goes through the listener and is counted too, which is why `packagesAsked` is set back before
  // each test.
  const zip = new Uint8Array(await (await fetch(`${folder()}${uuid}.zip`)).arrayBuffer());
  // Maps the full address of each file in the package to its unpacked size, which is what the page
  // must get later.
  const sizes = Object.entries(unzipSync(zip)).map(
    ([name, { length }]) => [folder() + name, length] as const,
  );
  const ending = (ext: string) => sizes.find(([url]) => url.endsWith(ext))![0];
  deck = { uuid, zip, sizes: Object.fromEntries(sizes), film: ending('.mp4'), picture: ending('.png') };
});
beforeEach(() => {
  fault = undefined;
  packagesAsked = 0;
});
afterAll(() => Promise.all([services.close(), cdn.close()]));

const open = async (address = services.address) =>
  (await people.open(address, { allow: /dynamicConvert|publicFiles|^404 for .*\/serviceWorker$/ })).page;

/**
 * Gives what the page heard: numbers up to 100, with the text of an error at the end if it failed,
 * or nothing at all if the deck was stored before.
 */
const download = (page: Page, uuid = deck.uuid, cancelAt?: number) =>
  page.evaluate((args) => files.download(...args), [uuid, cancelAt] as const);

const has = (page: Page, uuid = deck.uuid) => page.evaluate((id) => files.cache.hasTaskUUID(id), uuid);

/**
 * Looks through every cache of the origin, whatever its name. What lies under publicFiles belongs
 * to no single task and is left out.
 */
const stored = (page: Page) =>
  page.evaluate(async () => {
    const all = await Promise.all(
      (await caches.keys()).map(async (name) => (await caches.open(name)).keys()),
    );
    return all.flat().flatMap(({ url }) => (url.includes('/publicFiles/') ? [] : url));
  });

const ask = (page: Page, url: string, range?: string) =>
  page.evaluate(
    async ([url, range]) => {
      const reply = await fetch(url, { headers: range ? { range } : {} });
      return {
        status: reply.status,
        size: (await reply.blob()).size,
        range: reply.headers.get('content-range'),
      };
    },
    [url, range] as const,
  );

/**
 * Leaves the CDN stopped, so anything that still has to be downloaded must come before this call.
 * The address is part of both objects so that a failure names its file.
 */
async function expectDeckOffline(page: Page): Promise<void> {
  fault = stopped;
  for (const [url, size] of Object.entries(deck.sizes))
    expect({ url, ...(await ask(page, url)) }).toMatchObject({ url, status: 200, size });
  // Isn't among the deck's own files, but has to be there without the CDN as well.
  const presets = `http://localhost:${cdn.port}/publicFiles/xml/PresetShapeDefinitions.xml`;
  // The browser's own cache would have them for a day.
  await (await page.context().newCDPSession(page)).send('Network.clearBrowserCache');
  expect((await ask(page, presets)).status).toBe(200);
}

/** Plays a moment from second 7 on. */
const playLate = (page: Page) =>
  page.evaluate(async (src) => {
    // Muted, as browsers may refuse to start sound that no user asked for.
    const player = Object.assign(document.createElement('video'), { src, muted: true });
    await player.play();
    player.currentTime = 7;
    await new Promise((resolve, reject) => {
      // The seek alone can report second 7. A time past 7.1 shows that the film really plays on
      // from there.
      player.ontimeupdate = () => player.currentTime > 7.1 && resolve(null);
      player.onerror = () => reject(new Error(player.error?.message));
    });
    return player.videoWidth;
  }, deck.film);

describe.each([
  ['the worker', comeAgain],
  ['the page, before the worker is there', async () => {}],
])('unpacked by %s', (_who, arrive) => {
  it('has every file of a deck without the CDN, and a film plays and seeks', async () => {
    const page = await open();
    await arrive(page);
    // Both calls start before the package is there and have to share one request. The third,
    // below, finds the deck stored and hears nothing.
    const [heard, second] = await page.evaluate(
      (id) => Promise.all([files.download(id), files.download(id)]),
      deck.uuid,
    );
    expect([heard.at(0), heard.at(-1), second.at(-1)]).toEqual([0, 100, 100]);
    expect(await download(page)).toEqual([]);
    expect(packagesAsked).toBe(1);

    await bringWorker(page);
    expect(await has(page)).toBe(true);
    await expectDeckOffline(page);
    expect(await playLate(page)).toBe(160);
    const end = FILM.length;
    // Both ends of a range count, so 100-199 is 100 bytes. An end beyond the file is cut, which
    // leaves 5 bytes of the 505 asked for, while a start at the very end has nothing to give and
    // is a 416.
    for (const [range, answer] of [
      ['bytes=100-199', { status: 206, size: 100, range: `bytes 100-199/${end}` }],
      ['bytes=-10', { status: 206, size: 10 }],
      [`bytes=${end - 5}-${end + 500}`, { status: 206, size: 5 }],
      [`bytes=${end}-`, { status: 416, size: 0 }],
    ] as const)
      expect(await ask(page, deck.film, range)).toMatchObject(answer);
  });

  it('fetches a package again that was cut, cancelled or missing', async () => {
    const page = await open();
    await arrive(page);
    const half = deck.zip.length >> 1;
    // The first breaks the connection halfway. The second announces just the half it sends, so the
    // transfer looks complete and only the unpacking can tell. The third sends half and then stays
    // open, until the page cancels at progress 1.
    for (const [staged, cancelAt] of [
      [sending(deck.zip, half, 'destroy')],
      [sending(deck.zip.subarray(0, half))],
      [sending(deck.zip, half, 'flushHeaders'), 1],
    ] as const) {
      fault = staged;
      const heard = await download(page, deck.uuid, cancelAt);
      expect(heard.at(-1)).toMatch(/Error/);
      // A failed download may neither report 100 nor count as stored, or the deck would never be
      // fetched again.
      expect(heard).not.toContain(100);
      expect(await has(page)).toBe(false);
    }
    fault = undefined;
    expect((await download(page, 'unknown')).at(-1)).toMatch(
      /"unknown" failed with status 404|Failed to fetch/,
    );
    expect((await download(page)).at(-1)).toBe(100);
    expect(await has(page)).toBe(true);
  });

  it('keeps a package inside its own folder, and does not call it whole when a file is spoilt', async () => {
    const page = await open();
    await arrive(page);
    const bytes = new Uint8Array(randomBytes(100));
    // Ways out of the folder 't': climbing, another folder, and a tab, which URL parsers drop, so
    // that '\t..' turns into '..'. The last name is one that the store itself uses.
    const names = ['t/../other/a', 'other/b', 't/\t../other/c', '../../page', 'index.html', 't/.complete'];
    const entries = [...names, 't/%2e%2e/d', 't/what?#1.png'].map((name) => [name, bytes] as const);
    const zip = zipSync({ 't/first': new Uint8Array(1000), ...Object.fromEntries(entries) });

    // A zip's local header takes 30 bytes and the name 't/first' 7, so the first file's data
    // starts at byte 37. `slice` copies, which keeps the good package for the second half of the
    // test.
    fault = sending(zip.slice().fill(0xff, 37, 45));
    expect((await download(page, 't')).at(-1)).toMatch(/can't be stored/);
    expect(await has(page, 't')).toBe(false);

    fault = sending(zip);
    await download(page, 't');
    // The percent sign is escaped once more, so '%2e%2e' stays a plain name and can't be read as
    // '..'. Unescaped, '?' and '#' would start a query and a fragment.
    expect((await stored(page)).map((url) => url.replace(folder(), '')).sort()).toEqual([
      't/%252e%252e/d',
      't/.complete',
      't/first',
      't/what%3F%231.png',
    ]);
  });
});

it('keeps single files as they are asked for, and frees all of a task, and no other, when it is deleted', async () => {
  const page = await open();
  await comeAgain(page);
  await page.evaluate((src) => Object.assign(new Image(), { src }).decode(), deck.picture);
  // The type tells a reply that came from the network from one that a script has put together.
  const sender = () => page.evaluate(async (url) => (await fetch(url)).type, deck.film);
  const fromNetwork = await sender();
  await expect.poll(async () => (await stored(page)).sort()).toEqual([deck.film, deck.picture].sort());
  expect(await has(page)).toBe(false);

  await download(page);
  // Or a film that is playing breaks off when its package arrives.
  expect(await sender()).toBe(fromNetwork);
  // Begins with the deck's whole id, so deleting by prefix would take this task along.
  const longer = `${deck.uuid}0`;
  fault = sending(zipSync({ [`${longer}/info.json`]: new Uint8Array(1024) }));
  await download(page, longer);
  const megabytes = () => page.evaluate(() => files.cache.calculateCache());
  // In units of 2 ** 20 bytes. The extra 1024 are the longer task's only file, which is why 1 /
  // 1024 remains after the deck is deleted.
  const whole = (Object.values(deck.sizes).reduce((sum, size) => sum + size) + 1024) / 2 ** 20;

  // None of these is the id of a task, but the pattern and the first eight characters would hit
  // the deck if ids were matched loosely.
  for (const id of ['', '.*', deck.uuid.slice(0, 8)]) {
    expect(await has(page, id)).toBe(false);
    await page.evaluate((id) => files.cache.deleteTaskUUID(id), id);
  }
  expect(await megabytes()).toBe(whole);

  await page.evaluate((id) => files.cache.deleteTaskUUID(id), deck.uuid);
  expect((await stored(page)).filter((url) => !url.includes(longer))).toEqual([]);
  expect([await has(page), await has(page, longer), await megabytes()]).toEqual([false, true, 1 / 1024]);
  await page.evaluate(() => files.cache.clearAllCache());
  expect(await stored(page)).toEqual([]);
});

describe.skipIf(!firefoxPath())('in Firefox', () => {
  /** Ms. It starts with a new profile, and the machine may be busy with other tests. */
  const PATIENCE = 120_000;
  let browser: Browser;
  beforeAll(async () => void (browser = await launchFirefox()), PATIENCE);
  afterAll(() => browser.close());

  // Replaces the page's way of sending to its worker, and resolves at the first message. Has to be
  // in place before the download starts.
  const workerIsWoken = (page: Page) =>
    page.evaluate(
      () =>
        new Promise<void>((resolve) => (navigator.serviceWorker.controller!.postMessage = () => resolve())),
    );

  it(
    'keeps the worker awake during a slow download, and stores a large package without an error',
    async () => {
      const { page } = await people.open(services.address, { browser });
      await comeAgain(page);
      // More than the browser takes from the worker in one go.
      const size = 4_000_000;
      // Level 0 stores without compressing. Otherwise four million zeros would shrink to a tiny
      // package.
      const zip = zipSync({ 'large/a.png': new Uint8Array(size) }, { level: 0 });
      const woken = workerIsWoken(page);
      fault = (request, response) => {
        // The package is held back until the page has sent its worker a message, so without one
        // the test runs into its timeout.
        if (request.url?.endsWith('.zip')) void woken.then(() => sending(zip)(request, response));
        else services.conversions.cdn(request, response);
      };
      expect((await download(page, 'large')).at(-1)).toBe(100);

      fault = stopped;
      expect(await ask(page, `${folder()}large/a.png`)).toMatchObject({ status: 200, size });
    },
    PATIENCE,
  );
});

describe("on a host's site", () => {
  let host: Listener;
  let scripts: Record<string, string>;

  beforeAll(async () => {
    // `scripts` is read at each request, so a test has to fill it before it opens the page and may
    // add to it later.
    host = await listen({ tls: null }, 0, ({ url = '' }, response) => {
      if (url === '/school/')
        response.setHeader('Content-Type', 'text/html').end(filesPage(services.address));
      else if (url in scripts) response.setHeader('Content-Type', 'text/javascript').end(scripts[url]);
      else response.writeHead(404).end();
    });
  });
  afterAll(() => host.close());

  const openSchool = () => open(`http://localhost:${host.port}/school/`);

  it('works with the line that the documentation gives, and leaves other requests alone', async () => {
    // Takes the line from the documentation itself, so the test fails if what is printed there
    // stops working. Just the address is replaced.
    const [line] = /^importScripts\(.*$/m.exec(readFileSync('docs/embedding.md', 'utf8'))!;
    scripts = {
      '/school/serviceWorker': line.replaceAll('http://localhost:8300', services.address),
      '/own.js': '',
    };
    const page = await openSchool();
    await comeAgain(page);
    const answered: string[] = [];
    page.on('response', (response) => response.fromServiceWorker() && answered.push(response.url()));
    for (const url of ['/own.js', `${services.address}/settings.js`]) await ask(page, url);
    await download(page);
    // Both other files were fetched through the same page, but only replies from the CDN's port
    // may come from the worker.
    expect(new Set(answered.map((url) => new URL(url).port))).toEqual(new Set([String(cdn.port)]));
    await expectDeckOffline(page);
  });

  it.each(['/school/own.js', '/own.js'])(
    "runs without the worker, and never takes the place of the host's %s",
    async (own) => {
      scripts = { [own]: '' };
      const page = await openSchool();
      const errors: string[] = [];
      // Messages of the browser itself, such as the one about the missing worker script, have no
      // arguments and aren't counted.
      page.on('console', (line) => line.type() === 'error' && line.args().length && errors.push(line.text()));
      await page.evaluate(() => files.registerServiceWorker());
      expect((await download(page)).at(-1)).toBe(100);
      expect(errors).toEqual([]);

      // Now the registration could succeed, so only the host's worker, registered first, stands in
      // its way.
      scripts['/school/serviceWorker'] = '';
      const worker = await page.evaluate(async (script) => {
        await navigator.serviceWorker.register(script);
        await navigator.serviceWorker.ready;
        await files.registerServiceWorker();
        // A worker that took over would first show up as installing or waiting, so those are
        // looked at before the active one.
        const { installing, waiting, active } = (await navigator.serviceWorker.getRegistration())!;
        return (installing ?? waiting ?? active)?.scriptURL;
      }, own);
      expect(worker).toMatch(/own\.js$/);
    },
  );
});
