/*
 * Plays tones and the browser's microphones through local audio tracks and checks levels, captures
 * and clean-up. `publish` acts as the connection: it sends a track through two peers in this page,
 * answers its requests to replace the sent track and wraps what arrives in a remote track. Levels
 * follow real sound, so they are mostly polled against two thresholds.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { TrackInternalEvent } from '../../foundation';
import { getAudioContext, getDeviceManager, MixingAudioTrack, RemoteAudioTrack, type LocalTrack } from '..';
import {
  closeAll,
  PATIENT,
  openMicrophone,
  openTone,
  sendThroughPeers,
  watchCaptures,
} from '../testing/tracks';

/** Levels run from 0 to 1. */
const AUDIBLE = 0.01;
/**
 * In the test of sending, a level of 0.005 passes neither as sound nor as silence, so a faint
 * remainder can't settle a check by chance.
 */
const SILENT = 0.001;

afterEach(() => {
  // Also reaches tracks that a test closed itself: `close` of a local audio track returns at once
  // the second time.
  closeAll();
  vi.restoreAllMocks();
});

/** Does for a track what a connection that sends it does. */
async function publish(track: LocalTrack) {
  const peers = await sendThroughPeers(track.getMediaStreamTrack(true));
  // Has to listen before the first `setVolume`. That call makes the graph's output the sent track,
  // and without the swap the far side would go on hearing the capture at its old volume.
  track.on(TrackInternalEvent.NEED_REPLACE_TRACK, (media, done, fail) => {
    peers.rtpSender.replaceTrack(media).then(done, fail);
  });
  const remote = new RemoteAudioTrack(peers.received, 11, 11);
  const close = () => {
    remote._destroy();
    peers.close();
  };
  return { remote, close };
}

test('levels of a sent and of the received track, with the volume in both', async () => {
  const tone = openTone();
  const { remote, close } = await publish(tone);
  await expect.poll(() => tone.getVolumeLevel(), PATIENT).toBeGreaterThan(AUDIBLE);
  await expect.poll(() => remote.getVolumeLevel(), PATIENT).toBeGreaterThan(AUDIBLE);
  // Volume 0 becomes a gain of 0 / 100 = 0. Silence arrives only if the graph's output has
  // replaced the track in the sender.
  tone.setVolume(0);
  await expect.poll(() => remote.getVolumeLevel(), PATIENT).toBeLessThan(SILENT);
  tone.setVolume(100);
  await expect.poll(() => remote.getVolumeLevel(), PATIENT).toBeGreaterThan(AUDIBLE);
  close();
});

test('no sound is so short that the level misses it', async () => {
  const tone = openTone();
  tone.setVolume(0);
  const { context, output } = tone._source;
  for (const _word of ['yes', 'no', 'yes']) {
    // A round starts only after the level has dropped, so an earlier pulse can't pass for the next
    // one.
    await expect.poll(() => tone.getVolumeLevel(), PATIENT).toBeLessThan(AUDIBLE);
    const start = context.currentTime + 0.1;
    // Opens the gain that volume 0 had closed for 30 ms. The start lies 0.1 s ahead so that both
    // changes are scheduled before their time has come.
    (output as GainNode).gain.setValueAtTime(1, start).setValueAtTime(0, start + 0.03);
    await expect.poll(() => tone.getVolumeLevel(), { interval: 20 }).toBeGreaterThan(AUDIBLE);
  }
});

// One value above the range, one below it, and one inside it that is no integer.
test.each([1001, -1, 10.5])('volume %d is refused and changes nothing', (volume) => {
  const tone = openTone();
  expect(() => tone.setVolume(volume)).toThrow('invalid volume: the value range is [0, 1000]. integer only');
  expect(tone._volume).toBe(100);
});

test('once the volume was set, another microphone feeds the track that is sent already', async () => {
  const captures = watchCaptures();
  const microphone = await openMicrophone();
  microphone.setVolume(200);
  // Taken after the volume change, so this is the graph's output and not the capture. A new device
  // then goes into the graph, and the sent track must stay the same object.
  const sent = microphone.getMediaStreamTrack(true);
  const devices = await getDeviceManager().getRecordingDevices();
  const other = devices.at(-1) as MediaDeviceInfo;
  await microphone.setDevice(other.deviceId);
  expect(microphone.getTrackLabel()).toBe(other.label);
  expect(microphone.getMediaStreamTrack(true)).toBe(sent);
  // The graph's output isn't counted here, as it doesn't come from getUserMedia. One live track
  // means that the earlier microphone was stopped.
  expect(captures.live()).toHaveLength(1);
  // The fake microphone beeps twice a second.
  await expect.poll(() => microphone.getVolumeLevel(), PATIENT).toBeGreaterThan(SILENT);
});

test('a microphone kept open while disabled is released by what comes after', async () => {
  const captures = watchCaptures();
  const microphone = await openMicrophone();
  await microphone.setEnabled(false, true);
  // Kept open means that the capture is still live but silenced through its `enabled` flag.
  expect(captures.live().map(({ enabled }) => enabled)).toEqual([false]);
  await microphone.setEnabled(true);
  expect(captures.live().map(({ enabled }) => enabled)).toEqual([true]);
  // Without the second argument the device is let go, even though it was kept open the time
  // before.
  await microphone.setEnabled(false);
  expect(captures.live()).toEqual([]);
  await microphone.setEnabled(true, true);
  expect(captures.live()).toEqual([microphone.getMediaStreamTrack(true)]);
});

test('a microphone kept open while disabled gives way to the one chosen meanwhile', async () => {
  const captures = watchCaptures();
  const microphone = await openMicrophone();
  const other = (await getDeviceManager().getRecordingDevices()).at(-1)!;
  // If the default were already the last microphone, the switch below would prove nothing.
  expect(microphone.getTrackLabel()).not.toBe(other.label);
  await microphone.setEnabled(false, true);
  await microphone.setDevice(other.deviceId);
  await microphone.setEnabled(true, true);
  expect(captures.live().map(({ label }) => label)).toEqual([other.label]);
});

test('a track that could not be disabled sounds again when it is enabled', async () => {
  const tone = openTone();
  // Only the first request is refused; enabling the track later meets no refusal.
  tone.once(TrackInternalEvent.NEED_REMOVE_TRACK, (_track, _done, fail) => fail(new Error('no gateway')));
  await expect(tone.setEnabled(false)).rejects.toThrow('no gateway');
  // The call failed, yet the sound is already off, so enabling must not take the track for one
  // that still runs.
  expect(tone.getMediaStreamTrack(true).enabled).toBe(false);
  await tone.setEnabled(true);
  expect(tone.getMediaStreamTrack(true).enabled).toBe(true);
});

test('a mix is heard as long as one member sounds, and takes the best settings of all', async () => {
  const mix = new MixingAudioTrack();
  const { remote, close } = await publish(mix);
  const mono = openTone({ bitrate: 48, sampleRate: 48_000 });
  const stereo = openTone({ bitrate: 64, stereo: true });
  mix.addAudioTrack(mono);
  mix.addAudioTrack(stereo);
  mix.addAudioTrack(stereo);
  expect(mix.trackList).toEqual([mono, stereo]);
  // The larger of the bitrates 48 and 64, the one sample rate that was given, and stereo because
  // one member has it.
  expect(mix._encoderConfig).toEqual({ bitrate: 64, sampleRate: 48_000, stereo: true });
  mix.removeAudioTrack(mono);
  await expect.poll(() => remote.getVolumeLevel(), PATIENT).toBeGreaterThan(AUDIBLE);
  mix.removeAudioTrack(stereo);
  expect(mix.getMediaStreamTrack(true).readyState).toBe('ended');
  close();
});

test('a track can be tapped and muted; closed it leaves no timer, and the last one no audio node', async () => {
  const tone = openTone();
  const frames: number[] = [];
  tone.setAudioFrameCallback(() => frames.push(0));
  // Takes the place of the first callback: a 0 among the frames would show that the first one
  // still runs.
  tone.setAudioFrameCallback(({ length }) => frames.push(length), 1024);
  await expect.poll(() => frames.length, PATIENT).toBeGreaterThan(2);
  expect(new Set(frames)).toEqual(new Set([4096]));
  tone.setAudioFrameCallback(null);

  await expect.poll(() => tone.getVolumeLevel(), PATIENT).toBeGreaterThan(AUDIBLE);
  tone._source.setMute(true);
  expect(tone.getVolumeLevel()).toBe(0);
  tone._source.setMute(false);
  await expect.poll(() => tone.getVolumeLevel(), PATIENT).toBeGreaterThan(AUDIBLE);

  const running = new Set<unknown>();
  // The real functions are taken before the spies replace them; called through `window` inside the
  // spies, they would call themselves without end.
  const { setInterval: start, clearInterval: end } = window;
  vi.spyOn(window, 'setInterval').mockImplementation(((...args: Parameters<typeof start>) => {
    const id = start(...args);
    running.add(id);
    return id;
  }) as typeof start);
  vi.spyOn(window, 'clearInterval').mockImplementation((id) => {
    running.delete(id);
    end(id);
  });
  // Opened after the spies are set, so its timer is counted, while those that `tone` started
  // earlier are not.
  const other = openTone();
  other.setVolume(50);
  expect(running.size).toBe(1);
  other.close();
  expect(running.size).toBe(0);
  // Nodes live as long as their context.
  const context = getAudioContext();
  // `other` is closed, but `tone` still needs the context that they share.
  expect(context.state).toBe('running');
  tone.close();
  await expect.poll(() => context.state, PATIENT).toBe('closed');
});
