/*
 * Checks video playback in a real page: a camera's picture is sent through peers, received and
 * shown, and a local camera is played without a slot. The polls wait for events and sizes that
 * arrive in their own time.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { RemoteVideoTrack } from '..';
import { closeAll, PATIENT, makeSlot, openCamera, sendThroughPeers } from '../testing/tracks';

afterEach(closeAll);

test('received video plays, goes on under a new source, and leaves nothing in the page', async () => {
  const camera = await openCamera();
  const first = await sendThroughPeers(camera.getMediaStreamTrack(true));
  const remote = new RemoteVideoTrack(first.received, 11, 11);
  const decoded = vi.fn<() => void>();
  remote.on('first-frame-decoded', decoded);
  const slot = makeSlot();
  remote.play(slot);
  // The expression is false until the video plays, so 1 means that it is playing and that the
  // event came exactly once.
  await expect.poll(() => remote.isPlaying && decoded.mock.calls.length, PATIENT).toBe(1);
  await expect.poll(() => remote._videoWidth, PATIENT).toBeGreaterThan(0);
  expect(slot.querySelector('video')?.style).toMatchObject({ objectFit: 'cover', transform: '' });

  const second = await sendThroughPeers(camera.getMediaStreamTrack(true));
  first.close();
  remote._updateOriginMediaStreamTrack(second.received);
  // The listener from the start is still the only one; the new source has to announce its own
  // first frame.
  await expect.poll(() => decoded.mock.calls.length, PATIENT).toBe(2);

  // Starts a measurement just before the end, so `_destroy` has to cope with one that may still be
  // running.
  remote.updateMediaStreamTrackResolution();
  remote._destroy();
  second.close();
  await expect.poll(() => document.querySelectorAll('video').length, PATIENT).toBe(0);
});

test('an unknown element id plays in the page itself', async () => {
  const camera = await openCamera();
  camera.play('no-such-element');
  expect(document.querySelectorAll('body > video[style*="object-fit"]')).toHaveLength(1);
});
