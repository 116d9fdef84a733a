/*
 * Holds a one to one class between two browsers, with the teacher in Chromium and the student in
 * Firefox. The teacher's picture has to run before the student enters; then pictures, sound and a
 * chat message are checked across the two. The camera trial runs beside the later checks and is
 * awaited before the last ones.
 */
import type { Browser } from 'playwright-core';
import { afterAll, expect, it } from 'vitest';
import { firefoxPath } from '../../tools/firefox.js';
import type { Person } from '../support/browser';
import { launchFirefox } from '../support/firefox';
import { usePeople, useServices } from '../support/use';
import { enter, write } from './entering';
import { seesMoving, tileOf } from './pictures';

const services = useServices();
const people = usePeople();

/** Ms. Two browsers start, and the machine may be busy with other tests. */
const PATIENCE = { timeout: 40_000 };
const LESSON_TIMEOUT = 180_000;
/** Ms. A camera whose statistics show no frames is called broken after about six seconds. */
const CAMERA_TRIAL = 9000;

/**
 * Stays undefined when the test is skipped, so closing has to allow for that.
 */
let firefox: Browser | undefined;
afterAll(() => firefox?.close());

const sees = (viewer: Person, name: string) => seesMoving(viewer, name, PATIENCE.timeout);

async function getsSound(listener: Person): Promise<void> {
  // Counts 0 while no sound stream comes in, so the poll goes on until there is one with packets.
  const packets = async () =>
    (await listener.connections())
      .flatMap(({ streams }) => streams)
      .find(({ direction, kind }) => direction === 'in' && kind === 'audio')?.packets ?? 0;
  await expect.poll(packets, PATIENCE).toBeGreaterThan(0);
}

it(
  'lets a student in Firefox and a teacher in Chromium see, hear and write to each other',
  async ({ skip }) => {
    skip(!firefoxPath(), 'there is no Firefox: install it, or set FIREFOX to its path');
    firefox = await launchFirefox();
    const { origin } = services();
    const [tom, amy] = await Promise.all([people.open(origin), people.open(origin, { browser: firefox })]);
    const lesson = { room: 'fox', kind: 'One to One Classroom' } as const;
    await enter(tom.page, { ...lesson, name: 'tom', role: 'Teacher' });
    // Who comes to a running picture has to ask for a key frame.
    await sees(tom, 'tom');
    await enter(amy.page, { ...lesson, name: 'amy', role: 'Student' });
    await Promise.all([sees(amy, 'tom'), sees(tom, 'amy'), getsSound(amy)]);
    // Not awaited here: the time passes while sound and chat are checked, and the wait at the end
    // is only for the rest.
    const trial = amy.page.waitForTimeout(CAMERA_TRIAL);
    await tileOf(tom, 'amy').locator('.volume-indicator').waitFor(PATIENCE);

    await write(amy.page.getByRole('textbox', { name: 'Please Input Message' }), 'good morning');
    await amy.page.keyboard.press('Enter');
    await tom.page.getByText('good morning').waitFor(PATIENCE);

    await trial;
    for (const person of [amy, tom])
      expect(await tileOf(person, 'amy').locator('.camera-broken-placeholder').count()).toBe(0);
    // The missing placeholder isn't enough; her own picture must still move after the trial.
    await sees(amy, 'amy');
  },
  LESSON_TIMEOUT,
);
