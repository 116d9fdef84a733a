/*
 * Embeds the classroom in a foreign page, built from the README's example and the embedding guide,
 * and checks that neither disturbs the other. A server on its own port adds the page's own styles,
 * globals, form and security headers; each test alters the page through texts to replace, sent in
 * the address. `join` leads to the device test and `enterRoom` from there to the board, so they
 * run in that order. `changedByHost` and `outOfReach` measure the look and the usability of what
 * is then on display.
 */
import { readFileSync } from 'node:fs';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Browser, Locator, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { makeDeck, picture, shape, table, text } from '../../local-services/files/testing/deck';
import { longMp4, smallPng } from '../../local-services/files/testing/media';
import { enter } from '../class/entering';
import { diskOf, middleColour, onBoard, openDisk, openFile, tabOf, upload } from '../courseware/disk';
import { launchBrowser } from '../support/browser';
import { usePeople, useServices } from '../support/use';

const services = useServices();
const people = usePeople();

/** The first block with `word` that a document gives to copy, with these services in place of those that it names. */
function example(file: string, word: string): string {
  const { port, cdnPort, reportPort } = services().settings;
  // The documents name the usual ports, while this run may have others: `localhost:8300` becomes
  // `localhost:` and the current `port`. A port in an example has to be one of these keys, or it
  // turns into 'undefined'.
  const ports: Record<string, number> = { 8300: port, 8301: cdnPort, 6443: reportPort };
  const blocks = [...readFileSync(file, 'utf8').matchAll(/```\w+\n([^]*?)```/g)].map(([, block]) => block!);
  return blocks
    .find((block) => block.includes(word))!
    .replace(/(?<=localhost:)\d+/g, (usual) => String(ports[usual]));
}

const fromGuide = (word: string) => example('docs/embedding.md', word);

/** The example amid a page's own styles, globals and form. The address may replace texts in it. */
function hostPage(changes: URLSearchParams): string {
  // The globals have names that the client could want for itself, and their values are compared
  // later. A breach of the content policy is thrown as an error, so that it doesn't pass in
  // silence.
  const around = `
    <link rel="icon" href="data:,">
    <style nonce="NONCE" id="rules">${readFileSync('src/ui-kit/gallery/host-page.css', 'utf8')}</style>
    <style nonce="NONCE">#page #main #classroom { margin: 0 0 0 90px; padding: 0 } #main { white-space: normal }</style>
    <script nonce="NONCE">
      var controller = 'his', platform = 'his', changeLanguage = 'his';
      addEventListener('securitypolicyviolation', (event) => {
        throw new Error(event.violatedDirective + ' ' + event.blockedURI);
      });
    </script>
    <body id="page"><form><input aria-label="Homework"></form><main id="main">`;
  // Only inline module scripts match, as the lookahead wants `>` right after the type; a script
  // with `src` has to be allowed by its address. The surroundings go in afterwards, as their tags
  // carry the nonce already. They are given as a function because `$` in a plain replacement text
  // has a meaning of its own.
  const whole = example('README.md', '<!doctype html>')
    .replace(/<style|<script type="module"(?=>)/g, '$& nonce="NONCE"')
    .replace('<button', () => `${around}<button`);
  // Runs last, so a change can also reach the surroundings and the ports already filled in. Each
  // one replaces only the first place where its text occurs.
  return [...changes].reduce((html, [text, other]) => html.replace(text, other), whole);
}

/** The built files below /classroom/, and a picture for the courseware list. */
function ownFile(url: string): [type: string, body: Uint8Array] | undefined {
  if (url === '/cake.png') return ['image/png', smallPng()];
  // Undefined lets the server go on to the page or the worker. Otherwise `/classroom/` stands for
  // the build folder: `/classroom/a.js` is read from `dist/web/a.js`.
  if (!url.startsWith('/classroom/')) return undefined;
  const type = url.endsWith('.wav') ? 'audio/wav' : 'text/javascript';
  return [type, readFileSync(url.replace('/classroom', 'dist/web'))];
}

/** A page that loads from its own site says so in its policy. */
function policy(hasOwnFiles: boolean): string {
  // The guide breaks the policy over several lines, but a header's value can't hold line breaks.
  const usual = fromGuide('default-src').replaceAll('\n', ' ');
  // `script-src` becomes `script-src 'self'`, and likewise for images and media; the other
  // directives stay as the guide has them.
  return hasOwnFiles ? usual.replace(/(script|img|media)-src/g, "$& 'self'") : usual;
}

let host: Server;
let browser: Browser;
beforeAll(async () => {
  host = createServer((request, response) => {
    const file = ownFile(request.url!);
    if (file) return void response.setHeader('Content-Type', file[0]).end(file[1]);
    const html = hostPage(new URL(request.url!, 'http://host').searchParams);
    // The policy follows from the finished page: only one that names `/classroom/` may load from
    // its own site.
    response.setHeader('Content-Security-Policy', policy(html.includes('/classroom/')));
    // With this header the browser refuses files from other origins unless they are sent with
    // permission, so the services' files have to carry it.
    response.setHeader('Cross-Origin-Embedder-Policy', 'require-corp');
    // Comes after the policy headers because a worker obeys the policy sent with its own script,
    // and its `importScripts` has to pass it.
    if (request.url === '/serviceWorker')
      return void response.setHeader('Content-Type', 'text/javascript').end(fromGuide('importScripts'));
    response.setHeader('Content-Type', 'text/html; charset=utf-8').end(html);
  }).listen(0);
  await new Promise((resolve) => host.once('listening', resolve));
  browser = await launchBrowser([], ['--hide-scrollbars']);
});
afterAll(async () => {
  host.close();
  await browser.close();
});

/** Tests have these fail. */
const CLASSROOM_SCRIPT = /\/assets\/classroom-/;
const APP_SCRIPT = /\/assets\/AppPluginHost-/;

/**
 * `changes` maps texts of the page to what replaces them. They travel in the query, and `hostPage`
 * applies them in the order of the keys.
 */
async function openHostPage(changes: Record<string, string> = {}): Promise<Page> {
  const address = `http://localhost:${(host.address() as AddressInfo).port}/?${new URLSearchParams(changes)}`;
  return (
    await people.open(address, { browser, width: 1600, height: 1000, allow: /classroom-|AppPluginHost-/ })
  ).page;
}

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });

const join = async (page: Page) => {
  await button(page, 'Join').click();
  await page.getByText('Device Setting').waitFor();
};
const enterRoom = async (page: Page) => {
  await button(page, 'Finish').click();
  await page.locator('#pennet .pennet-whiteboard').first().waitFor();
};

/**
 * Counts through the DevTools protocol, since a page's scripts have no way to list listeners. The
 * protocol wants a handle to the window, which the first call fetches.
 */
async function listenersOfWindow(page: Page, type: string): Promise<number> {
  const tools = await page.context().newCDPSession(page);
  const { result } = await tools.send('Runtime.evaluate', { expression: 'window' });
  const { listeners } = await tools.send('DOMDebugger.getEventListeners', { objectId: result.objectId! });
  return listeners.filter((listener) => listener.type === type).length;
}

it('has a class, ends it and has the next one, as the README says, and leaves the page as it was', async () => {
  const page = await openHostPage();
  const news = () => page.locator('#news').textContent();
  // Which of the two buttons can be pressed shows whether the page believes that a class is
  // running.
  const usable = () => page.locator('#join:enabled, #leave:enabled').allTextContents();
  const address = page.url();

  expect(await usable()).toEqual(['Join']);
  // Fails just once, so the next click also shows that a failed load isn't remembered.
  await page.route(CLASSROOM_SCRIPT, (route) => route.abort(), { times: 1 });
  await button(page, 'Join').click();
  const away = `No class: the classroom's scripts can't be loaded from ${services().origin}/assets/`;
  await expect.poll(news).toBe(away);
  await services().stage({ match: 'GET /cn/edu/', body: { code: 20404000, msg: 'Closed today' } });
  await button(page, 'Join').click();
  await expect.poll(news).toMatch(/^No class: .*Closed today/);

  await join(page);
  expect([await news(), await usable()]).toEqual(['Welcome', ['Leave']]);
  // Waits from before the click, or a quick response could be missed.
  const sound = page.waitForResponse(`${services().origin}/pretest_audio.mp3`);
  await button(page, 'Test').click();
  expect((await sound).ok()).toBe(true);
  await button(page, 'Leave').click();
  await expect.poll(news).toBe('Goodbye');
  // Leaving during the device test has to empty the element as well; the second round leaves from
  // within the class.
  expect(await page.locator('#classroom').innerHTML()).toBe('');

  await join(page);
  await enterRoom(page);
  await page.getByText('Mathematics').waitFor();
  const teacher = await people.open(services().origin, { browser });
  await enter(teacher.page, { name: 'tom', room: 'math', role: 'Teacher' });
  await page.getByRole('group', { name: 'tom', exact: true }).waitFor();
  // One listener while the class runs and none after it. The client must not add to the window
  // with each class.
  await expect.poll(() => listenersOfWindow(page, 'offline')).toBe(1);
  await button(page, 'Leave').click();
  await expect.poll(() => listenersOfWindow(page, 'offline')).toBe(0);
  expect(page.url()).toBe(address);
  expect(await page.evaluate('[controller, platform, changeLanguage]')).toEqual(['his', 'his', 'his']);
}, 120_000);

it('offers `changeLanguage` before the launch to a page that has none', async () => {
  // With the page's own variable taken out, the client provides the function. The test before this
  // one shows the other half: a value that the page has set stays.
  const page = await openHostPage({ ", changeLanguage = 'his'": '' });
  expect(await page.evaluate(() => typeof changeLanguage)).toBe('function');
});

/** What the page's own rules change in the classroom. Its transitions would hide that for a moment. */
const changedByHost = (page: Page) =>
  page.evaluate(() => {
    const look = () => {
      for (const animation of document.getAnimations()) animation.cancel();
      // Places count from the classroom's corner, so a rule that merely moves the whole element is
      // no change within it.
      const start = document.querySelector('#classroom')!.getBoundingClientRect();
      return [...document.querySelectorAll('#classroom *')].map((element) => {
        const { x, y, width, height } = element.getBoundingClientRect();
        const { opacity, border, color, background, font, fill, strokeWidth } = getComputedStyle(element);
        // An element without width has no place worth comparing; its paint is still compared.
        const place = width ? [x - start.x, y - start.y, width, height].map(Math.round) : [];
        const paint = [opacity, border, color, background, font, fill, strokeWidth];
        return [element.localName, element.getAttribute('class'), ...place, ...paint].join(' ');
      });
    };
    const rules = document.querySelector<HTMLStyleElement>('#rules')!;
    // Looks once without the page's rules and once with them, in one synchronous run. Nothing else
    // can alter the document in between, so the lines of both looks pair up by index. What returns
    // is the second look's differing lines.
    rules.disabled = true;
    const alone = look();
    rules.disabled = false;
    return look().filter((line, index) => line !== alone[index]);
  });

/** The controls in it that can't be brought under the pointer, and whatever scrolls sideways. */
const outOfReach = (area: Locator) =>
  area.evaluate((element) => {
    const frame = document.querySelector('#classroom')!.getBoundingClientRect();
    const isReached = (control: Element) => {
      // Toolbars and dialogs may scroll, so their controls count as reachable after scrolling.
      // Everything else has to be in view as it stands.
      if (control.closest('.toolbar, .modal-content')) control.scrollIntoView({ block: 'nearest' });
      const { x, y, width, height } = control.getBoundingClientRect();
      const isInside = x >= frame.x && y >= frame.y && x + width <= frame.right && y + height <= frame.bottom;
      // Asks what lies at the control's centre. The control itself or something inside it will do;
      // a cover over it, or nothing at all, makes it unreachable.
      return isInside && control.contains(document.elementFromPoint(x + width / 2, y + height / 2));
    };
    // `overflow-y: auto` alone makes the computed `overflow-x` auto as well, so a list meant to
    // scroll only downwards is caught here when its content is too wide.
    const scrollsSideways = (box: Element) =>
      getComputedStyle(box).overflowX === 'auto' && box.scrollWidth > box.clientWidth;
    const controls = [...element.querySelectorAll('button:enabled, textarea, [role=button], [role=option]')];
    const boxes = [...element.querySelectorAll('*')];
    // Gives names rather than elements, so a failed comparison with [] tells which control is
    // meant.
    return [...controls.filter((control) => !isReached(control)), ...boxes.filter(scrollsSideways)].map(
      (each) => each.getAttribute('aria-label') ?? each.className,
    );
  });

/**
 * Texts of the example page and their replacements: a fixed small element, the teacher's role, and
 * a room apart from the one in the README.
 */
const SMALL_TEACHER = {
  'height: 90vh;': 'width: 720px; height: 440px;',
  'roleType: 2': 'roleType: 1',
  "'math4'": "'small'",
};

it("keeps its look amid the page's styles, and its controls within a small element", async () => {
  const page = await openHostPage(SMALL_TEACHER);
  const dialog = page.getByRole('dialog');
  // Each step starts where the one before it ended, so their order matters: 'settings' first
  // closes the roster, and the list of cameras opens within the settings.
  const steps: [string, Locator, () => Promise<void>][] = [
    ['device test', page.locator('#classroom'), () => join(page)],
    ['room', page.locator('#classroom'), () => enterRoom(page)],
    ['roster', dialog, () => button(page, 'User List').click()],
    ['settings', dialog, () => page.keyboard.press('Escape').then(() => button(page, 'Setting').click())],
    ['list of cameras', page.getByRole('listbox'), () => dialog.getByRole('combobox').first().click()],
  ];
  for (const [name, area, reach] of steps) {
    await reach();
    // Polls because what was just opened may still be moving into place. The look is compared only
    // after that.
    await expect.poll(() => outOfReach(area), { message: name }).toEqual([]);
    expect({ name, changed: await changedByHost(page) }).toEqual({ name, changed: [] });
  }
});

const DECK = makeDeck(
  [
    {
      shapes: [
        text(2, [40, 20, 880, 60], 'Halves'),
        shape(3, [40, 120, 200, 160], { preset: 'star5', fill: 'FF8000', text: 'Star' }),
        picture(4, [620, 90, 300, 200], 'cake.png'),
        table(5, [40, 340, 880, 110], [['1/2', '2/4']]),
      ],
    },
  ],
  { media: { 'cake.png': smallPng() } },
);

it("uploads and shows slides and a film amid the page's styles, and keeps courseware with its worker", async () => {
  // The later key wins, so the room is 'courseware' and not the 'small' of `SMALL_TEACHER`.
  const page = await openHostPage({ ...SMALL_TEACHER, "'math4'": "'courseware'" });
  await join(page);
  await enterRoom(page);
  await openDisk(page, 'Personal');
  await upload(page, 'Fractions.pptx', DECK);
  await upload(page, 'Cake.mp4', longMp4());
  await expect.poll(() => outOfReach(diskOf(page))).toEqual([]);
  expect(await changedByHost(page)).toEqual([]);

  await openFile(page, 'Cake');
  await page.locator('.board-player').getByRole('button', { name: 'Play' }).click();
  const filmTime = () =>
    page.locator('.board-player video').evaluate((film: HTMLVideoElement) => film.currentTime);
  // A time above zero shows that the film plays under the page's policy and not only that its
  // player appeared.
  await expect.poll(filmTime).toBeGreaterThan(0);
  expect(await changedByHost(page)).toEqual([]);

  await openFile(page, 'Fractions');
  await tabOf(page, 'Fractions').waitFor();
  await onBoard(page, 'Halves').waitFor();
  expect(await changedByHost(page)).toEqual([]);
  // The reset must leave what attributes say: else a shape is black, or has no form at all.
  const fills = await page
    .locator('.ppt-layers path')
    .evaluateAll((paths: SVGPathElement[]) =>
      paths.filter((path) => path.getTotalLength() > 0).map((path) => getComputedStyle(path).fill),
    );
  // The star's fill in the deck: FF, 80 and 00 are 255, 128 and 0.
  expect(fills).toContain('rgb(255, 128, 0)');

  // A worker that may not load its scripts never becomes active.
  const workerState = () =>
    page.evaluate(async () => (await navigator.serviceWorker.getRegistration())?.active?.state);
  await expect.poll(workerState).toBe('activated');
}, 120_000);

it("runs from the host's own server, with the courseware and the app of the guide", async () => {
  // The script tag to be replaced contains this run's origin because the ports are filled in
  // before the changes apply. Its replacement names `/classroom/`, which also switches the policy
  // to the one with 'self'.
  const page = await openHostPage({
    'roleType: 2': 'roleType: 1',
    "'math4'": "'guide'",
    [`<script type="module" src="${services().origin}/edu_sdk.bundle"></script>`]: fromGuide('/classroom/'),
    'let classroom;': `let classroom; ${fromGuide('const courseWareList')} ${fromGuide('const extApps')}`,
    'courseWareList: [],': 'courseWareList, extApps,',
  });
  await join(page);
  await enterRoom(page);
  await openFile(page, 'A cake in quarters', 'Public');
  await expect.poll(() => middleColour(page)).toBe('00A050');

  const openTally = async () => {
    await page.locator('.cabinet-tool').hover();
    await button(page, 'Tally').click();
  };
  // The app's script fails at the first opening, and the second has to request it again. The wait
  // for the failure is set up before the click that causes it.
  await page.route(APP_SCRIPT, (route) => route.abort(), { times: 1 });
  const failed = page.waitForEvent('requestfailed');
  await openTally();
  await failed;
  await openTally();
  const tally = page.locator('.app-plugin .foreign button');
  // Three clicks have to count to 3, so the foreign app keeps its state between them.
  for (let click = 0; click < 3; click++) await tally.click();
  await expect.poll(() => tally.textContent()).toBe('3');
});

it('leaves the keyboard to the page while a dialog is open, and lists devices that were never opened', async () => {
  // Without the device test nothing has opened a camera or microphone when the settings ask for
  // the list, yet the devices must appear by name.
  const page = await openHostPage({ 'pretest: true': 'pretest: false' });
  await button(page, 'Join').click();
  const field = page.getByLabel('Homework');
  const dialog = page.getByRole('dialog');
  for (const [opener, shown] of [
    ['Setting', 'fake_device_0'],
    ['User List', 'Amy'],
  ] as const) {
    await page.getByRole('button', { name: opener }).click();
    await dialog.getByText(shown).waitFor();
    // Both rounds type the same text, so what the first one left has to go, or the second would
    // read 'page 12page 12'.
    await field.clear();
    await field.click();
    await page.keyboard.type('page 12');
    expect(await field.inputValue()).toBe('page 12');
    // Back in the classroom, the keys are the dialog's and not of what lies behind it.
    await button(page, 'Leave').press('Tab');
    await page.keyboard.press('Escape');
    // The dialog has to be gone before the next round opens another.
    await dialog.waitFor({ state: 'detached' });
  }
});

it.each([
  ['edu_sdk.bundle', 'import'],
  ['edu_sdk.d.ts', 'interface LaunchOption'],
  ['licenses.md', 'react-dom'],
])('gets %s compressed', async (file, content) => {
  const reply = await fetch(`${services().origin}/${file}`);
  // `fetch` asks for gzip by itself and unpacks the body, so the header still tells how the file
  // was sent while `text()` gives plain content.
  expect(reply.headers.get('content-encoding')).toBe('gzip');
  expect(await reply.text()).toContain(content);
});
