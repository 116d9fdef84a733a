/*
 * Breaks things on purpose and checks what people are told and whether the class recovers. Lines
 * are cut through the services' own controls, a page is crashed, the camera is refused, and pages
 * are reloaded. The tests share one set of services, except for the one that kills them, which
 * starts its own. Effects are read partly from the screen and partly from the page's `globalStore`
 * and its media tracks.
 */
import type { Page } from 'playwright-core';
import { expect, it, onTestFinished, vi } from 'vitest';
import type { Person } from '../support/browser';
import { spawnServices } from '../support/services';
import { usePeople, useServices } from '../support/use';
import { approach, enter } from './entering';

const services = useServices();
const people = usePeople();

const PATIENCE = { timeout: 30_000 };

// Each of these enters twice or waits for reconnections: a busy machine needs more than the usual minute.
vi.setConfig({ testTimeout: 150_000 });

/** Requests fail while a line is cut. */
const CUT = { allow: /net::ERR_|^40[34] / };

const status = (page: Page) => page.locator('.biz-header-status').innerText();
const tileOf = (page: Page, name: string) => page.getByRole('group', { name, exact: true });

async function reload(page: Page): Promise<void> {
  await page.reload();
  // A reloaded page comes back at the device test, not at the home page, so the form isn't filled
  // in again.
  await page.getByRole('button', { name: 'Finish' }).click();
}

it('says which line is away, and no more once it is back', async () => {
  const { page } = await people.open(services().origin, CUT);
  const lines: string[] = [];
  page.on('console', (message) => lines.push(message.text()));
  // Staged before entering, so the class begins with its board line failing. That is why the first
  // outage below has nothing to start.
  await services().stage({ match: 'board hello', result: 'failed' });
  await enter(page, { name: 'tom', role: 'Teacher', room: 'lines' });
  // Returns a function, so that a line is cut when its turn comes in the loop and not while the
  // table is built.
  const cut = (service: 'rtm' | 'rtc' | 'board') => () =>
    services().drop(service, { room: 'lines4', hold: 1500 });
  const outages: [start: () => Promise<void>, text: string][] = [
    [async () => {}, 'Whiteboard not connected, reconnecting…'],
    [cut('board'), 'Whiteboard not connected, reconnecting…'],
    [cut('rtc'), 'Connection lost, reconnecting…'],
    [cut('rtm'), 'Connection lost, reconnecting…'],
  ];
  for (const [start, text] of outages) {
    await start();
    await expect.poll(() => status(page), PATIENCE).toBe(text);
    // Two outages in a row show the same text. Without waiting for the recovery, the next check
    // could pass on what the last one left.
    await expect.poll(() => status(page), PATIENCE).toMatch(/^Started/);
  }
  // All that time the camera's figures came. A first picture that is late may be worth a line.
  expect(lines.filter((line) => /fps|renderFrameRate/.test(line)).length).toBeLessThan(3);
});

it('ends the class with a dialog when the services have forgotten it, and lets the next one begin', async () => {
  // Killing the shared services would take them from the other tests.
  const own = await spawnServices();
  onTestFinished(() => own.close());
  const amy = await people.open(own.origin, CUT);
  const streamOf = (page: Page) => page.evaluate(() => globalStore!.sceneStore.cameraEduStream?.streamUuid);
  const entry = { name: 'amy', role: 'Student', room: 'gone', kind: 'One to One Classroom' } as const;
  await enter(amy.page, entry);
  await tileOf(amy.page, 'amy').locator('video').waitFor();
  await tileOf(amy.page, 'Teacher')
    .getByText(/^The teacher/)
    .waitFor();
  const before = await streamOf(amy.page);

  await own.kill();
  await amy.page.getByRole('button', { name: 'Status' }).hover();
  // `[^]*` also runs over line breaks: the panel must show two missing figures and then an unknown
  // quality.
  await expect.poll(() => amy.page.locator('.signal-panel').innerText()).toMatch(/--[^]*--[^]*unknown/);
  await own.restart();
  await amy.page
    .getByRole('dialog', { name: 'Class Interrupted' })
    .getByText('Please enter again')
    .waitFor(PATIENCE);
  // Read before the dialog is confirmed: camera and microphone must be off as soon as it shows.
  expect((await amy.tracks()).filter(({ state }) => state === 'live')).toEqual([]);

  await amy.page.getByRole('button', { name: 'Confirm' }).click();
  await enter(amy.page, entry);
  await tileOf(amy.page, 'amy').locator('video').waitFor();
  // Compared as numbers, because as text "9" would be greater than "10". A greater one shows that
  // the second class has a new stream.
  expect(Number(await streamOf(amy.page))).toBeGreaterThan(Number(before));
});

it('says on the tile that a picture has stopped', async () => {
  const room = { room: 'silent', kind: 'One to One Classroom' } as const;
  const amy = await people.open(services().origin, { allow: /crashed/ });
  const tom = await people.open(services().origin);
  await enter(tom.page, { name: 'tom', role: 'Teacher', ...room });
  await enter(amy.page, { name: 'amy', role: 'Student', ...room });
  await tileOf(tom.page, 'amy').locator('video').waitFor();
  // Her page goes without a word, as when the line is cut or the computer sleeps.
  await amy.page.goto('chrome://crash').catch(() => {});
  await tileOf(tom.page, 'amy').getByText('Picture stopped').waitFor({ timeout: 15_000 });
  expect(await tileOf(tom.page, 'tom').innerText()).not.toContain('Picture stopped');
});

it("says that the browser's permission is missing", async () => {
  const { page, context } = await people.open(services().origin);
  // An init script takes effect with the next load, hence the reload below.
  await context.addInitScript(() => {
    navigator.mediaDevices.getUserMedia = () => Promise.reject(new DOMException('denied', 'NotAllowedError'));
  });
  await page.reload();
  await approach(page, { name: 'tom', role: 'Teacher', room: 'refusal' });
  await page.getByText("The browser's permission to use the camera is missing").waitFor();
  await page.getByRole('button', { name: 'Finish' }).click();
  expect(await page.locator('.toast-error').innerText()).toContain("The browser's permission");
});

it('keeps mutes and the chat over a reload', async () => {
  const room = { room: 'reload', kind: 'One to One Classroom' } as const;
  const [tom, amy] = await Promise.all([people.open(services().origin), people.open(services().origin)]);
  await enter(tom.page, { name: 'tom', role: 'Teacher', ...room });
  await enter(amy.page, { name: 'amy', role: 'Student', ...room });
  for (const [name, tool] of [
    ['amy', 'close microphone'],
    ['tom', 'close camera'],
  ] as const) {
    await tileOf(tom.page, name).locator('video').waitFor();
    await tileOf(tom.page, name).hover();
    await tom.page.getByRole('button', { name: tool }).click();
    // The tools stay as long as the pointer is on the tile. They have to be gone before the next
    // tile is hovered.
    await tom.page.mouse.move(0, 0);
    await tom.page.locator('.tile-tools').waitFor({ state: 'detached' });
  }
  const sent = Array.from({ length: 60 }, (_, index) => `line ${index}`);
  await tom.page.evaluate(async (lines) => {
    const { sendMessage, addChatMessage } = globalStore!.roomStore;
    // Each line is awaited before the next is sent, which gives the order that the comparisons
    // below rely on.
    for (const line of lines) addChatMessage(await sendMessage(line));
  }, sent);
  const shown = (page: Page) => page.getByRole('log').getByText(/^line/).allInnerTexts();
  await expect.poll(() => shown(amy.page)).toEqual(sent);
  // Fetches messages that the list already has; none of them may appear twice.
  await amy.page.evaluate(() => globalStore!.roomStore.getHistoryChatMessage({ nextId: '', sort: 0 }));
  expect(await shown(amy.page)).toEqual(sent);

  await Promise.all([reload(tom.page), reload(amy.page)]);
  await tileOf(tom.page, 'amy').locator('video').waitFor();
  await tileOf(tom.page, 'amy').locator('.icon-microphone-off').waitFor();
  await tileOf(amy.page, 'tom').locator('.camera-muted-placeholder').waitFor();
  // Lists the kinds of the tracks that are still live. A muted device must have let go of its
  // track, so amy is left with `video` alone.
  const open = async (person: Person) =>
    (await person.tracks()).flatMap(({ kind, state }) => (state === 'live' ? [kind] : []));
  await expect.poll(() => open(tom)).toEqual(['audio']);
  await expect.poll(() => open(amy)).toEqual(['video']);

  await expect.poll(() => shown(amy.page)).toEqual(sent.slice(10));
  await amy.page.getByRole('log').evaluate((list) => list.scrollTo(0, 0));
  await expect.poll(() => shown(amy.page)).toEqual(sent);
});
