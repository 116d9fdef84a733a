import { randomBytes } from 'node:crypto';
import { makeDeck, picture, text } from '../../local-services/files/testing/deck';
import { smallPng } from '../../local-services/files/testing/media';
import { publishDeck } from '../../local-services/files/testing/publish';
import { startServices, temporaryFolder } from '../../local-services/testing/services';
import { comeAgain, writeFilesPage } from '../../tests/files/files-page';
import { closeBrowser, openPerson } from '../../tests/support/browser';
import type { Row } from '../row';

const RUNS = 5;

const LINES = [
  { name: 'on this machine', latency: 0, downloadThroughput: -1 },
  { name: 'at 2 Mbit/s and 100 ms', latency: 100, downloadThroughput: 250_000 },
];

/** Weighs what a photograph does: a browser reads past the picture's end. */
const PHOTOGRAPH = Buffer.concat([smallPng({ width: 1600, height: 900 }), randomBytes(400_000)]);

const DECK = makeDeck(
  [[picture(2, [0, 0, 960, 540], 'photo.png'), text(3, [96, 48, 768, 96], 'Fractions')].join('')],
  {
    media: { 'photo.png': PHOTOGRAPH },
  },
);

/** In a new profile, at the second visit. */
async function measure(address: string, taskUuid: string, line: (typeof LINES)[number], isCached: boolean) {
  const person = await openPerson(address);
  const { page, context } = person;
  if (isCached) await page.evaluate((uuid) => files.download(uuid), taskUuid).then(() => comeAgain(page));
  const network = await context.newCDPSession(page);
  await network.send('Network.enable');
  await network.send('Network.emulateNetworkConditions', { ...line, offline: false, uploadThroughput: -1 });
  const ms = await page.evaluate((uuid) => showFirstSlide(uuid), taskUuid);
  await person.close();
  return ms;
}

export async function measureFirstPicture(): Promise<Row[]> {
  const { folder, remove } = temporaryFolder();
  await writeFilesPage(folder, 'bench/courseware/page.ts');
  const services = await startServices({ PAGE_DIR: folder });
  try {
    const { taskUuid } = await publishDeck(services, DECK);
    const rows: Row[] = [];
    for (const line of LINES)
      for (const isCached of [false, true]) {
        const times: number[] = [];
        while (times.length < RUNS) times.push(await measure(services.address, taskUuid, line, isCached));
        rows.push({
          name: `a deck's first picture ${line.name}, from the ${isCached ? 'cache' : 'network'}`,
          value: `${Math.round(times.sort((a, b) => a - b)[RUNS >> 1]!)} ms`,
          note: `median of ${RUNS}; a slide with a photograph of 400 kB`,
        });
      }
    return rows;
  } finally {
    await closeBrowser();
    await services.close();
    remove();
  }
}
