/*
 * Checks that a class is heard in a browser that holds back sound until the user has acted on the
 * page. A small server builds a lecture page for the user named in the path, and a browser with
 * the strict autoplay policy opens it. `keepSounds` records what the page tries to play, and
 * `LOOK` reads the outcome over the DevTools protocol, because Playwright's own questions would
 * count as the gesture under test.
 */
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { enter } from '../class/entering';
import { launchBrowser } from '../support/browser';
import { usePeople, useServices } from '../support/use';

const services = useServices();
const people = usePeople();

/** What a link to a lecture opens: nobody has clicked anything when the class is there. */
const lecture = (origin: string, user: string) => `<!doctype html><title>Lecture</title>
<link rel="icon" href="data:,">
<div id="classroom" style="height: 90vh"></div>
<script src="${origin}/settings.js"></script>
<script type="module" src="${origin}/edu_sdk.bundle"></script>
<script type="module">
  const { appId, rtmToken } = (await (await fetch('${origin}/edu/v2/users/${user}/token')).json()).data;
  OrvanaEduSDK.config({ appId });
  await OrvanaEduSDK.launch(document.querySelector('#classroom'), {
    rtmToken, userUuid: '${user}', userName: '${user}', roleType: 2, roomUuid: 'lecture2', roomName: 'lecture',
    roomType: 2, language: 'en', pretest: false, courseWareList: [], listener() {},
  });
</script>`;

let host: Server;
let strict: Browser;
beforeAll(async () => {
  host = createServer((request, response) => {
    // The path without its slash is the user: `/early` gives a page for 'early'.
    response.setHeader('Content-Type', 'text/html').end(lecture(services().origin, request.url!.slice(1)));
  }).listen(0);
  // Port 0 lets the system choose a free one, which `host.address()` knows only once the server
  // listens.
  await new Promise((resolve) => host.once('listening', resolve));
  strict = await launchBrowser(['--autoplay-policy=document-user-activation-required']);
});
afterAll(async () => {
  host.close();
  await strict.close();
});

declare global {
  /** What the page has tried to play. */
  // eslint-disable-next-line no-var
  var sounds: HTMLMediaElement[];
}

/**
 * Whatever Playwright asks a page counts as the user's click, its look at a logged element too. So the
 * console is silent here, and the page is asked past Playwright.
 */
function keepSounds(): void {
  for (const level of ['debug', 'log', 'info', 'warn', 'error'] as const) console[level] = () => {};
  const { play } = HTMLMediaElement.prototype;
  globalThis.sounds = [];
  HTMLMediaElement.prototype.play = function () {
    // Muted elements are left out, since the autoplay policy lets them play anyway.
    if (!this.muted) sounds.push(this);
    return play.call(this);
  };
}

/**
 * Gives three texts: whether the class is there, how the sound fares, and the notice, or ''
 * without one. A refused `play()` leaves its element paused, which reads as 'silent'; only the
 * last element tried is looked at.
 */
const LOOK = `[
  document.querySelector('#classroom button') ? 'in class' : 'on the way',
  sounds.length === 0 ? 'nobody speaks' : sounds.at(-1).paused ? 'silent' : 'heard',
  document.querySelector('.sound-notice')?.innerText ?? '',
]`;

/** A board that its user may write on takes the touches: no click follows them. */
const takeTouches = () =>
  addEventListener('touchstart', (event) => event.preventDefault(), { capture: true, passive: false });

async function openLecture(user: string, options: { hasTouch?: boolean; isTaken?: boolean } = {}) {
  // Starts on a blank page because init scripts run only in documents loaded after they are added;
  // the lecture must find `play` already wrapped.
  const { page } = await people.open('about:blank', { browser: strict, hasTouch: options.hasTouch });
  await page.addInitScript(keepSounds);
  if (options.isTaken) await page.addInitScript(takeTouches);
  await page.goto(`http://localhost:${(host.address() as AddressInfo).port}/${user}`);
  const tools = await page.context().newCDPSession(page);
  const state = async () => {
    const { result } = await tools.send('Runtime.evaluate', { expression: LOOK, returnByValue: true });
    return result.value as string[];
  };
  return { page, state };
}

/**
 * Bare coordinates, as finding an element through a locator would already ask the page something.
 */
const click = ({ mouse }: Page) => mouse.click(500, 400);
const tap = ({ touchscreen }: Page) => touchscreen.tap(500, 400);
const LONG = { timeout: 60_000 };

it('asks for a click where the browser refuses to play sound, and is heard after any click or tap', async () => {
  const early = await openLecture('early', { hasTouch: true });
  // This user taps before anyone speaks. That gesture has to be enough for the teacher's sound
  // later, with no notice in between.
  await expect.poll(early.state, LONG).toEqual(['in class', 'nobody speaks', '']);
  await tap(early.page);

  const tom = await people.open(services().origin);
  await enter(tom.page, { name: 'tom', room: 'lecture', role: 'Teacher', kind: 'Lecture Hall' });
  await expect.poll(early.state, LONG).toEqual(['in class', 'heard', '']);

  // The second user's touches are cancelled, so the browser makes no click of them and the sound
  // has to start from the touch itself.
  for (const [user, options, gesture] of [
    ['mouse', {}, click],
    ['writer', { hasTouch: true, isTaken: true }, tap],
  ] as const) {
    const { page, state } = await openLecture(user, options);
    const notice = expect.stringContaining('Click anywhere to hear the class');
    await expect.poll(state, LONG).toEqual(['in class', 'silent', notice]);
    await gesture(page);
    await expect.poll(state, { message: user }).toEqual(['in class', 'heard', '']);
  }
}, 240_000);
