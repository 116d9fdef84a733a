import type { Locator, Page } from 'playwright-core';
import { enter, type Entry } from '../class/entering';
import { choose, diskOf, openDisk, openFile } from '../courseware/disk';

/** What a teacher does with a deck, and what anybody sees of it. */

export const sheetOf = (page: Page): Locator => page.locator('#pennet .ppt-sheet');

/** The lines of text that can be seen on the slide. */
export const readSlide = (page: Page, within = '#pennet'): Promise<string[]> =>
  page
    .locator(`${within} :is(.ppt-layers, .ppt-sheet [role=status])`)
    .allInnerTexts()
    .then((texts) => texts.flatMap((all) => all.split('\n').filter((line) => line.trim())));

export const forward = (page: Page) => page.getByRole('button', { name: 'forward', exact: true }).click();
export const backward = (page: Page) => page.getByRole('button', { name: 'back', exact: true }).click();

/** Where a point of a slide of 960 by 540 is in the window. */
export async function pointOf(page: Page, x: number, y: number): Promise<[x: number, y: number]> {
  const box = (await sheetOf(page).boundingBox())!;
  return [box.x + (x * box.width) / 960, box.y + (y * box.height) / 540];
}

/** With the mouse itself, so that whatever lies over the slide has its say. */
export const clickAt = async (page: Page, x: number, y: number) =>
  page.mouse.click(...(await pointOf(page, x, y)));

export async function comeIn(page: Page, entry: Entry): Promise<void> {
  await enter(page, entry);
  await page.locator('#pennet canvas').first().waitFor({ state: 'attached' });
}

export async function uploadDeck(page: Page, name: string, bytes: Uint8Array): Promise<void> {
  await openDisk(page, 'Personal');
  await choose(page, `${name}.pptx`, bytes);
  await diskOf(page).getByRole('button', { name, exact: true }).waitFor();
}

export async function showDeck(page: Page, name: string, bytes: Uint8Array): Promise<void> {
  await uploadDeck(page, name, bytes);
  await openFile(page, name);
}
