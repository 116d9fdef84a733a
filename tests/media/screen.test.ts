/*
 * Shares the teacher's screen and follows it on both pages: shown to the student, ended in two
 * ways, refused by the service, and cut off when the teacher leaves. What is captured is compared
 * by the labels of live tracks, so a screen left running shows up as an extra label beside the
 * camera's.
 */
import { expect, it } from 'vitest';
import { Role } from '../../src/wire/rest';
import type { Person } from '../support/browser';
import { usePeople, useServices } from '../support/use';
import { captured, enter, sees, seesNothingOf, toldTo, untilTold, useClassPage } from './use';

const services = useServices({ env: useClassPage() });
const people = usePeople();

async function openClass(room: string) {
  const [tom, amy] = [await people.open(services().origin), await people.open(services().origin)];
  await enter(tom, 'tom', Role.teacher, room);
  await enter(amy, 'amy', Role.student, room);
  return { tom, amy };
}

const share = ({ page }: Person): Promise<void> => page.evaluate(() => member.scene.startOrStopSharing());

const isSharing = ({ page }: Person): Promise<boolean> => page.evaluate(() => member.scene.sharing);

/** As the button in the browser's own bar does it. */
const endInBrowser = ({ page }: Person): Promise<void> =>
  page.evaluate(() => {
    // The screen is captured after the camera, so it is the last video track kept. `stop()` alone
    // fires no `ended` event, hence the event sent by hand.
    const screen = keptMedia.tracks.findLast(({ kind }) => kind === 'video')!;
    screen.stop();
    screen.dispatchEvent(new Event('ended'));
  });

it("shows the teacher's screen until it is ended, in the browser's own bar too", async () => {
  const { tom, amy } = await openClass('screen');
  // The second round also shows that sharing can start anew after the first end.
  for (const end of [endInBrowser, share]) {
    const cameras = await captured(tom, 'video');
    await share(tom);
    await sees(amy, 'screen');
    expect([await isSharing(tom), await isSharing(amy)]).toEqual([true, true]);
    await end(tom);
    await seesNothingOf(amy, 'screen');
    await expect.poll(async () => [await isSharing(tom), await isSharing(amy)]).toEqual([false, false]);
    expect(await captured(tom, 'video')).toEqual(cameras);
  }
});

it('captures once for two clicks, and not at all when the service refuses the screen', async () => {
  const { tom } = await openClass('refused');
  const cameras = await captured(tom, 'video');
  await services().stage({ match: 'PUT /cn/scene/', body: { code: 1, msg: 'no' } });
  // Neither click waits for the other. The length of 1 below then proves one message for both, and
  // nothing else told.
  await Promise.all([share(tom), share(tom)]);
  await untilTold(tom, 'toast.failed_to_initiate_screen_sharing_to_remote');
  expect(await toldTo(tom)).toHaveLength(1);
  expect(await captured(tom, 'video')).toEqual(cameras);
  expect(await isSharing(tom)).toBe(false);
});

it('switches everything off when the teacher leaves in the middle of it', async () => {
  const { tom, amy } = await openClass('left');
  await share(tom);
  await sees(amy, 'screen');
  await tom.page.evaluate(() => member.store.destroy());
  expect([...(await captured(tom, 'video')), ...(await captured(tom, 'audio'))]).toEqual([]);
  const states = async () => (await tom.connections()).map(({ state }) => state);
  // Any number of closed connections makes the same set, while no connections at all would make an
  // empty one and fail.
  await expect.poll(async () => new Set(await states())).toEqual(new Set(['closed']));
  await Promise.all([seesNothingOf(amy, 'tom'), seesNothingOf(amy, 'screen')]);
});
