/*
 * Runs screen sharing in a real browser, once with an actual capture and otherwise with
 * `getDisplayMedia` replaced, to check the limits, the request for sound and the release of
 * unwanted streams.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { CapabilityFlags, resolveScreenEncoderConfig } from '../../foundation';
import { captureScreen, LocalVideoTrack } from '..';
import { closeAll, PATIENT, makeSlot } from '../testing/tracks';

afterEach(() => {
  closeAll();
  vi.restoreAllMocks();
});

test('a shared screen plays, and tells when the user ends it in the browser', async () => {
  const { video } = await captureScreen(resolveScreenEncoderConfig('720p'), 'disable', 'test');
  const screen = new LocalVideoTrack(video);
  const ended = vi.fn<() => void>();
  screen.on('track-ended', ended);
  screen.play(makeSlot());
  await expect.poll(() => screen.isPlaying, PATIENT).toBe(true);
  expect(screen.getCurrentFrameData().width).toBeLessThanOrEqual(1280);
  expect(video.getSettings().frameRate).toBeLessThanOrEqual(5);
  // Stopping a track from script fires no 'ended' event, so the user's action is imitated by
  // sending one.
  video.dispatchEvent(new Event('ended'));
  expect(ended).toHaveBeenCalledOnce();
  screen.close();
});

test.each([
  ['enable', true, true],
  ['auto', true, true],
  ['auto', false, false],
  ['disable', true, false],
] as const)('audio choice "%s", sharing supported %s: sound is asked for %s', async (choice, can, asked) => {
  CapabilityFlags.supportShareAudio = can;
  // The refusal ends the capture right after the request has been recorded, so no picker is
  // needed.
  const ask = vi
    .spyOn(navigator.mediaDevices, 'getDisplayMedia')
    .mockRejectedValue(new DOMException('no', 'NotAllowedError'));
  await expect(captureScreen({}, choice, 'test')).rejects.toMatchObject({ code: 'PERMISSION_DENIED' });
  expect(ask).toHaveBeenCalledWith({ video: {}, audio: asked });
});

test('a screen shared without the sound that was needed is given back', async () => {
  // A canvas stream has a video track and no audio, just like a screen shared without its sound.
  const stream = document.createElement('canvas').captureStream();
  vi.spyOn(navigator.mediaDevices, 'getDisplayMedia').mockResolvedValue(stream);
  await expect(captureScreen({}, 'enable', 'test')).rejects.toMatchObject({
    code: 'SHARE_AUDIO_NOT_ALLOWED',
  });
  // The track must be stopped before the error is thrown, since the caller never receives the
  // stream and couldn't end it.
  expect(stream.getTracks().map(({ readyState }) => readyState)).toEqual(['ended']);
});
