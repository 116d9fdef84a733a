/*
 * Runs the whiteboard package on a bare page without the classroom around it, against services
 * started once for both tests. The first test shows a deck through previewPPT with no room and
 * works its controls; the second joins a room and draws single pages beside its board. Decks are
 * published through the services, given thumbnails for some pages in the test, and handed to the
 * page as plain data. Within a test, a step builds on the page that the last one left.
 */
import { randomUUID } from 'node:crypto';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { film, makeDeck, sampleDeck, text } from '../../local-services/files/testing/deck';
import { smallMp4, smallPng } from '../../local-services/files/testing/media';
import { writePage } from '../support/page';
import { startServices, type InnerServices } from '../support/services';
import { usePage, usePeople } from '../support/use';
import { readSlide } from './slides';

/** The whiteboard package on a page of its own. */
const PAGE = `<!doctype html><title>slides</title><meta charset="utf-8">
<link rel="icon" href="data:,">
<div id="place" style="width: 720px; height: 600px"></div>
<div id="small" style="width: 320px; height: 180px"></div>
<script src="/settings.js"></script>
<script type="module" src="./slides.js"></script>`;

const env = usePage((folder) =>
  writePage(folder, PAGE, {
    build: { rolldownOptions: { input: 'tests/slides/in-page.ts', output: { entryFileNames: 'slides.js' } } },
  }),
);
let services: InnerServices;
beforeAll(async () => void (services = await startServices({ env })));
// The arrow reads services only when the hook runs; it is still unset while the hooks are being
// registered.
afterAll(() => services.close());
const people = usePeople();

/**
 * The picture travels inside its own URL, so it needs no request and its src can be compared
 * exactly.
 */
const THUMBNAIL = `data:image/png;base64,${smallPng({ width: 160, height: 90 }).toString('base64')}`;

async function openPage(allow?: RegExp): Promise<Page> {
  // The two places are 600 + 180 = 780 pixels high together, more than the usual window height of
  // 720.
  const { page } = await people.open(services.origin, { allow, height: 900 });
  await page.waitForFunction(() => 'tavla' in globalThis);
  return page;
}

const reading = (page: Page, within: string) => expect.poll(() => readSlide(page, within));

it('shows a deck without a room: steps, pages, thumbnails and notes', async () => {
  const { status } = await services.publishDeck(sampleDeck());
  // The slice is a new array of the same entries, so the previews do land in status. This has to
  // come before status is copied into the page.
  for (const file of status.progress.convertedFileList.slice(1)) file.preview = THUMBNAIL;
  const page = await openPage(/slide2\.xml/);
  await page.evaluate((conversion) => {
    // Only this one label is replaced; the other buttons are found by their Chinese names below.
    tavla.previewPPT(conversion, document.getElementById('place')!, { international: { nextStep: 'On' } });
  }, status);
  // Without exact, Playwright would take a name as part of a longer one, in any case, and "On" is
  // short.
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  const counter = () => expect.poll(() => page.locator('.ppt-preview-controls-page').textContent());
  const slide = () => reading(page, '#place');

  await slide().toEqual(['Two clicks on this slide']);
  expect((await page.locator('.ppt-preview-main-container').boundingBox())!.width).toBe(720);
  expect(await button('上一页').isDisabled()).toBe(true);
  await button('On').click();
  await slide().toEqual(['Two clicks on this slide', 'first']);
  await button('显示备注').click();
  // The click doubles as a check that the note is visible and nothing covers it.
  await page.locator('.ppt-preview-note:not([inert])').getByText('Note of page 1').click();

  // The first page has no thumbnail, and the others still lead to their own pages.
  await button('显示侧边栏').click();
  await page.locator('.ppt-preview-sidebar-item').last().click();
  await counter().toBe('页码：3 / 3');
  await button('显示备注').waitFor();
  // With force, Playwright doesn't insist that the text itself gets the click; the mouse event
  // goes to whatever lies on top there.
  await page.getByText('click me').click({ force: true });
  await slide().toEqual(['click me', 'shown']);
  await button('隐藏侧边栏').click();

  await page.route('**/slide2.xml', (route) => route.abort());
  // One step back leaves page 3 although "shown" has appeared: what a trigger showed is no step to
  // take back.
  await button('上一步').click();
  await page.getByText("This slide can't be loaded").waitFor();
  await page.unrouteAll();

  const field = page.getByRole('textbox');
  await field.fill('abc');
  expect(await button('跳转到此页').isDisabled()).toBe(true);
  // Too high a number gives the last page, too low a one the first, and digits count up to the
  // first letter. From page 2 the rows lead to 3, 1 and 2, so each of them changes the counter.
  for (const [typed, number] of [
    ['99', 3],
    ['0', 1],
    ['2abc', 2],
  ] as const) {
    await field.fill(typed);
    await button('跳转到此页').click();
    await counter().toBe(`页码：${number} / 3`);
    expect(await field.inputValue()).toBe(`${number}`);
  }
  await page.getByText('to slide 1').click({ force: true });
  // Page 1 comes back with the step it had when it was left, not from its beginning.
  await slide().toEqual(['Two clicks on this slide', 'first']);
});

it('shows a page small beside the board, as its picture or as a slide in which nothing plays', async () => {
  const titles = ['Film', 'Second', 'Third'].map((words) => text(2, [60, 30, 840, 70], words));
  const slides = titles.map((title) => title + film(3, [160, 120, 640, 360], 'film.mp4'));
  const { scenes } = await services.publishDeck(makeDeck(slides, { media: { 'film.mp4': smallMp4() } }));
  // Only the third page gets a picture, so the first has to be drawn as a slide.
  scenes[2]!.ppt.previewURL = THUMBNAIL;
  const uuid = randomUUID().replaceAll('-', '');
  const roomToken = await services.token('board', { room: uuid, user: 'tom' });
  const page = await openPage();
  // The room can't be copied out of the page, so it stays there behind a handle that the later
  // calls use.
  const room = await page.evaluateHandle(
    async ({ pages, ...options }) => {
      const plugins = tavla.createPlugins({ video2: tavla.videoPlugin2 });
      const joined = await new tavla.TavlaWebSdk({ appIdentifier: 'local/classroom', plugins }).joinRoom(
        options,
      );
      joined.bindHtmlElement(document.getElementById('place'));
      // The pages have to be in the room before the path can lead to them; the path of the folder
      // opens its first page.
      joined.putScenes('/deck', pages);
      joined.setScenePath('/deck');
      joined.insertPlugin('video2', { originX: 0, originY: 0, width: 320, height: 180, attributes: {} });
      return joined;
    },
    { uuid, roomToken, pages: scenes },
  );
  const showSmall = (path: string) =>
    room.evaluate(
      ({ views }, at) => views!.views[0]!.scenePreview(at, document.getElementById('small')!),
      path,
    );

  await showSmall('/deck/1');
  await reading(page, '#small').toEqual(['Film']);
  // One video is the film on the slide, the other the inserted plugin. Waiting for both first
  // gives the small place time too, so that its count of 0 means something.
  await expect.poll(() => page.locator('#place video').count()).toBe(2);
  expect(await page.locator('#small video').count()).toBe(0);

  // A record that has come to point at another page doesn't stop the steps.
  await room.evaluate((joined) => {
    // The deck has three pages, so neither this uuid nor this index fits it; the next step still
    // has to go from page 1 to page 2.
    joined.setGlobalState({ __pptState: { uuid: 'gone', pageIndex: 7 } });
    joined.pptNextStep();
  });
  await reading(page, '#place').toEqual(['Second']);
  // The small page belongs to the path it was given and doesn't follow the board.
  await reading(page, '#small').toEqual(['Film']);

  await showSmall('/deck/3');
  await expect.poll(() => page.locator('#small img').getAttribute('src')).toBe(THUMBNAIL);
  // No text is left, so the picture has taken the place of the slide drawn there before.
  await reading(page, '#small').toEqual([]);
});
