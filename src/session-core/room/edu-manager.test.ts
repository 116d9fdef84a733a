/*
 * Checks what `EduManager` hands to the media service and how far new credentials reach. Both
 * tests pass `noMedia`, or a spy around it, so no real media service is built.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { noMedia } from '../testing/media';
import { EduManager, type EduManagerConfig } from './edu-manager';

const CONFIG = {
  appId: 'app',
  rtmUid: 'amy2',
  rtmToken: 'secret',
  platform: 'web',
  sdkDomain: 'http://rest',
} as const;

afterEach(() => {
  EduManager._debug = false;
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

const engine = { name: 'native' };

test.each<[string, Partial<EduManagerConfig>, object]>([
  ['defaults', { codec: '' }, { appId: 'app', codec: 'vp8', rtcArea: 'GLOBAL', rtmArea: 'GLOBAL' }],
  [
    "the native engine and the shell's log files",
    { platform: 'desktop', orvanaRtc: engine },
    { orvanaSdk: engine, desktopLogPath: { logPath: '/shell/sdk.log', videoSourceLogPath: '' } },
  ],
  [
    'log files in the folder that was asked for',
    { platform: 'desktop', logDirectoryPath: '/logs' },
    { desktopLogPath: { logPath: '/logs/orvanasdk.log', videoSourceLogPath: '/logs/videosource.log' } },
  ],
])('the media service is given %s', (_name, config, expected) => {
  // Set for all rows: the last one thereby shows that a requested folder wins over the shell's
  // path.
  vi.stubGlobal('logPath', '/shell/sdk.log');
  const createMediaService = vi.fn<typeof noMedia>(noMedia);
  EduManager.init({ ...CONFIG, ...config, createMediaService });
  expect(createMediaService).toHaveBeenCalledExactlyOnceWith(expect.objectContaining(expected));
});

test('new credentials hold for the session and all its classrooms, and no token is printed', () => {
  const printed = vi.spyOn(console, 'log').mockImplementation(() => {});
  // The config is printed by the constructor, so the flag has to be set before it runs.
  EduManager._debug = true;
  const manager = new EduManager({ ...CONFIG, createMediaService: noMedia });
  // Made before the update, it holds an `apiService` of its own with the old token, and is reached
  // only through `_classroomMap`.
  const earlier = manager.createClassroom({ roomUuid: 'math4', roomName: 'math' });
  manager.updateRtmConfig({ rtmUid: 'amy2', rtmToken: 'new secret' });
  const later = manager.createClassroom({ roomUuid: 'art4', roomName: 'art' });
  const tokens = [manager, earlier, later].map(({ apiService }) => apiService.rtmToken);
  expect(tokens).toEqual(['new secret', 'new secret', 'new secret']);
  expect(JSON.stringify(printed.mock.calls)).toContain('http://rest');
  // 'new secret' contains 'secret', so one check covers both tokens. The line before proves that
  // the config was printed at all.
  expect(JSON.stringify(printed.mock.calls)).not.toContain('secret');
});
