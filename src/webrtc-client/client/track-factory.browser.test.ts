/*
 * Checks in a real browser that a device chosen for one camera track doesn't carry over to the
 * next one.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { getDeviceManager } from '../media';
import { closeAll } from '../media/testing/tracks';
import { createCameraVideoTrack, createMicrophoneAndCameraTracks } from './track-factory';

afterEach(() => {
  closeAll();
  vi.restoreAllMocks();
});

/**
 * Closes the microphone at once, so both ways of opening yield just a camera.
 */
async function openWithMicrophone() {
  const [microphone, camera] = await createMicrophoneAndCameraTracks();
  microphone.close();
  return camera;
}

test.each([
  ['alone', () => createCameraVideoTrack()],
  ['with a microphone', openWithMicrophone],
])('the device that one camera track was switched to is not asked of the next, made %s', async (_, open) => {
  const first = await open();
  const [device] = await getDeviceManager().getCamerasDevices();
  await first.setDevice(device!.deviceId);
  first.close();

  // Spied on only now, so the first recorded call belongs to the second camera.
  const capture = vi.spyOn(navigator.mediaDevices, 'getUserMedia');
  (await open()).close();
  // A device id among the constraints would make this comparison fail.
  expect(capture.mock.calls[0]?.[0]?.video).toEqual({
    width: { ideal: 640 },
    height: { ideal: 480 },
    frameRate: { ideal: 15 },
  });
});
