/*
 * Gives the courseware tests their hands and eyes: it works the storage dialog, the courseware
 * tabs and the mouse, and reads the board back from screenshots and element boxes. The functions
 * keep no state of their own and find everything through the page they are given. Those that
 * upload or list need the dialog open on the right tab, which openDisk sees to.
 */
import type { Locator, Page } from 'playwright-core';
import { expect } from 'vitest';

/** What a teacher does with the cloud disk and the tabs, and what anybody sees of it. */

export const diskOf = (page: Page): Locator => page.getByRole('dialog', { name: 'Cloud Storage' });

export async function openDisk(page: Page, tab: 'Public' | 'Personal' | 'Download'): Promise<void> {
  await page.locator('#pennet').waitFor();
  // The button is pressed only when no dialog is there, so a caller may use this merely to change
  // tabs.
  if (!(await diskOf(page).count())) await page.getByRole('button', { name: 'Cloud Storage' }).click();
  await page.getByRole('tab', { name: `${tab} Resources` }).click();
}

export const closeDisk = (page: Page) => diskOf(page).locator('.cloud-close').click();

export const listed = (page: Page) => diskOf(page).locator('.cloud-name').allTextContents();

export async function choose(page: Page, name: string, bytes: Uint8Array): Promise<void> {
  // Waited for before the click that causes it, or the event could pass unseen.
  const chooser = page.waitForEvent('filechooser');
  await diskOf(page).getByRole('button', { name: 'Upload' }).click();
  await (await chooser).setFiles({ name, mimeType: 'application/octet-stream', buffer: Buffer.from(bytes) });
}

/**
 * Resolves once the new name stands at the end of the list. By default that name is cut at the
 * first dot: "Fractions.final.PPTX" is listed as "Fractions". A name with an earlier dot, such as
 * "1. Song.mp3", would give "1", so its caller passes the listed name.
 */
export async function upload(
  page: Page,
  name: string,
  bytes: Uint8Array,
  listedAs = name.split('.')[0],
): Promise<void> {
  const before = await listed(page);
  await choose(page, name, bytes);
  await expect.poll(() => listed(page), { timeout: 30_000 }).toEqual([...before, listedAs]);
}

export async function openFile(page: Page, name: string, tab: 'Public' | 'Personal' = 'Personal') {
  await openDisk(page, tab);
  await diskOf(page).getByRole('button', { name, exact: true }).click();
  await closeDisk(page);
}

export const tabOf = (page: Page, name: string) =>
  page.locator('.courseware-tabs').getByRole('tab', { name });

/**
 * Waits until the tab is gone, so the same file can be opened again right after.
 */
export async function closeTab(page: Page, name: string): Promise<void> {
  await tabOf(page, name).locator('.tabs-tab-remove').click();
  await page.getByRole('button', { name: 'Confirm' }).click();
  await tabOf(page, name).waitFor({ state: 'detached' });
}

export const onBoard = (page: Page, text: string) => page.locator('#pennet').getByText(text, { exact: true });

/** "RRGGBB" of each pixel that the screen shows across the middle of the board, through all its layers. */
export async function middleRow(page: Page): Promise<string[]> {
  const { x, y, width, height } = (await page.locator('#pennet').boundingBox())!;
  const shot = await page.screenshot({ clip: { x, y: y + height / 2, width, height: 1 } });
  return page.evaluate(async (bytes) => {
    const picture = await createImageBitmap(new Blob([new Uint8Array(bytes)]));
    const pen = new OffscreenCanvas(picture.width, 1).getContext('2d')!;
    pen.drawImage(picture, 0, 0);
    // Four bytes for each pixel, of which the fourth, alpha, is dropped below: 0, 160, 80 becomes
    // "00A050".
    const { data } = pen.getImageData(0, 0, picture.width, 1);
    const hex = (value: number) => value.toString(16).padStart(2, '0').toUpperCase();
    return Array.from({ length: picture.width }, (_, at) =>
      [...data.subarray(4 * at, 4 * at + 3)].map(hex).join(''),
    );
  }, Array.from(shot));
}

export async function middleColour(page: Page): Promise<string> {
  const row = await middleRow(page);
  return row[Math.floor(row.length / 2)]!;
}

/** Pixels between the slide and the nearest control or edge of the board: negative when a part is hidden. */
export const roomAroundSlide = (page: Page): Promise<number> =>
  page.evaluate(() => {
    const [slide, board, toolbar, pager] = ['#pennet .ppt-sheet', '.board', '.toolbar', '.board-zoom'].map(
      (part) => document.querySelector(part)?.getBoundingClientRect(),
    );
    const { left, top, right, bottom } = slide!;
    // Without a pager the lower edge of the board is the limit.
    const floor = pager?.top ?? board!.bottom;
    // A short toolbar stands beside the slide or below it.
    const besideToolbar = Math.max(left - toolbar!.right, toolbar!.top - bottom);
    // The smallest gap decides: 10, 14, 12, 14 and -3 give -3, so one covered side is enough to
    // fail.
    return Math.round(
      Math.min(besideToolbar, left - board!.left, top - board!.top, board!.right - right, floor - bottom),
    );
  });

/** From the middle of the board; in pixels. */
export async function drag(page: Page, from: [number, number], to: [number, number]): Promise<void> {
  const { x, y, width, height } = (await page.locator('#pennet').boundingBox())!;
  await page.mouse.move(x + width / 2 + from[0], y + height / 2 + from[1]);
  await page.mouse.down();
  // Moves in eight steps, so the page sees a path and not one jump.
  await page.mouse.move(x + width / 2 + to[0], y + height / 2 + to[1], { steps: 8 });
  await page.mouse.up();
}
