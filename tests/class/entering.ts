import type { Page } from 'playwright-core';

export interface Entry {
  name: string;
  room: string;
  /** As the home page calls them. */
  role: 'Teacher' | 'Student' | 'Assistant' | 'Audience';
  kind?: 'One to One Classroom' | 'Interactive Small Classroom' | 'Lecture Hall';
}

async function choose(page: Page, question: string, answer: string) {
  await page.getByText(question).click();
  await page.getByRole('option', { name: answer, exact: true }).click();
}

/** From the home page to the device test. */
export async function approach(page: Page, { name, room, role, kind }: Entry): Promise<void> {
  await page.getByPlaceholder('Please input room name').fill(room);
  await page.getByPlaceholder('Please input your name').fill(name);
  await choose(page, 'Please select class type', kind ?? 'Interactive Small Classroom');
  await choose(page, 'Please select your role', role);
  await page.getByRole('button', { name: 'Enter' }).click();
}

/** From the home page over the device test into the class. */
export async function enter(page: Page, entry: Entry): Promise<void> {
  await approach(page, entry);
  await page.getByRole('button', { name: 'Finish' }).click();
}
