/*
 * Drives the device manager against a stubbed browser and a fake clock: a test sets what is
 * plugged in, lets polling passes run, and compares the changes told or the lists returned. The
 * stubs and the fake timers must stand before a manager is made, since its constructor already
 * starts the first pass. The later tests turn to a page without device access, and to lists whose
 * names must be won by opening a capture that may fail.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { DeviceManagerState, logger, LogLevel } from '../../foundation';
import { DeviceManager, type DeviceChangeInfo } from './device-manager';

/**
 * The label falls back to the id only when it is left out; an empty one stays empty, as for a name
 * the browser still keeps back.
 */
const device = (kind: MediaDeviceKind, deviceId: string, label = deviceId) =>
  ({ kind, deviceId, label }) as MediaDeviceInfo;
const microphone = device('audioinput', 'mic');
const camera = device('videoinput', 'cam');

/**
 * There is no addEventListener here, so the manager skips its devicechange listener and looks
 * again by timer alone.
 */
const mediaDevices = {
  enumerateDevices: vi.fn<() => Promise<MediaDeviceInfo[]>>(),
  getUserMedia: vi.fn<(request: MediaStreamConstraints) => Promise<Pick<MediaStream, 'getTracks'>>>(),
};
const plugged = (...devices: MediaDeviceInfo[]) => mediaDevices.enumerateDevices.mockResolvedValue(devices);
/**
 * As long as the manager's polling interval, so one pass runs; the async form also lets its
 * promises settle.
 */
const nextPoll = () => vi.advanceTimersByTimeAsync(2500);

beforeEach(() => {
  logger.setLogLevel(LogLevel.NONE);
  vi.useFakeTimers();
  vi.stubGlobal('navigator', { mediaDevices });
  mediaDevices.getUserMedia.mockReset();
});
afterEach(() => {
  // The manager never clears its interval; it goes away with the fake clock.
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

function watch(manager: DeviceManager): string[] {
  const seen: string[] = [];
  // Written down as text at once, because the manager later turns the state of the same object to
  // INACTIVE.
  const note = (what: string) => (change: DeviceChangeInfo) =>
    seen.push(`${what} ${change.device.deviceId} ${change.state}`);
  manager.on('CAMERA_DEVICE_CHANGED', note('camera'));
  manager.on('RECORDING_DEVICE_CHANGED', note('microphone'));
  manager.on('PLAYOUT_DEVICE_CHANGED', note('speaker'));
  return seen;
}

test('what is plugged in and out after the start is told once, and never asks for permission', async () => {
  plugged(microphone, camera);
  const manager = new DeviceManager();
  const seen = watch(manager);
  await nextPoll();
  // The first pass runs before the state is INITEND, so it fills the map without telling.
  expect(seen).toEqual([]);
  plugged(microphone, camera, device('videoinput', 'cam2'), device('audiooutput', 'headset'));
  await nextPoll();
  await nextPoll();
  // Arrivals are told in the order of the list, departures in the order the map took them in: mic,
  // cam2, headset.
  plugged(camera);
  await nextPoll();
  expect(seen).toEqual([
    'camera cam2 ACTIVE',
    'speaker headset ACTIVE',
    'microphone mic INACTIVE',
    'camera cam2 INACTIVE',
    'speaker headset INACTIVE',
  ]);
  expect(manager.searchDeviceIdByName('mic')).toBe('mic');
  expect(manager.searchDeviceNameById('nobody')).toBeNull();
  expect(mediaDevices.getUserMedia).not.toHaveBeenCalled();
});

test('names that appear with the permission are no change; a failed look is made good by the next', async () => {
  plugged(device('videoinput', '', ''));
  const seen = watch(new DeviceManager());
  await nextPoll();
  // The empty id was skipped, so cam is new to the map; it is not told because no named camera had
  // been seen before this pass.
  plugged(camera);
  await nextPoll();
  // The rejection comes before anything is taken in, so cam is not marked as gone.
  mediaDevices.enumerateDevices.mockRejectedValueOnce(new Error('busy'));
  await nextPoll();
  expect(seen).toEqual([]);
  plugged(camera, device('videoinput', 'cam2'));
  await nextPoll();
  expect(seen).toEqual(['camera cam2 ACTIVE']);
});

test('a device is found by a name that came after its id, and one that shares the id does not take its place', async () => {
  plugged(device('audioinput', 'default', ''), device('audiooutput', 'default', ''));
  const manager = new DeviceManager();
  await nextPoll();
  // Headset fills the empty name of the known audioinput; Speaker has the same id but another
  // kind, so it is passed over.
  plugged(device('audioinput', 'default', 'Headset'), device('audiooutput', 'default', 'Speaker'));
  await nextPoll();
  expect(manager.searchDeviceIdByName('Headset')).toBe('default');
  expect(manager.searchDeviceIdByName('Speaker')).toBeNull();
});

test('detection stays off on a page without device access', async () => {
  vi.stubGlobal('navigator', {});
  vi.stubGlobal('isSecureContext', false);
  const manager = new DeviceManager();
  await vi.advanceTimersByTimeAsync(0);
  expect(manager.state).toBe(DeviceManagerState.IDLE);
  // The failed first pass throws before the interval is set.
  expect(vi.getTimerCount()).toBe(0);
});

test('a camera that another program holds does not hide the names of the microphones', async () => {
  const namelessCamera = device('videoinput', '', '');
  plugged(device('audioinput', '', ''), namelessCamera);
  const manager = new DeviceManager();
  await vi.advanceTimersByTimeAsync(0);
  // Runs three times: both kinds together fail, audio alone succeeds and reveals the name, video
  // alone fails.
  mediaDevices.getUserMedia.mockImplementation(async ({ video }) => {
    if (video) throw new DOMException('in use', 'NotReadableError');
    plugged(microphone, namelessCamera);
    return { getTracks: () => [] };
  });
  expect(await manager.enumerateDevices(true, true)).toEqual([microphone, namelessCamera]);
});

test('asked for a list, the manager opens what has no name yet, and closes it', async () => {
  const nameless = device('audioinput', '', '');
  plugged(nameless, camera);
  const manager = new DeviceManager();
  await vi.advanceTimersByTimeAsync(0);
  expect(await manager.getRecordingDevices(true)).toEqual([nameless]);

  const track = { stop: vi.fn<() => void>() } as Partial<MediaStreamTrack> as MediaStreamTrack;
  mediaDevices.getUserMedia.mockImplementation(async () => {
    plugged(microphone, camera);
    return { getTracks: () => [track] };
  });
  expect(await manager.getRecordingDevices()).toEqual([microphone]);
  // One call in all: the list that skipped the check opened nothing, and the camera already has a
  // name.
  expect(mediaDevices.getUserMedia.mock.calls).toEqual([[{ audio: true, video: false }]]);
  expect(track.stop).toHaveBeenCalledOnce();

  plugged(nameless);
  mediaDevices.getUserMedia.mockRejectedValue(new DOMException('no', 'NotAllowedError'));
  await expect(manager.getRecordingDevices()).rejects.toMatchObject({ code: 'PERMISSION_DENIED' });
  // Unlike a refusal by the user, this only costs the names; with a single kind asked for there is
  // no second try.
  mediaDevices.getUserMedia.mockRejectedValue(new DOMException('in use', 'NotReadableError'));
  expect(await manager.getRecordingDevices()).toEqual([nameless]);
  await expect(manager.getDeviceById('none')).rejects.toMatchObject({ code: 'DEVICE_NOT_FOUND' });
});
