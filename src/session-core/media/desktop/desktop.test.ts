import { afterEach, beforeAll, describe, expect, test, vi } from 'vitest';
import { Emitter } from '../../../base/emitter';
import { EduLogger, EduManager, GenericError } from '../../index';
import { FakeEngine } from '../../testing/engine';
import type { EduManagerConfig } from '../../room/edu-manager';
import type { MediaService } from '../media-service';
import type { MediaWrapperEvents } from '../media-wrapper';

const JOIN = { channel: 'math', token: 'token', uid: 7 };
const SHARE = { windowId: 5, params: { ...JOIN, uid: 8 } };
const element = {} as HTMLElement;

beforeAll(async () => {
  EduLogger.setLogLevel('None');
  vi.spyOn(console, 'log').mockImplementation(() => {});
  // eslint-disable-next-line react/rules-of-hooks -- no hook, only named like one
  await EduManager.useDesktopEngine();
});

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

function start(config: Partial<EduManagerConfig> = {}, fake = new FakeEngine()) {
  const account = { appId: 'app', rtmUid: 'amy', rtmToken: 'token', sdkDomain: '' };
  const { mediaService } = new EduManager({
    ...account,
    platform: 'desktop',
    orvanaRtc: fake.engine,
    ...config,
  });
  const setUp = fake.calls.splice(0);
  return { fake, service: mediaService, setUp };
}

test('sets the engine up as a receiver, for the area and with the logs of the session', () => {
  expect(start({ rtcArea: 'JAPAN', logDirectoryPath: '/logs', scenarioType: 4 }).setUp).toEqual([
    ['initialize', 'app', 16],
    ['setLogFile', '/logs/orvanasdk.log'],
    ['setParameters', expect.stringContaining('"appScenario":4')],
    ['setChannelProfile', 1],
    ['enableVideo'],
    ['enableAudio'],
    ['enableWebSdkInteroperability', true],
    ['enableAudioVolumeIndication', 300, 3, true],
    [
      'setVideoEncoderConfiguration',
      { width: 320, height: 240, frameRate: 15, minFrameRate: -1, minBitrate: 0 },
    ],
    ['setClientRole', 2],
  ]);
});

test.each<[string, string, (service: MediaService, fake: FakeEngine) => unknown]>([
  ['initialize', 'OrvanaRtcEngine initialize with APPID: app failured', (_service, fake) => start({}, fake)],
  ['joinChannel', 'joinSubChannel failure', (service) => service.sdkWrapper.join(JOIN)],
  [
    'leaveChannel',
    'leaveSubChannel failure',
    (service) => service.sdkWrapper.join(JOIN).then(() => service.leave()),
  ],
  ['release', 'release failure', (service) => service.release()],
  ['enableLocalVideo', 'enableLocalVideo failure', (service) => service.closeCamera()],
  ['setVideoDevice', 'setVideoDevice failure', (service) => service.openCamera({ deviceId: 'a' })],
  ['setVideoDevice', 'changeCamera failure', (service) => service.changeTestCamera('a')],
  ['enableLocalAudio', 'enableLocalAudio failure', (service) => service.openMicrophone({})],
  ['setAudioRecordingDevice', 'setAudioRecordingDevice failure', (service) => service.changeMicrophone('a')],
  ['videoSourceJoin', 'videoSourceJoin failure', (service) => service.startScreenShare(SHARE)],
])('a negative %s fails with "%s" and its code', async (call, message, operation) => {
  const { fake, service } = start();
  fake.results[call] = -3;
  const failure = await (async () => operation(service, fake))().catch((error: unknown) => error);
  expect(failure).toBeInstanceOf(GenericError);
  expect(failure).toMatchObject({ message, code: -3 });
});

const user = { uid: 9 };
const video = { user, mediaType: 'video' };
const losses = {
  localPacketLoss: { audioStats: { audioLossRate: 0 }, videoStats: { videoLossRate: 0 } },
  remotePacketLoss: { audioStats: {}, videoStats: {} },
};
const quality = { downlinkNetworkQuality: 1, uplinkNetworkQuality: 2, cpuUsage: 0, ...losses };
const changed = (reason: number) => ({
  ...video,
  caller: { name: 'RemoteVideoStateChanged', uid: 9, state: 0, reason },
});
const rates = { uid: 9, decoderOutputFrameRate: 15 };

test.each<[string, unknown[], keyof MediaWrapperEvents, unknown[]]>([
  ['userjoined', ['9', 0], 'user-published', [{ user, channel: 0 }]],
  [
    'UserJoined',
    ['9', 3],
    'user-published',
    [{ user, caller: { name: 'UserJoined', uid: '9', elapsed: 3 } }],
  ],
  ['removestream', [9, 0], 'user-unpublished', [{ user, channel: 0 }]],
  [
    'UserOffline',
    [9, 1],
    'user-unpublished',
    [{ user, caller: { name: 'UserOffline', uid: 9, elapsed: 1 } }],
  ],
  ['remoteVideoStateChanged', [9, 0, 5], 'user-unpublished', [video]],
  ['remoteVideoStateChanged', [9, 0, 7], 'user-unpublished', []],
  ['RemoteVideoStateChanged', [9, 0, 7], 'user-unpublished', [changed(7)]],
  ['RemoteVideoStateChanged', [9, 0, 9], 'user-published', [changed(9)]],
  ['remoteAudioStateChanged', [9, 0, 6], 'user-published', []],
  ['networkquality', [0, 1, 2], 'network-quality', [{ ...quality, rtt: 0 }]],
  ['NetworkQuality', [0, 1, 2], 'network-quality', [quality]],
  ['AudioVolumeIndication', [[], '0', '120'], 'local-audio-volume', [{ totalVolume: 120 }]],
  ['ConnectionStateChanged', [3, 1], 'connection-state-change', [{ curState: 3, reason: 1 }]],
  ['LocalVideoStateChanged', [3, 4], 'localVideoStateChanged', [{ state: 3, type: 'video', msg: 4 }]],
  ['LocalAudioStateChanged', [1, 0], 'user-info-updated', [{ uid: 0, state: 1, type: 'audio', msg: 0 }]],
  [
    'RemoteSubscribeFallbackToAudioOnly',
    ['9', true],
    'stream-fallback',
    [{ uid: 9, isFallbackOrRecover: true }],
  ],
  ['TokenPrivilegeWillExpire', [], 'token-privilege-will-expire', [undefined]],
  ['RtcStats', [{ cpuAppUsage: 5 }], 'rtcStats', [{ cpuAppUsage: 5 }]],
  ['LocalVideoStats', [rates], 'localVideoStats', [{ stats: rates }]],
  ['RemoteVideoStats', [rates], 'remoteVideoStats', [{ user, stats: rates }]],
  [
    'RemoteVideoStats',
    [9, 0, 0, 0, 0, 15],
    'remoteVideoStats',
    [{ user, stats: expect.objectContaining(rates) }],
  ],
])('%s %j becomes "%s"', (name, values, event, expected) => {
  const { fake, service } = start();
  const told: unknown[] = [];
  service.sdkWrapper.on(event, (payload?: unknown) => told.push(payload));
  fake.events.emit(name, ...values);
  expect(told).toEqual(expected);
});

test('an embedded-browser client has its devices in two managers, and tells of their changes', async () => {
  vi.stubGlobal('orvanaBridge', {});
  const cefClient = {};
  const { fake, service, setUp } = start({ cefClient });
  expect(setUp[0]).toEqual(['initialize', cefClient]);
  expect(setUp.at(-2)![1]).toMatchObject({ dimensions: { width: 320, height: 240 }, minBitrate: -1 });
  Object.assign(fake.results, {
    'videoDeviceManager.enumerateVideoDevices': [{ deviceId: 'a', deviceName: 'A' }],
    'videoDeviceManager.getDevice': 'a',
    'audioDeviceManager.getPlaybackDeviceInfo': { deviceName: 'Loud' },
  });
  expect(await service.getCameras()).toEqual([{ deviceId: 'a', label: 'A', kind: 'videoinput' }]);
  expect([service.getCameraLabel(), service.getSpeakerLabel()]).toEqual(['A', 'Loud']);
  await service.changeMicrophone('m');
  expect(fake.calls.at(-1)).toEqual(['audioDeviceManager.setRecordingDevice', 'm']);
  const told = vi.fn<(change?: unknown) => void>();
  service.on('video-device-changed', told);
  fake.events.emit('VideoDeviceStateChanged', 'a', 1);
  expect(told.mock.calls).toEqual([['a']]);
});

test('the playback volume is the same in per cent as it was set', async () => {
  const { fake, service } = start();
  await service.changePlaybackVolume(50);
  fake.results.getAudioPlaybackVolume = fake.calls.at(-1)![1];
  expect(service.getPlaybackVolume()).toBe(50.2);
});

test('in the class, neither a device test nor the own picture takes camera or voice away', async () => {
  const { fake, service } = start();
  await service.sdkWrapper.join(JOIN);
  await service.openCamera({});
  service.cameraRenderer!.play(element);
  fake.events.emit('localVideoStats', { encoderOutputFrameRate: 15 });
  expect(service.cameraRenderer!.renderFrameRate).toBe(15);
  fake.calls.length = 0;
  service.closeTestCamera();
  service.closeTestMicrophone();
  service.cameraRenderer!.stop(true);
  expect(fake.names).toEqual(['stopPreview']);
});

test('logs go where the shell said before the class, or says later; a class that is over listens to nothing', () => {
  const ipc = new Emitter<Record<string, [string[]]>>();
  for (const [name, value] of Object.entries({ ipc, logPath: '/early', videoSourceLogPath: '' }))
    vi.stubGlobal(name, value);
  const { fake, service } = start();
  expect(globalThis.setNativeAddonLogPath).toBe('/early');
  ipc.emit('initialize', ['/late', '/zip', '/source', '/addon']);
  expect([fake.calls, service.desktop!.videoSourceLogPath]).toEqual([[['setLogFile', '/late']], '/source']);
  const somebodyElse = () => {};
  fake.events.on('error', somebodyElse);
  service.reset();
  expect([fake.events.listenerCount(), ipc.listenerCount()]).toEqual([1, 0]);
});

describe('a share', () => {
  test('is refused where a window has no picture', async () => {
    const { fake, service } = start();
    const windows = [{ ownerName: 'Editor', name: 'notes', windowId: 5, image: Uint8Array.of(1, 2) }];
    fake.results.getScreenWindowsInfo = windows;
    expect(await service.prepareScreenShare()).toEqual([{ ...windows[0], image: 'AQI=' }]);
    fake.results.getScreenWindowsInfo = [...windows, { windowId: 6 }];
    await expect(service.prepareScreenShare()).rejects.toMatchObject({ code: 'DESKTOP_PERMISSION_DENIED' });
  });

  test.each(['start', 'stop'])(
    'whose %s gets no answer fails after 10 s and leaves nothing behind',
    async (step) => {
      vi.useFakeTimers();
      const { fake, service } = start();
      const listeners = fake.events.listenerCount();
      let waiting = service.startScreenShare(SHARE);
      if (step === 'stop') {
        fake.events.emit('videoSourceJoinedSuccess', 8);
        await waiting;
        waiting = service.stopScreenShare();
      }
      const failure = waiting.catch((error: unknown) => error);
      await vi.advanceTimersByTimeAsync(10_000);
      expect(await failure).toMatchObject({ code: 'TIMEOUT' });
      expect(fake.names.slice(-2)).toEqual(['videoSourceLeave', 'videoSourceRelease']);
      expect(fake.events.listenerCount()).toBe(listeners);
    },
  );

  test('goes on when a second one is refused, and a new one waits for its end', async () => {
    const { fake, service } = start();
    const share = async () => {
      const starting = service.startScreenShare(SHARE);
      await Promise.resolve();
      fake.events.emit('videoSourceJoinedSuccess', 8);
      await starting;
    };
    await share();
    await expect(service.startScreenShare(SHARE)).rejects.toThrow('a window is shared already');
    expect(fake.names).not.toContain('videoSourceLeave');
    const stopping = service.stopScreenShare();
    const again = service.startScreenShare(SHARE);
    fake.events.emit('videoSourceLeaveChannel');
    await stopping;
    await vi.waitFor(() => expect(fake.names.at(-1)).toBe('videoSourceJoin'));
    fake.events.emit('videoSourceJoinedSuccess', 9);
    await again;
    expect(fake.names.filter((name) => name === 'videoSourceRelease')).toHaveLength(1);
  });

  test('that is still joining when the class is left captures nothing', async () => {
    const { fake, service } = start();
    const failure = service.startScreenShare(SHARE).catch((error: unknown) => error);
    const leaving = service.leave();
    fake.events.emit('videoSourceJoinedSuccess', 8);
    fake.events.emit('videoSourceLeaveChannel');
    await leaving;
    expect(await failure).toBeInstanceOf(GenericError);
    expect(fake.names).not.toContain('videoSourceStartScreenCaptureByWindow');
    expect(fake.names.at(-1)).toBe('videoSourceRelease');
  });
});
