import { autorun, runInAction } from 'mobx';
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import type { Running } from '../../../local-services/main';
import { startServices } from '../../../local-services/testing/services';
import { eduSDKApi } from '../../services/edu-sdk-api';
import { GenericError } from '../../session-core';
import { MediaEncryptionMode } from '../../session-core/enums';
import type { RemoteUserRenderer } from '../../session-core/media/renderers';
import { ReplyCode, Role } from '../../wire/rest';
import { qualityLabel } from '../media/network';
import { getDeviceItem } from '../pretest/device-lists';
import { Member } from '../testing/member';
import { fixWebVolume } from './volume';

let services: Running;
beforeAll(async () => {
  services = await startServices({ GRACE_SECONDS: '0' });
  globalThis.LOCAL_SERVICES = { port: services.host.settings.port };
});
afterAll(() => services.close());
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/** The line was away, and is back: whatever is wanted on is tried again. */
function comeBack({ media }: Member): void {
  for (const curState of ['RECONNECTING', 'CONNECTED'])
    media.emit('connection-state-change', { curState: { curState } });
}

const cameraIsOn = ({ scene }: Member): boolean => Boolean(scene.cameraEduStream?.hasVideo);

test('the room says "camera off" when the camera could not be switched on', async () => {
  const tom = await Member.inClass('tom', { role: Role.teacher });
  await tom.act(() => tom.scene.muteVideo(tom.uuid));
  expect(cameraIsOn(tom)).toBe(false);
  tom.media.hold = (operation) =>
    operation === 'openCamera' ? Promise.reject(new Error('refused')) : undefined;
  await expect(tom.act(() => tom.scene.unmuteVideo(tom.uuid))).rejects.toThrow('refused');
  await vi.waitFor(() =>
    expect(tom.scene.streamList.map(({ hasVideo }) => Boolean(hasVideo))).toEqual([false]),
  );
  expect(cameraIsOn(tom)).toBe(false);
  await tom.store.destroy();
});

test('a voice is off for the room too when the answer to its "on" was lost', async () => {
  const tom = await Member.inClass('tom', { role: Role.teacher });
  await tom.act(() => tom.scene.muteAudio(tom.uuid));
  const userService = tom.scene.roomManager!.userService!;
  const update = userService.updateMainStreamState.bind(userService);
  vi.spyOn(userService, 'updateMainStreamState').mockImplementationOnce(async (state) => {
    await update(state);
    await vi.waitFor(() => expect(tom.scene.cameraEduStream?.hasAudio).toBeTruthy());
    throw new Error('no answer');
  });
  await expect(tom.act(() => tom.scene.unmuteAudio(tom.uuid))).rejects.toThrow('no answer');
  await vi.waitFor(() => expect(Boolean(tom.scene.cameraEduStream?.hasAudio)).toBe(false));
  expect(tom.media.microphone).toBe(false);
  await tom.store.destroy();
});

test('a screen is no longer captured when it is stopped while the channel takes it up', async () => {
  const tom = await Member.inClass('tom', { role: Role.teacher });
  const capture = async () => void Object.assign(tom.media, { screenRenderer: { stop() {} } });
  const startScreenShare = () => new Promise<void>(() => {});
  const stopScreenShare = vi.fn<() => Promise<void>>();
  Object.assign(tom.media, { prepareScreenShare: capture, startScreenShare, stopScreenShare });
  void tom.scene.startOrStopSharing();
  await vi.waitFor(() => expect(tom.scene.sharing).toBe(true));
  await tom.scene.startOrStopSharing();
  expect([stopScreenShare.mock.calls.length, tom.scene.sharing]).toEqual([1, false]);
  await tom.store.destroy();
});

test('a screen that the service takes up after it was given up is shown to nobody', async () => {
  const tom = await Member.inClass('tom', { role: Role.teacher });
  const capture = async () => void Object.assign(tom.media, { screenRenderer: { stop() {} } });
  Object.assign(tom.media, { prepareScreenShare: capture, async stopScreenShare() {} });
  const { apiService } = tom.scene.roomManager!;
  const upsert = apiService.upsertBizStream.bind(apiService);
  vi.spyOn(apiService, 'upsertBizStream').mockImplementationOnce(async (stream) => {
    setTimeout(() => void upsert(stream), 100);
    throw new Error('no answer');
  });
  const [shown, listed]: [boolean[], number[]] = [[], []];
  const stop = autorun(() => {
    shown.push(tom.scene.sharing || Boolean(tom.scene.screenShareStream));
    listed.push(tom.scene.screenShareStreamList.length);
  });
  await tom.scene.startOrStopSharing();
  expect(tom.told).toEqual(['toast.failed_to_initiate_screen_sharing_to_remote']);
  await vi.waitFor(() => expect(listed).toEqual([0, 1, 0]));
  expect(shown).not.toContain(true);
  stop();
  await tom.store.destroy();
});

test('a camera that is switched off and on again while it opens ends up on', async () => {
  const tom = await Member.inClass('tom', { role: Role.teacher });
  await tom.scene.closeCamera();
  let open = (): void => {};
  tom.media.hold = (operation) =>
    operation === 'openCamera' ? new Promise<void>((resolve) => (open = resolve)) : undefined;
  const opening = tom.scene.openCamera();
  await vi.waitFor(() => expect(tom.media.calls.at(-1)).toBe('openCamera'));
  await tom.scene.closeCamera();
  void tom.scene.openCamera();
  const before = tom.media.calls.length;
  open();
  await vi.waitFor(() => expect(tom.media.calls.slice(before)).toEqual(['openCamera']));
  open();
  await opening;
  expect(tom.media.camera).toBe(true);
  await tom.store.destroy();
});

test.each([
  ['camera', 'muteVideo', 'unmuteVideo', 'hasVideo'],
  ['microphone', 'muteAudio', 'unmuteAudio', 'hasAudio'],
] as const)('of several quick clicks on the %s the last one counts', async (device, mute, unmute, medium) => {
  const tom = await Member.inClass('tom', { role: Role.teacher });
  const shown = () => [Boolean(tom.scene.cameraEduStream?.[medium]), tom.media[device]];
  // Longer than it takes to click again, and to hear of the click before.
  tom.media.hold = () => new Promise<void>((resolve) => setTimeout(resolve, 300));
  for (const clicks of [
    [mute, unmute],
    [mute, unmute, mute],
    [unmute, mute, unmute],
  ]) {
    await Promise.all(clicks.map((click) => tom.act(() => tom.scene[click](tom.uuid))));
    const isOn = clicks.at(-1) === unmute;
    await vi.waitFor(() => expect(shown()).toEqual([isOn, isOn]), 5000);
  }
  await tom.store.destroy();
});

test.each([
  ['camera', 'muteVideo', 'hasVideo'],
  ['microphone', 'muteAudio', 'hasAudio'],
] as const)(
  'a %s that was switched off while the service did not answer stays off after the outage',
  async (device, mute, medium) => {
    const tom = await Member.inClass('tom', { role: Role.teacher });
    const { userService } = tom.scene.roomManager!;
    vi.spyOn(userService!, 'updateMainStreamState').mockRejectedValueOnce(new Error('no line'));
    await expect(tom.act(() => tom.scene[mute](tom.uuid))).rejects.toThrow('no line');
    comeBack(tom);
    await vi.waitFor(() => expect(Boolean(tom.scene.cameraEduStream?.[medium])).toBe(false));
    expect(tom.media[device]).toBe(false);
    await tom.store.destroy();
  },
);

test.each([
  ['camera', 'muteVideo', 'openCamera'],
  ['microphone', 'muteAudio', 'openMicrophone'],
] as const)(
  'a %s that was switched off stays off while the room still says "on"',
  async (_device, mute, opening) => {
    const tom = await Member.inClass('tom', { role: Role.teacher });
    const { userService } = tom.scene.roomManager!;
    // The service's answer comes before its message to the room.
    vi.spyOn(userService!, 'updateMainStreamState').mockResolvedValueOnce();
    const before = tom.media.calls.length;
    const muting = tom.act(() => tom.scene[mute](tom.uuid));
    await new Promise((resolve) => setTimeout(resolve, 100));
    comeBack(tom);
    await muting;
    expect(tom.media.calls.slice(before)).not.toContain(opening);
    await tom.store.destroy();
  },
);

test.each([
  ['camera', 'muteVideo', 'unmuteVideo'],
  ['microphone', 'muteAudio', 'unmuteAudio'],
] as const)(
  'a switch of the %s that arrives behind a newer one changes nothing',
  async (device, mute, unmute) => {
    const tom = await Member.inClass('tom', { role: Role.teacher });
    const { apiService } = tom.scene.roomManager!;
    const update = apiService.updateBizStream.bind(apiService);
    let arrive = async (): Promise<unknown> => undefined;
    vi.spyOn(apiService, 'updateBizStream').mockImplementationOnce((stream) => {
      arrive = () => update(stream);
      return Promise.reject(new Error('no answer'));
    });
    await expect(tom.act(() => tom.scene[mute](tom.uuid))).rejects.toThrow('no answer');
    await tom.act(() => tom.scene[unmute](tom.uuid));
    await arrive();
    const { users } = await apiService.syncSnapShot(tom.scene.roomManager!.roomUuid);
    const live = users.flatMap(({ streams = [] }) => streams).filter(({ state }) => state === 1);
    expect(live).toMatchObject([{ videoState: 1, audioState: 1 }]);
    expect(tom.media[device]).toBe(true);
    await tom.store.destroy();
  },
);

test.each([
  ['camera', 'muteVideo', 'unmuteVideo'],
  ['microphone', 'muteAudio', 'unmuteAudio'],
] as const)('a click on the %s that fails late leaves it to the next click', async (device, mute, unmute) => {
  const tom = await Member.inClass('tom', { role: Role.teacher });
  await tom.act(() => tom.scene[mute](tom.uuid));
  tom.media.hold = () => new Promise<void>((resolve) => setTimeout(resolve, 300));
  const { userService } = tom.scene.roomManager!;
  vi.spyOn(userService!, 'updateMainStreamState').mockRejectedValueOnce(new Error('no line'));
  const click = () => tom.act(() => tom.scene[unmute](tom.uuid));
  const ends = await Promise.allSettled([click(), click()]);
  expect(ends.map(({ status }) => status)).toEqual(['rejected', 'fulfilled']);
  expect(tom.media[device]).toBe(true);
  await tom.store.destroy();
});

test('who closes his stream is dark and silent at once, however long the service takes', async () => {
  const tom = await Member.inClass('tom', { role: Role.teacher });
  const devices = () => [tom.media.camera, tom.media.microphone];
  await vi.waitFor(() => expect(devices()).toEqual([true, true]));
  let answer = (): void => {};
  const removal = new Promise<void>((resolve) => (answer = resolve));
  vi.spyOn(tom.scene.roomManager!.userService!, 'unpublishStream').mockReturnValueOnce(removal);
  const closing = tom.scene.closeStream(tom.uuid, true);
  await vi.waitFor(() => expect(devices()).toEqual([false, false]));
  answer();
  await closing;
  await tom.store.destroy();
});

test('the room hears of it when the user refuses the browser the devices', async () => {
  const tom = await Member.named('tom', { role: Role.teacher });
  const refusal = Object.assign(new Error('NotAllowedError'), { code: 'PERMISSION_DENIED' });
  tom.media.hold = (operation) => (operation.startsWith('open') ? Promise.reject(refusal) : undefined);
  await tom.join();
  await vi.waitFor(() =>
    expect(
      tom.scene.streamList.map(({ hasVideo, hasAudio }) => [Boolean(hasVideo), Boolean(hasAudio)]),
    ).toEqual([[false, false]]),
  );
  await tom.store.destroy();
});

/** What tiles and roster of `viewer` show of the student: her picture and her voice. */
const sentBy = (viewer: Member, uuid: string) => {
  const tile = viewer.small.studentStreams.find(({ userUuid }) => userUuid === uuid);
  const row = viewer.small.rosterUserList.find(({ uid }) => uid === uuid);
  return [tile?.video, tile?.audio, row?.cameraEnabled, row?.micEnabled];
};

test.each([
  ['camera', 'openCamera', 'unmuteVideo', [false, true, false, true]],
  ['microphone', 'openMicrophone', 'unmuteAudio', [true, false, true, false]],
] as const)(
  'a missing %s is off for everybody, who switches it on reads why, and it goes on once it is there',
  async (device, opening, unmute, sent) => {
    const tom = await Member.inClass('tom', { role: Role.teacher });
    const amy = await Member.inClass('amy');
    const missing = Object.assign(new Error('NotFoundError'), { code: 'DEVICE_NOT_FOUND' });
    amy.media.hold = (operation) => (operation === opening ? Promise.reject(missing) : undefined);
    await tom.act(() => tom.small.teacherAcceptHandsUp(amy.uuid));
    for (const viewer of [tom, amy]) await vi.waitFor(() => expect(sentBy(viewer, amy.uuid)).toEqual(sent));

    amy.told.length = 0;
    await tom.act(() => tom.scene[unmute](amy.uuid));
    await vi.waitFor(() => expect(tom.told).toEqual([`toast.student_${device}_missing`]));
    await vi.waitFor(() => expect(amy.told).toEqual([`toast.${device}_missing`]));

    amy.media.hold = () => {};
    amy.act(() => comeBack(amy));
    for (const viewer of [tom, amy])
      await vi.waitFor(() => expect(sentBy(viewer, amy.uuid)).toEqual([true, true, true, true]));
    await Promise.all([tom, amy].map(({ store }) => store.destroy()));
  },
);

test('a headset that was unplugged is heard again once it is back, also where the camera is missing', async () => {
  const tom = await Member.inClass('tom', { role: Role.teacher });
  const { pretestStore } = tom.store;
  await pretestStore.loadDevices({ audio: true });
  pretestStore.updateMicrophoneLabel('Microphone');
  let heard = 'Built in';
  const changeMicrophone = async (deviceId: string) =>
    void (heard = pretestStore.getAudioDeviceLabelBy(deviceId));
  Object.assign(tom.media, { getMicrophoneLabel: () => heard, changeMicrophone });
  await Promise.all([tom.scene.closeCamera(), tom.scene.closeMicrophone()]);
  // Another microphone still opens in its place.
  tom.media.hold = (step) => (step === 'openCamera' ? Promise.reject(new Error('missing')) : undefined);
  comeBack(tom);
  await vi.waitFor(() => expect(heard).toBe('Microphone'));
  await tom.store.destroy();
});

test('who leaves while the teacher switches his camera leaves no work behind', async () => {
  const tom = await Member.inClass('tom', { role: Role.teacher });
  const amy = await Member.inClass('amy');
  await tom.act(() => tom.small.teacherAcceptHandsUp(amy.uuid));
  await vi.waitFor(() => expect(sentBy(tom, amy.uuid)).toEqual([true, true, true, true]));
  const { userService } = tom.scene.roomManager!;
  let answer = (): void => {};
  const request = new Promise<void>((resolve) => (answer = resolve));
  vi.spyOn(userService!, 'remoteStopStudentCamera').mockReturnValueOnce(request);
  const muting = tom.scene.muteVideo(amy.uuid);
  expect(tom.scene.closingStudentCamera).toBe(true);
  await amy.store.destroy();
  await vi.waitFor(() => expect(tom.scene.getUserBy(amy.uuid)).toBeUndefined());
  answer();
  await muting;
  expect(tom.scene.closingStudentCamera).toBe(false);
  await tom.store.destroy();
});

test('a teacher who switches a microphone on again is obeyed, also by who hears of both switches at once', async () => {
  const tom = await Member.inClass('tom', { role: Role.teacher });
  const amy = await Member.inClass('amy');
  await tom.act(() => tom.small.teacherAcceptHandsUp(amy.uuid));
  await vi.waitFor(() => expect(amy.media.microphone).toBe(true));
  const data = amy.scene.roomManager!.data!;
  const later = vi.spyOn(data, 'asyncBatchUpdateData').mockReturnValue();
  const muting = amy.act(() => amy.scene.muteAudio(amy.uuid));
  await vi.waitFor(() => expect(sentBy(tom, amy.uuid)[1]).toBe(false));
  await tom.act(() => tom.scene.unmuteAudio(amy.uuid));
  await vi.waitFor(() => expect(tom.scene.streamList.every(({ hasAudio }) => hasAudio)).toBe(true));
  later.mockRestore();
  data.BatchUpdateData();
  await muting;
  await vi.waitFor(() => expect(sentBy(tom, amy.uuid)).toEqual([true, true, true, true]));
  await Promise.all([tom, amy].map(({ store }) => store.destroy()));
});

test('a student is seen on the podium again, whatever she clicked when she was taken off', async () => {
  const tom = await Member.inClass('tom', { role: Role.teacher });
  const amy = await Member.inClass('amy');
  await tom.act(() => tom.small.teacherAcceptHandsUp(amy.uuid));
  await vi.waitFor(() => expect(amy.media.camera).toBe(true));
  const refusal = new GenericError('not there', { errCode: String(ReplyCode.notAllowed) });
  vi.spyOn(amy.scene.roomManager!.userService!, 'updateMainStreamState').mockRejectedValueOnce(refusal);
  await expect(amy.act(() => amy.scene.muteVideo(amy.uuid))).rejects.toThrow('not there');
  await tom.act(() => tom.scene.revokeCoVideo(amy.uuid));
  await vi.waitFor(() => expect(amy.scene.cameraEduStream).toBeUndefined());
  await tom.act(() => tom.small.teacherAcceptHandsUp(amy.uuid));
  await vi.waitFor(() => expect(sentBy(tom, amy.uuid)).toEqual([true, true, true, true]));
  await vi.waitFor(() => expect(amy.media.camera).toBe(true));
  await Promise.all([tom, amy].map(({ store }) => store.destroy()));
});

test('nobody counts as heard while the browser still asks him for the microphone', async () => {
  const tom = await Member.inClass('tom', { role: Role.teacher });
  const amy = await Member.inClass('amy');
  let allow = () => {};
  const asking = new Promise<void>((resolve) => (allow = resolve));
  amy.media.hold = (operation) => (operation === 'openMicrophone' ? asking : undefined);
  await tom.act(() => tom.small.teacherAcceptHandsUp(amy.uuid));
  await vi.waitFor(() => expect(sentBy(tom, amy.uuid)).toEqual([true, false, true, false]));
  // What the service has no time for now is said to it again.
  const busy = new GenericError('busy', { errCode: String(ReplyCode.tooManyRequests) });
  vi.spyOn(eduSDKApi, 'reportCameraState').mockRejectedValueOnce(busy);
  allow();
  await vi.waitFor(() => expect(sentBy(tom, amy.uuid)).toEqual([true, true, true, true]));
  await Promise.all([tom, amy].map(({ store }) => store.destroy()));
});

test('a class is not entered in the clear when its key is refused', async () => {
  const encryptionConfig = { mode: MediaEncryptionMode.AES_128_GCM, key: 'not ASCII: ü' };
  const tom = await Member.named('tom', {
    role: Role.teacher,
    config: { mediaOptions: { encryptionConfig } },
  });
  vi.spyOn(tom.media, 'enableMediaEncryptionConfig').mockImplementation(() => {
    throw new Error('invalid key');
  });
  await tom.join().catch(() => {});
  expect(tom.told).toEqual(['generic-error-dialog']);
  expect(tom.media.calls).not.toContain('join');
  await tom.store.destroy();
});

test('the own tile shows the picture of a camera that failed before, or was slow to start', async () => {
  const tom = await Member.named('tom', { role: Role.teacher });
  Object.assign(tom.media, { cameraRenderer: {} });
  await tom.join();
  const tile = () => tom.scene.teacherStream.holderState;
  const works = () => tom.media.emit('localVideoStats', { renderFrameRate: 15, freezeCount: 3 });
  tom.media.emit('localVideoStateChanged', { state: 3, error: 0 });
  expect(tile()).toBe('broken');
  works();
  expect(tile()).toBe('none');
  tom.media.emit('localVideoStats', { renderFrameRate: 0, freezeCount: 3 });
  expect(tile()).toBe('broken');
  works();
  expect(tile()).toBe('none');
  await tom.store.destroy();
});

test('the tile of somebody whose page is reloaded waits for his picture', async () => {
  const tom = await Member.inClass('tom', { role: Role.teacher });
  const amy = await Member.inClass('amy');
  const uid = Number(amy.scene.teacherStream.streamUuid);
  const report = (videoStats: object) =>
    amy.media.emit('network-quality', {
      downlinkNetworkQuality: 1,
      uplinkNetworkQuality: 1,
      remotePacketLoss: { audioStats: {}, videoStats: { ...videoStats } },
    });
  amy.store.mediaStore.remoteUsersRenderer = [{ uid } as RemoteUserRenderer];
  amy.media.emit('remoteVideoStats', { user: { uid }, stats: { renderFrameRate: 15 } });
  report({ [uid]: {} });
  expect(amy.scene.teacherStream.holderState).toBe('none');
  report({});
  expect(amy.scene.teacherStream.holderState).toBe('loading');
  for (const { store } of [amy, tom]) await store.destroy();
});

test('a headset that is plugged in is told once, and not at all after the class', async () => {
  vi.useFakeTimers();
  const { store, media, told } = Member.offline('amy');
  const plug = async (quietMs: number) => {
    media.emit('audio-device-changed');
    await vi.advanceTimersByTimeAsync(quietMs);
  };
  await plug(1500);
  await plug(2000);
  expect(told).toEqual(['toast.audio_equipment_has_changed']);
  store.resetStates();
  await plug(2000);
  expect(told).toHaveLength(1);
});

test('what was said of a device counts for nothing where the answer was lost', async () => {
  vi.useFakeTimers();
  const { room, scene } = Member.offline('amy');
  const report = vi.spyOn(eduSDKApi, 'reportCameraState').mockResolvedValue({});
  const after = async (change: () => void) => {
    runInAction(change);
    await vi.advanceTimersByTimeAsync(0);
  };
  await after(() => (room.roomJoined = scene.joiningRTC = true));
  report.mockRejectedValueOnce(new Error('no answer'));
  await after(() => scene.missMicrophone(true));
  await after(() => scene.missMicrophone(false));
  await vi.advanceTimersByTimeAsync(10_000);
  expect(report.mock.calls.map(([{ microphone }]) => microphone)).toEqual([1, 0, 1]);
});

test('a microphone that the browser gives too late stays off', async () => {
  vi.useFakeTimers();
  const { scene, media } = Member.offline('amy');
  media.hold = (operation) => (operation === 'openMicrophone' ? new Promise<void>(() => {}) : undefined);
  const speaking = scene.unmuteLocalMicrophone();
  speaking.catch(() => {});
  await vi.advanceTimersByTimeAsync(60_000);
  await expect(speaking).rejects.toThrow('does not answer');
  expect(media.calls).toEqual(['openMicrophone', 'closeMicrophone']);
});

test('a camera that waits for a network to be sent over has not failed', async () => {
  vi.useFakeTimers();
  const { scene, media } = Member.offline('amy');
  media.hold = () => new Promise<void>(() => {});
  const quality = { downlinkNetworkQuality: 1, uplinkNetworkQuality: 1 };
  media.emit('network-quality', { ...quality, isMediaBlocked: true });
  const opening = scene.openCamera();
  await vi.advanceTimersByTimeAsync(60_000);
  await expect(opening).resolves.toBeUndefined();
});

test('a camera that takes longer than anybody waits is opened once', async () => {
  vi.useFakeTimers();
  const { scene, media } = Member.offline('amy');
  let open = (): void => {};
  media.hold = (operation) =>
    operation === 'openCamera' ? new Promise<void>((resolve) => (open = resolve)) : undefined;
  const first = scene.openCamera();
  first.catch(() => {});
  await vi.advanceTimersByTimeAsync(60_000);
  await expect(first).rejects.toThrow('does not answer');
  const second = scene.openCamera();
  open();
  await vi.advanceTimersByTimeAsync(20_000);
  await second;
  expect(media.calls.filter((call) => call === 'openCamera')).toHaveLength(1);
  expect(media.camera).toBe(true);
});

test('the worse direction names the quality of the line', () => {
  const labels = [
    [1, 4],
    [0, 0],
    [2, 1],
    [1, undefined],
  ].map(([down, up]) => qualityLabel(down, up));
  expect(labels).toEqual(['bad', 'unknown', 'good', 'unknown']);
});

test("each of the others has the loss of what arrives worse, in a page's figures or the engine's", () => {
  const { media, store } = Member.offline('amy');
  const remotePacketLoss = {
    audioStats: { 1: { packetLossRate: 0.3 }, 2: { audioLossRate: 5 } },
    videoStats: { 1: { packetLossRate: 0.1 }, 2: { videoLossRate: 20 }, 3: {} },
  };
  media.emit('network-quality', { downlinkNetworkQuality: 1, uplinkNetworkQuality: 1, remotePacketLoss });
  expect(store.mediaStore.signalStatus).toEqual([
    { uid: '1', packetLossRate: 0.3 },
    { uid: '2', packetLossRate: 0.2 },
    { uid: '3', packetLossRate: 0 },
  ]);
});

test('soft voices still move the meter', () => {
  expect([0.05, 50, 0.09, 100, 1].map(fixWebVolume)).toEqual([0.5, 0.5, 0.8, 0.8, 0.01]);
});

test('a device that is gone gives way to the first one', () => {
  const cameras = [
    { label: 'A', deviceId: 'a1' },
    { label: 'B', deviceId: 'b1' },
  ];
  const idOf = (list: typeof cameras, value: string) =>
    getDeviceItem(list, { type: 'label', value, targetField: 'deviceId' });
  expect([idOf(cameras, 'B'), idOf(cameras, 'gone'), idOf([], 'A')]).toEqual(['b1', 'a1', '']);
});

test("the room's REST services work from the join on, and go with the media channel", async () => {
  const { store, room, scene } = await Member.inClass('ida', { role: Role.teacher, room: 'services4' });
  await store.boardService!.updateBoardRoomState(1);
  expect((await store.boardService!.getBoardInfo()).state.follow).toBe(1);
  expect(await store.recordService!.getCourseRecordBy('services4')).toEqual({ list: [] });
  expect(await room.roomApi!.queryRoom('services4')).toMatchObject({ roomName: 'math' });
  await scene.leaveRtc();
  expect([store.boardService, store.recordService, store.uploadService].filter(Boolean)).toEqual([]);
  await store.destroy();
});
