/*
 * Plays short generated tones through real tracks in the browser and checks what a listener would
 * notice: level, position, state changes and error codes. The tests get their track from `open`,
 * which also records state changes in order, so a whole run can be compared with one list. The
 * failure cases call `openBufferSource` directly, since no track comes of them.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import type { BufferSourceConfig } from '..';
import { PATIENT } from '../testing/tracks';
import { toneFile } from '../testing/sound-file';
import { openBufferSource } from './open-buffer-source';

afterEach(() => void vi.restoreAllMocks());

/**
 * The track is closed when the test finishes, also after a failed expectation, so a test that
 * closes it itself closes it twice.
 */
async function open(config: BufferSourceConfig) {
  const track = await openBufferSource(config);
  onTestFinished(() => track.close());
  const states: string[] = [];
  track.on('source-state-change', (state) => states.push(state));
  return { track, states };
}

const openTone = (seconds: number) => open({ source: new File([toneFile(seconds)], 'tone.wav') });

test('plays, pauses, seeks and stops, and is heard only while it plays', async () => {
  const { track, states } = await openTone(60);
  const level = () => expect.poll(() => track.getVolumeLevel(), PATIENT);
  // Before the first start, seeking and resuming change nothing: the position stays 0 and no state
  // is reported.
  track.seekAudioBuffer(9);
  track.resumeProcessAudioBuffer();
  expect([track.duration, track.currentTime, states]).toEqual([expect.closeTo(60), 0, []]);
  track.startProcessAudioBuffer({ startPlayTime: 2 });
  await level().toBeGreaterThan(0.3);
  track.pauseProcessAudioBuffer();
  const pausedAt = track.currentTime;
  await level().toBeLessThan(0.05);
  expect(pausedAt).toBeGreaterThan(2);
  expect(track.currentTime).toBe(pausedAt);
  track.seekAudioBuffer(30);
  expect(track.currentTime).toBe(30);
  track.resumeProcessAudioBuffer();
  await level().toBeGreaterThan(0.3);
  expect(track.currentTime).toBeGreaterThan(30);
  expect(() => track.seekAudioBuffer(-1)).toThrow('INVALID_PARAMS');
  // A start without options keeps the earlier `startPlayTime` of 2. As the track is still playing,
  // the restart reports 'stopped' and then 'playing'.
  track.startProcessAudioBuffer();
  expect(track.currentTime).toBeCloseTo(2, 0);
  // Leaves 0.1 s of the 60 s tone, so the natural end comes quickly.
  track.seekAudioBuffer(59.9);
  await expect.poll(() => track.currentState, PATIENT).toBe('stopped');
  expect(states).toEqual(['playing', 'paused', 'playing', 'stopped', 'playing', 'stopped']);
}, 60_000);

test('repeats as often as it is told, from the beginning after the first time, or without end', async () => {
  const { track, states } = await openTone(0.2);
  const start = vi.spyOn(AudioBufferSourceNode.prototype, 'start');
  track.startProcessAudioBuffer({ cycle: 3, startPlayTime: 0.1 });
  await expect.poll(() => states, PATIENT).toEqual(['playing', 'stopped']);
  // The second argument of `start` is the offset: the first round begins at 0.1, the other two at
  // 0. Rounds in between report no state.
  expect(start.mock.calls.map(([, offset]) => offset)).toEqual([0.1, 0, 0]);

  track.startProcessAudioBuffer({ loop: true });
  const { context } = track._source;
  // Three lengths of 0.2 s on the context's own clock, long enough for a sound without a loop to
  // have ended.
  const later = context.currentTime + 3 * track.duration;
  await expect.poll(() => context.currentTime, PATIENT).toBeGreaterThan(later);
  expect(track.currentState).toBe('playing');
  expect(track.currentTime).toBeLessThan(track.duration);
  track.close();
  expect(track.currentState).toBe('stopped');
  await expect.poll(() => context.state, PATIENT).toBe('closed');
}, 60_000);

test('a listener may start the sound again at its end', async () => {
  const { track, states } = await openTone(0.1);
  // The recorder from `open` was registered first, so the length is 2 just when the first
  // 'stopped' has been noted; this restarts once, not endlessly.
  track.on('source-state-change', () => states.length === 2 && track.startProcessAudioBuffer());
  track.startProcessAudioBuffer();
  await expect.poll(() => states, PATIENT).toEqual(['playing', 'stopped', 'playing', 'stopped']);
});

test('fetches an address once for those who ask to keep it', async () => {
  // Builds a new response per call, because a body can be read only once.
  const fetched = vi.spyOn(window, 'fetch').mockImplementation(async () => new Response(toneFile(0.1)));
  const counts = [];
  for (const cacheOnlineFile of [true, true, false]) {
    // Needs a fresh record each round: opening replaces its `source` with the decoded sound, which
    // would then bypass fetch and cache.
    const { track } = await open({ source: '/bell.wav', cacheOnlineFile });
    expect(track.source).toBe('/bell.wav');
    counts.push(fetched.mock.calls.length);
  }
  expect(counts).toEqual([1, 1, 2]);
});

test.each([
  ['/missing.wav', 'FETCH_AUDIO_FILE_FAILED'],
  [new Blob(['no sound']), 'DECODE_AUDIO_FILE_FAILED'],
  [{} as Blob, 'READ_LOCAL_AUDIO_FILE_ERROR'],
])('%s fails with %s', async (source, code) => {
  // Only the address row gets as far as fetch. The blob is read but can't be decoded, and the
  // empty object has no `arrayBuffer` to call.
  vi.spyOn(window, 'fetch').mockResolvedValue(new Response('', { status: 404 }));
  await expect(openBufferSource({ source })).rejects.toMatchObject({ code });
});
