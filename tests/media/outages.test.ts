/*
 * Breaks the service under a running class and checks that a muted student's devices stay off, and
 * that she is seen and heard again once she unmutes. The tests run against one process of their
 * own, which they can stall, resume or make drop people, so each class takes a room of its own and
 * a stalled process has to be resumed before the next test.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { Role } from '../../src/wire/rest';
import type { Person } from '../support/browser';
import { spawnServices, type ServicesProcess } from '../support/services';
import { usePeople } from '../support/use';
import { captured, enter, hears, sees, SOON, useClassPage } from './use';

const GRACE_SECONDS = 2;
/** Ms. Reconnections wait a little longer with each attempt. */
const PATIENCE = 40_000;

const page = useClassPage();
const people = usePeople();
let services: ServicesProcess;
beforeAll(async () => {
  services = await spawnServices({ ...page, GRACE_SECONDS: `${GRACE_SECONDS}` });
});
afterAll(() => services.close());

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

/** Tom teaches, and Amy on the podium has switched off what she sends. */
async function openClass(room: string) {
  // Requests fail while nobody answers them.
  const open = () => people.open(services.origin, { allow: /./ });
  const [tom, amy] = [await open(), await open()];
  await enter(tom, 'tom', Role.teacher, room);
  await enter(amy, 'amy', Role.student, room);
  await tom.page.evaluate(() => member.small.teacherAcceptHandsUp('amy2'));
  // She had them on.
  await Promise.all([sees(tom, 'amy', PATIENCE), hears(tom, 'amy', PATIENCE)]);
  // Muting waits until Tom has seen and heard her, so that no lights later on means switched off
  // and not yet to start.
  await mute(amy);
  return { tom, amy };
}

const mute = ({ page }: Person) =>
  page.evaluate(() => Promise.all([member.scene.muteAudio('amy2'), member.scene.muteVideo('amy2')]));
const unmute = ({ page }: Person) =>
  page.evaluate(() => Promise.all([member.scene.unmuteAudio('amy2'), member.scene.unmuteVideo('amy2')]));

/** Everything whose light is on. */
const lights = async (person: Person): Promise<string[]> => [
  ...(await captured(person, 'audio')),
  ...(await captured(person, 'video')),
];

const outages = [
  {
    what: 'the line has stalled',
    room: 'stalled',
    async run() {
      services.stall();
      await pause(5000);
      services.resume();
    },
  },
  {
    what: 'the media service has forgotten everybody',
    room: 'forgotten',
    async run() {
      // With a grace of 2 s this is (2 + 2) * 1000 = 4000 ms, so the outage lasts longer than the
      // grace.
      const hold = (GRACE_SECONDS + 2) * 1000;
      await services.drop('rtc', { room: 'forgotten', hold });
      await pause(hold);
    },
  },
];

it.each(outages)('keeps a student muted when $what, and lets her speak again', async ({ room, run }) => {
  const { tom, amy } = await openClass(room);
  await run();
  await sees(amy, 'tom', PATIENCE);
  expect(await lights(amy)).toEqual([]);
  await unmute(amy);
  await Promise.all([sees(tom, 'amy', PATIENCE), hears(tom, 'amy', PATIENCE)]);
});

it('switches devices off at once, however dead the line is', async () => {
  const { tom, amy } = await openClass('dead');
  await unmute(amy);
  await hears(tom, 'amy', PATIENCE);
  services.stall();
  const muting = mute(amy);
  // The poll below runs while the muting is pending. Without a handler, a failure in that time
  // would count as an unhandled rejection; the `await` further down still throws it.
  muting.catch(() => {});
  await expect.poll(() => lights(amy), { timeout: SOON }).toEqual([]);
  services.resume();
  await muting;
  expect(await lights(amy)).toEqual([]);
});
