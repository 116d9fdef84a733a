/*
 * Drives a StreamCoordinator against a fake client and compares the subscribe and unsubscribe
 * calls that come out. The tests feed in class streams and channel users, let faked time pass so
 * that the gathered changes are looked at, and read the calls made since the last reading.
 * Replacing client.answer keeps a call open or makes it fail, so that wishes can change while a
 * step is under way.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { EduStreamData } from '../room/records';
import { FakeClient } from '../testing/rtc';
import type { RtcUser } from './rtc';
import { StreamCoordinator } from './stream-coordinator';

/**
 * Without an audioTrack there is nothing to play, so these users show only what the client is
 * asked for.
 */
const user = (uid: number): RtcUser => ({ uid }) as RtcUser;

/**
 * The stream's id is the uid as text, because the coordinator matches class streams to channel
 * users by String(user.uid).
 */
const stream = (uid: number, hasVideo: boolean | number, hasAudio: boolean | number): EduStreamData =>
  new EduStreamData({
    streamUuid: String(uid),
    streamName: '',
    videoSourceType: 1,
    audioSourceType: 1,
    hasVideo,
    hasAudio,
    userInfo: { userUuid: `user${uid}`, userName: '', role: 'host' },
  });

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function start() {
  const client = new FakeClient();
  const coordinator = new StreamCoordinator();
  coordinator.updateRtcClient(client.client);
  /** What the client was asked for since the last call, once nothing more follows. */
  const asked = async (): Promise<string[]> => {
    // Runs the 10 ms gathering and what it sets off. A call that is kept open sets no timer, so
    // this returns even while a step hangs.
    await vi.runAllTimersAsync();
    // Emptying the record makes each call count in one reading only; sorting leaves the order of
    // calls untested.
    return client.calls.splice(0).toSorted();
  };
  return { client, coordinator, asked };
}

test('receives what both the class and the channel know of', async () => {
  const { coordinator, asked } = start();
  const amy = user(1);
  coordinator.addEduStreams([stream(1, 1, 0), stream(2, 1, 1)]);
  coordinator.addRtcStream(amy, 'audio');
  // User 2 is known to the class alone, and user 1 sends sound that the class marks 0, so nobody
  // has both yet.
  expect(await asked()).toEqual([]);
  coordinator.addRtcStream(amy, 'video');
  expect(await asked()).toEqual(['subscribe 1 video']);
  coordinator.addEduStreams([stream(1, false, true)]);
  expect(await asked()).toEqual(['subscribe 1 audio', 'unsubscribe 1 video']);
});

test('a private talk shuts the others out, and its end lets them in again', async () => {
  const { coordinator, asked } = start();
  coordinator.addEduStreams([stream(1, true, true), stream(2, true, true)]);
  for (const uid of [1, 2]) coordinator.addRtcStream(user(uid), 'audio');
  await asked();
  // The include list wins, so 2 stays although he is excluded too. Once the include key is
  // overwritten with undefined, the exclude list kept from here applies, and the two change
  // places.
  coordinator.updateSubscribeOptions({ includeAudioStreams: ['2'], excludeAudioStreams: ['2'] });
  expect(await asked()).toEqual(['unsubscribe 1 audio']);
  coordinator.updateSubscribeOptions({ includeAudioStreams: undefined });
  expect(await asked()).toEqual(['subscribe 1 audio', 'unsubscribe 2 audio']);
});

test('somebody who stops and begins again while others are being received is received anew', async () => {
  const { client, coordinator, asked } = start();
  coordinator.addEduStreams([stream(1, true, true), stream(2, true, true)]);
  coordinator.addRtcStream(user(1), 'video');
  await asked();
  let finish = (): void => {};
  client.answer = () => new Promise<void>((resolve) => (finish = resolve));
  coordinator.addRtcStream(user(2), 'video');
  // Stopping and beginning again fall into one gathering, so the two snapshots don't differ for
  // user 1. He is settled only because removeRtcStream noted him as stopped, and asked for again
  // because it forgot that he was received.
  coordinator.removeRtcStream(user(1), 'video');
  coordinator.addRtcStream(user(1), 'video');
  client.answer = () => {};
  finish();
  expect(await asked()).toEqual(['subscribe 1 video', 'subscribe 2 video']);
});

test('somebody whose connection is never made holds up nobody else, and is received when he begins anew', async () => {
  const { client, coordinator, asked } = start();
  let abort = (_reason: Error): void => {};
  client.answer = (call) =>
    call === 'subscribe 1 video' ? new Promise((_, reject) => (abort = reject)) : undefined;
  coordinator.addEduStreams([stream(1, true, true), stream(2, true, true)]);
  coordinator.addRtcStream(user(1), 'video');
  expect(await asked()).toEqual(['subscribe 1 video']);
  // User 1 is busy with his open step, so his sound has to wait, while user 2 is settled on his
  // own.
  coordinator.addRtcStream(user(2), 'video');
  coordinator.addRtcStream(user(1), 'audio');
  expect(await asked()).toEqual(['subscribe 2 video']);
  client.answer = () => {};
  // Stopping clears the received mark, so the late rejection plans no retry. The loop in settle()
  // then finds picture and sound both wanted and asks for them together.
  coordinator.removeRtcStream(user(1), 'video');
  coordinator.addRtcStream(user(1), 'video');
  abort(new Error('subscribe abort'));
  expect(await asked()).toEqual(['subscribe 1 audio', 'subscribe 1 video']);
});

test('somebody whom the client cannot get is asked for again, ever more rarely, until he is there or has gone', async () => {
  const { client, coordinator } = start();
  // Time moves by a fixed amount here, since each failure sets another timer and running them all
  // would find no end.
  const attempts = async (ms: number) => {
    await vi.advanceTimersByTimeAsync(ms);
    return client.calls.splice(0).length;
  };
  client.answer = (call) => (call.startsWith('subscribe') ? Promise.reject(new Error('no way')) : undefined);
  coordinator.addEduStreams([stream(1, true, true)]);
  coordinator.addRtcStream(user(1), 'video');
  const [soon, later] = [await attempts(10_000), await attempts(600_000)];
  expect(soon).toBeGreaterThan(2);
  expect(later).toBeGreaterThan(10);
  // Steady pauses of 2 s would give about 300 attempts in ten minutes; fewer than 50 shows that
  // the pauses grow.
  expect(later).toBeLessThan(50);

  client.answer = () => {};
  // The pending retry fires once and succeeds, which leaves no timer behind for the next minute.
  expect(await attempts(60_000)).toBe(1);
  expect(await attempts(60_000)).toBe(0);

  client.answer = () => Promise.reject(new Error('no way'));
  coordinator.addRtcStream(user(1), 'audio');
  await attempts(5000);
  // Forgetting him must also clear his retry timer, or the client would be asked for somebody who
  // has gone.
  coordinator.removeRtcStream(user(1), 'audio');
  expect(await attempts(60_000)).toBe(0);
});

test('what changes while a step is under way becomes one step', async () => {
  const { client, coordinator, asked } = start();
  let finish = (): void => {};
  client.answer = () => new Promise<void>((resolve) => (finish = resolve));
  coordinator.addEduStreams([stream(1, true, true)]);
  coordinator.addRtcStream(user(1), 'video');
  await asked();
  // While the subscribe is open, settle() returns at once for a busy user, so none of these
  // changes reaches the client.
  for (const hasVideo of [false, true, false, true]) {
    coordinator.addEduStreams([stream(1, hasVideo, true)]);
    expect(await asked()).toEqual([]);
  }
  coordinator.addEduStreams([stream(1, false, true)]);
  await asked();
  // The loop now compares only the latest wish with what is received: the picture is there and
  // unwanted, hence a single unsubscribe.
  finish();
  expect(await asked()).toEqual(['unsubscribe 1 video']);
});

test('nobody overhears a private talk whose speaker stopped and began again while he was being received', async () => {
  const { client, coordinator, asked } = start();
  let finish = (): void => {};
  client.answer = () => new Promise<void>((resolve) => (finish = resolve));
  const play = vi.fn<() => void>();
  const tom = { uid: 1, audioTrack: { isPlaying: false, play, setVolume() {} } } as unknown as RtcUser;
  coordinator.addEduStreams([stream(1, true, true)]);
  coordinator.addRtcStream(tom, 'audio');
  expect(await asked()).toEqual(['subscribe 1 audio']);
  coordinator.removeRtcStream(tom, 'audio');
  coordinator.updateSubscribeOptions({ excludeAudioStreams: ['1'] });
  // He sends again before the old subscribe has finished, so take() marks him as received once
  // more. Without that mark he would count as neither received nor wanted, and no unsubscribe
  // would follow. The exclude list also keeps resume() from playing him.
  coordinator.addRtcStream(tom, 'audio');
  finish();
  expect(await asked()).toEqual(['unsubscribe 1 audio']);
  expect(play).not.toHaveBeenCalled();
});

test('whoever begins to speak after the class was turned down is as soft as the others', async () => {
  const { coordinator, asked } = start();
  const volumes: Record<number, number> = {};
  const speaker = (uid: number): RtcUser => {
    const setVolume = (volume: number) => (volumes[uid] = volume);
    return { uid, audioTrack: { isPlaying: false, play() {}, setVolume } } as unknown as RtcUser;
  };
  coordinator.addEduStreams([stream(1, true, true), stream(2, true, true)]);
  coordinator.addRtcStream(speaker(1), 'audio');
  await asked();
  // Speaker 1 is turned from 100 to 30 here; speaker 2 isn't in the channel yet and gets the
  // remembered 30 just before he is played.
  coordinator.changePlaybackVolume(30);
  coordinator.addRtcStream(speaker(2), 'audio');
  await asked();
  expect(volumes).toEqual({ 1: 30, 2: 30 });
});
