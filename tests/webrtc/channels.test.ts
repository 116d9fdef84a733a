/*
 * Drives people in browser pages against the running services, to check a relay into other
 * channels, members with unequal encryption keys, and a page that downloads something or goes
 * away. `member` opens a page and joins it to a channel, and the tests then work on that page's
 * global `client` and `camera` through `evaluate`. Results are read in two ways: `toldTo` returns
 * the events recorded so far, while `seesAndHears` waits for media that arrives after its call.
 */
import { expect, it } from 'vitest';
import type { ChannelMediaInfo } from '../../src/webrtc-client';
import type { Person } from '../support/browser';
import { usePeople, useServices } from '../support/use';
import { join, openClient, publish, toldTo } from './client-page';
import { seesAndHears, useClientPage } from './use';

/** Ms. */
const PATIENCE = 30_000;

const services = useServices({ env: useClientPage() });
const people = usePeople();

async function member(channel: string, uid: number, secret?: string): Promise<Person> {
  const person = await openClient(services(), people);
  // The key is set between opening and joining, so the client has it by the time it enters the
  // channel.
  if (secret) await person.page.evaluate((own) => client.setEncryptionConfig('aes-128-gcm', own), secret);
  await join(services(), person, channel, uid);
  return person;
}

/**
 * The token is made for exactly this channel and uid. In a destination the uid is the one the
 * sender shows up with over there: the teacher is 1 in `math`, 50 in `annex` and 60 in `hall`.
 */
const place = async (channelName: string, uid: number): Promise<ChannelMediaInfo> => ({
  channelName,
  uid,
  token: await services().token('rtc', { channel: channelName, uid }),
});

const relay = (
  { page }: Person,
  operation: 'startChannelMediaRelay' | 'updateChannelMediaRelay',
  source: ChannelMediaInfo,
  destination: ChannelMediaInfo,
) =>
  page.evaluate(
    ([name, from, to]) => {
      // Built inside the page, because an object with methods doesn't survive the way through
      // `evaluate`. Only the plain infos cross over.
      const configuration = OrvanaRTC.createChannelMediaRelayConfiguration();
      configuration.setSrcChannelInfo(from);
      configuration.addDestChannelInfo(to);
      return client[name](configuration);
    },
    [operation, source, destination] as const,
  );

it('shows the teacher in another channel, follows her to a third, and ends with the stop', async () => {
  const [teacher, ben, cleo] = await Promise.all([member('math', 1), member('annex', 2), member('hall', 3)]);
  const source = await place('math', 1);
  await publish(teacher);
  await relay(teacher, 'startChannelMediaRelay', source, await place('annex', 50));
  await seesAndHears(ben, PATIENCE);

  await teacher.page.evaluate(() => camera.setEnabled(false));
  await expect.poll(() => toldTo(ben)).toContain('user-unpublished 50 video');
  await teacher.page.evaluate(() => camera.setEnabled(true));
  await seesAndHears(ben, PATIENCE);

  // The new configuration names `hall` alone, so `annex` drops out and Ben is told that 50 has
  // left.
  await relay(teacher, 'updateChannelMediaRelay', source, await place('hall', 60));
  await expect.poll(() => toldTo(ben)).toContain('user-left 50 LEAVE');
  await seesAndHears(cleo, PATIENCE);

  await teacher.page.evaluate(() => client.stopChannelMediaRelay());
  await expect.poll(() => toldTo(cleo)).toContain('user-left 60 LEAVE');
  // Her own channel has noticed nothing.
  await seesAndHears(await member('math', 4), PATIENCE);
});

it('gives a member with another key the error and no media', async () => {
  const teacher = await member('secret', 1, 'Right-key1!');
  await publish(teacher);
  const stranger = await member('secret', 2, 'Wrong-key1!');
  await publish(stranger);
  // Joins after both senders, so his events show whom he is told about: uid 1 with sound and
  // picture, and nothing of the stranger's uid 2.
  const student = await member('secret', 3, 'Right-key1!');
  await seesAndHears(student, PATIENCE);

  const media = async (person: Person) =>
    (await toldTo(person)).filter((line) => /published|crypt/.test(line));
  expect(await media(stranger)).toEqual(['crypt-error']);
  expect(await media(teacher)).toEqual([]);
  expect(await media(student)).toEqual(['user-published 1 audio', 'user-published 1 video']);
});

it('stays in the channel at a click on a download link, and leaves with the page', async () => {
  const [anna, ben] = await Promise.all([member('download', 1), member('download', 2)]);
  await publish(anna);
  const { page } = anna;
  // Only its answer shows that this link is no way out of the page.
  const headers = { 'Content-Disposition': 'attachment; filename=homework.txt' };
  await page.route('**/homework', (route) => route.fulfill({ headers, body: '1 + 1' }));
  await page.evaluate(() => {
    document.body.prepend(
      Object.assign(document.createElement('a'), { href: '/homework', text: 'Homework' }),
    );
  });
  // The wait has to begin before the click, or a quick download could be over before anybody
  // listens.
  await Promise.all([page.waitForEvent('download'), page.getByText('Homework').click()]);
  await seesAndHears(ben, PATIENCE);
  expect(await page.evaluate(() => client.connectionState)).toBe('CONNECTED');

  await page.goto('about:blank');
  await expect.poll(() => toldTo(ben)).toContain('user-left 1 LEAVE');
});
