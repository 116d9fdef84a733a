import { readFileSync } from 'node:fs';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { usePeople, useServices } from '../support/use';

const services = useServices();
const people = usePeople();

/** The page that README.md gives to copy, with these services in place of the usual ones. */
const example = () =>
  /```html\n(<!doctype html>[^]*?)```/
    .exec(readFileSync('README.md', 'utf8'))![1]!
    .replaceAll('http://localhost:8300', services().origin);

let host: Server;
beforeAll(async () => {
  host = createServer((_request, response) => {
    response.setHeader('Content-Type', 'text/html; charset=utf-8').end(example());
  }).listen(0);
  await new Promise((resolve) => host.once('listening', resolve));
});
afterAll(() => host.close());

const openHostPage = async () =>
  (await people.open(`http://localhost:${(host.address() as AddressInfo).port}`)).page;

const join = async (page: Page) => {
  await page.getByText('Join').click();
  await page.getByText('Device Setting').waitFor();
};
const enterRoom = async (page: Page) => {
  await page.getByRole('button', { name: 'Finish' }).click();
  await expect.poll(() => services().state('math')).toMatchObject({ rtm: { members: ['amy'] } });
  await page.getByText('Mathematics').waitFor();
};

it('has a class, ends it and has the next one, as the README says', async () => {
  const page = await openHostPage();
  const lines: string[] = [];
  page.on('console', (message) => lines.push(message.text()));
  const events = () => lines.filter((line) => line.startsWith('the class is'));
  const address = page.url();
  expect(await page.evaluate(() => typeof changeLanguage)).toBe('function');

  await join(page);
  expect(events()).toEqual(['the class is open']);
  const sound = page.waitForResponse(`${services().origin}/pretest_audio.mp3`);
  await page.getByRole('button', { name: 'Test' }).click();
  expect((await sound).ok()).toBe(true);
  await page.getByText('Leave').click();
  await expect.poll(events).toEqual(['the class is open', 'the class is over']);
  expect(await page.locator('#classroom').innerHTML()).toBe('');

  await join(page);
  await enterRoom(page);
  expect(page.url()).toBe(address);
});

/** What the page's own rules would change in the classroom. Their transitions would hide it for a moment. */
const changedBy = (page: Page, rules: string) =>
  page.evaluate((rules) => {
    const add = (text: string) =>
      document.head.appendChild(Object.assign(document.createElement('style'), { textContent: text }));
    const look = () => {
      const start = document.querySelector('#classroom')!.getBoundingClientRect();
      return [...document.querySelectorAll('#classroom :not(style)')].map((element) => {
        const { x, y, width, height } = element.getBoundingClientRect();
        const { opacity, border, textTransform } = getComputedStyle(element);
        const place = [x - start.x, y - start.y, width, height].map(Math.round);
        return [element.className, ...place, opacity, border, textTransform].join(' ');
      });
    };
    const still = add('* { transition: none !important; animation: none !important }');
    const before = look();
    const style = add(rules);
    const after = look();
    style.remove();
    still.remove();
    return after.filter((line, index) => line !== before[index]);
  }, rules);

it("keeps the classroom's look, whatever styles it brings", async () => {
  const rules = readFileSync('src/ui-kit/gallery/host-page.css', 'utf8');
  const page = await openHostPage();
  await join(page);
  expect(await changedBy(page, rules)).toEqual([]);
  await enterRoom(page);
  expect(await changedBy(page, rules)).toEqual([]);
});
