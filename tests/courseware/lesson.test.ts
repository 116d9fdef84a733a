/*
 * Plays whole lessons with several browsers in one room and checks that the guests see and hear
 * what the teacher does. The teacher uploads and opens files through the disk helpers, and the
 * guests' boards are then read by text, by the colour in the middle, or by the clock of their
 * player. One test covers pages and ink, one covers film and sound, and one covers files that the
 * host page brings along. Within a test the order matters, since later steps return to tabs, pages
 * and ink left by earlier ones. Guests follow with a delay, so most checks poll.
 */
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { clickStep, makeDeck, text } from '../../local-services/files/testing/deck';
import { longMp3, longMp4, smallPng } from '../../local-services/files/testing/media';
import { makePdf } from '../../local-services/files/testing/pdf';
import { enter, type Entry } from '../class/entering';
import { barriers } from '../support/accessibility';
import { usePeople, useServices } from '../support/use';
import {
  closeDisk,
  closeTab,
  drag,
  listed,
  middleColour,
  middleRow,
  onBoard,
  openDisk,
  openFile,
  roomAroundSlide,
  tabOf,
  upload,
} from './disk';

const services = useServices();
const people = usePeople();

/** Ms. Four people, one after the other's turn, on a machine that may be busy. */
const LESSON_TIMEOUT = 180_000;

/** Seconds by which a guest may be off. */
const IN_STEP = 1.5;

const INK = 'FC3A3F';

/**
 * The second text of the first slide appears on a click, so going forward once shows "One of two"
 * and going forward twice reaches "Quarters".
 */
const DECK = makeDeck([
  {
    shapes: [text(2, [96, 48, 768, 96], 'Halves'), text(3, [96, 400, 768, 96], 'One of two')],
    steps: [clickStep(3)],
  },
  text(2, [96, 48, 768, 96], 'Quarters'),
]);

/**
 * What is passed as the last argument runs in the opened page before the person enters, so it can
 * prepare the browser for the class.
 */
async function join(
  name: string,
  role: Entry['role'],
  room: string,
  before?: (page: Page) => Promise<unknown>,
) {
  const { page } = await people.open(services().origin);
  await before?.(page);
  await enter(page, { name, role, room });
  await page.locator('#pennet').waitFor();
  return page;
}

const all = (pages: Page[], step: (page: Page) => Promise<unknown>) => Promise.all(pages.map(step));
const allRead = (pages: Page[], words: string) => all(pages, (page) => onBoard(page, words).waitFor());
const allSee = (pages: Page[], colour: string) =>
  all(pages, (page) => expect.poll(() => middleColour(page)).toBe(colour));
const forward = (page: Page) => page.locator('.board-zoom .icon-forward').click();
/**
 * Counts the pixels of exactly this colour in the middle row, which for a plain picture is its
 * width on the screen. Blended pixels at its edges don't count.
 */
const widthOf = async (page: Page, colour: string) =>
  (await middleRow(page)).filter((pixel) => pixel === colour).length;
/**
 * Counts the entries of the page's cache whose address ends in the completion mark, so a package
 * without that mark isn't counted.
 */
const packagesOf = (page: Page) =>
  page.evaluate(async () => {
    const keys = await (await caches.open('pennet')).keys();
    return keys.filter(({ url }) => url.endsWith('/.complete')).length;
  });

it(
  'shows the class a deck, a PDF and a picture, in tabs that remember their page and their ink',
  async () => {
    const [tom, amy, bob] = await Promise.all([
      join('tom', 'Teacher', 'pages'),
      join('amy', 'Student', 'pages'),
      join('bob', 'Student', 'pages'),
    ]);
    await openDisk(tom, 'Personal');
    // It stands for a second only, so the page itself looks out for it.
    const success = tom.waitForFunction(
      () => document.querySelector('.cloud-overlay')?.textContent === 'Upload Success',
    );
    // The watch has to be running before the upload, because the notice may be gone by the time
    // the file is listed.
    await Promise.all([success, upload(tom, 'Fractions.final.PPTX', DECK)]);
    await upload(tom, 'Sheet.pdf', makePdf([{ colour: '0000FF' }, { colour: 'FFFF00' }]));
    await upload(tom, 'Line.png', smallPng({ width: 1500, height: 2000, color: [0, 160, 80] }));
    await tom.getByText('Upload Success').waitFor({ state: 'detached' });
    expect(await barriers(tom)).toEqual([]);

    await openFile(tom, 'Line');
    await allSee([tom, amy, bob], '00A050');
    // The board is lower than the window.
    const { height } = (await tom.locator('#pennet').boundingBox())!;
    // The picture keeps its 1500 to 2000 and fills the height: a board 600 high shows it 450 wide.
    // The precision of -1 allows a difference of less than 5 pixels.
    await expect.poll(() => widthOf(tom, '00A050')).toBeCloseTo((height * 1500) / 2000, -1);
    // Kept to compare with after other tabs have been open.
    const width = await widthOf(tom, '00A050');

    await openFile(tom, 'Fractions');
    await allRead([tom, amy, bob], 'Halves');
    // One narrower window, so the fit of the slide is tested in two shapes. Zero or more means
    // that nothing covers it, and less than 12 that it isn't needlessly small.
    await bob.setViewportSize({ width: 900, height: 720 });
    await all([tom, amy, bob], (page) =>
      expect.poll(() => roomAroundSlide(page)).toSatisfy((room) => room >= 0 && room < 12),
    );
    expect(await onBoard(amy, 'One of two').isVisible()).toBe(false);
    await forward(tom);
    await allRead([tom, amy, bob], 'One of two');
    await forward(tom);
    await allRead([tom], 'Quarters');
    await tom.getByRole('button', { name: 'Pencil' }).click();
    // Two strokes, one pixel above and one below the middle, so that the row which is read, and
    // its centre, lie in the ink.
    for (const y of [-1, 1]) await drag(tom, [-80, y], [80, y]);
    await allSee([tom, amy], INK);

    await openFile(tom, 'Sheet');
    await allSee([tom, amy, bob], '0000FF');
    await forward(tom);
    // She joins when the second page is already showing, so she has to be given the present state
    // and not just the changes that follow.
    const eve = await join('eve', 'Student', 'pages');
    const everybody = [tom, amy, bob, eve];
    await allSee(everybody, 'FFFF00');

    // The deck comes back on its second slide, where it was left.
    await tabOf(tom, 'Fractions').click();
    await allRead(everybody, 'Quarters');
    await tabOf(tom, 'Whiteboard').click();
    await allSee([tom, eve], '00A050');
    // The picture on the whiteboard has kept its size as well as its place.
    await expect.poll(() => widthOf(tom, '00A050')).toBe(width);
    await tabOf(tom, 'Sheet').click();
    await allSee([tom, eve], 'FFFF00');

    // Closing forgets the page and the click steps, so the deck opens on its first slide again.
    // The ink stays: it is back further down, once the second slide is reached.
    await closeTab(tom, 'Fractions');
    await openFile(tom, 'Fractions');
    await allRead(everybody, 'Halves');
    // It begins anew, also for who came late.
    for (const page of everybody) expect(await onBoard(page, 'One of two').isVisible()).toBe(false);
    await forward(tom);
    await allRead(everybody, 'One of two');
    await forward(tom);
    await allRead([tom], 'Quarters');
    await allSee([tom, eve], INK);

    await openDisk(tom, 'Personal');
    await expect.poll(() => packagesOf(tom)).toBe(2);
    await tom.getByRole('checkbox', { name: 'Sheet' }).click();
    // Ticked and unticked again, so the deletion must leave Sheet alone.
    await tom.getByRole('checkbox', { name: 'Sheet' }).click();
    await tom.getByRole('checkbox', { name: 'Fractions' }).click();
    // There and back without ticking anything anew: the choice of Fractions has to survive the
    // change of tabs for Delete to name it.
    await openDisk(tom, 'Public');
    await openDisk(tom, 'Personal');
    await tom.getByRole('button', { name: 'Delete' }).click();
    await tom.getByText('This closes Fractions for everybody').waitFor();
    await tom.getByRole('button', { name: 'Confirm' }).click();
    await expect.poll(() => listed(tom)).toEqual(['Sheet', 'Line']);
    // The copy kept in the browser goes together with the file: two complete packages before, one
    // after.
    await expect.poll(() => packagesOf(tom)).toBe(1);
    await closeDisk(tom);
    expect(await tabOf(tom, '').allTextContents()).toEqual(['Whiteboard', 'Sheet']);
    // With the deleted deck's tab gone, the class is back at the whiteboard and its green picture.
    await allSee([eve], '00A050');
  },
  LESSON_TIMEOUT,
);

const playerOf = (page: Page) => page.locator('.board-player');

/** `start` is when the file would have begun, in seconds: equal for those who play in step. */
const playing = (page: Page) =>
  playerOf(page)
    .locator('video, audio')
    .evaluate((media: HTMLMediaElement & { webkitAudioDecodedByteCount: number }) => ({
      paused: media.paused,
      time: media.currentTime,
      start: performance.timeOrigin / 1000 + performance.now() / 1000 - media.currentTime,
      isHeard: !media.paused && !media.muted && media.volume > 0 && media.webkitAudioDecodedByteCount > 0,
    }));

/**
 * Paused, and within 0.05 seconds of the given time.
 */
const standsAt = (seconds: number) => (page: Page) =>
  expect.poll(() => playing(page)).toMatchObject({ paused: true, time: expect.closeTo(seconds, 1) });

/**
 * Compares when each would have begun: if the clock says 1000, a host at 12 seconds began at 988
 * and a guest at 11 began at 989, a lag of 1, which passes. As long as either makes no sound the
 * lag is infinite, so a silent or blocked player never counts as in step.
 */
const playsWith = (host: Page) => async (page: Page) => {
  const lag = async () => {
    const [own, lead] = await Promise.all([playing(page), playing(host)]);
    return own.isHeard && lead.isHeard ? Math.abs(own.start - lead.start) : Infinity;
  };
  await expect.poll(lag).toBeLessThan(IN_STEP);
};

/** As a browser that hasn't been clicked yet, on a computer whose clock is an hour off. */
const makeWary = (page: Page) =>
  page.evaluate(() => {
    // Taken out before it is replaced, or the new function would call itself without end.
    const { now } = Date;
    Date.now = () => now() + 3_600_000;
    const play = Reflect.get(HTMLMediaElement.prototype, 'play');
    let isClicked = false;
    // A press counts only once a player is on the page, so the clicks made while entering don't
    // unlock the sound.
    const note = () => (isClicked ||= document.querySelector('.board-player') !== null);
    // Listens in the capture phase, and a pointerdown comes before its click, so a handler that
    // starts the sound on that click already finds it allowed.
    addEventListener('pointerdown', note, true);
    HTMLMediaElement.prototype.play = function (this: HTMLMediaElement) {
      // Muted media and those outside the player may start, as the pictures of the people must.
      // The rest is refused with the error a browser gives for blocked autoplay.
      const isAllowed = isClicked || this.muted || !this.closest('.board-player');
      return isAllowed ? play.call(this) : Promise.reject(new DOMException('no', 'NotAllowedError'));
    };
  });

it(
  'plays a film and a sound for the class as the teacher does, also for somebody who comes late',
  async () => {
    const [tom, amy, bob] = await Promise.all([
      join('tom', 'Teacher', 'media'),
      join('amy', 'Student', 'media'),
      join('bob', 'Student', 'media', makeWary),
    ]);
    const press = (name: string) => playerOf(tom).getByRole('button', { name }).click();
    const seek = (seconds: number) => playerOf(tom).getByRole('slider').fill(String(seconds));
    await openDisk(tom, 'Personal');
    await upload(tom, 'Cake.mp4', longMp4());
    await upload(tom, '1. Song.mp3', longMp3(), '1. Song');

    await openFile(tom, 'Cake');
    await seek(2);
    await all([tom, amy, bob], standsAt(2));
    // The controls belong to the teacher; a student's player has no Play button.
    expect(await playerOf(amy).getByRole('button', { name: 'Play' }).count()).toBe(0);
    await press('Play');
    await playsWith(tom)(amy);
    // His browser has refused to play with sound until now, so this press is what lets him catch
    // up with the film.
    await bob.getByRole('button', { name: 'Click to hear the sound' }).click();
    await playsWith(tom)(bob);
    await press('Pause');
    // The teacher's time is read after the pause, so it is a fixed point that the guests have to
    // reach.
    await all([amy, bob], standsAt((await playing(tom)).time));

    const before = (await playerOf(amy).boundingBox())!;
    // Dragged 100 pixels to the left; on the student's page at least half of that has to show.
    await drag(tom, [0, -40], [-100, -40]);
    await expect.poll(async () => (await playerOf(amy).boundingBox())!.x).toBeLessThan(before.x - 50);
    // This one starts to the lower right of the middle and goes 80 pixels back and 45 up, which
    // makes the player smaller instead of moving it.
    await drag(tom, [140, 135], [60, 90]);
    await expect.poll(async () => (await playerOf(amy).boundingBox())!.width).toBeLessThan(before.width - 40);
    await tom.keyboard.press('Delete');
    await all([tom, amy, bob], (page) => playerOf(page).waitFor({ state: 'detached' }));

    await openFile(tom, '1. Song');
    // Far from the beginning, so a latecomer who simply started the sound from zero would be about
    // 20 seconds off and fail.
    await seek(20);
    await press('Play');
    const eve = await join('eve', 'Student', 'media');
    await all([eve, amy, bob], playsWith(tom));
  },
  LESSON_TIMEOUT,
);

/** The home page gives it to `launch` as `courseWareList`. */
const bringing = (record: object) => async (page: Page) => {
  await page.evaluate((list) => localStorage.setItem('courseWare', list), JSON.stringify([record]));
  // The list is stored first and the page loaded again, so that it starts with the list in place.
  await page.reload();
};

it('opens and downloads a converted file that the host page has brought, and none without pages', async () => {
  const { taskUuid, status, scenes } = await services().publishDeck(DECK);
  // Takes over the progress reported for the published deck and adds its pages in the shape a
  // brought record has.
  const taskProgress = { ...status.progress, convertedFileList: scenes.map(({ ppt }) => ({ ppt })) };
  const record = {
    resourceUuid: 'own',
    resourceName: 'Brought',
    ext: 'pptx',
    size: 1,
    taskUuid,
    taskProgress,
  };
  // Has neither a task nor pages, so opening it has to end in a message.
  const unconverted = { resourceUuid: 'raw', resourceName: 'Raw', ext: 'pdf', size: 1 };
  const [tom, amy] = await Promise.all([
    join('tom', 'Teacher', 'own', bringing(record)),
    join('amy', 'Assistant', 'own', bringing(unconverted)),
  ]);
  await openFile(amy, 'Raw', 'Public');
  await amy.getByText("The file couldn't be opened").waitFor();
  await openFile(tom, 'Brought', 'Public');
  await allRead([tom, amy], 'Halves');
  await tabOf(tom, 'Whiteboard').click();
  // Wait until the slide has left her board, or the check after her own click could pass on the
  // old view.
  await onBoard(amy, 'Halves').waitFor({ state: 'detached' });
  expect(await tabOf(amy, '').allTextContents()).toEqual(['Whiteboard', 'Brought']);
  // Here the assistant changes the tab, and the teacher's board has to follow.
  await tabOf(amy, 'Brought').click();
  await allRead([tom, amy], 'Halves');

  await openDisk(tom, 'Download');
  const row = tom.getByRole('row').filter({ hasText: 'Brought' });
  await row.getByRole('button', { name: 'Download' }).click();
  await row.getByText('100%').waitFor();
  await row.getByRole('button', { name: 'Delete' }).click();
  // Exact, because "100%" contains "0%" and would match before anything was deleted.
  await row.getByText('0%', { exact: true }).waitFor();
});
