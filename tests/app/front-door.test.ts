/*
 * Takes the home page through a browser against running services: filling in the form, passing the
 * device test, entering a class and leaving it again, and opening the recorder's page. Results are
 * read from the page itself, from the launch options in its session storage, and from the requests
 * and class state that the services report. `choose` and `fillIn` bring the form to the point
 * where it can be sent. Each test opens its own page, so no form is carried from one to the next.
 */
import { expect, it } from 'vitest';
import type { Page } from 'playwright-core';
import { barriers } from '../support/accessibility';
import { usePeople, useServices } from '../support/use';

const services = useServices();
const people = usePeople();

/**
 * Gives null while nothing is stored, since the fallback text 'null' parses to null.
 */
const storedLaunch = (page: Page) =>
  page.evaluate(
    () => JSON.parse(sessionStorage.getItem('home_store_demo_launch_options') ?? 'null') as unknown,
  );

async function choose(page: Page, question: string, answer: string) {
  await page.getByText(question).click();
  await page.getByRole('option', { name: answer }).click();
}

/** Whether the picture in the device test moves. */
const isPictureMoving = async (page: Page) => {
  const time = () =>
    page.locator('#stream-player video').evaluate((video: HTMLVideoElement) => video.currentTime);
  // One reading is kept and the poll waits for a later one, so a frozen picture fails here.
  // Nothing is returned: callers only await it.
  const start = await time();
  await expect.poll(time).toBeGreaterThan(start);
};

/** How the picture is turned in the end, by the page's rules and the player's own. */
const isMirrored = (page: Page) =>
  page
    .locator('#stream-player video')
    .evaluate((video) => new DOMMatrix(getComputedStyle(video).transform).a < 0);

it('leads a student from the home page over the device test into the class, and back again', async () => {
  const { page } = await people.open(services().origin);
  await page.getByPlaceholder('Please input your name').fill('amy');
  await choose(page, 'Please select class type', 'Lecture Hall');
  await choose(page, 'Please select your role', 'Student');
  const enter = page.getByRole('button', { name: 'Enter' });

  // The space makes the name invalid. The accessibility check runs while the error is on display,
  // a state that the later check doesn't see.
  await page.getByPlaceholder('Please input room name').fill('ma th');
  await page.getByText('Letter or number only').waitFor();
  expect(await enter.isDisabled()).toBe(true);
  expect(await barriers(page)).toEqual([]);

  await page.getByPlaceholder('Please input room name').fill('math');
  await enter.click();
  await page.getByText('Device Setting').waitFor();
  const requests = await services().received<{ url: string }>('rest');
  // The ids are the typed name plus a number: 'amy' with `roleType` 2 gives 'amy2', and 'math'
  // with `roomType` 2 gives 'math2'.
  expect(requests.map(({ record }) => record.url)).toContain('/edu/v2/users/amy2/token');
  expect(await storedLaunch(page)).toMatchObject({
    userUuid: 'amy2',
    roomUuid: 'math2',
    roleType: 2,
    roomType: 2,
    duration: 1800,
    courseWareList: [],
  });
  await isPictureMoving(page);
  // A mirrored picture has a negative horizontal scale: `scaleX(-1)` gives a matrix whose `a` is
  // -1.
  expect(await isMirrored(page)).toBe(false);
  await page.getByRole('checkbox', { name: 'mirror' }).click();
  await expect.poll(() => isMirrored(page)).toBe(true);
  await isPictureMoving(page);
  expect(await barriers(page)).toEqual([]);

  await page.getByRole('button', { name: 'Finish' }).click();
  // The services' own list of members shows that she has really joined, whatever the page
  // displays.
  await expect.poll(() => services().state('math2')).toMatchObject({ rtm: { members: ['amy2'] } });
  // The browser's own button must not leave her in the class, unseen.
  await page.goBack();
  await enter.waitFor();
  await expect.poll(() => services().state()).toMatchObject({ rtm: { sockets: 0 } });
});

async function fillIn(page: Page) {
  // Nothing is clicked before typing, so this also requires the page to focus the first field, the
  // room name, by itself. Tab then has to lead to the user's name.
  await page.locator('input:focus').waitFor();
  await page.keyboard.type('music');
  await page.keyboard.press('Tab');
  await page.keyboard.type('tom');
  // Like the button, the key does nothing before type and role are chosen.
  await page.keyboard.press('Enter');
  await choose(page, 'Please select class type', 'Lecture Hall');
  await choose(page, 'Please select your role', 'Assistant');
}

it('enters by the Enter key as by the button, into a class that begins now', async () => {
  const { page } = await people.open(services().origin);
  await fillIn(page);
  // Taken before the key is pressed, so a class that begins now can't have an earlier `startTime`.
  const now = Date.now();
  await page.getByPlaceholder('Please input your name').press('Enter');
  await page.getByText('Device Setting').waitFor();
  const launch = (await storedLaunch(page)) as { startTime: number };
  expect(launch).toMatchObject({ userUuid: 'tom3', roomUuid: 'music2' });
  expect(launch.startTime).toBeGreaterThanOrEqual(now);
});

it.each([
  ['token', '**/token'],
  ['configuration', '**/client/configs'],
])('says that the %s could not be had, and enters at the next try', async (_, request) => {
  const { page } = await people.open(services().origin);
  // Only the first request gets this answer; the second click reaches the real service and has to
  // succeed without a reload.
  await page.route(request, (route) => route.fulfill({ json: { code: 7, msg: 'out of order' } }), {
    times: 1,
  });
  await fillIn(page);
  const enter = page.getByRole('button', { name: 'Enter' });
  await enter.click();
  expect(await page.getByRole('alert').innerText()).toMatch(/^Could not enter the classroom: .*out of order/);
  await enter.click();
  await page.getByText('Device Setting').waitFor();
});

it('shows itself in a frame without storage, and lets the page around scroll', async () => {
  const { page } = await people.open(`${services().origin}/settings.js`);
  // A sandbox without `allow-same-origin` gives the frame an opaque origin, where touching
  // `sessionStorage` throws. The tall body gives the outer page something to scroll.
  await page.setContent(
    `<body style="height: 3000px"><iframe sandbox="allow-scripts" src="${services().origin}" width="900" height="600">`,
  );
  // Puts the pointer over the frame, so that the wheel turns there and the outer page moves only
  // if the frame lets the scrolling through.
  await page.frameLocator('iframe').getByPlaceholder('Please input your name').hover();
  const scroll = async () => {
    await page.mouse.wheel(0, 100);
    return page.evaluate(() => scrollY);
  };
  await expect.poll(scroll).toBeGreaterThan(0);
});

it('shows the recorder the class of its address, as an observer', async () => {
  const { origin } = services();
  const rtmToken = await services().token('rtm', { user: 'rec0' });
  const query = new URLSearchParams({
    appId: services().settings.appId,
    rtmToken,
    userUuid: 'rec0',
    userName: 'rec',
    roleType: '0',
    roomUuid: 'history4',
    roomName: 'history',
    roomType: '4',
    language: 'en',
  });
  await people.open(`${origin}/record.html?${query}`);
  await expect.poll(() => services().state('history4')).toMatchObject({ rtm: { members: ['rec0'] } });
});
