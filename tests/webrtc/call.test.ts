/*
 * Tests whole calls between browser pages that meet through the local services: media, switching,
 * lost and refused connections, screen sharing. Most tests seat Anna and Ben in a channel, wait
 * until Ben sees and hears her, then act inside a page and compare what the other is told, what
 * the gateway was asked or what the media statistics say. The services run once for all tests
 * here, so each call has a channel name of its own. The helpers that watch messages and requests
 * set a mark first and later give only what came after it.
 */
import { expect, it } from 'vitest';
import type { Person } from '../support/browser';
import { usePeople, useServices } from '../support/use';
import { join, openClient, publish, toldTo } from './client-page';
import { seesAndHears, useClientPage } from './use';

const services = useServices({ env: useClientPage() });
const people = usePeople();

async function enter(channel: string, uid: number): Promise<Person> {
  const person = await openClient(services(), people);
  // The fake microphone's beeps are short.
  await person.page.evaluate(() => OrvanaRTC.setParameter('AUDIO_SOURCE_VOLUME_UPDATE_INTERVAL', 50));
  await join(services(), person, channel, uid);
  return person;
}

/** Anna, user 1, sends; Ben receives. */
async function call(channel: string) {
  // The list is worked through in order, so Anna is seated before Ben, and both are there before
  // anything is published.
  const [anna, ben] = [await enter(channel, 1), await enter(channel, 2)];
  await publish(anna);
  await seesAndHears(ben);
  return { anna, ben };
}

/** What somebody is told from now on. */
async function news(person: Person): Promise<() => Promise<string[]>> {
  // The page's list only grows, so its present length is the mark: after 5 messages, `slice(5)`
  // begins with the sixth. Asking again gives the same news and whatever has been added.
  const { length } = await toldTo(person);
  return async () => (await toldTo(person)).slice(length);
}

/** The requests that the gateway gets from now on, shortened to the words that matter here. */
async function requests(): Promise<() => Promise<string[]>> {
  // Here the mark is the running number of the last record, or 0 when there is none yet, and the
  // service itself leaves out the older ones.
  const last = (await services().received('rtc')).at(-1)?.n ?? 0;
  return async () => {
    const received = await services().received<{ _type: string; _message: { state?: string } }>('rtc', last);
    // The pattern is not tied to the ends of the word, so SUBSCRIBE_CHANGE passes too.
    const media = received.filter(({ record }) => /PUBLISH|SUBSCRIBE/.test(record._type));
    // A missing state becomes an empty list, which `flat` removes: "PUBLISH offer" with a state,
    // plain "SUBSCRIBE" without one.
    return media.map(({ record }) => [record._type, record._message.state ?? []].flat().join(' '));
  };
}

/**
 * Needs a first remote user whose sound is already subscribed to; otherwise it throws in the page.
 */
const level = ({ page }: Person): Promise<number> =>
  page.evaluate(() => client.remoteUsers[0]!.audioTrack!.getVolumeLevel());

it('lets two people see and hear each other', async () => {
  const asked = await requests();
  const { ben } = await call('two');
  expect(await toldTo(ben)).toEqual([
    'connection-state-change CONNECTING DISCONNECTED',
    'connection-state-change CONNECTED CONNECTING',
    'user-joined 1',
    'user-published 1 audio',
    'user-published 1 video',
  ]);
  // Both of Anna's tracks go out with one offer, and Ben's second kind changes his subscription
  // instead of opening another.
  expect(await asked()).toEqual(['PUBLISH offer', 'SUBSCRIBE', 'SUBSCRIBE_CHANGE']);
  // Between two beeps the level falls, so it is read often enough to meet one.
  await expect.poll(() => level(ben), { interval: 50, timeout: 5000 }).toBeGreaterThan(0.01);
  const width = ben.page.evaluate(() => document.querySelector('video')!.videoWidth);
  expect(await width).toBeGreaterThanOrEqual(320);
});

// The two functions of a row run in the page, where `camera` and `client` are globals. The first
// word also goes into the channel name, which keeps the rows apart.
it.each([
  ['switched off', () => camera.setEnabled(false), () => camera.setEnabled(true)],
  ['unpublished', () => client.unpublish(camera), () => client.publish(camera)],
])('goes on with the sound while the camera is %s, and brings the picture back', async (_how, off, on) => {
  const { anna, ben } = await call(`camera ${_how}`);
  // Marked after the call stands and before the switch, so the messages and requests of the call
  // itself do not count.
  const [told, asked] = [await news(ben), await requests()];
  await anna.page.evaluate(off);
  await expect.poll(told).toEqual(['user-unpublished 1 video']);
  await seesAndHears(ben, 10_000, 'audio');
  // Somebody who comes now hears of the sound only.
  const cleo = await enter(`camera ${_how}`, 3);
  await expect.poll(() => toldTo(cleo)).toContain('user-published 1 audio');
  // Looked at only after the sound was announced; before that, a missing picture would prove
  // nothing.
  expect(await toldTo(cleo)).not.toContain('user-published 1 video');
  await anna.page.evaluate(on);
  await expect.poll(told).toContain('user-published 1 video');
  await Promise.all([seesAndHears(ben, 3000), seesAndHears(cleo, 3000)]);
  const publishing = (await asked()).filter((request) => request.startsWith('PUBLISH'));
  // One request for each switch, and no new "offer": the connection itself stays. The filter drops
  // what Ben and Cleo ask for as subscribers.
  expect(publishing).toEqual(['PUBLISH negotiation', 'PUBLISH negotiation']);
});

it('lets go of a camera that is switched off, and refuses to publish it', async () => {
  const { anna } = await call('disabled');
  const outcome = anna.page.evaluate(async () => {
    await camera.setEnabled(false);
    // Either way the outcome is a text: a publish that went through would give something other
    // than the code and fail the comparison.
    return client.publish(camera).then(String, (error: { code: string }) => error.code);
  });
  expect(await outcome).toBe('TRACK_IS_DISABLED');
  const videos = (await anna.tracks()).filter(({ kind }) => kind === 'video');
  // Exactly one camera track was ever captured, and it must be ended, not just disabled.
  expect(videos.map(({ state }) => state)).toEqual(['ended']);
});

it('does not send a camera again that was unpublished while everything was switched off', async () => {
  const anna = await enter('withdrawn', 1);
  await publish(anna);
  // The order matters: the camera is withdrawn while no track is enabled, and switching it on
  // afterwards must not bring it back among the published tracks.
  const sent = anna.page.evaluate(async () => {
    for (const track of [camera, microphone]) await track.setEnabled(false);
    await client.unpublish(camera);
    for (const track of [camera, microphone]) await track.setEnabled(true);
    return client.localTracks.map((track) => track.trackMediaType);
  });
  expect(await sent).toEqual(['audio']);
});

it('obeys the last of several quick switches', async () => {
  const { anna, ben } = await call('haste');
  // Starts four switches without waiting in between: camera off, camera on, microphone off,
  // microphone on. The last wish for both is on.
  await anna.page.evaluate(() =>
    Promise.all([camera, microphone].flatMap((track) => [false, true].map((on) => track.setEnabled(on)))),
  );
  expect(await seesAndHears(ben)).toBe(true);
});

it('sends several sounds as one', async () => {
  const { anna, ben } = await call('mix');
  const asked = await requests();
  const sent = await anna.page.evaluate(async () => {
    await client.publish(await OrvanaRTC.createMicrophoneAudioTrack());
    await client.publish(await OrvanaRTC.createMicrophoneAudioTrack());
    return client.localTracks.map((track) => track.trackMediaType);
  });
  expect(sent.toSorted()).toEqual(['audio', 'audio', 'audio', 'video']);
  // The mark was set after the call stood, so an empty list means that the added microphones
  // needed no negotiation and share the sound already being sent.
  expect(await asked()).toEqual([]);
  await seesAndHears(ben);
});

it('sends a small picture to those who ask for it', async () => {
  const { anna, ben } = await call('dual');
  // Taken from the statistics of Ben's incoming video, so it is the size that arrives, not the one
  // asked for; undefined while there is no such stream.
  const width = async () => {
    const streams = (await ben.connections()).flatMap((connection) => connection.streams);
    return streams.find(({ direction, kind }) => direction === 'in' && kind === 'video')?.width;
  };
  expect(await width()).toBe(640);
  await anna.page.evaluate(() => client.enableDualStream());
  // User 1, type 1 for the small picture; type 0 below asks for the large one again. Ben's width
  // goes from 640 to 160 and back.
  await ben.page.evaluate(() => client.setRemoteVideoStreamType(1, 1));
  await expect.poll(width, { timeout: 5000 }).toBe(160);
  await anna.page.evaluate(() => client.disableDualStream());
  await ben.page.evaluate(() => client.setRemoteVideoStreamType(1, 0));
  await expect.poll(width, { timeout: 5000 }).toBe(640);
});

it('sends the microphone as loud as it is set', async () => {
  const { anna, ben } = await call('volume');
  // Takes the highest of many readings, because a single one may fall between two beeps and look
  // like silence. The poll below repeats this until a whole window of 1500 ms stays quiet.
  const loudest = async (duration: number) => {
    const levels = [];
    for (const end = Date.now() + duration; Date.now() < end;) levels.push(await level(ben));
    return Math.max(...levels);
  };
  await anna.page.evaluate(() => microphone.setVolume(0));
  // What is under way is still heard.
  await expect.poll(() => loudest(1500), { timeout: 10_000 }).toBeLessThan(0.001);
  await anna.page.evaluate(() => microphone.setVolume(100));
  await expect.poll(() => loudest(1500), { timeout: 10_000 }).toBeGreaterThan(0.01);
});

/** The gateway loses what user 1 sends or user 2 receives, and refuses the first try to make it good. */
async function loseMedia(room: string, { page }: Person, uid: number): Promise<void> {
  const match = uid === 1 ? 'rtc PUBLISH' : 'rtc SUBSCRIBE';
  // Staged before the loss is announced, or the client's first try could get through. With `times:
  // 1` the second try meets the real gateway.
  await services().stage({ match, result: 'failed', times: 1 });
  // A sender has `_highStream`; a receiver has none and gives his stream from user 1 instead. The
  // ID tells the client which connection is meant.
  const p2pid = await page.evaluate(() => (client._highStream ?? client._remoteStream.get(1))!.pc.ID);
  const message = { _type: 'ON_P2P_LOST', _message: { p2pid } };
  await services().push('rtc', { room, user: `${uid}`, message });
}

it.each([
  ['sender', 1],
  ['receiver', 2],
])(
  'makes a new connection for one that the gateway has lost, at the second try too: %s',
  async (who, uid) => {
    const { anna, ben } = await call(who);
    const person = uid === 1 ? anna : ben;
    const told = await news(person);
    await loseMedia(who, person, uid);
    // In both rows the lost media are those of user 1, so sender and receiver alike are told "1".
    await expect.poll(told, { timeout: 5000 }).toContain('media-reconnect-end 1');
    await seesAndHears(ben);
  },
);

it.each([
  ['publishes', 1],
  ['subscribes', 2],
])('gives new media to somebody who %s again while his connection is lost', async (does, uid) => {
  const { anna, ben } = await call(does);
  const person = uid === 1 ? anna : ben;
  // Not awaited yet: the page must already be watching when the loss is brought about below. The
  // extra microphone is made beforehand, so that nothing delays the call once the state is
  // "disconnected".
  const outcome = person.page.evaluate(async () => {
    const other = await OrvanaRTC.createMicrophoneAudioTrack();
    // Looks the stream up anew each time, since a new one may have taken its place.
    const state = () => (client._highStream ?? client._remoteStream.get(1))?.connectionState;
    const isSending = Boolean(client._highStream);
    while (state() !== 'disconnected') await new Promise((resolve) => setTimeout(resolve, 5));
    await (isSending ? client.publish(other) : client.subscribe(client.remoteUsers[0]!, 'video'));
    return state();
  });
  await loseMedia(does, person, uid);
  expect(await outcome).toBe('connected');
  // What was heard before is still played.
  await seesAndHears(ben);
});

it('keeps no connection that the gateway has refused', async () => {
  const [anna, ben] = [await enter('refused', 1), await enter('refused', 2)];
  // Takes away what the page does by itself on this event, so that the only subscribing is the
  // test's own, after the refusal is staged.
  await ben.page.evaluate(() => client.removeAllListeners('user-published'));
  const open = async (person: Person) =>
    (await person.connections()).filter(({ state }) => state !== 'closed').length;
  await services().stage({ match: 'rtc PUBLISH', result: 'failed', times: 1 });
  await expect(publish(anna)).rejects.toThrow('UNEXPECTED_RESPONSE');
  expect(await open(anna)).toBe(0);
  // The refusal was for one request only, so this second try must succeed and shows that the first
  // left nothing in its way.
  await publish(anna);
  // Ben can subscribe only once his client knows of Anna's picture.
  await ben.page.waitForFunction(() => client.remoteUsers[0]?.hasVideo);
  await services().stage({ match: 'rtc SUBSCRIBE', result: 'failed', times: 1 });
  const subscribing = ben.page.evaluate(async () => {
    await client.subscribe(client.remoteUsers[0]!, 'video');
  });
  await expect(subscribing).rejects.toThrow('UNEXPECTED_RESPONSE');
  expect(await open(ben)).toBe(0);
});

it('knows how good the line is, and leaves when its page is closed', async () => {
  const { anna, ben } = await call('line');
  await ben.page.evaluate(
    () =>
      new Promise<void>((resolve) =>
        client.on('network-quality', ({ downlinkNetworkQuality: quality }) => {
          // A quality of 0 is passed over; the first other value ends the wait, and later ones
          // change nothing.
          if (quality) resolve();
        }),
      ),
  );
  await expect.poll(() => ben.page.evaluate(() => client.getRTCStats().RTT)).toBeGreaterThan(0);
  // Leaving for another page unloads the client without a call to `leave`; Ben must still be told
  // of a proper leave.
  await anna.page.goto('about:blank');
  await expect.poll(() => toldTo(ben)).toContain('user-left 1 LEAVE');
});

it('shows a shared screen beside the camera, and outlives its end', async () => {
  const { anna, ben } = await call('screen');
  // The screen takes a seat of its own, as user 100, through a second client in Anna's page.
  const token = await services().token('rtc', { channel: 'screen', uid: 100 });
  const seat = [services().settings.appId, 'screen', token, 100] as const;
  // A handle leaves the client object in the page, so that the test can call `leave` on the same
  // one later.
  const sharing = anna.page.evaluateHandle(async (args) => {
    const sharer = OrvanaRTC.createClient({ mode: 'live', codec: 'vp8', role: 'host' });
    const screen = await OrvanaRTC.createScreenVideoTrack({ encoderConfig: '720p' });
    await sharer.join(...args);
    await sharer.publish(screen);
    return sharer;
  }, seat);
  const sharer = await sharing;
  // Drops streams with no decoded picture yet: two remain once camera and screen both run.
  await expect.poll(() => ben.framesDecoded().then((frames) => frames.filter(Boolean))).toHaveLength(2);
  const told = await news(ben);
  await sharer.evaluate((second) => second.leave());
  await expect.poll(told).toEqual(['user-unpublished 100 video', 'user-left 100 LEAVE']);
  await seesAndHears(ben);
});

it('knows what the browser can do', async () => {
  const { page } = await openClient(services(), people);
  expect(await page.evaluate(() => OrvanaRTC.checkSystemRequirements())).toBe(true);
  const { video, audio } = await page.evaluate(() => OrvanaRTC.getSupportedCodec());
  // Further video codecs may follow VP8, but OPUS must be the only one for sound.
  expect([video[0], ...audio]).toEqual(['VP8', 'OPUS']);
});

it('tells a living picture from a still one', async () => {
  const person = await openClient(services(), people);
  const check = (isLiving: boolean) =>
    person.page.evaluate(async (moves) => {
      const canvas = document.createElement('canvas');
      const context = canvas.getContext('2d')!;
      const paint = () => {
        context.fillStyle = `hsl(${Math.random() * 360} 100% 50%)`;
        context.fillRect(0, 0, canvas.width, canvas.height);
      };
      // Painted once in either case, so the still canvas has a picture too and differs only in
      // never changing.
      paint();
      const timer = moves && setInterval(paint, 60);
      const [mediaStreamTrack] = canvas.captureStream().getVideoTracks();
      const track = OrvanaRTC.createCustomVideoTrack({ mediaStreamTrack: mediaStreamTrack! });
      const start = Date.now();
      const isActive = await OrvanaRTC.checkVideoTrackIsActive(track, 300);
      clearInterval(timer || undefined);
      // The living picture must be recognised in under 900 ms, while the still one takes at least
      // that long, three times the 300 handed over.
      return { isActive, isQuick: Date.now() - start < 900 };
    }, isLiving);
  const wrongKind = person.page.evaluate(async () => {
    const microphone = await OrvanaRTC.createMicrophoneAudioTrack();
    await OrvanaRTC.checkVideoTrackIsActive(microphone as never);
  });
  await expect(wrongKind).rejects.toThrow('INVALID_TRACK');
  expect(await check(true)).toEqual({ isActive: true, isQuick: true });
  expect(await check(false)).toEqual({ isActive: false, isQuick: false });
});
