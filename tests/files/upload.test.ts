/*
 * Runs the real services in this process and uploads to them from a real browser page, through the
 * functions that in-page.ts offers there. `begin` fills `services` and `disk`, and `restart`
 * replaces both, so helpers read them at each call and never keep them. The tests share one data
 * folder, which outlives a restart; `openPage` empties the disk first, so that each list of files
 * starts from nothing. What is checked is the progress reported, the reason of a failure, and what
 * the disk lists afterwards.
 */
import { randomBytes } from 'node:crypto';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest';
import { CloudDisk, filesIn } from '../../local-services/files/testing/cloud-disk';
import { sampleDeck } from '../../local-services/files/testing/deck';
import { smallMp3, smallPng } from '../../local-services/files/testing/media';
import { start, type Running } from '../../local-services/main';
import { readSettings } from '../../local-services/settings';
import { Person } from '../../local-services/testing/person';
import { FREE_PORTS, temporaryFolder } from '../../local-services/testing/services';
import { Role, type CheckIn } from '../../src/wire/rest';
import { usePage, usePeople } from '../support/use';
import { comeAgain, writeFilesPage } from './files-page';

const site = usePage(writeFilesPage);
const people = usePeople();
const data = temporaryFolder();

/**
 * Slash, question mark, hash and percent sign all have a meaning in a URL, so a room name left
 * unescaped on the way would lead elsewhere.
 */
const ROOM = 'a/b?c#%4';
/**
 * Starts as a real sound, so that it is accepted, and is long enough to be caught halfway: at
 * 300,000 bytes a second it takes more than three seconds.
 */
const LONG_SOUND = Buffer.concat([smallMp3(), randomBytes(1_000_000)]);

let services: Running;
let disk: CloudDisk;

async function begin(ports: object = FREE_PORTS): Promise<void> {
  services = await start(
    readSettings({ ...FREE_PORTS, ...ports, ...site, DATA_DIR: data.folder }, ['--test']),
  );
  disk = new CloudDisk(new Person(services, 'tom', ROOM, Role.teacher));
  // After a restart, the first try may take a connection that was kept from before.
  await vi.waitFor(() => disk.person.checkIn(), { timeout: 15_000 });
  await disk.person.join();
}

/** Every connection breaks; port, files and settings stay. */
async function restart(): Promise<void> {
  // Read before the services close. The open page goes on calling the same address, so the new
  // services must take the same port.
  const { port, storageVendor } = services.host.settings;
  await services.close();
  await begin({ PORT: String(port), STORAGE_VENDOR: String(storageVendor) });
}

beforeAll(() => begin());
afterAll(async () => {
  await services.close();
  data.remove();
});

async function openPage(allow?: RegExp): Promise<Page> {
  // The tests run once for each vendor on the same folder, and files left from before would spoil
  // the exact lists they expect.
  await disk.remove(...(await disk.list()).map(({ resourceUuid }) => resourceUuid));
  const { page } = await people.open(services.address, { allow });
  await comeAgain(page);
  return page;
}

/** Bytes a second; -1 for no limit. */
async function slowDown(page: Page, uploadThroughput: number): Promise<void> {
  const line = await page.context().newCDPSession(page);
  await line.send('Network.enable');
  const conditions = { offline: false, latency: 0, downloadThroughput: -1, uploadThroughput };
  await line.send('Network.emulateNetworkConditions', conditions);
}

async function upload(page: Page, name: string, bytes: Uint8Array, cancelIn?: 'sending' | 'converting') {
  await page.setInputFiles('input', { name, mimeType: '', buffer: Buffer.from(bytes) });
  // After a restart `disk` holds another person, so the token is read anew for each upload.
  const { uuid: rtmUid, rtmToken } = disk.person;
  const config = {
    appId: services.host.settings.appId,
    sdkDomain: `${services.address}/cn`,
    rtmUid,
    rtmToken,
  };
  // The function runs in the page and sees nothing of this file. `evaluate` hands over a single
  // argument, hence the tuple that is spread there.
  return page.evaluate((args) => files.upload(...args), [config, ROOM, cancelIn] as const);
}

/**
 * Both are needed: a last report below 1, or a 1 that isn't marked as last, is no end.
 */
const isEnd = ({ isLastProgress, progress }: { isLastProgress?: boolean; progress: number }) =>
  isLastProgress && progress === 1;

/**
 * What lies here shows that an upload has begun to arrive; an empty list, that nothing of it was
 * left behind.
 */
const parts = () => filesIn(data.folder, ['storage/incoming']);

describe.each([1, 2] as const)('with storage vendor %i', (vendor) => {
  // Changes the settings of the running services. The outer `beforeAll` has run by then, so
  // `services` is filled.
  beforeAll(() => void (services.host.settings.storageVendor = vendor));

  it('uploads with true progress, converts a deck, and tells why a file is refused', async () => {
    const page = await openPage();
    const lines: string[] = [];
    page.on('console', (line) => lines.push(line.text()));

    const deck = await upload(page, 'deck.pptx', sampleDeck());
    expect(deck.record?.scenes).toHaveLength(3);
    // Holds only if there is exactly one end, if it is the very last report, and if it comes from
    // the conversion and not from the sending before it.
    expect(deck.reports.filter(isEnd)).toEqual([{ ...deck.reports.at(-1), isTransFile: true }]);
    expect(Math.max(...deck.reports.map(({ progress }) => progress))).toBe(1);
    const { boardToken } = ((await disk.person.checkIn()).data as unknown as CheckIn).board;
    const again = await page.evaluate((args) => files.convert(...args), [
      boardToken,
      deck.record!.url,
    ] as const);
    expect(again.scenes).toEqual(deck.record?.scenes);

    const wrong = await upload(page, 'cat.mp3', smallPng());
    expect(wrong.failure).toBe('This is not a .mp3 file, although its name says so');
    // The first 900 bytes alone still begin like a deck, so the fault shows only when the file is
    // opened.
    const broken = await upload(page, 'broken.pptx', sampleDeck().subarray(0, 900));
    expect(broken.failure).toMatch(/damaged/);
    expect([...wrong.reports, ...broken.reports].filter(isEnd)).toEqual([]);

    // A little over 1,000,000 bytes at this rate take about two thirds of a second, which leaves
    // time for reports between 0 and 1.
    await slowDown(page, 1_500_000);
    const sound = await upload(page, 'tone.mp3', LONG_SOUND);
    const shares = sound.reports.map(({ progress }) => progress);
    // `toSorted` makes a copy, so this compares the order as reported with the rising one:
    // progress may stand still but not fall.
    expect(shares).toEqual(shares.toSorted((a, b) => a - b));
    expect(shares.some((share) => share > 0 && share < 0.99)).toBe(true);
    expect(sound.reports.filter(isEnd)).toEqual([sound.reports.at(-1)]);
    expect(LONG_SOUND.equals(Buffer.from(await (await fetch(sound.record!.url)).arrayBuffer()))).toBe(true);

    // The two refused files must not appear, and the order is that of the uploads.
    expect(await disk.list()).toMatchObject([deck.record, sound.record]);
    // Every token begins so.
    expect(lines.filter((line) => line.includes('eyJ'))).toEqual([]);
  });

  it('stops at a cancel or a cut line, lists nothing, and takes the file at the next try', async () => {
    const page = await openPage(/net::ERR_|40[34] for .*\/storage\//);
    await slowDown(page, 300_000);
    expect((await upload(page, 'tone.mp3', LONG_SOUND, 'sending')).failure).toBe('cancelled');
    await expect.poll(parts).toEqual([]);
    expect((await upload(page, 'deck.pptx', sampleDeck(), 'converting')).failure).toBe('cancelled');

    // Not awaited yet: the restart has to fall into the middle of it. A failure can't go unhandled
    // meanwhile, since the page turns it into a result.
    const cut = upload(page, 'tone.mp3', LONG_SOUND);
    await expect.poll(parts).not.toEqual([]);
    await restart();
    // Or the browser has sent it once more, to a service that no longer knows the permission.
    expect((await cut).failure).toMatch(/connection was lost|permission to upload/);
    expect(await disk.list()).toEqual([]);

    expect((await upload(page, 'tone.mp3', smallMp3())).record).toMatchObject({ resourceName: 'tone' });
  });
});

it('tells of a restart during the conversion, and of a vendor that it does not know', async () => {
  const page = await openPage(/net::ERR_/);
  // The converter's process takes far longer to start than the services to close.
  const { conversions } = services;
  const convert = conversions.start;
  const started = new Promise<void>((resolve) => {
    // Resolves first and then passes the request on in the same step, so whoever awaits `started`
    // goes on only after the conversion has been asked for.
    conversions.start = (request) => (resolve(), convert(request));
  });
  const interrupted = upload(page, 'deck.pptx', sampleDeck());
  await started;
  // One turn of the event loop, for what the start has left to do before the services close.
  await new Promise(setImmediate);
  await restart();
  expect((await interrupted).failure).toMatch(/stopped during the conversion/);
  expect(await disk.list()).toEqual([]);
  expect((await upload(page, 'deck.pptx', sampleDeck())).record?.scenes).toHaveLength(3);

  // This vendor stays set for the rest of the file; the test below uploads nothing.
  Object.assign(services.host.settings, { storageVendor: 3 });
  expect((await upload(page, 'cat.png', smallPng())).failure).toMatch(/unknown storage vendor/);
});

it('sizes a picture for the window, and refuses what is none', async () => {
  const { page } = await people.open(services.address);
  const infoOf = (bytes: Buffer) => page.evaluate((all) => files.imageInfo(all), [...bytes]);
  // The width shrinks from 2000 to 960, a factor of 0.48, and the height follows: 100 * 0.48 = 48.
  // The coordinates are the 3 and 4 that `imageInfo` passes in.
  expect(await infoOf(smallPng({ width: 2000, height: 100 }))).toEqual({
    width: 960,
    height: 48,
    coordinateX: 3,
    coordinateY: 4,
  });
  await expect(infoOf(Buffer.from('words'))).rejects.toThrow(/decode/);
});
