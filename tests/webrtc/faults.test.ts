/*
 * Breaks the connection between client and services in various ways and checks that calls recover.
 * The services run in a process of their own, shared by the tests, which can drop a line, push a
 * message, delay an answer, be killed or be stalled. Most tests start from `call`, break something
 * for Anna, who has uid 1, and then compare the events told with the media that arrives. Each test
 * uses a channel of its own, so its faults can be aimed at one room.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import type { Person } from '../support/browser';
import { spawnServices, type ServicesProcess } from '../support/services';
import { usePeople } from '../support/use';
import { join, openClient, publish, toldTo } from './client-page';
import { seesAndHears, useClientPage } from './use';

const GRACE_SECONDS = 3;
/** Ms. The client's waits between its attempts grow while nobody answers. */
const PATIENCE = 30_000;

const page = useClientPage();
const people = usePeople();
let services: ServicesProcess;

beforeAll(async () => {
  // The same number goes to the services and into the length of the long cut below, so the two
  // can't drift apart.
  services = await spawnServices({ ...page, GRACE_SECONDS: `${GRACE_SECONDS}` });
});
afterAll(() => services.close());

const seeAndHear = (...persons: Person[]) =>
  Promise.all(persons.map((person) => seesAndHears(person, PATIENCE)));

/** Two people who see and hear each other. */
async function call(channel: string) {
  // The page's requests fail while nobody answers them.
  const open = { open: (url: string) => people.open(url, { allow: /api\/v1|upload|events/ }) };
  const [anna, ben] = [await openClient(services, open), await openClient(services, open)];
  await join(services, anna, channel, 1);
  await join(services, ben, channel, 2);
  await Promise.all([publish(anna), publish(ben)]);
  await seeAndHear(anna, ben);
  return { anna, ben };
}

/**
 * Hits only uid 1 of the room and keeps the line down for `hold` ms. Whether the others notice
 * depends on the grace time: 1000 stays below its 3 seconds, 5000 goes beyond.
 */
const cut = (room: string, hold: number) => services.drop('rtc', { room, user: '1', hold });

it('lets picture and sound go on while the line to the gateway is cut for a moment', async () => {
  const { anna, ben } = await call('blink');
  // Marks the end of Ben's events so far, so that `slice(told)` later gives only what the cut has
  // caused.
  const told = (await toldTo(ben)).length;
  await cut('blink', 1000);
  await seeAndHear(ben);
  // The new state comes first, then the old one: this line is the loss, the next one the return.
  await expect.poll(() => toldTo(anna)).toContain('connection-state-change RECONNECTING CONNECTED');
  await expect
    .poll(() => toldTo(anna), { timeout: PATIENCE })
    .toContain('connection-state-change CONNECTED RECONNECTING');
  await seeAndHear(anna, ben);
  expect((await toldTo(ben)).slice(told)).toEqual([]);
});

it('brings somebody back who was cut off for so long that the others saw him leave', async () => {
  const { anna, ben } = await call('gone');
  const told = (await toldTo(ben)).length;
  // (3 + 2) * 1000 = 5000 ms, two seconds more than the grace time, so Ben is told of a TIMEOUT.
  await cut('gone', (GRACE_SECONDS + 2) * 1000);
  await expect.poll(() => toldTo(ben), { timeout: PATIENCE }).toContain('user-left 1 TIMEOUT');
  // Ben was told the same words when the call began. Without the slice the poll would succeed at
  // once on that old event.
  await expect
    .poll(async () => (await toldTo(ben)).slice(told), { timeout: PATIENCE })
    .toContain('user-published 1 video');
  await seeAndHear(anna, ben);
});

it('sends both pictures of a camera that was published while the line was cut', async () => {
  const open = { open: (url: string) => people.open(url, { allow: /api\/v1/ }) };
  const anna = await openClient(services, open);
  await join(services, anna, 'parked', 1);
  // Comes before the publishing, which then has to set up a large and a small picture.
  await anna.page.evaluate(() => client.enableDualStream());
  await cut('parked', 1000);
  // Publishing has to wait for this event, or it could still get through on the old line.
  await expect.poll(() => toldTo(anna)).toContain('connection-state-change RECONNECTING CONNECTED');
  await publish(anna);
  const states = () =>
    anna.page.evaluate(() =>
      [client._highStream, client._lowStream].map((stream) => stream?.connectionState),
    );
  await expect.poll(states, { timeout: PATIENCE }).toEqual(['connected', 'connected']);
});

it('mends the small copy of a picture without a word to the application', async () => {
  const anna = await openClient(services, people);
  await join(services, anna, 'small', 1);
  await anna.page.evaluate(() => client.enableDualStream());
  await publish(anna);
  // The small picture goes first: the check for `media-reconnect` in the second round then proves
  // that mending it was silent. Only the loss of the large one may be told.
  for (const stream of ['_lowStream', '_highStream'] as const) {
    const read = () =>
      anna.page.evaluate((name) => [client[name]?.pc.ID, client[name]?.connectionState], stream);
    await expect.poll(read).toContain('connected');
    // The id names the connection to be reported as lost. A different id afterwards shows that it
    // was replaced and didn't merely stay connected.
    const [p2pid] = await read();
    expect((await toldTo(anna)).join()).not.toContain('media-reconnect');
    await services.push('rtc', { room: 'small', message: { _type: 'ON_P2P_LOST', _message: { p2pid } } });
    await expect.poll(read, { timeout: PATIENCE }).not.toContain(p2pid);
    await expect.poll(read, { timeout: PATIENCE }).toContain('connected');
  }
  expect((await toldTo(anna)).slice(-2)).toEqual(['media-reconnect-start 1', 'media-reconnect-end 1']);
});

it('gives somebody his tracks who subscribed while the line was cut', async () => {
  const { anna } = await call('asked');
  await cut('asked', 1000);
  await expect.poll(() => toldTo(anna)).toContain('connection-state-change RECONNECTING CONNECTED');
  const subscribing = anna.page.evaluate(async () => {
    const [ben] = client.remoteUsers;
    // Ben's tracks are given up first, so that both subscriptions are really asked for anew during
    // the cut.
    await client.unsubscribe(ben!);
    const tracks = await Promise.all([client.subscribe(ben!, 'audio'), client.subscribe(ben!, 'video')]);
    for (const track of tracks) track.play(document.body);
    return tracks.map((track) => track.getMediaStreamTrack(true).readyState);
  });
  expect(await subscribing).toEqual(['live', 'live']);
  await seeAndHear(anna);
});

it("gives somebody a user's sound who asked while their connection was rebuilt and the user's camera went off", async () => {
  const { anna, ben } = await call('rebuilt');
  await anna.page.evaluate(() => client.unsubscribe(client.remoteUsers[0]!, 'audio'));
  // Has to be staged before the loss is pushed. One matching request is held back for 2 seconds,
  // which leaves time to ask for the sound and switch off the camera.
  await services.stage({ match: 'rtc SUBSCRIBE', delay: 2000, times: 1 });
  const p2pid = await anna.page.evaluate(() => client._remoteStream.get(2)!.pc.ID);
  const message = { _type: 'ON_P2P_LOST', _message: { p2pid } };
  await services.push('rtc', { room: 'rebuilt', user: '1', message });
  await expect.poll(() => toldTo(anna)).toContain('media-reconnect-start 2');
  // Not awaited here, because Ben's camera has to go off while the request is still open.
  const subscribing = anna.page.evaluate(async () => {
    const track = await client.subscribe(client.remoteUsers[0]!, 'audio');
    track.play();
    return track.getMediaStreamTrack(true).readyState;
  });
  await ben.page.evaluate(() => camera.setEnabled(false));
  expect(await subscribing).toBe('live');
  await seesAndHears(anna, PATIENCE, 'audio');
});

it('brings everybody back after the service was killed and started again', async () => {
  const { anna, ben } = await call('killed');
  await services.kill();
  // What is asked for meanwhile waits, and comes true.
  const publishing = anna.page.evaluate(async () => {
    // Started while nobody answers and awaited only after the restart; awaiting it earlier would
    // keep the restart from being reached. The 2 tracks at the end are microphone and camera.
    await client.unpublish(camera);
    await client.publish(camera);
    return client.localTracks.length;
  });
  await services.restart();
  expect(await publishing).toBe(2);
  expect(await seeAndHear(anna, ben)).toEqual([true, true]);
});

it('notices a stalled line, and brings everybody back after it', async () => {
  const { anna, ben } = await call('stalled');
  for (const { page: own } of [anna, ben])
    await own.evaluate(() => {
      // Both limits are set before the stall, so that they hold when the answers stop.
      OrvanaRTC.setParameter('PING_PONG_TIME_OUT', 2);
      OrvanaRTC.setParameter('WEBSOCKET_TIMEOUT_MIN', 1000);
    });
  services.stall();
  const lost = 'connection-state-change RECONNECTING CONNECTED';
  await expect.poll(() => toldTo(anna), { timeout: PATIENCE }).toContain(lost);
  services.resume();
  expect(await seeAndHear(anna, ben)).toEqual([true, true]);
});
