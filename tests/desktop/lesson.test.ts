/*
 * Runs one long lesson between the desktop program and a page in a plain browser, and judges it by
 * effects: frames shown, sound energy received, devices captured, streams going in or out. The
 * helpers act for one person or wait until an effect shows. The order of the steps matters, as
 * each starts from the devices and roles that the one before it left. The desktop first teaches
 * with a key, then its logs are searched, and then the same two windows swap roles without a key.
 */
import { strFromU8, unzipSync } from 'fflate';
import type { Locator } from 'playwright-core';
import { expect, it } from 'vitest';
import type { OrvanaRtcEngine } from '../../shell/engine';
import { approach, enter } from '../class/entering';
import type { Person } from '../support/browser';
import { usePeople, useServices } from '../support/use';
import { NO_QUESTIONS, PATIENCE, useDesktop } from './desktop';

const services = useServices();
const people = usePeople();
const openDesktop = useDesktop();

/** Ms. Two classes in a row, on a machine that may be busy. */
const LESSON_TIMEOUT = 300_000;

/**
 * The desktop's logs are searched for this text later, so it has to be one that wouldn't turn up
 * there by chance.
 */
const KEY = 'Secret-0f-the-class!';
const ENCRYPTED = `/?encryptionKey=${KEY}&encryptionMode=5`;

const tileOf = ({ page }: Person, name: string) => page.getByRole('group', { name, exact: true });
const click = ({ page }: Person, name: string) => page.getByRole('button', { name, exact: true }).click();

const inRoster = ({ page }: Person, name: string, action: string) =>
  page.getByRole('row', { name }).getByRole('button', { name: action }).click();

async function isMoving(place: Locator): Promise<void> {
  const frames = () =>
    place
      .locator('video')
      .evaluate((video: HTMLVideoElement) => video.getVideoPlaybackQuality().totalVideoFrames);
  // A new source counts from 0 again.
  const counts = new Set<number>();
  // Readings of 0, 0, 14, 30 and 47 make a set of four, which is enough. A still picture keeps
  // giving the same number and runs into the timeout.
  await expect.poll(async () => counts.add(await frames()).size, PATIENCE).toBeGreaterThan(3);
}

/** The picture moves, and nothing covers it. */
async function sees(viewer: Person, name: string): Promise<void> {
  await tileOf(viewer, name)
    .locator('.camera-none-placeholder')
    .waitFor({ state: 'attached', ...PATIENCE });
  await isMoving(tileOf(viewer, name));
}

/** The fake microphones beep twice a second. What isn't played has no energy. */
async function hears(listener: Person, name: string): Promise<void> {
  const energy = async () =>
    (await flowing(listener, 'in', 'audio')).map((sound) => sound.soundEnergy)[0] ?? 0;
  // Energy adds up, so sound from an earlier step would pass a check against 0. Without incoming
  // audio the start is 0, and the poll waits for the stream too.
  const start = await energy();
  await expect.poll(energy, PATIENCE).toBeGreaterThan(start);
  await tileOf(listener, name).locator('.volume-indicator').waitFor(PATIENCE);
}

const flowing = async (person: Person, direction: 'in' | 'out', kind?: 'audio' | 'video') =>
  (await person.connections())
    .flatMap(({ streams }) => streams)
    .filter((stream) => stream.direction === direction && (!kind || stream.kind === kind));

const liveTracks = async (person: Person) => (await person.tracks()).filter(({ state }) => state === 'live');

/**
 * `kinds` must be in alphabetical order, as the found ones are sorted before they are compared. A
 * second camera or a screen adds another 'video' and fails.
 */
const captures = (person: Person, kinds: string[]) =>
  expect.poll(async () => (await liveTracks(person)).map(({ kind }) => kind).sort(), PATIENCE).toEqual(kinds);

/**
 * The button is looked for on the whole page, and a click fails if two match, so the hover has to
 * pick the tile first.
 */
async function onTile(person: Person, name: string, tool: string): Promise<void> {
  await tileOf(person, name).hover();
  await click(person, tool);
}

async function sharesScreen(teacher: Person): Promise<void> {
  await teacher.page.locator('.cabinet-tool').hover();
  await click(teacher, 'Screen Share');
}

async function leaves(person: Person): Promise<void> {
  await click(person, 'Exit');
  await click(person, 'Confirm');
  await person.page.getByRole('button', { name: 'Enter' }).waitFor(PATIENCE);
  await captures(person, []);
  const open = async () => (await person.connections()).filter(({ state }) => state !== 'closed');
  await expect.poll(open, PATIENCE).toEqual([]);
}

async function testsDevices(person: Person): Promise<void> {
  await isMoving(person.page.locator('#stream-player'));
  const levels = new Set<number>();
  const lit = person.page.locator('.volume-bar').first().locator('i[style*="--accent"]');
  await expect.poll(async () => levels.add(await lit.count()).size, PATIENCE).toBeGreaterThan(1);
  await click(person, 'Finish');
}

/**
 * The bytes leave the page as a plain array of numbers, and become a `Uint8Array` again for
 * `unzipSync`.
 */
const readArchive = async ({ page }: Person) =>
  unzipSync(Uint8Array.from(await page.evaluate<number[]>('doGzip().then((bytes) => [...bytes])')));

it(
  'has a desktop teacher give an encrypted class to a browser, and then sit in one as a student',
  async () => {
    const { origin } = services();
    const [{ person: desk }, web] = await Promise.all([
      openDesktop({ DESKTOP_START_URL: origin + ENCRYPTED }, NO_QUESTIONS),
      people.open(origin + ENCRYPTED),
    ]);
    const webScripts: Promise<string>[] = [];
    web.page.on('response', (reply) => reply.url().endsWith('.js') && webScripts.push(reply.text()));

    await approach(desk.page, { name: 'tom', room: 'math', role: 'Teacher' });
    await testsDevices(desk);
    await enter(web.page, { name: 'amy', room: 'math', role: 'Student' });
    await Promise.all([sees(web, 'tom'), hears(web, 'tom'), sees(desk, 'tom')]);
    // Covers the scripts loaded since the listener was set, which is why it is set before anyone
    // enters. The name belongs to the desktop's engine, and the log below must contain it.
    expect((await Promise.all(webScripts)).filter((text) => text.includes('videoSourceJoin'))).toEqual([]);

    await onTile(desk, 'tom', 'close camera');
    await captures(desk, ['audio']);
    await hears(web, 'tom');
    await onTile(desk, 'tom', 'close microphone');
    await captures(desk, []);
    await onTile(desk, 'tom', 'open camera');
    await onTile(desk, 'tom', 'open microphone');
    await Promise.all([sees(web, 'tom'), hears(web, 'tom'), sees(desk, 'tom')]);

    await click(desk, 'Setting');
    await desk.page.getByRole('combobox', { name: 'Camera' }).click();
    await desk.page.getByRole('option', { name: 'fake_device_2' }).click();
    await click(desk, 'Confirm');
    const cameras = async () => (await liveTracks(desk)).filter(({ kind }) => kind === 'video');
    // The array has to match in length too, so the first camera must be released and not just
    // joined by the second.
    await expect.poll(cameras, PATIENCE).toMatchObject([{ label: 'fake_device_2' }]);
    await Promise.all([sees(web, 'tom'), hears(web, 'tom'), sees(desk, 'tom')]);

    await click(web, 'Raise Hand');
    await click(desk, 'Raise Hand 1 / 1');
    await click(desk, 'Accept co-video');
    await Promise.all([sees(desk, 'amy'), hears(desk, 'amy')]);
    await onTile(desk, 'amy', 'close camera');
    await captures(web, ['audio']);
    await onTile(desk, 'amy', 'open camera');
    await sees(desk, 'amy');

    const share = async () => {
      await sharesScreen(desk);
      await click(desk, 'Entire screen');
      await click(desk, 'Confirm');
      await Promise.all([desk, web].map(({ page }) => isMoving(page.locator('.shared-screen'))));
    };
    const isShareOver = () =>
      Promise.all(
        [desk, web].map(({ page }) => page.locator('.shared-screen').waitFor({ state: 'detached' })),
      );
    await share();
    // This one is amy's camera. The desktop shows its own screen without receiving it back.
    expect(await flowing(desk, 'in', 'video')).toHaveLength(1);
    await click(desk, 'Stop Screen Share');
    await isShareOver();
    await captures(desk, ['audio', 'video']);
    // The shared window is closed.
    await share();
    // The newest track is the screen's, as sharing has just begun. The event is dispatched by hand
    // because a page that calls `stop()` on a track gets no 'ended'.
    await desk.page.evaluate(() => keptMedia.tracks.at(-1)!.dispatchEvent(new Event('ended')));
    await isShareOver();
    // Left running on purpose: leaving has to end a share as well, which `leaves` checks through
    // the captured tracks.
    await share();

    await leaves(desk);
    // A listener that stayed behind would also hear the second class, which runs on the same page.
    expect(await desk.page.evaluate(() => (rtcEngine as OrvanaRtcEngine).listenerCount())).toBe(0);
    const logs = await readArchive(desk);
    expect(Object.keys(logs)).toEqual(['orvana_sdk.log', 'video_source_orvana_sdk.log']);
    const text = Object.values(logs)
      .map((bytes) => strFromU8(bytes))
      .join('');
    // `[^]*` runs across line ends, so the three must come in this order in the two logs put
    // together.
    expect(text).toMatch(
      /enableEncryption true "aes-128-gcm"[^]*event joinedchannel "math4"[^]*videoSourceJoin/,
    );
    expect(text).not.toContain(KEY);
    // Tokens are longer than anything else that has no blank in it, the ids of devices included.
    expect(text).not.toMatch(/[\w.+/=-]{70}/);

    // The other way round, in the same window, and without a key.
    await leaves(web);
    // Takes the key out of the address without loading the page again, so the second class meets
    // whatever the first left in memory.
    for (const { page } of [desk, web]) await page.evaluate(() => history.replaceState(null, '', '/#/'));
    await enter(web.page, { name: 'eve', room: 'art', role: 'Teacher' });
    await enter(desk.page, { name: 'ben', room: 'art', role: 'Student' });
    await Promise.all([sees(desk, 'eve'), hears(desk, 'eve')]);
    await captures(desk, []);
    expect(await flowing(desk, 'out')).toEqual([]);

    await click(web, 'User List');
    await inRoster(web, 'ben', 'CoVideo');
    await Promise.all([sees(web, 'ben'), hears(web, 'ben'), sees(desk, 'ben')]);
    await inRoster(web, 'ben', 'Microphone');
    await captures(desk, ['video']);
    // The same button that brought ben in sends him out again. His microphone is off already, so
    // the camera is all that is left to release.
    await inRoster(web, 'ben', 'CoVideo');
    await captures(desk, []);
    await expect.poll(() => flowing(desk, 'out'), PATIENCE).toEqual([]);

    await web.page.keyboard.press('Escape');
    await sharesScreen(web);
    await isMoving(desk.page.locator('.shared-screen'));
    await leaves(desk);
  },
  LESSON_TIMEOUT,
);
