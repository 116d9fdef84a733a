import { runInAction } from 'mobx';
import { beforeAll, expect, test, vi } from 'vitest';
import { MediaEncryptionMode } from '../../session-core';
import { loadDesktopWrapper, MediaService } from '../../session-core/media';
import type { MediaServiceConfig } from '../../session-core/media/media-service';
import type { EduClassroomManager } from '../../session-core/room/classroom-manager';
import type { EduStream } from '../../session-core/room/records';
import { FakeEngine } from '../../session-core/testing/engine';
import type { DeviceTestError } from '../pretest/device-test';
import { Member } from '../testing/member';

const OPENINGS = ['enableLocalVideo', 'enableLocalAudio'];

beforeAll(async () => {
  for (const method of ['log', 'info', 'warn'] as const)
    vi.spyOn(console, method).mockImplementation(() => {});
  await loadDesktopWrapper();
});

function start() {
  const fake = new FakeEngine();
  const createMediaService = (config: MediaServiceConfig) =>
    new MediaService({ ...config, platform: 'desktop', orvanaSdk: fake.engine });
  const member = Member.offline('tom', { createMediaService });
  const userService = {
    startShareScreen: vi.fn<() => void>(),
    stopShareScreen: vi.fn<() => void>(),
    updateMainStreamState: vi.fn<() => void>(),
  };
  member.room.record.manager = { userService } as unknown as EduClassroomManager;
  runInAction(() => (member.scene.joiningRTC = true));
  return { fake, member, userService };
}

test('a share that the engine cannot start is taken back at the service', async () => {
  const { fake, member, userService } = start();
  fake.results.videoSourceJoin = -3;
  await member.scene.startNativeScreenShareBy(5);
  expect(userService.stopShareScreen).toHaveBeenCalledTimes(1);
  expect([member.scene.sharing, member.told]).toEqual([false, ['toast.failed_to_initiate_screen_sharing']]);
});

test('two quick clicks open one dialog of windows, and a second share leaves the first alone or waits for its end', async () => {
  const { fake, member, userService } = start();
  const window = { ownerName: 'Editor', name: 'notes', windowId: 5, image: Uint8Array.of(1) };
  fake.results.getScreenWindowsInfo = [window];
  await Promise.all([member.scene.startOrStopSharing(), member.scene.startOrStopSharing()]);
  await vi.waitFor(() => expect(member.told).toEqual(['screen-share']));

  const sharing = member.scene.startNativeScreenShareBy(5);
  await vi.waitFor(() => expect(fake.names).toContain('videoSourceJoin'));
  fake.events.emit('videoSourceJoinedSuccess', 8);
  await sharing;
  await member.scene.startNativeScreenShareBy(6);
  expect([member.scene.sharing, userService.stopShareScreen.mock.calls]).toEqual([true, []]);

  const stopping = member.scene.startOrStopSharing();
  await vi.waitFor(() => expect(fake.names).toContain('videoSourceLeave'));
  const next = member.scene.startNativeScreenShareBy(6);
  fake.events.emit('videoSourceLeaveChannel');
  await stopping;
  await vi.waitFor(() => expect(fake.names.at(-1)).toBe('videoSourceJoin'));
  fake.events.emit('videoSourceJoinedSuccess', 9);
  await next;
  expect([member.scene.sharing, member.told]).toEqual([true, ['screen-share']]);
});

test('leaving the media channel takes back the windows that were offered for sharing', async () => {
  const { member } = start();
  const holders = [member.scene, member.store];
  const offer = { customScreenShareWindowVisible: true, customScreenShareItems: [{ id: 5 }] };
  runInAction(() => holders.forEach((holder) => Object.assign(holder, offer)));
  await member.scene.leaveRtc();
  for (const { customScreenShareWindowVisible, customScreenShareItems } of holders)
    expect([customScreenShareWindowVisible, customScreenShareItems]).toEqual([false, []]);
});

test('a class whose key the engine refuses does not go on in the clear', () => {
  const { fake, member } = start();
  fake.results.enableEncryption = -2;
  const config = { mode: MediaEncryptionMode.AES_128_GCM, key: '' };
  expect(() => member.store.mediaStore.enableMediaEncryption(true, config)).toThrow('enableEncryption');
});

test('the user hears of a microphone or a channel that fails after the engine has said yes', () => {
  const { fake, member } = start();
  const errors: DeviceTestError[] = [];
  member.store.pretestStore.onDeviceTestError((error) => errors.push(error));
  fake.events.emit('localAudioStateChanged', 3, 'in use');
  fake.events.emit('localAudioStateChanged', 2, 0);
  fake.events.emit('connectionStateChanged', 5, 'refused');
  expect(errors.slice(1).map(({ error }) => error)).toEqual([true, false]);
  expect(member.told).toEqual(['toast.media_method_call_failed', 'toast.media_method_call_failed']);
});

test('the class knows when the line of the engine is away, and opens what is wanted once it is back', async () => {
  const { fake, member } = start();
  const { scene, store } = member;
  const stream = { hasVideo: true, hasAudio: true } as EduStream;
  runInAction(() => (scene._cameraEduStream = stream));
  fake.events.emit('connectionStateChanged', 4, 'lost');
  expect([store.mediaStore.isReconnecting, fake.names]).toEqual([true, expect.not.arrayContaining(OPENINGS)]);
  fake.events.emit('connectionStateChanged', 3, 'rejoined');
  expect(store.mediaStore.isReconnecting).toBe(false);
  await vi.waitFor(() => expect(fake.names).toEqual(expect.arrayContaining(OPENINGS)));
});

test('switching the camera goes to the engine, and its refusal becomes a toast', async () => {
  const { fake, member } = start();
  const { pretestStore } = member.store;
  Object.assign(fake.results, {
    getVideoDevices: [{ deviceid: 'b', devicename: 'B' }],
    getCurrentVideoDevice: 'b',
  });
  await pretestStore.switchCamera('b');
  expect(fake.calls).toContainEqual(['setVideoDevice', 'b']);
  expect(fake.names).not.toContain('enableLocalVideo');
  fake.results.setVideoDevice = -2;
  await pretestStore.switchCamera('gone');
  expect([pretestStore.cameraLabel, member.told]).toEqual(['B', ['toast.switch_camera_failed']]);
});

test('a camera that is busy is not chosen: the one from before goes on, and the user hears of it', async () => {
  const { fake, member } = start();
  const { pretestStore } = member.store;
  const devices = ['A', 'B'].map((name) => ({ deviceid: name, devicename: name }));
  Object.assign(fake.results, { getVideoDevices: devices, getCurrentVideoDevice: 'B' });
  await pretestStore.switchCamera('B');
  fake.results.getCurrentVideoDevice = 'A';
  fake.events.emit('localVideoStateChanged', 2, 'in use');
  expect([pretestStore.cameraLabel, member.told]).toEqual(['A', ['toast.media_method_call_failed']]);
});

test('a camera and a microphone that were busy are tried again at the next click', async () => {
  const { fake, member } = start();
  const { scene } = member;
  runInAction(() => (scene._cameraEduStream = { hasVideo: true, hasAudio: true } as EduStream));
  for (let click = 1; click <= 2; click++) {
    const opening = Promise.all([scene.unmuteLocalCamera(), scene.unmuteLocalMicrophone()]);
    await vi.waitFor(() =>
      expect(fake.names.filter((name) => OPENINGS.includes(name))).toHaveLength(2 * click),
    );
    await vi.waitFor(() => expect(scene._cameraRenderer && scene._microphoneTrack).toBeDefined());
    for (const medium of ['Video', 'Audio']) fake.events.emit(`local${medium}StateChanged`, 3, 'in use');
    await opening;
  }
});
