/*
 * Checks what a teacher is told when an upload goes wrong, and that the way forward works
 * afterwards. The three tests cover files that are refused for their content, a connection cut
 * during the upload, and services that die during a conversion. They share one services process of
 * their own, started here with a small upload limit, and each takes its own room. The last test
 * kills and restarts that process, so the tests can't run side by side.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { makeDeck, text } from '../../local-services/files/testing/deck';
import { smallMp3, smallMp4, smallPng } from '../../local-services/files/testing/media';
import { enter } from '../class/entering';
import { spawnServices, type ServicesProcess } from '../support/services';
import { usePeople } from '../support/use';
import { choose, closeDisk, diskOf, listed, openDisk, upload } from './disk';

const people = usePeople();

let services: ServicesProcess;
beforeAll(async () => {
  services = await spawnServices({ MAX_UPLOAD_MB: '1' });
});
afterAll(() => services.close());

const DECK = makeDeck([text(2, [96, 48, 768, 96], 'Halves')]);

/**
 * Waits for the teacher's own picture first, so the disk is opened in a class that is fully up. It
 * serves again after a reload.
 */
async function goToDisk(page: Page): Promise<void> {
  await page.getByRole('group', { name: 'tom' }).locator('video').waitFor();
  await openDisk(page, 'Personal');
}

async function teacherAtDisk(room: string, allow?: RegExp): Promise<Page> {
  const { page } = await people.open(services.origin, { allow });
  await enter(page, { name: 'tom', role: 'Teacher', room });
  await goToDisk(page);
  return page;
}

const failureOf = (page: Page) => page.getByRole('dialog', { name: 'Upload failed' });
const reasonOf = (page: Page) => failureOf(page).getByRole('alert').textContent();

/**
 * The first entry is 2 ** 20 + 1 = 1,048,577 bytes, one more than the limit of 1 MB set above. The
 * two halves begin as real files do and break off, so their type is right and their content isn't.
 */
const UNFIT: [name: string, bytes: Uint8Array, reason: string][] = [
  ['Large.mp4', new Uint8Array(2 ** 20 + 1), 'The file is too large: the limit is 1 MB.'],
  ['Empty.pdf', new Uint8Array(), 'The file is empty.'],
  ['Song.png', smallMp3(), 'This is not a .png file, although its name says so.'],
  ['Half.mp4', smallMp4().subarray(0, 9000), 'The file is damaged. Save it again and upload the new copy.'],
  [
    'Half.pptx',
    DECK.subarray(0, DECK.length / 2),
    'The file is damaged. Save it again and upload the new copy.',
  ],
];

it('says why a file is unfit, lists nothing of it, and takes its bytes under the right name', async () => {
  const tom = await teacherAtDisk('unfit');
  for (const [name, bytes, reason] of UNFIT) {
    await choose(tom, name, bytes);
    // The name is compared along with the reason only so that a failure shows which file it was.
    expect([name, await reasonOf(tom)]).toEqual([name, reason]);
    // The same bytes would be refused again, so no retry is offered.
    expect(await failureOf(tom).getByRole('button', { name: 'Try again' }).count()).toBe(0);
    await failureOf(tom).getByRole('button', { name: 'Close' }).click();
    await failureOf(tom).waitFor({ state: 'detached' });
  }
  await openDisk(tom, 'Download');
  expect(await listed(tom)).toEqual([]);
  await openDisk(tom, 'Personal');
  expect(await listed(tom)).toEqual([]);
  // The bytes refused as Song.png pass under the ending that fits them.
  await upload(tom, 'Song.mp3', smallMp3());
});

it('tells of a cut line also when the disk was closed, and sends the same file again', async () => {
  const tom = await teacherAtDisk('cut', /\/storage\//);
  // Each upload request is parked here with the means to cut it, so the test decides when the line
  // breaks.
  const held: (() => Promise<void>)[] = [];
  await tom.route('**/storage/*', (route) => void held.push(() => route.abort('connectionreset')));

  await choose(tom, 'Given up.png', smallPng());
  // Deleting before the request is under way would test nothing, and the count also fixes the
  // order: the next upload is held[1].
  await expect.poll(() => held.length).toBe(1);
  await tom.getByRole('dialog', { name: 'Upload' }).getByRole('button', { name: 'Delete' }).click();

  await choose(tom, 'Line.png', smallPng());
  await expect.poll(() => held.length).toBe(2);
  await closeDisk(tom);
  // Cut only after the disk is closed, so the message has to appear outside the dialog.
  await held[1]!();
  await tom.getByText('Upload failed. The connection was lost.').waitFor();

  // Without this the retry would be parked like the two before it.
  await tom.unrouteAll({ behavior: 'ignoreErrors' });
  await openDisk(tom, 'Personal');
  expect(await listed(tom)).toEqual([]);
  await failureOf(tom).getByRole('button', { name: 'Try again' }).click();
  // The retry needs no new choice of file: the page still has the one that failed.
  await expect.poll(() => listed(tom)).toEqual(['Line']);
});

/** Ms. The services start once more, and the teacher enters twice. */
const RESTART_TIMEOUT = 120_000;

it(
  'tells of a restart during the conversion, and converts the same file after a reload',
  async () => {
    const tom = await teacherAtDisk('restart', /ERR_|^4\d\d /);
    // Two hundred slides keep the conversion busy long enough to be interrupted.
    const long = makeDeck(Array.from({ length: 200 }, () => text(2, [0, 0, 96, 96], 'a')));
    const converting = tom.waitForRequest('**/v5/conversions/*');
    await choose(tom, 'Long.pptx', long);
    // The first request about the conversion shows that the upload is over and the conversion has
    // begun, which is the moment to kill the services.
    await converting;
    await services.kill();
    await diskOf(tom).getByText('Converting').waitFor();
    await services.restart();
    // The class is gone with the conversion, and that is what the teacher is told.
    await tom.getByText('Class Interrupted').waitFor();

    await tom.reload();
    await tom.getByRole('button', { name: 'Finish' }).click();
    await goToDisk(tom);
    // Nothing is left of the interrupted file, so the upload below starts from an empty list.
    expect(await listed(tom)).toEqual([]);
    await upload(tom, 'Long.pptx', long);
  },
  RESTART_TIMEOUT,
);
