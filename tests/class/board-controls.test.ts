/*
 * Runs a teacher's whiteboard in a browser and checks its controls by where they stand and by what
 * the keyboard does to the texts on the board. The first test is one long chain: it writes two
 * texts, selects one, tries keys from outside the board, and then deletes and copies, so each step
 * needs the state that the last one left. The number of text containers is its measure of what a
 * key did. The second test compares the names of the offered buttons before, during and after a
 * screen share.
 */
import type { Locator } from 'playwright-core';
import { expect, it } from 'vitest';
import { usePeople, useServices } from '../support/use';
import { enter } from './entering';

const services = useServices();
const people = usePeople();

const PATIENCE = { timeout: 15_000 };

/**
 * Compares both axes strictly, so boxes that merely touch don't overlap: with one from x 0 to 10
 * and the other starting at x 10, 10 < 10 is false. A box is null for something invisible, so both
 * must be on screen.
 */
async function overlap(one: Locator, other: Locator): Promise<boolean> {
  const [a, b] = [(await one.boundingBox())!, (await other.boundingBox())!];
  return a.x < b.x + b.width && b.x < a.x + a.width && a.y < b.y + b.height && b.y < a.y + a.height;
}

it('covers no control, marks the tool in hand, and takes keys only from who is in the classroom', async () => {
  const { page } = await people.open(services().origin);
  await enter(page, { name: 'tom', role: 'Teacher', room: 'controls' });
  const [toolbar, pill, bar] = [
    page.locator('.toolbar'),
    page.locator('.board-zoom'),
    page.locator('.float-bar'),
  ];
  await page.locator('.pennet-whiteboard').waitFor(PATIENCE);
  await page.getByRole('group', { name: 'tom' }).locator('video').waitFor(PATIENCE);
  const tools = toolbar.locator('.tool');
  await tools.first().hover();
  await expect
    .poll(() => overlap(page.getByRole('tooltip'), toolbar.locator('.tool').nth(1)), PATIENCE)
    .toBe(false);

  await page.getByRole('button', { name: 'Pencil' }).click();
  await page.getByRole('button', { name: 'color' }).click();
  await page.getByRole('button', { name: 'Blue' }).click();
  // Choosing a colour must leave the pencil in hand. The locator is strict, so this also fails
  // when two tools are marked at once.
  expect(await toolbar.locator('.tool.active').getAttribute('aria-label')).toBe('Pencil');

  const [left, bottom] = [(await toolbar.boundingBox())!, (await pill.boundingBox())!];
  // Reckoned from the measured boxes: with a toolbar at x 10 that is 40 wide, the first text
  // starts at x 70.
  const places = [
    { x: left.x + left.width + 20, y: left.y + 200, cover: toolbar },
    // The bar would stand right over the pill.
    { x: bottom.x + bottom.width + 30, y: bottom.y + bottom.height, cover: pill },
  ];
  for (const [i, { x, y, cover }] of places.entries()) {
    await tools.nth(2).click();
    await page.mouse.click(x, y);
    await page.locator('.textarea-container .my-textarea').waitFor(PATIENCE);
    await page.keyboard.type(`text ${i}`);
    await bar.waitFor(PATIENCE);
    await expect.poll(() => overlap(bar, cover), PATIENCE).toBe(false);
  }
  await toolbar.getByRole('button', { name: 'color' }).click();
  await page.getByRole('button', { name: 'Enable Mute Chat' }).click();
  // No click leads back into the text first, so this arrives only if the two controls above left
  // it the focus.
  await page.keyboard.type(' on');
  // She goes on typing after a click on a control, on the board or elsewhere.
  await expect.poll(() => page.locator('.my-textarea').first().inputValue(), PATIENCE).toBe('text 1 on');

  // The matches are nested around the board, so the last one is the innermost. The delete button
  // is then looked up by its Chinese name.
  await page
    .locator('[lang]:has(.board)')
    .last()
    .evaluate((root) => root.setAttribute('lang', 'zh'));
  const texts = page.locator('.textarea-container');
  await tools.first().click();
  // Her view went along with the text behind the pill, and comes back.
  await expect
    .poll(async () => Math.abs((await texts.first().boundingBox())!.y - places[0]!.y), PATIENCE)
    .toBeLessThan(2);
  await page.mouse.click(places[0]!.x + 15, places[0]!.y + 2);
  const remove = page.getByRole('button', { name: '删除', exact: true });
  // With this button there, a text is selected. Without that, the keys below would have nothing to
  // delete and would prove nothing.
  await remove.waitFor(PATIENCE);
  // Stands outside the classroom's own elements. The tab index lets a click or a script focus it,
  // and the z-index keeps it clickable.
  await page.evaluate(() => {
    const host = Object.assign(document.createElement('p'), { textContent: 'the page around', tabIndex: -1 });
    host.style.cssText = 'position: fixed; top: 0; left: 0; z-index: 9999';
    document.body.append(host);
  });
  await page.getByText('the page around').click();
  await page.keyboard.press('Backspace');
  await page.getByRole('button', { name: 'Setting' }).click();
  await page.getByRole('dialog').getByRole('heading').click();
  await page.keyboard.press('Delete');
  await page.keyboard.press('Escape');
  // The page around takes the keyboard by itself, say for a dialog of its own.
  await page.getByText('the page around').focus();
  await page.keyboard.press('Backspace');
  // Somebody puts the class in full screen, and the chat closes in the middle of a sentence.
  await page.getByRole('textbox', { name: 'Please Input Message' }).fill('Good mor');
  await page.evaluate(() => globalStore!.boardStore.setFullScreen(true));
  // The focus has to have moved from the vanished chat to the heading before the key is pressed.
  await page.locator('h1:focus').waitFor(PATIENCE);
  await page.keyboard.press('Backspace');
  // A press beside the board is one in the classroom.
  await pill.locator('.zoom-value').click();
  // Settles all the presses above at once: if one of them had reached the board, a text would be
  // gone.
  expect(await texts.count()).toBe(2);
  await page.keyboard.press('Backspace');
  await expect.poll(() => texts.count(), PATIENCE).toBe(1);

  // A text that was marked on the page before is no longer what copying means.
  await page.getByText('the page around').dblclick();
  // One text is left, so the locator needs no `first()` here.
  const other = (await texts.boundingBox())!;
  await page.mouse.click(other.x + 15, other.y + 2);
  await bar.waitFor(PATIENCE);
  await page.keyboard.press('Control+c');
  await page.keyboard.press('Control+v');
  await expect.poll(() => texts.count(), PATIENCE).toBe(2);
});

it('offers over a shared screen only what works on it', async () => {
  const { page } = await people.open(services().origin);
  await enter(page, { name: 'tom', role: 'Teacher', room: 'screen' });
  // Reads the names in document order, and the comparisons below depend on that order too.
  const offered = () =>
    page
      .locator('.toolbar .tool, .board-zoom button')
      .evaluateAll((buttons) => buttons.map((button) => button.getAttribute('aria-label')));
  await page.locator('.pennet-whiteboard').waitFor(PATIENCE);
  const before = await offered();
  await page.getByRole('button', { name: 'Tools', exact: true }).hover();
  await page.getByRole('button', { name: 'Screen Share' }).click();
  await expect.poll(offered, PATIENCE).toEqual(['Tools', 'User List', 'full screen']);
  await page.getByRole('button', { name: 'Stop Screen Share' }).click();
  await expect.poll(offered, PATIENCE).toEqual(before);
});
