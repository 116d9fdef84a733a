/*
 * Drives the wrapper over a fake client library and checks how it ends up when steps overlap, fail
 * or come twice. The fake is steered by two hooks: `device` holds back a capture, and `answer`
 * decides how a client's channel calls end, while `calls` records them in order. Many tests keep a
 * promise open, act in between and then let it settle. Tracks and clients are found by the order
 * in which they were made, so one more open or prepare call shifts the indices. The loss meter is
 * tested alone, without a wrapper.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { MediaEncryptionMode } from '../../enums';
import { FakeRtc, wrapperOver } from '../../testing/rtc';
import type { RtcUser } from '../rtc';
import { LossMeter } from './loss-meter';

const JOIN = { channel: 'math', token: 'token', uid: 7 };

/**
 * A fresh pair for each test, so that `clients[0]`, `tracks[0]` and ids such as `video0` count
 * from the start.
 */
function start() {
  const rtc = new FakeRtc();
  return { rtc, wrapper: wrapperOver(rtc) };
}

test.each([
  ['the test camera', 'openTestCamera', 'closeTestCamera'],
  ['the test microphone', 'openTestMicrophone', 'closeTestMicrophone'],
  ["the class's camera", 'openCamera', 'closeCamera'],
  ["the class's microphone", 'openMicrophone', 'closeMicrophone'],
  ['the shared screen', 'prepareScreenShare', 'stopScreenShare'],
  ['a camera of a class that was left', 'openCamera', 'reset'],
] as const)(
  '%s that is closed while the browser still asks the user stays off',
  async (_what, open, close) => {
    const { rtc, wrapper } = start();
    let allow = (): void => {};
    rtc.device = () => new Promise<void>((resolve) => (allow = resolve));
    const opening = wrapper[open]();
    // The close has to fall into the time when the request is pending. `allow` does nothing until
    // the fake has asked for the device, and calling it too early would leave `opening` waiting
    // for ever.
    await vi.waitFor(() => expect(rtc.tracks).toHaveLength(1));
    await wrapper[close]();
    allow();
    await opening;
    // The permission came after the close, so the late track must be closed and not stored. For
    // the screen, `ScreenShare.prepare` sees this by its changed `turn`.
    expect(rtc.tracks[0]!.isClosed).toBe(true);
    expect([wrapper.cameraTrack, wrapper.microphoneTrack, wrapper.screenVideoTrack]).toEqual([
      undefined,
      undefined,
      undefined,
    ]);
  },
);

test('leaves the class also when the shared screen does not get out', async () => {
  const { rtc, wrapper } = start();
  await wrapper.join(JOIN);
  await wrapper.prepareScreenShare();
  const [main, screen] = rtc.clients;
  // Only the screen's client refuses. The error still reaches the caller, but the main client must
  // have left before that, or the user would stay in the class.
  screen!.answer = () => Promise.reject(new Error('stuck'));
  await expect(wrapper.leave()).rejects.toThrow('stuck');
  expect(main!.calls).toEqual(['join math', 'leave']);
  expect(wrapper.joined).toBe(false);
});

test('the shared screen is encrypted like the class', async () => {
  const { rtc, wrapper } = start();
  // Makes the main client before the encryption is set, so both cases are covered: a client that
  // is already there and one that is made afterwards.
  wrapper.prepare();
  wrapper.enableMediaEncryptionConfig(true, { mode: MediaEncryptionMode.SM4_128_ECB, key: 'k3y' });
  await wrapper.prepareScreenShare();
  expect(rtc.clients.map(({ encryption }) => encryption)).toEqual(['sm4-128-ecb', 'sm4-128-ecb']);
});

test('a join that succeeds at the second try tells everything once', async () => {
  const { rtc, wrapper } = start();
  wrapper.prepare();
  const [client] = rtc.clients;
  client!.answer = () => Promise.reject(new Error('no'));
  await expect(wrapper.join(JOIN)).rejects.toThrow('no');
  client!.answer = () => {};
  // The failure has ended the first one.
  const indicator = vi.spyOn(client!, 'enableAudioVolumeIndicator');
  await wrapper.join(JOIN);
  expect(indicator).toHaveBeenCalledOnce();
  // The second try runs on the same client. A listener left over from the failed try would push
  // this one change twice.
  const states: unknown[] = [];
  wrapper.on('connection-state-change', (change) => states.push(change));
  client!.emit('connection-state-change', 'CONNECTED', 'CONNECTING');
  // The client tells only the two states; the wrapper adds the channel.
  expect(states).toEqual([{ curState: 'CONNECTED', revState: 'CONNECTING', channel: 'math' }]);
});

test('sends what is open in the class, and takes it off again', async () => {
  const { rtc, wrapper } = start();
  await wrapper.join(JOIN);
  await wrapper.openCamera();
  await wrapper.openMicrophone();
  await wrapper.unpublish();
  // `slice(1)` skips the join. The ids count through both kinds, so the microphone, opened second,
  // is `audio1`.
  expect(rtc.clients[0]!.calls.slice(1)).toEqual([
    'publish video0',
    'publish audio1',
    'unpublish video0',
    'unpublish audio1',
  ]);
});

test('a camera that nobody could be shown is off', async () => {
  const { rtc, wrapper } = start();
  await wrapper.join(JOIN);
  // The device itself is granted and only the sending fails. Without the close the camera would go
  // on filming for nobody.
  rtc.clients[0]!.answer = () => Promise.reject(new Error('no line'));
  await expect(wrapper.openCamera()).rejects.toThrow('no line');
  expect(rtc.tracks[0]!.isClosed).toBe(true);
});

test.each([
  ['camera', 'openCamera', 'closeCamera'],
  ['microphone', 'openMicrophone', 'closeMicrophone'],
] as const)('a %s is off at once, while the channel is busy with another device', async (_, open, close) => {
  const { rtc, wrapper } = start();
  await wrapper.join(JOIN);
  await wrapper[open]();
  let answer = (): void => {};
  rtc.clients[0]!.answer = () => new Promise<void>((resolve) => (answer = resolve));
  const closing = wrapper[close]();
  // There is no await since the close was called: the track must end in the same step, not once
  // the channel has answered.
  expect(rtc.tracks[0]!.isClosed).toBe(true);
  answer();
  await closing;
  expect(wrapper.publishedTrackIds).toEqual([]);
});

test('a camera that the channel does not let go has ended all the same', async () => {
  const { rtc, wrapper } = start();
  await wrapper.join(JOIN);
  await wrapper.openCamera();
  const ended: unknown[] = [];
  wrapper.on('track-ended', (track) => ended.push(track));
  rtc.clients[0]!.answer = () => Promise.reject(new Error('no line'));
  await expect(wrapper.closeCamera()).rejects.toThrow('no line');
  // The end is told although taking the track off was refused, so a listener can clear its picture
  // in either case.
  expect(ended).toEqual([{ video: true, trackId: 'video0', type: 'localCameraRenderer' }]);
});

test('a camera that is switched on while the old one is still being taken off stays on', async () => {
  const { rtc, wrapper } = start();
  await wrapper.join(JOIN);
  await wrapper.openCamera();
  let arrive = (): void => {};
  // Set after the first camera is open, so only the second one is held back. The close then
  // finishes while the new request is pending, and must not count as a close of the new camera.
  rtc.device = () => new Promise<void>((resolve) => (arrive = resolve));
  const closing = wrapper.closeCamera();
  const opening = wrapper.openCamera();
  await closing;
  arrive();
  await opening;
  expect(rtc.tracks.map(({ isClosed }) => isClosed)).toEqual([true, false]);
});

test('a microphone that is switched off while it is being sent has not failed', async () => {
  const { rtc, wrapper } = start();
  await wrapper.join(JOIN);
  const [client] = rtc.clients;
  let abort = (_reason: Error): void => {};
  // A publish stays open until some other call comes. That call first makes the publish fail and
  // then takes a timer's turn itself, so the failure is handled while the close is still under
  // way.
  client!.answer = async (call) => {
    if (call.startsWith('publish')) return new Promise((_, reject) => (abort = reject));
    // The client gives up at once, and then tells the gateway.
    abort(new Error('publish abort'));
    await new Promise((resolve) => setTimeout(resolve));
  };
  const opening = wrapper.openMicrophone();
  await vi.waitFor(() => expect(client!.calls).toContain('publish audio0'));
  client!.localTracks = [wrapper.microphoneTrack!];
  // Both promises must resolve: the aborted publish is a result of the close and must not reject
  // `opening`.
  await Promise.all([wrapper.closeMicrophone(), opening]);
  expect(rtc.tracks[0]!.isClosed).toBe(true);
});

test('the loss is that of the time since the last look', () => {
  const meter = new LossMeter();
  const look = (sendPackets: number, sendPacketsLost: number) =>
    meter.measure({ audio: { sendPackets, sendPacketsLost }, video: {} }).audio;
  look(1000, 10);
  // The share is lost / (sent + lost) since the last look. From 1000 to 1100 sent and 10 to 15
  // lost it is 5 / 105, or 4.76 percent. No new packets give 0, and so do counters that have
  // fallen. The look after the fall counts from zero: 10 / 150, or 6.67.
  expect([look(1100, 15), look(1100, 15), look(50, 0), look(140, 10)]).toEqual([4.76, 0, 0, 6.67]);
});

test('muting all lets go of whoever was subscribed, and brings them back; a failure changes no flag', async () => {
  const { rtc, wrapper } = start();
  await wrapper.join(JOIN);
  const [client] = rtc.clients;
  client!.remoteUsers = [{ uid: 5, hasAudio: true }, { uid: 6 }] as RtcUser[];
  await wrapper.subscribeAudio(client!.remoteUsers[0]!);
  const state = () => [wrapper.audioMuted, wrapper.subscribeAudioList, wrapper.unsubscribeAudioList];
  await wrapper.muteAllAudio(true);
  expect(state()).toEqual([true, [], [5]]);
  client!.answer = () => Promise.reject(new Error('no'));
  // `Subscriptions.change` notes an action only after the client has done it, so 5 stays among the
  // unsubscribed. The list of the silenced is kept too, which lets the next try bring 5 back.
  await expect(wrapper.muteAllAudio(false)).rejects.toThrow('no');
  expect(state()).toEqual([true, [], [5]]);
  client!.answer = () => {};
  await wrapper.muteAllAudio(false);
  expect(state()).toEqual([false, [5], []]);
  expect(client!.calls.slice(1, 3)).toEqual(['subscribe 5 audio', 'unsubscribe 5 audio']);
  // User 6 sends no sound, so the wish is noted without a call to the client. The uid may come as
  // a string.
  await wrapper.muteRemoteAudio('6', false);
  expect(client!.calls).not.toContain('subscribe 6 audio');
});

test("hands on the token's end and a sub channel's client, and counts the screen among what is sent", async () => {
  const { rtc, wrapper } = start();
  await wrapper.join(JOIN);
  const told = vi.fn<() => void>();
  wrapper.on('token-privilege-will-expire', told).on('token-privilege-did-expire', told);
  rtc.clients[0]!.emit('token-privilege-will-expire');
  rtc.clients[0]!.emit('token-privilege-did-expire');
  expect(told).toHaveBeenCalledTimes(2);
  const side = { ...JOIN, channel: 'side' };
  expect(await wrapper.joinSubChannel(side)).toBe(rtc.clients[1]);
  // The sub channel is joined already, so a second join hands out no client.
  expect(await wrapper.joinSubChannel(side)).toBeUndefined();
  await wrapper.openCamera();
  await wrapper.prepareScreenShare();
  await wrapper.startScreenShare({ params: JOIN });
  expect(wrapper.publishedTrackIds).toEqual(['video0', 'video1']);
  await wrapper.stopScreenShare();
  expect(wrapper.publishedTrackIds).toEqual(['video0']);
});

test.each([
  ['camera', 'openCamera', 'cameraTrack', 'closeMediaTrack'],
  ['microphone', 'openMicrophone', 'microphoneTrack', 'closeMediaTrack'],
  ['test camera', 'openTestCamera', 'cameraTestTrack', 'closeTestTrack'],
  ['test microphone', 'openTestMicrophone', 'microphoneTestTrack', 'closeTestTrack'],
  ['screen', 'prepareScreenShare', 'screenVideoTrack', 'closeScreenTrack'],
] as const)('a closed track of the %s frees its own place only', async (_what, open, slot, close) => {
  const { rtc, wrapper } = start();
  await wrapper[open]();
  // The table mixes several track types, and no single one fits each close method; `never` is
  // accepted by all of them.
  const first = wrapper[slot] as never;
  wrapper[close](first);
  expect(wrapper[slot]).toBeUndefined();
  await wrapper[open]();
  // Closes the old track again while a new one holds the place. Clearing the place without
  // comparing the tracks would lose the new one, which would then stay open.
  wrapper[close](first);
  expect(wrapper[slot]).toBe(rtc.tracks[1]);
  expect(rtc.tracks.map(({ isClosed }) => isClosed)).toEqual([true, false]);
  wrapper.reset();
});

test("one of the class's tracks is taken off and stays open; an unplugged one is told by its tag", async () => {
  const { rtc, wrapper } = start();
  await wrapper.join(JOIN);
  await wrapper.openCamera();
  await wrapper.openMicrophone();
  // A microphone's tag gets no camera. Nothing is captured for it either: the next track is
  // `tracks[2]`.
  expect(await wrapper.acquireCameraTrack('microphoneTrack')).toBeUndefined();
  await wrapper.unpublishTrack(wrapper.cameraTrack!);
  expect([wrapper.publishedTrackIds, wrapper.cameraTrack]).toEqual([['audio1'], rtc.tracks[0]]);
  const ended: unknown[] = [];
  wrapper.on('track-ended', (track) => ended.push(track));
  await wrapper.acquireCameraTrack('cameraTestRenderer');
  rtc.tracks[2]!.emit('track-ended');
  expect(ended).toEqual([{ resource: 'video', tag: 'cameraTestRenderer', trackId: 'video2' }]);
});

test("an interval replaces its namesake, and a reset leaves neither timers nor the screen's client", async () => {
  vi.useFakeTimers();
  // Registered at once, so that real timers return even when a check fails.
  onTestFinished(() => void vi.useRealTimers());
  const { wrapper } = start();
  const told: unknown[] = [];
  wrapper.on('local-audio-volume', ({ totalVolume }) => told.push(totalVolume));
  await wrapper.openTestMicrophone();
  for (const word of ['old', 'new']) wrapper.addInterval((each) => told.push(each), 'word', word, 400);
  await wrapper.prepareScreenShare();
  await wrapper.startScreenShare({ params: JOIN });
  // In 500 ms the volume is told once and the word once, at 400 ms. An old interval still running
  // would add its own word.
  vi.advanceTimersByTime(500);
  wrapper.reset();
  // Long enough for further rounds of both timers, so a survivor of the reset would show in
  // `told`.
  vi.advanceTimersByTime(1000);
  expect(told).toEqual([0.5, 'new']);
  expect([wrapper.screenClient, wrapper.localScreenUid]).toEqual([undefined, undefined]);
});
