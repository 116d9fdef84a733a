/*
 * Lets real browsers send sound and pictures to each other through the gateway, and judges by what
 * arrives. `sit` opens a browser page and takes a seat in a channel; `publish` and `subscribe`
 * then start the media. The tests look at two things: the receiver's counters of frames, packets
 * and sound, and the list of pushes by which the gateway told the page what happened. Each test
 * has a channel of its own, since all share the same services.
 */
import { createSocket } from 'node:dgram';
import { expect, it, vi } from 'vitest';
import type { Person } from '../support/browser';
import { BOTH, publish, subscribe, takeSeat, ticketFor } from '../support/gateway';
import { blankPage } from '../support/services';
import { usePeople, useServices } from '../support/use';

/**
 * Two tests close a browser and give the gateway five seconds to notice; a grace of one second
 * fits well into that.
 */
const services = useServices({ page: blankPage, env: { GRACE_SECONDS: '1' } });
const people = usePeople();

const PATIENCE_MS = 10_000;

async function sit(channel: string, uid: number, codec?: string): Promise<Person> {
  const person = await people.open(services().origin);
  await takeSeat(person, channel, await ticketFor(services(), channel, uid), codec);
  return person;
}

/**
 * The first incoming stream of this kind over all connections of the page, or undefined while
 * there is none.
 */
const received = async (person: Person, kind: 'audio' | 'video') => {
  const streams = (await person.connections()).flatMap((connection) => connection.streams);
  return streams.find((stream) => stream.direction === 'in' && stream.kind === kind);
};

const pushesOf = (person: Person) => person.page.evaluate(() => gateway.pushes);

/** True once more has been seen and heard than now; with "video: false" more heard is enough. */
async function seesAndHears(person: Person, kinds = BOTH): Promise<boolean> {
  // The counters only grow while a stream lasts, so a picture that has frozen still shows a high
  // number. Only the difference from here on proves that media flows; a stream that doesn't exist
  // yet counts as 0.
  const before = [await received(person, 'video'), await received(person, 'audio')];
  return vi.waitFor(async () => {
    const [video, audio] = [await received(person, 'video'), await received(person, 'audio')];
    const frames = (video?.frames ?? 0) - (before[0]?.frames ?? 0);
    const sound = (audio?.soundEnergy ?? 0) - (before[1]?.soundEnergy ?? 0);
    // Throwing makes `waitFor` try again, and the last message is what a failing test shows. With
    // 40 frames before, 49 are too few and 50 pass; for sound, any growth will do.
    if ((kinds.video && frames < 10) || sound <= 0) throw new Error(`${frames} frames, sound ${sound}`);
    return true;
  }, PATIENCE_MS);
}

it('lets two people see and hear each other', async () => {
  const [anna, ben] = [await sit('two', 1), await sit('two', 2)];
  // Both publish before either subscribes, so that each finds the stream asked for.
  await Promise.all([publish(anna), publish(ben)]);
  await Promise.all([subscribe(anna, 2), subscribe(ben, 1)]);
  expect(await Promise.all([seesAndHears(anna), seesAndHears(ben)])).toEqual([true, true]);
});

it('brings the camera back on the connection on which it was switched off', async () => {
  const [anna, ben] = [await sit('camera', 1), await sit('camera', 2)];
  await publish(anna);
  await subscribe(ben, 1);
  await seesAndHears(ben);

  await anna.page.evaluate(() => gateway.change('video', false));
  await expect.poll(() => pushesOf(ben)).toContain('MUTE_VIDEO 1');
  // Taken once Ben has been told. Frames may still have been under way, so the check below allows
  // fewer than 30 more instead of none, while the sound proves that time has passed.
  const { frames = 0 } = (await received(ben, 'video')) ?? {};
  await seesAndHears(ben, { audio: true, video: false });
  expect((await received(ben, 'video'))?.frames).toBeLessThan(frames + 30);

  // Neither `publish` nor `subscribe` is called again: the picture has to return over what is
  // already there.
  await anna.page.evaluate(() => gateway.change('video', true));
  await seesAndHears(ben);
  expect((await pushesOf(ben)).slice(-2)).toEqual(['UNMUTE_VIDEO 1', 'ON_ADD_VIDEO_STREAM 1']);
});

it('shows a late joiner what is already there, and lets him add the picture without a new offer', async () => {
  const anna = await sit('late', 1);
  await publish(anna);
  // Ben may come only when the gateway knows of both streams. Otherwise he would be told of them
  // one by one as they start, and not on joining.
  await expect
    .poll(() => services().state('late'))
    .toMatchObject({ rtc: { channels: { late: { seats: [{ sends: BOTH }] } } } });
  const ben = await sit('late', 2);
  // Compared as a whole, so the order counts too: first the person, then the state of his devices,
  // then his streams.
  await expect
    .poll(() => pushesOf(ben))
    .toEqual([
      'ON_USER_ONLINE 1',
      'UNMUTE_AUDIO 1',
      'UNMUTE_VIDEO 1',
      'ON_ADD_AUDIO_STREAM 1',
      'ON_ADD_VIDEO_STREAM 1',
    ]);
  await subscribe(ben, 1, { audio: true, video: false });
  await seesAndHears(ben, { audio: true, video: false });
  expect((await received(ben, 'video'))?.packets ?? 0).toBe(0);
  // A bare request instead of `subscribe`, so that the picture must come over the connection that
  // so far brought sound alone.
  await ben.page.evaluate(() =>
    gateway.request('SUBSCRIBE_CHANGE', { stream_id: 1, audio: true, video: true }),
  );
  await seesAndHears(ben);
});

it('lets the picture go on while a socket is lost and taken up again', async () => {
  const [anna, ben] = [await sit('rejoin', 1), await sit('rejoin', 2)];
  await publish(anna);
  await subscribe(ben, 1);
  await seesAndHears(ben);
  // Ben must not notice the loss at all: after Anna's return the number of his pushes has to be
  // the same.
  const told = (await pushesOf(ben)).length;

  // Ben has published nothing, hence `audio: false`.
  expect(await anna.page.evaluate(() => gateway.rejoin())).toMatchObject({
    peers: [{ uid: 2, audio: false }],
  });
  await seesAndHears(ben);
  expect(await pushesOf(ben)).toHaveLength(told);

  // Unlike the lost socket above, nobody comes back this time, so Ben is told in the end.
  await anna.close();
  await expect.poll(() => pushesOf(ben), { timeout: 5000 }).toContain('ON_USER_OFFLINE 1');
});

it.each(['h264', 'vp9', 'av1'])('forwards %s', async (codec) => {
  // Only the sender is bound to the codec; the receiver has to accept what is forwarded.
  const [anna, ben] = [await sit(codec, 1, codec), await sit(codec, 2)];
  await publish(anna);
  await subscribe(ben, 1);
  await seesAndHears(ben);
  expect((await received(ben, 'video'))?.codec.toLowerCase()).toBe(`video/${codec}`);
});

it('switches between the full picture and its small copy without a break', async () => {
  const [anna, ben] = [await sit('levels', 1), await sit('levels', 2)];
  await publish(anna);
  // Adds the small copy beside the full stream, without a second sound.
  await anna.page.evaluate(() => gateway.publish({ audio: false, video: true }, 'low'));
  await subscribe(ben, 1);
  const width = async () => (await received(ben, 'video'))?.width;
  await expect.poll(width).toBe(640);
  // Type 1 asks for the small copy, 160 wide, and type 0 for the full picture, 640 wide. Ben
  // starts with the full one, so both directions are tried.
  for (const [level, wanted] of [
    [1, 160],
    [0, 640],
  ]) {
    await ben.page.evaluate(
      (stream_type) => gateway.request('SWITCH_VIDEO_STREAM', { stream_id: 1, stream_type }),
      level,
    );
    await expect.poll(width).toBe(wanted);
  }
  // The two copies are separate streams at the sender. A gap where one takes over from the other
  // would count here as lost packets.
  expect((await received(ben, 'video'))?.packetsLost).toBe(0);
});

it('heals a dead connection, and keeps nothing once everybody has gone', async () => {
  const [anna, ben] = [await sit('ends', 1), await sit('ends', 2)];
  await publish(anna);
  await expect.poll(() => pushesOf(anna)).toContain('ON_PUBLISH_STREAM');
  await subscribe(ben, 1);
  // Closed in the page without a word to the gateway, which has to find out by itself and tell
  // Ben.
  await ben.page.evaluate(() => keptMedia.connections.at(-1)!.close());
  await expect.poll(() => pushesOf(ben)).toContain('ON_P2P_LOST');
  // The same call as the first time is enough to get a new connection.
  await subscribe(ben, 1);
  expect(await seesAndHears(ben)).toBe(true);

  await anna.page.evaluate(async () => {
    await gateway.request('UNPUBLISH', { stream_id: 1, stream_type: 'high' });
    await gateway.request('LEAVE');
  });
  await expect
    .poll(async () => (await pushesOf(ben)).slice(-2))
    .toEqual(['ON_REMOVE_STREAM 1', 'ON_USER_OFFLINE 1']);
  await Promise.all([anna.close(), ben.close()]);
  // Compared exactly, so a single forgotten timer, socket or connection fails the test.
  await expect
    .poll(() => services().state(), { timeout: 5000 })
    .toEqual({
      rooms: [],
      timers: 0,
      sockets: 0,
      rtm: { sockets: 0, timers: 0 },
      rtc: { channels: {}, connections: 0 },
      board: {},
    });
});

it('goes on when strangers send packets to its port', async () => {
  const [anna, ben] = [await sit('strangers', 1), await sit('strangers', 2)];
  await publish(anna);
  await subscribe(ben, 1);
  // The gateway's answer names the address and port at which it takes media; strangers aim at the
  // same one.
  const answer = await ben.page.evaluate(() => keptMedia.connections[0]!.remoteDescription!.sdp);
  const [, host, port] = /udp \d+ (\S+) (\d+)/.exec(answer)!;
  const stranger = createSocket('udp4');
  const packets = [
    // A farewell and a new greeting of the handshake, in the clear and with a forged sign of encryption.
    ...[0, 1].flatMap((epoch) => [
      [21, 254, 253, 0, epoch, 0, 0, 0, 0, 0, 9, 0, 2, 1, 0],
      [22, 254, 253, 0, epoch, 0, 0, 0, 0, 0, 9, 0, 12, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0],
    ]),
    // By first byte: address checks, handshake, media and its reports, and what belongs to nobody.
    ...[0, 1, 20, 25, 64, 128, 129, 255].flatMap((first) =>
      [1, 13, 60, 1400].map((length) => Buffer.alloc(length, 0xff).fill(first, 0, 1)),
    ),
  ];
  // One after the other, 36 in all: four of the handshake, and eight first bytes in four lengths
  // each. The socket may close only when the last has been sent.
  for (const packet of packets)
    await new Promise((sent) => stranger.send(Buffer.from(packet), Number(port), host, sent));
  stranger.close();
  expect(await seesAndHears(ben)).toBe(true);
  expect(await pushesOf(ben)).not.toContain('ON_P2P_LOST');
});
