/*
 * Plays one class from entering to its end with a teacher and two students, each on a page of
 * their own. The helpers take a person and either act through the visible controls or wait for an
 * effect, mostly on somebody else's page. The order matters: amy must be on the stage before she
 * can be starred, muted and kicked, and the clock is moved last because that ends the class. At
 * the end the pages must have let go of their devices and connections, and the services of nearly
 * everything.
 */
import type { Locator } from 'playwright-core';
import { expect, it } from 'vitest';
import { barriers } from '../support/accessibility';
import type { Person } from '../support/browser';
import { usePeople, useServices } from '../support/use';
import { enter } from './entering';

const services = useServices({ env: { GRACE_SECONDS: '2' } });
const people = usePeople();

/** Ms. The machine may be busy with other tests, and three people enter at once. */
const PATIENCE = { timeout: 30_000 };

const MINUTE = 60_000;

/** Three people, one after the other's turn: a busy machine needs more than the usual minute. */
const LESSON_TIMEOUT = 2 * MINUTE;

const tileOf = ({ page }: Person, name: string) => page.getByRole('group', { name, exact: true });

/**
 * A video element can be there without playing, so its clock has to pass the first reading: 3.2
 * and then 3.4 will do, 3.2 again won't.
 */
async function isMoving(video: Locator): Promise<void> {
  const time = () => video.evaluate((element: HTMLVideoElement) => element.currentTime);
  const start = await time();
  await expect.poll(time, PATIENCE).toBeGreaterThan(start);
}

const sees = (viewer: Person, name: string) => isMoving(tileOf(viewer, name).locator('video'));

async function draws({ page }: Person): Promise<void> {
  await page.getByRole('button', { name: 'Pencil' }).click();
  // On a board of 900 by 600 the stroke goes from (450, 200) to (300, 300), counted from its
  // corner. The steps send moves in between, as a hand would, instead of one jump.
  const { x, y, width, height } = (await page.locator('#pennet').boundingBox())!;
  await page.mouse.move(x + width / 2, y + height / 3);
  await page.mouse.down();
  await page.mouse.move(x + width / 3, y + height / 2, { steps: 10 });
  await page.mouse.up();
}

const hasDrawing = ({ page }: Person) =>
  page.locator('#pennet canvas').evaluateAll((layers) =>
    layers.some((layer) => {
      // An untouched canvas is transparent black, all zeros, so one byte other than zero in one
      // layer counts as a drawing. A layer without a 2d context counts as empty.
      const { width, height } = layer as HTMLCanvasElement;
      const pen = (layer as HTMLCanvasElement).getContext('2d');
      return pen?.getImageData(0, 0, width, height).data.some(Boolean);
    }),
  );

/** The fake microphones beep twice a second. */
const hears = (listener: Person, name: string) =>
  tileOf(listener, name).locator('.volume-indicator').waitFor(PATIENCE);

async function says({ page }: Person, text: string): Promise<void> {
  // Filling also focuses the box, which is why the key press below goes to it.
  await page.getByRole('textbox', { name: 'Please Input Message' }).fill(text);
  await page.keyboard.press('Enter');
}

const soundsReceived = async (person: Person): Promise<number> => {
  // Adds up the incoming sound over all connections, so it doesn't matter which of them carries
  // it. Without any, the sum is 0.
  const streams = (await person.connections()).flatMap((connection) => connection.streams);
  return streams
    .filter(({ direction, kind }) => direction === 'in' && kind === 'audio')
    .reduce((sum, { packets }) => sum + packets, 0);
};

/** A whole second without one more packet of sound. */
async function untilSilent(person: Person): Promise<void> {
  const isSilent = async () => {
    // The sums are running totals: 480 and then 530 means that sound still comes, 480 twice that
    // it has stopped.
    const before = await soundsReceived(person);
    await new Promise((resolve) => setTimeout(resolve, 1000));
    return (await soundsReceived(person)) === before;
  };
  await expect.poll(isSilent, PATIENCE).toBe(true);
}

/** A toast goes after a few seconds, so it is awaited from before what causes it. */
const told = ({ page }: Person, text: string, action: Promise<unknown>) =>
  Promise.all([page.getByText(text).waitFor(PATIENCE), action]);

const click = ({ page }: Person, name: string) => page.getByRole('button', { name, exact: true }).click();

const inRoster = ({ page }: Person, name: string, action: string) =>
  page.getByRole('row', { name }).getByRole('button', { name: action }).click();

const confirm = (person: Person) => click(person, 'Confirm');

/**
 * The button is awaited, but tracks and connections are read just once: by the time the home page
 * shows, they must already be ended and closed.
 */
const isHome = async (person: Person) => {
  await person.page.getByRole('button', { name: 'Enter' }).waitFor(PATIENCE);
  expect((await person.tracks()).filter(({ state }) => state === 'live')).toEqual([]);
  expect((await person.connections()).filter(({ state }) => state !== 'closed')).toEqual([]);
};

it(
  'takes a teacher and two students through a whole class, and home again',
  async () => {
    const { origin } = services();
    const [tom, amy, ben] = await Promise.all([
      people.open(origin),
      people.open(origin),
      people.open(origin),
    ]);
    // The teacher is in before the students, who then enter together.
    await enter(tom.page, { name: 'tom', room: 'math', role: 'Teacher' });
    await Promise.all([
      enter(amy.page, { name: 'amy', room: 'math', role: 'Student' }),
      enter(ben.page, { name: 'ben', room: 'math', role: 'Student' }),
    ]);
    await Promise.all([sees(amy, 'tom'), hears(amy, 'tom'), sees(ben, 'tom')]);

    await says(amy, 'good morning');
    await Promise.all([tom, amy, ben].map(({ page }) => page.getByText('good morning').waitFor(PATIENCE)));

    // The click is already under way when `told` gets its promise. Both are awaited together, so a
    // toast that goes quickly isn't missed.
    await told(amy, 'Your request has been sent', click(amy, 'Raise Hand'));
    // The count is part of the name, so this click also waits for the raised hand to arrive.
    await click(tom, 'Raise Hand 1 / 2');
    await told(amy, 'The teacher has invited you to stage', click(tom, 'Accept co-video'));
    await Promise.all([tom, amy, ben].map((person) => sees(person, 'amy')));
    await hears(tom, 'amy');

    await tileOf(tom, 'amy').hover();
    await click(tom, 'star');
    await tileOf(ben, 'amy').getByText('x1').waitFor(PATIENCE);
    // Shows that the board was empty, so that the pixels found afterwards come from the teacher's
    // stroke.
    expect(await hasDrawing(ben)).toBe(false);
    await draws(tom);
    await expect.poll(() => hasDrawing(ben), PATIENCE).toBe(true);
    expect(await barriers(tom.page)).toEqual([]);
    expect(await barriers(amy.page)).toEqual([]);

    await tom.page.locator('.cabinet-tool').hover();
    await click(tom, 'Screen Share');
    await isMoving(ben.page.locator('.shared-screen video'));
    await told(ben, 'Teacher stops the screen share', click(tom, 'Stop Screen Share'));

    await click(tom, 'User List');
    await told(amy, 'Your mic has been turned off', inRoster(tom, 'amy', 'Microphone'));
    for (const person of [tom, amy])
      await tileOf(person, 'amy').locator('.icon-microphone-off').waitFor(PATIENCE);
    // The icons only show what the pages believe. This checks that no sound reaches the teacher
    // any more.
    await untilSilent(tom);

    await inRoster(tom, 'amy', 'Kick');
    await tom.page.getByText('Banned').click();
    await confirm(tom);
    await amy.page.getByText('You have been kicked out of the classroom').waitFor(PATIENCE);
    await confirm(amy);
    await isHome(amy);
    // The same name and room as before: the ban has to hold against a new entry, not just end the
    // old one.
    await enter(amy.page, { name: 'amy', room: 'math', role: 'Student' });
    await amy.page.getByRole('dialog', { name: 'Forbidden' }).waitFor(PATIENCE);
    await amy.page.getByText('You have been forbidden to enter this classroom!').waitFor();
    await confirm(amy);
    await isHome(amy);

    // Moves the services' clock instead of waiting out the lesson.
    await told(ben, 'Class is over. The classroom will be closed in', services().shiftClock(30 * MINUTE));
    await services().shiftClock(40 * MINUTE);
    for (const person of [ben, tom]) {
      await person.page.getByText('The classroom is end.').waitFor(PATIENCE);
      // Another dialog may be open with a button of the same name, so the last one in the document
      // is taken.
      await person.page.getByRole('button', { name: 'Confirm' }).last().click();
      await isHome(person);
    }
    // The room itself is kept for a while, and that amy may not come back.
    await expect
      .poll(() => services().state(), PATIENCE)
      .toEqual({
        rooms: ['math4'],
        timers: 0,
        sockets: 0,
        rtm: { sockets: 0, timers: 0 },
        rtc: { channels: { math4: { removed: [expect.any(Number)], seats: [] } }, connections: 0 },
        board: {},
      });
  },
  LESSON_TIMEOUT,
);
