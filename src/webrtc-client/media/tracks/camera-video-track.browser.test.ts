/*
 * Opens the browser's cameras and checks what is shown, what is sent and which captures are left
 * running. `watchCaptures` sees only what is opened after it was called, so it comes before
 * `openCamera`. Tests take the part of the channel by refusing, answering or holding back the
 * track's events, which brings about changes that overlap. Whether a picture is alive is judged by
 * a checksum that changes between frames.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { TrackInternalEvent } from '../../foundation';
import { getDeviceManager } from '..';
import { closeAll, PATIENT, makeSlot, openCamera, watchCaptures } from '../testing/tracks';

afterEach(() => {
  closeAll();
  vi.restoreAllMocks();
});

/**
 * The weight makes the place of a byte count: 10, 20 gives 20, while 20, 10 gives 10. The
 * remainder keeps the sum small enough to stay exact.
 */
const checksum = ({ data }: ImageData) => data.reduce((sum, byte, i) => (sum + byte * (i % 251)) % 1e9, 0);

/** Passes once the picture has changed. */
async function expectMovement(track: { getCurrentFrameData(): ImageData }): Promise<void> {
  // Before a picture plays, the track gives an image of 2 by 2. Its checksum could pass for a
  // first frame, and the mere start of the video for movement.
  await expect.poll(() => track.getCurrentFrameData().width, PATIENT).toBeGreaterThan(2);
  const first = checksum(track.getCurrentFrameData());
  await expect.poll(() => checksum(track.getCurrentFrameData()), PATIENT).not.toBe(first);
}

async function firstCamera(): Promise<string> {
  const [camera] = await getDeviceManager().getCamerasDevices();
  return camera?.deviceId ?? '';
}

test('a camera shows a moving picture, fitted and mirrored, and moves to another element', async () => {
  const camera = await openCamera();
  expect(camera.getCurrentFrameData()).toMatchObject({ width: 2, height: 2 });
  const [first, second] = [makeSlot(), makeSlot()];
  camera.play(first);
  await expectMovement(camera);
  await expect.poll(() => camera.isPlaying, PATIENT).toBe(true);
  expect(camera.getCurrentFrameData()).toMatchObject({ width: 640, height: 480 });
  const video = first.querySelector('video') as HTMLVideoElement;
  expect(video.getBoundingClientRect()).toMatchObject({ width: 320, height: 180 });
  // Nothing was passed to `play`, so these are the camera's own defaults.
  expect(video.style).toMatchObject({ objectFit: 'cover', transform: 'scaleX(-1)' });

  camera.play(second, { fit: 'contain', mirror: false });
  // The player moves its one video element; a second one left in the first slot would show up
  // here.
  expect([...document.querySelectorAll('div video')]).toEqual([video]);
  expect(video.parentElement).toBe(second);
  expect(video.style).toMatchObject({ objectFit: 'contain', transform: '' });
  await expectMovement(camera);

  camera.stop();
  expect(second.childElementCount).toBe(0);
  expect(camera.isPlaying).toBe(false);
});

test('another page gets its picture, also while nobody looks at the camera here', async () => {
  const camera = await openCamera();
  await expect.poll(() => camera._videoWidth, PATIENT).toBeGreaterThan(0);
  const page = document.body.appendChild(document.createElement('iframe')).contentWindow as Window;
  const stream = await page.navigator.mediaDevices.getUserMedia({ video: true });
  const video = Object.assign(page.document.createElement('video'), { muted: true, srcObject: stream });
  // `closeAll` knows only tracks opened through the helpers, so this stream has to be stopped
  // here.
  onTestFinished(() => stream.getTracks().forEach((track) => track.stop()));
  void video.play();
  await expect.poll(() => video.videoWidth, PATIENT).toBeGreaterThan(0);
});

test('disabled means off; enabled again, the same player shows the new capture', async () => {
  const captures = watchCaptures();
  const camera = await openCamera();
  camera.play(makeSlot());
  await camera.setEnabled(false);
  expect(captures.live()).toEqual([]);
  await camera.setEnabled(true);
  // The one live track is also the one that the camera now holds, so the capture stopped by
  // disabling was replaced and not revived.
  expect(captures.live()).toEqual([camera.getMediaStreamTrack(true)]);
  await expectMovement(camera);
});

test('a camera that the channel refuses stays off, and can be tried again', async () => {
  const captures = watchCaptures();
  const camera = await openCamera();
  await camera.setEnabled(false);
  // Listens once, so that the second attempt below isn't refused.
  camera.once(TrackInternalEvent.NEED_ADD_TRACK, (_track, _done, fail) => fail(new Error('no gateway')));
  await expect(camera.setEnabled(true)).rejects.toThrow('no gateway');
  expect(captures.live()).toEqual([]);
  await camera.setEnabled(true);
  expect(captures.live()).toHaveLength(1);
});

test('a late refusal of an earlier switch leaves the camera on that is wanted now', async () => {
  const captures = watchCaptures();
  const camera = await openCamera();
  await camera.setEnabled(false);
  // Hands out the refusal instead of using it, which leaves the first request open until the test
  // calls `fail`.
  const refuse = new Promise<(error: Error) => void>((resolve) =>
    camera.once(TrackInternalEvent.NEED_ADD_TRACK, (_track, _done, fail) => resolve(fail)),
  );
  const first = camera.setEnabled(true);
  const fail = await refuse;
  // Both calls have to get through while the first enabling still waits for its answer.
  await camera.setEnabled(false);
  await camera.setEnabled(true);
  fail(new Error('too late'));
  await expect(first).rejects.toThrow('too late');
  // The late failure may undo only its own attempt, not the capture opened by the second enabling.
  expect(captures.live()).toHaveLength(1);
});

test('a camera that was unplugged while it was off gives way to another one', async () => {
  const devices = await navigator.mediaDevices.enumerateDevices();
  const cameras = devices.filter(({ kind }) => kind === 'videoinput');
  const camera = await openCamera({ cameraId: cameras[0]!.deviceId });
  await camera.setEnabled(false);
  // The first camera is missing from the list from here on, as if it had been pulled out.
  vi.spyOn(navigator.mediaDevices, 'enumerateDevices').mockResolvedValue(cameras.slice(1));
  const open = vi.spyOn(navigator.mediaDevices, 'getUserMedia');
  await camera.setEnabled(true);
  const [asked] = open.mock.lastCall!;
  // With no device named, the browser may pick any camera; asking for the missing one would fail.
  expect((asked!.video as MediaTrackConstraints).deviceId).toBeUndefined();
});

test('whoever closes or disables a camera that is just opening gets it off', async () => {
  const captures = watchCaptures();
  const deviceId = await firstCamera();
  const disabled = await openCamera();
  // Not awaited, so that disabling meets a switch that is still under way.
  const switching = disabled.setDevice(deviceId);
  await disabled.setEnabled(false);
  // The switch itself succeeds: a capture that nobody wants any more is stopped without an error.
  await switching;
  const closed = await openCamera();
  await closed.setEnabled(false);
  const enabling = closed.setEnabled(true);
  closed.close();
  // Unlike disabling, closing makes the pending call fail, after the fresh capture was stopped.
  await expect(enabling).rejects.toMatchObject({ code: 'INVALID_OPERATION' });
  await expect(closed.setEnabled(true)).rejects.toMatchObject({ code: 'INVALID_OPERATION' });
  expect(captures.live()).toEqual([]);
});

test('a device switch replaces what is played and sent; a failed one brings the earlier camera back', async () => {
  const captures = watchCaptures();
  const camera = await openCamera();
  const sent: MediaStreamTrack[] = [];
  // Without `done` the switch would go on waiting for the channel.
  camera.on(TrackInternalEvent.NEED_REPLACE_TRACK, (track, done) => {
    sent.push(track);
    done();
  });
  camera.play(makeSlot());
  const deviceId = await firstCamera();
  await camera.setDevice(deviceId);
  // Holds only if one capture is live and it is the very one that was sent.
  expect(sent).toEqual(captures.live());
  await expectMovement(camera);

  // The unknown device is found out before the running camera is stopped, so nothing new is sent.
  await expect(camera.setDevice('none')).rejects.toMatchObject({ code: 'DEVICE_NOT_FOUND' });
  expect(sent).toEqual(captures.live());

  // Fails a single opening: the wanted camera is refused, and the attempt to bring back the
  // earlier one goes through.
  vi.mocked(navigator.mediaDevices.getUserMedia).mockRejectedValueOnce(
    new DOMException('in use', 'NotReadableError'),
  );
  await expect(camera.setDevice(deviceId)).rejects.toMatchObject({ code: 'NOT_READABLE' });
  // The first sent capture was stopped for the switch; the second is the earlier camera, opened
  // anew.
  expect(captures.live()).toEqual([sent[1]]);
  await expectMovement(camera);
});

test('changes that come together are done one after the other', async () => {
  const captures = watchCaptures();
  const [first, second] = (await getDeviceManager().getCamerasDevices()) as [
    MediaDeviceInfo,
    MediaDeviceInfo,
  ];
  const camera = await openCamera({ cameraId: first.deviceId, encoderConfig: '480p_1' });
  // Belongs to the capture and not to the constraints, so each new capture has to be given it
  // again.
  camera.getMediaStreamTrack(true).contentHint = 'detail';
  const look = () => {
    const [capture, ...others] = captures.live();
    const { width, height } = capture!.getSettings();
    return { label: capture!.label, size: [width, height], hint: capture!.contentHint, others };
  };
  // Started together without waiting. The result must hold both the second camera and the new
  // size, though the camera is closed and opened again afterwards.
  await Promise.all([
    camera.setDevice(second.deviceId),
    camera.setEncoderConfiguration({ width: 320, height: 240 }),
    camera.setEnabled(false),
    camera.setEnabled(true),
  ]);
  expect(look()).toEqual({ label: second.label, size: [320, 240], hint: 'detail', others: [] });
  await Promise.all([
    camera.setEncoderConfiguration('480p_1'),
    camera.setDevice(second.deviceId),
    camera.setDevice(first.deviceId),
  ]);
  expect(look()).toEqual({ label: first.label, size: [640, 480], hint: 'detail', others: [] });
});

test('a camera is off at once, also while the channel still takes up its last change', async () => {
  const captures = watchCaptures();
  const camera = await openCamera();
  await camera.setEnabled(false);
  // Never answers, so the enabling below stays pending for the whole test and can't be awaited.
  camera.once(TrackInternalEvent.NEED_ADD_TRACK, () => {});
  void camera.setEnabled(true);
  await expect.poll(captures.live, PATIENT).toHaveLength(1);
  await camera.setDevice(await firstCamera());
  await camera.setEnabled(false);
  expect(captures.live()).toEqual([]);
});

test('size and bitrates change while the camera runs, below a limit given earlier', async () => {
  const cameraId = (await getDeviceManager().getCamerasDevices()).at(-1)?.deviceId;
  const camera = await openCamera({
    cameraId,
    encoderConfig: { width: 320, height: 240, frameRate: 15, bitrateMax: 400 },
  });
  await expect.poll(() => camera._videoWidth, PATIENT).toBe(320);
  await camera.setBitrateLimit({ max_bitrate: 600, min_bitrate: 200 });
  // The maximum is the smaller of 400 and 600, and the minimum of 200 fits below it.
  expect(camera._encoderConfig).toMatchObject({ bitrateMax: 400, bitrateMin: 200 });
  await camera.setEncoderConfiguration('720p_1');
  // The new configuration takes the limit's 600 and 200 in place of its own bitrates; the earlier
  // 400 is gone with the old configuration.
  expect(camera._encoderConfig).toMatchObject({ width: 1280, bitrateMax: 600, bitrateMin: 200 });
  await expect.poll(() => [camera._videoWidth, camera._videoHeight], PATIENT).toEqual([1280, 720]);

  await camera.setEnabled(false);
  await expect(camera.setEncoderConfiguration('480p_1')).rejects.toMatchObject({ code: 'TRACK_IS_DISABLED' });
});
