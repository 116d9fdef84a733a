/*
 * Shuts and opens the line of one browser and expects its page's `isBlocked` to follow. Amy's line
 * is shut before she enters the class, so the first round meets a network that was closed from the
 * start, while the second closes it after Tom's picture has moved on her page.
 */
import { expect, it } from 'vitest';
import { Role } from '../../src/wire/rest';
import type { Person } from '../support/browser';
import { MediaLine } from '../support/media-line';
import { usePeople, useServices } from '../support/use';
import { enter, sees, useClassPage } from './use';

/** Ms. A browser takes a few seconds to give up a way, and a busy machine many more. */
const PATIENCE = { timeout: 40_000 };
const TEST_TIMEOUT = 180_000;

const services = useServices({ env: useClassPage() });
const people = usePeople();

const isBlocked = ({ page }: Person) => page.evaluate(() => member.store.mediaStore.isBlocked);

it(
  'says so while the network lets no picture and no sound through, from the start or later on',
  async () => {
    const [tom, amy] = [await people.open(services().origin), await people.open(services().origin)];
    const line = await MediaLine.of(amy);
    await amy.page.reload();
    line.isShut = true;
    await enter(tom, 'tom', Role.teacher, 'firewall');
    await enter(amy, 'amy', Role.student, 'firewall');
    for (const time of ['at first', 'later on']) {
      line.isShut = true;
      await expect.poll(() => isBlocked(amy), { ...PATIENCE, message: time }).toBe(true);
      // A picture that moves again comes first; the flag is then given time of its own to fall.
      line.isShut = false;
      await sees(amy, 'tom', PATIENCE.timeout);
      await expect.poll(() => isBlocked(amy), PATIENCE).toBe(false);
    }
  },
  TEST_TIMEOUT,
);
