/*
 * Checks that a confirmed exit stops a teacher's camera, microphone and shared screen while the
 * services are stalled, and that the dialog still shows its notice and then goes away.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { enter } from '../class/entering';
import { spawnServices, type ServicesProcess } from '../support/services';
import { usePeople } from '../support/use';

const people = usePeople();
let services: ServicesProcess;
beforeAll(async () => {
  services = await spawnServices();
});
afterAll(() => services.close());

/** Ms. Nobody who has clicked "leave" expects to be seen after this. */
const AT_ONCE = 500;

it('ends camera, microphone and shared screen at once on a dead line, says that it is leaving, and leaves', async () => {
  const tom = await people.open(services.origin);
  const { page } = tom;
  await enter(page, { name: 'tom', room: 'line', role: 'Teacher' });
  await page.getByRole('button', { name: 'Tools', exact: true }).hover();
  await page.getByRole('button', { name: 'Screen Share' }).click();
  await page.getByRole('button', { name: 'Stop Screen Share' }).waitFor();
  const open = async () =>
    (await tom.tracks()).filter(({ state }) => state === 'live').map(({ label }) => label);
  const devices = [/screen/, /Audio Input/, /fake_device/].map((label) => expect.stringMatching(label));
  // Each pattern must match some live label, in whatever order; further tracks may be there.
  await expect.poll(open, { timeout: 30_000 }).toEqual(expect.arrayContaining(devices));

  // Comes only after all three devices were seen live, or the empty list below would prove
  // nothing.
  services.stall();
  try {
    await page.getByRole('button', { name: 'Exit' }).click();
    await page.getByRole('button', { name: 'Confirm' }).click();
    await expect.poll(open, { timeout: AT_ONCE, interval: 50 }).toEqual([]);
    await page.getByRole('dialog').getByText('Leaving').waitFor();
    await page.getByRole('dialog').waitFor({ state: 'detached' });
  } finally {
    // Runs after a failed check too, so that the services aren't left stalled when they are
    // closed.
    services.resume();
  }
}, 120_000);
