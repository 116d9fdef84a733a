import { expect, onTestFinished, test, vi } from 'vitest';
import { MediaService, type MediaServiceConfig } from '../../session-core/media/media-service';
import { FakeRtc } from '../../session-core/testing/rtc';
import { Member } from '../testing/member';
import type { DeviceTestError } from './device-test';

function start() {
  const rtc = new FakeRtc();
  const createMediaService = (config: MediaServiceConfig) =>
    new MediaService({ ...config, orvanaSdk: rtc.factory });
  const { pretestStore, sceneStore } = Member.offline('amy', { createMediaService }).store;
  return { rtc, pretestStore, sceneStore };
}

test('the next camera that works takes the complaint back', async () => {
  const { rtc, pretestStore } = start();
  const told: DeviceTestError[] = [];
  const unsubscribe = pretestStore.onDeviceTestError((error) => told.push(error));
  rtc.device = () => Promise.reject(new Error('in use'));
  await expect(pretestStore.openTestCamera()).rejects.toThrow('in use');
  rtc.device = () => {};
  await pretestStore.changeTestCamera('other');
  unsubscribe();
  expect(told).toEqual([{}, { type: 'video', error: true }, { type: 'video', error: false }]);
});

test('the test follows the permission that is given or taken back while it is open', async () => {
  const permission = Object.assign(new EventTarget(), { state: 'denied' });
  vi.stubGlobal('navigator', { permissions: { query: async () => permission } });
  onTestFinished(() => void vi.unstubAllGlobals());
  const { rtc, pretestStore } = start();
  const told: DeviceTestError[] = [];
  pretestStore.onDeviceTestError((error) => told.push(error));
  const stop = pretestStore.followDevices();
  const refusal = Object.assign(new Error('denied'), { code: 'PERMISSION_DENIED' });
  rtc.device = () => (permission.state === 'denied' ? Promise.reject(refusal) : undefined);
  await expect(pretestStore.openTestCamera()).rejects.toThrow('denied');
  const change = async (state: string) => {
    told.length = 0;
    permission.state = state;
    permission.dispatchEvent(new Event('change'));
    await vi.waitFor(() => expect(told).not.toEqual([]));
    return told.filter(({ type }) => type === 'video');
  };
  expect(await change('granted')).toEqual([{ type: 'video', error: false }]);
  expect(await change('denied')).toEqual([{ type: 'video', error: true, refused: true }]);
  expect(await change('granted')).toEqual([{ type: 'video', error: false }]);
  stop();
});

test('a camera that drops out of the test is missed, and opened again once it is back', async () => {
  const mediaDevices = new EventTarget();
  vi.stubGlobal('navigator', { mediaDevices });
  onTestFinished(() => void vi.unstubAllGlobals());
  const { rtc, pretestStore } = start();
  const told: DeviceTestError[] = [];
  pretestStore.onDeviceTestError((error) => told.push(error));
  const stop = pretestStore.followDevices();
  await pretestStore.openTestCamera();
  rtc.tracks[0]!.emit('track-ended');
  expect([told.at(-1), pretestStore.cameraRenderer]).toEqual([
    expect.objectContaining({ error: true }),
    undefined,
  ]);
  mediaDevices.dispatchEvent(new Event('devicechange'));
  await vi.waitFor(() => expect(pretestStore.cameraRenderer).toBeDefined());
  stop();
});

test('a list says that the permission is missing, unlike one that is only empty', async () => {
  const { pretestStore } = start();
  const refusal = Object.assign(new Error('denied'), { code: 'PERMISSION_DENIED' });
  vi.spyOn(pretestStore.mediaService, 'getCameras').mockRejectedValue(refusal);
  vi.spyOn(pretestStore.mediaService, 'getMicrophones').mockResolvedValue([]);
  const refused = await pretestStore.loadDevices({ video: true, audio: true });
  expect(refused).toEqual({ cameraRefused: true, microphoneRefused: false });
});

test('a camera stays chosen when it is switched off before it has opened', async () => {
  const { rtc, pretestStore, sceneStore } = start();
  await pretestStore.loadDevices({ video: true });
  let arrive = (): void => {};
  rtc.device = () => new Promise<void>((resolve) => (arrive = resolve));
  const changing = pretestStore.changeCamera('a');
  await vi.waitFor(() => expect(rtc.tracks).toHaveLength(1));
  await sceneStore.closeCamera();
  arrive();
  await changing;
  expect([pretestStore.cameraLabel, sceneStore.cameraRenderer]).toEqual(['A', undefined]);
});

test('a microphone chosen in place of one that does not open is on, also when that one fails late', async () => {
  const { rtc, pretestStore, sceneStore } = start();
  let fail = (): void => {};
  rtc.device = () => new Promise<void>((_, reject) => (fail = () => reject(new Error('in use'))));
  const opening = sceneStore.openMicrophone();
  await vi.waitFor(() => expect(sceneStore.isMicrophoneMissing).toBe(true), 5000);
  rtc.device = () => {};
  await pretestStore.changeMicrophone('a');
  expect(sceneStore.isMicrophoneMissing).toBe(false);
  fail();
  await expect(opening).rejects.toThrow('in use');
  expect(sceneStore.isMicrophoneMissing).toBe(false);
});

test.each([
  ['Camera', '_cameraRenderer'],
  ['Microphone', '_microphoneTrack'],
] as const)('a %s that drops out while it is being chosen does not count as open', async (device, held) => {
  const { rtc, pretestStore, sceneStore } = start();
  const { mediaService } = pretestStore;
  const choose = () => pretestStore[`change${device}`]('a');
  await choose();
  const dropOut = async () => rtc.tracks[0]!.emit('track-ended');
  vi.spyOn(mediaService, `change${device}`).mockImplementation(dropOut);
  await choose();
  expect(sceneStore[held]).toBeUndefined();
  // The next one is gone before it was sent.
  vi.spyOn(mediaService.sdkWrapper, `open${device}`).mockResolvedValue();
  await choose();
  expect(sceneStore[held]).toBeUndefined();
});

test.each(['Camera', 'TestCamera'] as const)(
  'another %s counts as chosen at once, also where the lens is covered',
  async (device) => {
    const { rtc, pretestStore } = start();
    const { web } = pretestStore.mediaService;
    Object.assign(web!.orvanaWebSdk, { checkVideoTrackIsActive: () => new Promise(() => {}) });
    await pretestStore[`change${device}`]('a');
    Object.assign(rtc.tracks[0]!, { setDevice: async () => {}, getTrackLabel: () => 'B' });
    await pretestStore[`change${device}`]('b');
    expect(pretestStore.cameraLabel).toBe('B');
  },
);

test('switching devices opens none that the room does not ask for, and keeps the choice', async () => {
  const { rtc, pretestStore } = start();
  await pretestStore.loadDevices({ video: true });
  pretestStore.updateCameraLabel('');
  await pretestStore.switchCamera('a');
  await pretestStore.switchMicrophone('m');
  expect([rtc.tracks, pretestStore.cameraId]).toEqual([[], 'a']);
});

test('the next class in this page takes the camera that was chosen in the last one', async () => {
  const last = start().pretestStore;
  await last.loadDevices({ video: true });
  await last.changeCamera('a');
  const { pretestStore } = start();
  await vi.waitFor(() => expect(pretestStore.cameraId).toBe('a'));
});
