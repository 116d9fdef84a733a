import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { usePeople, useServices } from '../support/use';

const services = useServices();
const people = usePeople();

/** More than the stops of any screen. */
const MOST_STOPS = 50;

/** The name of what has the focus; empty when it is lost. */
const focused = (page: Page) =>
  page.evaluate(() => {
    const { activeElement, body } = document;
    if (!activeElement || activeElement === body) return '';
    return activeElement.getAttribute('aria-label') ?? (activeElement.textContent || activeElement.id);
  });

const press = async (page: Page, ...keys: string[]) => {
  for (const key of keys) await page.keyboard.press(key);
};

/** Goes on with the tab key until the control of this name has the focus. */
async function tabTo(page: Page, name: string): Promise<void> {
  for (let stops = 0; stops < MOST_STOPS; stops++) {
    if ((await focused(page)).startsWith(name)) return;
    await press(page, 'Tab');
  }
  throw new Error(`the tab key doesn't reach ${name}`);
}

async function use(page: Page, name: string): Promise<void> {
  await tabTo(page, name);
  await press(page, 'Enter');
}

/** From the home page into a small class. `role` counts from the list's first one. */
async function enter(page: Page, name: string, role: number): Promise<void> {
  await page.locator('input:focus').waitFor();
  await page.keyboard.type('keys');
  await press(page, 'Tab');
  await page.keyboard.type(name);
  await press(page, 'Tab', 'Enter', 'ArrowDown', 'Enter', 'Tab', 'Enter');
  for (let step = 0; step < role; step++) await press(page, 'ArrowDown');
  await press(page, 'Enter');
  await use(page, 'Enter');
  await expect.poll(() => focused(page)).toContain('Device Setting');
  await use(page, 'Finish');
  await expect.poll(() => focused(page)).toBe('keys');
}

it('takes a class without a pointer, and the focus is never lost', async () => {
  const { origin } = services();
  const [{ page: tom }, { page: amy }] = await Promise.all([people.open(origin), people.open(origin)]);
  await enter(tom, 'tom', 0);
  await enter(amy, 'amy', 1);

  await amy.getByRole('group', { name: 'tom' }).waitFor();
  await use(amy, 'Raise Hand');
  await tom.getByRole('button', { name: 'Raise Hand 1 / 1' }).waitFor();
  await use(tom, 'Raise Hand');
  await expect.poll(() => focused(tom)).toBe('Accept co-video');
  await press(tom, 'Enter');
  await expect.poll(() => focused(tom)).toBe('Raise Hand 0 / 1');

  // Muted half way through a sentence, she goes on afterwards.
  await tabTo(amy, 'Please Input Message');
  await amy.keyboard.type('Good ');
  await use(tom, 'Enable Mute Chat');
  await amy.getByRole('status').getByText('muted').waitFor();
  await press(amy, 'x', 'Enter');
  await tabTo(tom, 'Disable Mute Chat');
  await press(tom, 'Enter');
  await expect.poll(() => amy.getByRole('textbox').isEnabled()).toBe(true);
  await amy.keyboard.type('morning');
  await press(amy, 'Enter');
  await tom.getByRole('log').getByText('Good morning').waitFor();

  // Her tile goes with the button that was pressed.
  await use(tom, 'amy');
  await use(tom, 'Close Podium');
  await tom.getByRole('group', { name: 'amy' }).waitFor({ state: 'detached' });
  await expect.poll(() => focused(tom)).toBe('keys');

  // One press closes a dialog, also while a control's tip is open.
  await use(amy, 'Setting');
  await tabTo(amy, 'Close');
  await amy.getByRole('tooltip', { name: 'Close' }).waitFor();
  await press(amy, 'Escape');
  await expect.poll(() => focused(amy)).toBe('Setting');

  await use(amy, 'Exit');
  await use(amy, 'Confirm');
  await amy.getByPlaceholder('Please input room name').waitFor();
});
