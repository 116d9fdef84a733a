/*
 * Plays whole lessons with the real stores in several browsers, and checks what the others see and
 * hear when somebody switches or changes a device. Commands go through `member`, a global of the
 * page; the results are read from the other pages, and `captured` tells which devices a page has
 * open. So a device that is off must be gone in two places: for the class, and at its owner's.
 * Each test takes a room of its own.
 */
import type { Browser } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import type { OrvanaRTCClient } from '../../src/webrtc-client';
import { ReplyCode, Role, type Envelope } from '../../src/wire/rest';
import { launchBrowser, type Person } from '../support/browser';
import { usePeople, useServices } from '../support/use';
import {
  captured,
  enter,
  hears,
  hearsNextBeep,
  openClass,
  sees,
  seesMuted,
  seesNothingOf,
  untilTold,
  useClassPage,
} from './use';

const services = useServices({ env: useClassPage() });
const people = usePeople();

// Chromium's second fake camera gives depth pictures, which can't be sent; the third is a real one.
let manyCameras: Browser;
beforeAll(async () => {
  manyCameras = await launchBrowser(['--use-fake-device-for-media-stream=device-count=3']);
});
afterAll(() => manyCameras.close());

const open = () => people.open(services().origin, { browser: manyCameras });
/**
 * Looks through all pages at the same time and fails with the first that fails.
 */
const all = (persons: Person[], look: (person: Person) => Promise<unknown>) => Promise.all(persons.map(look));

it('shows everybody the chosen camera, and nothing while it is off', async () => {
  const { tom, amy, ben } = await openClass({ room: 'devices', open });
  await all([tom, ben], (viewer) => sees(viewer, 'amy'));

  await amy.page.evaluate(() => member.scene.muteVideo('amy2'));
  await all([tom, ben], (viewer) => seesNothingOf(viewer, 'amy'));
  // Off means that the camera itself is released, not merely that its picture is held back.
  expect(await captured(amy, 'video')).toEqual([]);

  // Another camera is chosen, and nothing is sent before she wants to be seen again.
  const chosen = await amy.page.evaluate(async () => {
    const { pretestStore } = member.store;
    // The labels count from 0, so "_2" is the third camera, the one whose pictures can be sent.
    const other = pretestStore.cameraList.find(({ label }) => label.includes('_2'))!;
    await pretestStore.changeCamera(other.deviceId);
    return other.label;
  });
  expect(await captured(amy, 'video')).toEqual([]);
  await amy.page.evaluate(() => member.scene.unmuteVideo('amy2'));
  await all([tom, ben], (viewer) => sees(viewer, 'amy'));
  expect(await captured(amy, 'video')).toEqual([chosen]);

  // This time the camera is on, so the change has to reach the viewers without a new command, and
  // the one used before must be let go.
  await amy.page.evaluate(async () => {
    const { pretestStore } = member.store;
    await pretestStore.changeCamera(pretestStore.cameraList[0]!.deviceId);
  });
  await all([tom, ben], (viewer) => sees(viewer, 'amy'));
  expect(await captured(amy, 'video')).not.toContain(chosen);
});

it('lets the class hear the chosen microphone, and nothing while it is off', async () => {
  const [tom, amy] = [await open(), await open()];
  await enter(tom, 'tom', Role.teacher, 'microphones');
  await enter(amy, 'amy', Role.student, 'microphones');
  // Microphones are named by label here, because the ids are known only inside the page.
  const choose = (wanted: string) =>
    tom.page.evaluate((label) => {
      const { pretestStore } = member.store;
      const microphone = pretestStore.microphoneList.find((each) => each.label === label)!;
      return pretestStore.changeMicrophone(microphone.deviceId);
    }, wanted);
  await hearsNextBeep(amy, 'tom');
  await choose('Fake Audio Input 1');
  expect(await captured(tom, 'audio')).toEqual(['Fake Audio Input 1']);
  // Waits for a beep once more, since what was heard before the change says nothing about the new
  // microphone.
  await hearsNextBeep(amy, 'tom');

  await tom.page.evaluate(() => member.scene.muteAudio('tom1'));
  await seesMuted(amy, 'tom');
  // Chosen while muted: the choice is only remembered, nothing is opened, and unmuting then takes
  // the new microphone, not the one used last.
  await choose('Fake Audio Input 2');
  expect(await captured(tom, 'audio')).toEqual([]);
  await tom.page.evaluate(() => member.scene.unmuteAudio('tom1'));
  expect(await captured(tom, 'audio')).toEqual(['Fake Audio Input 2']);
  await hearsNextBeep(amy, 'tom');
});

it("lets the teacher switch a student's devices", async () => {
  const { tom, amy, ben } = await openClass({ room: 'remote', open });
  await hears(ben, 'amy');
  await tom.page.evaluate(() => member.scene.muteAudio('amy2'));
  await all([tom, ben, amy], (viewer) => seesMuted(viewer, 'amy'));
  // Amy's page acts on a command that comes to it through the room, hence the polling; in the
  // tests above the owner gave the command and it was done on return.
  await expect.poll(() => captured(amy, 'audio')).toEqual([]);
  await untilTold(amy, 'co_video.remote_close_microphone');

  await tom.page.evaluate(() => member.scene.muteVideo('amy2'));
  await all([tom, ben], (viewer) => seesNothingOf(viewer, 'amy'));
  await expect.poll(() => captured(amy, 'video')).toEqual([]);
  // The teacher can also switch the devices on again, without any action in Amy's page.
  await tom.page.evaluate(() => member.scene.unmuteVideo('amy2'));
  await tom.page.evaluate(() => member.scene.unmuteAudio('amy2'));
  await all([tom, ben], (viewer) => sees(viewer, 'amy'));
  await all([tom, ben], (listener) => hears(listener, 'amy'));
});

it('goes on showing a student who has asked too much of the services', async () => {
  const { tom } = await openClass({ room: 'debts', open });
  await sees(tom, 'amy');
  const { origin, settings } = services();
  const app = `${origin}/cn/edu/apps/${settings.appId}/v2/rooms/debts/extApps/notes/properties`;
  // The requests carry Amy's own id and token, so what they cost is counted against her and not
  // against the teacher.
  const headers = {
    'x-orvana-uid': 'amy2',
    'x-orvana-token': await services().token('rtm', { user: 'amy2' }),
  };
  // About 300 kB a time, so that few requests are enough to reach the limit.
  const body = JSON.stringify({ properties: { text: 'x'.repeat(300_000) } });
  const ask = async () => {
    const reply = await fetch(app, { method: 'PUT', headers, body });
    // The verdict is taken from the code in the body, not from the HTTP status.
    return ((await reply.json()) as Envelope).code;
  };
  // Every poll sends the whole body again, and this repetition is what brings her over the limit.
  await expect.poll(ask).toBe(ReplyCode.tooManyRequests);
  await sees(tom, 'amy', 2000);
});

it('shows and plays again what a listener has muted for himself', async () => {
  const [tom, amy] = [await open(), await open()];
  await enter(tom, 'tom', Role.teacher, 'listener');
  await enter(amy, 'amy', Role.student, 'listener');
  await Promise.all([sees(amy, 'tom'), hears(amy, 'tom')]);
  const isPlaying = await amy.page.evaluate(async () => {
    const { mediaService } = member.scene;
    // Tom is the only other person in the room, so he is the first entry.
    const { uid } = mediaService.remoteUsersRenderer[0]!;
    // With both muted their connection ends, and the next one brings new tracks.
    for (const mute of [true, false]) {
      // The first round mutes sound and picture, the second brings both back.
      await mediaService.muteRemoteAudio(uid, mute);
      await mediaService.muteRemoteVideo(uid, mute);
    }
    // Asked of the client only after the loop, because the tracks from before it are no longer the
    // ones in use.
    const { remoteUsers } = mediaService.sdkWrapper.client as OrvanaRTCClient;
    return remoteUsers[0]!.audioTrack?.isPlaying;
  });
  // Without a sound track the value is undefined, which fails here too.
  expect(isPlaying).toBe(true);
  await sees(amy, 'tom');
});
