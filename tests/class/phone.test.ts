import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import type { Person } from '../support/browser';
import { usePeople, useServices } from '../support/use';
import { enter, type Entry } from './entering';

const services = useServices();
const people = usePeople();

const PATIENCE = { timeout: 30_000 };

/** Pixels: the least side of what a finger can hit. */
const FINGER = 40;

/** A slide of 16 to 9 as wide as the board, and something around it. */
const leastHeight = (width: number) => (width * 9) / 16 + 10;

/** Everything that stands in the room by itself. What lies on something else is no part. */
const PARTS =
  '.biz-header, .room-tile, .room-podium, .board-view, .courseware-tabs, .toolbar .tool, .board-zoom .icon-btn, .hands-up-pin .card, .chat-min, .chat';

/** On a phone that lies, the toolbar scrolls. */
const LYING_PARTS = '.biz-header, .video-player, .board-view, .chat';

/** What a designer would send back, in the room as it stands. */
const flaws = (page: Page, watched = PARTS): Promise<string[]> =>
  page.evaluate(
    ([parts, finger]) => {
      const found: string[] = [];
      const { innerWidth, innerHeight } = window;
      const shown = [...document.querySelectorAll<HTMLElement>(parts)].filter((part) => part.offsetHeight);
      const nameOf = (part: HTMLElement) => part.getAttribute('aria-label') ?? part.className;
      for (const [index, part] of shown.entries()) {
        const { left, top, right, bottom, width, height } = part.getBoundingClientRect();
        if (left < 0 || top < 0 || right > innerWidth || bottom > innerHeight)
          found.push(`${nameOf(part)} leaves the page`);
        if (part.matches('button') && Math.min(width, height) < finger)
          found.push(`${nameOf(part)} is small`);
        for (const other of shown.slice(index + 1)) {
          const box = other.getBoundingClientRect();
          if (left < box.right - 1 && box.left < right - 1 && top < box.bottom - 1 && box.top < bottom - 1)
            found.push(`${nameOf(part)} lies on ${nameOf(other)}`);
        }
      }
      if (document.documentElement.scrollWidth > innerWidth) found.push('the page scrolls sideways');
      return found;
    },
    [watched, FINGER] as const,
  );

async function fits({ page }: Person, size: string): Promise<void> {
  const [width, height] = size.split('x').map(Number) as [number, number];
  await page.setViewportSize({ width, height });
  await expect.poll(() => flaws(page), { message: size }).toEqual([]);
  const board = (await page.locator('.board-view').boundingBox())!;
  expect(board.width).toBe(width - 16);
  expect(board.height).toBeGreaterThan(leastHeight(board.width));
}

const SIZES = ['360x640', '390x844', '412x915'];

it.each<NonNullable<Entry['kind']>>(['One to One Classroom', 'Interactive Small Classroom', 'Lecture Hall'])(
  'gives the board the whole width of a phone held upright: %s',
  async (kind) => {
    const { origin } = services();
    const [tom, amy] = await Promise.all([people.open(origin), people.open(origin)]);
    const room = { room: 'phone', kind };
    await enter(tom.page, { name: 'tom', role: 'Teacher', ...room });
    await enter(amy.page, { name: 'amy', role: 'Student', ...room });
    await Promise.all([tom, amy].map(({ page }) => page.locator('.board-view').waitFor(PATIENCE)));
    const fitAll = async () => {
      for (const size of SIZES) await Promise.all([fits(tom, size), fits(amy, size)]);
    };
    await fitAll();

    // On the podium, and with a pen.
    await tom.page.evaluate(async () => {
      const { boardStore, roomStore, sceneStore } = globalStore!;
      if (sceneStore.sceneType) await roomStore.smallClassStore.teacherAcceptHandsUp('amy2');
      await boardStore.grantUserPermission('amy2');
    });
    await amy.page.locator('.board-zoom').waitFor(PATIENCE);
    await fitAll();

    // Her tools leave the next tile alone, and go when a finger has used them.
    const tile = tom.page.getByRole('group', { name: 'amy', exact: true });
    const tools = tom.page.locator('.tile-tools');
    await tile.press('Enter');
    await tools.waitFor();
    expect((await tools.boundingBox())!.width).toBeLessThan((await tile.boundingBox())!.width);
    await tools.dispatchEvent('pointerout', { pointerType: 'touch' });
    await tools.waitFor({ state: 'detached' });

    // The slide can be seen while she writes to the others.
    await amy.page.getByRole('button', { name: 'message' }).click();
    await expect.poll(() => flaws(amy.page)).toEqual([]);
    await tom.page.locator('.cabinet-tool').hover();
    await tom.page.getByRole('button', { name: 'Screen Share' }).click();
    const board = await amy.page.locator('.board-view').boundingBox();
    await expect.poll(() => amy.page.locator('.shared-screen').boundingBox(), PATIENCE).toEqual(board);
    await tom.page.getByRole('button', { name: 'Stop Screen Share' }).click();
    await amy.page.locator('.shared-screen').waitFor({ state: 'detached' });

    // Turned, all faces stand beside the chat, and turned back it is as before.
    await amy.page.setViewportSize({ width: 844, height: 390 });
    await expect.poll(() => flaws(amy.page, LYING_PARTS)).toEqual([]);
    await expect.poll(() => amy.page.locator('.video-player').count()).toBe(2);
    await amy.page.setViewportSize({ width: 390, height: 844 });
    await expect.poll(() => flaws(amy.page)).toEqual([]);
  },
  120_000,
);
