/*
 * Plays a one-to-one class and then a teacher alone in real browser pages, and checks what
 * outlasts a disturbance. In the first test a half-written message has to live through a shrunken
 * window and a full-screen board, without the student checking in a second time. In the second the
 * chat request is answered with an error, so that the message stays marked as unsent until a retry
 * gets through. The steps of each test build on the state left by the ones before.
 */
import { expect, it } from 'vitest';
import { usePeople, useServices } from '../support/use';
import { enter } from './entering';

const services = useServices();
const people = usePeople();

const PATIENCE = { timeout: 15_000 };

const ROOM = { room: 'geometry', kind: 'One to One Classroom' } as const;

it('keeps the class as it is when the board takes the whole page', async () => {
  const { origin } = services();
  const [tom, amy] = await Promise.all([people.open(origin), people.open(origin)]);
  await enter(tom.page, { name: 'tom', role: 'Teacher', ...ROOM });
  await enter(amy.page, { name: 'amy', role: 'Student', ...ROOM });
  const teacher = amy.page.getByRole('group', { name: 'tom' });
  await teacher.locator('video').waitFor(PATIENCE);
  const field = amy.page.getByRole('textbox', { name: 'Please Input Message' });
  await field.fill('half a');

  // The keyboard of a tablet takes its part of the page, and gives it back.
  const minimise = amy.page.getByRole('button', { name: 'message', expanded: true });
  await amy.page.setViewportSize({ width: 1280, height: 400 });
  await minimise.waitFor(PATIENCE);
  await amy.page.setViewportSize({ width: 1280, height: 720 });
  await minimise.waitFor({ state: 'detached', ...PATIENCE });
  // Typed without a click on the field, so the words arrive only if the focus has outlasted both
  // resizes.
  await amy.page.keyboard.type(' sentence');

  await tom.page.getByRole('button', { name: 'full screen' }).click();
  await teacher.waitFor({ state: 'detached', ...PATIENCE });
  await amy.page.getByRole('button', { name: 'message', expanded: false }).click();
  expect(await field.inputValue()).toBe('half a sentence');

  await tom.page.getByRole('button', { name: 'reduction' }).click();
  await teacher.locator('video').waitFor(PATIENCE);
  expect(await field.inputValue()).toBe('half a sentence');
  const requests = await services().received<{ method: string; url: string }>('rest');
  const checkIns = requests.filter(({ record }) =>
    /^PUT .*\/users\/amy2$/.test(`${record.method} ${record.url}`),
  );
  // A second PUT would mean that she had entered anew while the board was large. The pattern ends
  // at the user's id, so requests to longer paths don't count.
  expect(checkIns).toHaveLength(1);
});

it('keeps a message that could not be sent, says so once, and sends it again', async () => {
  const { page } = await people.open(services().origin);
  await enter(page, { name: 'tom', role: 'Teacher', room: 'history' });
  const field = page.getByRole('textbox', { name: 'Please Input Message' });
  await field.fill('lost');
  await page.route('**/chat', (route) => route.fulfill({ json: { code: 1, msg: 'no' } }));
  const toasts = page.getByText('Details: no');
  const unsent = page.getByRole('log').getByText('Not sent.');
  const again = page.getByRole('button', { name: 'Send again' });
  for (const send of [() => field.press('Enter'), () => again.click(), () => again.click()]) {
    // The wait begins before the sending, or a quick answer could be missed.
    await Promise.all([page.waitForResponse('**/chat'), send()]);
    await unsent.waitFor();
    // Three failures in a row still leave a single toast.
    expect([await field.inputValue(), await toasts.count()]).toEqual(['', 1]);
  }
  await page.evaluate(() => globalStore!.uiStore.fireToast('toast.chat_enable'));
  const places = () =>
    page.locator('.toasts > *').evaluateAll((all) => all.map((each) => each.getBoundingClientRect().top));
  await expect.poll(places).toEqual([50, 100]);
  await expect.poll(() => toasts.count(), PATIENCE).toBe(0);
  // From here the chat request reaches the service again, so the next retry can succeed.
  await page.unroute('**/chat');
  await again.click();
  await unsent.waitFor({ state: 'detached' });
  await page.getByRole('log').getByText('lost').waitFor();
});
