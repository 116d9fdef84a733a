/*
 * Checks how capture options become browser constraints, how failures become error codes, and how
 * the sources of a desktop shell are listed and opened. No device is involved: a stubbed
 * `navigator` carries the user agent and one shared `getUserMedia` mock, whose recorded calls show
 * what would have been asked of the browser. Each test starts as Chrome with an empty mock, and
 * stubs and fake timers are undone afterwards.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { logger, LogLevel, OrvanaRTCError } from '../../foundation';
import { buildCameraConstraints, buildMicrophoneConstraints } from './constraints';
import { getDesktopScreenSources, getDesktopScreenStream } from './desktop-sources';
import { getUserMediaWithRetry } from './get-user-media';

const CHROME = 'Mozilla/5.0 (X11; Linux x86_64) AppleWebKit/537.36 Chrome/140.0.0.0 Safari/537.36';
const FIREFOX = 'Mozilla/5.0 (X11; Linux x86_64; rv:140.0) Gecko/20100101 Firefox/140.0';
const IPHONE =
  'Mozilla/5.0 (iPhone; CPU iPhone OS 18_0 like Mac OS X) Version/18.0 Mobile/15E148 Safari/604.1';

const getUserMedia = vi.fn<(request: object) => Promise<unknown>>();
const useBrowser = (userAgent: string) =>
  vi.stubGlobal('navigator', { userAgent, mediaDevices: { getUserMedia } });

beforeEach(() => {
  logger.setLogLevel(LogLevel.NONE);
  getUserMedia.mockReset();
  useBrowser(CHROME);
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

// In the stereo row `AEC: true` first gives `echoCancellation: true`, which the Chrome stereo
// overrides then turn off. `noiseSuppression` stays true because those overrides touch only its
// goog twin. On iOS the switch is dropped and the device alone remains.
test.each([
  [
    'one switch on Chrome',
    CHROME,
    { AGC: false },
    { autoGainControl: false, googAutoGainControl: false, googAutoGainControl2: false },
  ],
  ['the same elsewhere', FIREFOX, { AGC: false }, { autoGainControl: false }],
  ['iOS', IPHONE, { AEC: false, microphoneId: 'a' }, { deviceId: { exact: 'a' } }],
  [
    'stereo on Chrome',
    CHROME,
    { AEC: true, ANS: true, encoderConfig: { stereo: true, sampleRate: 48_000 } },
    {
      channelCount: 2,
      sampleRate: 48_000,
      echoCancellation: false,
      noiseSuppression: true,
      googNoiseSuppression: false,
      googAutoGainControl: false,
      googAutoGainControl2: false,
    },
  ],
])('microphone constraints: %s', (_what, userAgent, options, constraints) => {
  useBrowser(userAgent);
  expect(buildMicrophoneConstraints(options)).toEqual(constraints);
});

// Plain preset numbers are wrapped as `ideal`, while a range passes unchanged. With both a camera
// id and a facing mode, the id wins.
test.each([
  [{ encoderConfig: '480p_1' }, { width: { ideal: 640 }, height: { ideal: 480 }, frameRate: { ideal: 15 } }],
  [
    { cameraId: 'a', facingMode: 'user' as const, encoderConfig: { width: { min: 320, max: 640 } } },
    { deviceId: { exact: 'a' }, width: { min: 320, max: 640 } },
  ],
  [{ facingMode: 'environment' as const }, { facingMode: 'environment' }],
])('camera constraints for %j', (options, constraints) => {
  expect(buildCameraConstraints(options)).toEqual(constraints);
});

const refusal = (name: string) => Object.assign(new Error('why'), { name });

// The third failure has no name, so its `code` is looked up instead. 'constructor' guards the
// lookup: in a plain object it would find an inherited member, in a Map it finds nothing and
// becomes UNEXPECTED_ERROR.
test.each([
  [refusal('NotAllowedError'), 'PERMISSION_DENIED', 'NotAllowedError: why'],
  [refusal('NotFoundError'), 'DEVICE_NOT_FOUND', 'NotFoundError: why'],
  [{ code: 'PERMISSION_DENIED', message: 'old' }, 'PERMISSION_DENIED', 'PERMISSION_DENIED: old'],
  [refusal('constructor'), 'UNEXPECTED_ERROR', 'constructor: why'],
])('%o ends a capture at once with %s', async (failure, code, text) => {
  getUserMedia.mockRejectedValue(failure);
  const error: unknown = await getUserMediaWithRetry({ audio: {} }, 'tag').catch((reason) => reason);
  expect(error).toMatchObject({ code, message: `OrvanaRTCError ${code}: ${text}` });
  // Only MEDIA_OPTION_INVALID earns a second attempt, and none of these codes is that one.
  expect(getUserMedia).toHaveBeenCalledOnce();
});

test('options that no device meets are tried once more without size and rate, on the same device', async () => {
  vi.useFakeTimers();
  const deviceId = { exact: 'a' };
  // Without video tracks nothing has to be kept awake, so the test needs neither `MediaStream` nor
  // a document.
  const stream = { getVideoTracks: () => [] };
  getUserMedia.mockRejectedValueOnce(refusal('OverconstrainedError')).mockResolvedValueOnce(stream);
  const capture = getUserMediaWithRetry({ video: { deviceId, width: { min: 9000 } } }, 'tag');
  // The pause before the second attempt is 500 ms: at 499 there is still one call, and one more
  // millisecond brings the next.
  await vi.advanceTimersByTimeAsync(499);
  expect(getUserMedia).toHaveBeenCalledOnce();
  await vi.advanceTimersByTimeAsync(1);
  expect(await capture).toBe(stream);
  expect(getUserMedia).toHaveBeenLastCalledWith({ video: { deviceId } });

  getUserMedia.mockRejectedValue(refusal('OverconstrainedError'));
  // The catch is attached before the clock moves; otherwise the rejection would come while nobody
  // handles it.
  const failure = getUserMediaWithRetry({ video: {} }, 'tag').catch((error: unknown) => error);
  // Both attempts fail and each is followed by its 500 ms pause, so the final error, which is not
  // the browser's own, comes after 1000 ms.
  await vi.advanceTimersByTimeAsync(1000);
  expect(String(await failure)).toContain('can not find stream after getUserMedia');
});

test('a page without device access says why', async () => {
  // Replaces the stub from `beforeEach` with one that has no `mediaDevices`, as on an insecure
  // page. The resulting error is already an OrvanaRTCError, so it is passed on unchanged and not
  // retried.
  vi.stubGlobal('navigator', { userAgent: CHROME });
  vi.stubGlobal('isSecureContext', false);
  await expect(getUserMediaWithRetry({ audio: {} }, 'tag')).rejects.toMatchObject({
    code: 'WEB_SECURITY_RESTRICT',
  });
});

// Missing sizes fall back to 1920 by 1080, but a missing rate sets no limit. An `ideal` of 1280
// becomes a hard maximum here.
test.each([
  [{}, { maxWidth: 1920, maxHeight: 1080 }],
  [
    { width: { ideal: 1280 }, height: 720, frameRate: { min: 5, max: 15 } },
    { maxWidth: 1280, maxHeight: 720, maxFrameRate: 15, minFrameRate: 5 },
  ],
])('a source of the desktop shell with %j', async (options, limits) => {
  await getDesktopScreenStream('screen:0', options);
  const mandatory = { chromeMediaSource: 'desktop', chromeMediaSourceId: 'screen:0', ...limits };
  expect(getUserMedia).toHaveBeenCalledWith({ audio: false, video: { mandatory } });
});

test('the sources of the desktop shell, by promise or by callback', async () => {
  // Must come before `require` is stubbed: once loaded, the shell module is remembered for as long
  // as the capture module lives.
  await expect(getDesktopScreenSources()).rejects.toBeInstanceOf(OrvanaRTCError);
  type Answer = (failure: Error | null, sources?: object[]) => void;
  const getSources = vi.fn<(options: object, answer?: Answer) => Promise<object[]> | undefined>();
  vi.stubGlobal('require', () => ({ desktopCapturer: { getSources } }));
  const sources = [{ id: 'window:1', name: 'Slides' }];
  getSources.mockResolvedValueOnce(sources);
  expect(await getDesktopScreenSources('application')).toBe(sources);
  expect(getSources).toHaveBeenCalledWith({ types: ['window'] });

  // Returns nothing, like an old shell. The first call has no callback and yields undefined, so
  // the list is asked for again with one.
  getSources.mockImplementation((_options, answer) => answer?.(null, sources) as undefined);
  expect(await getDesktopScreenSources()).toBe(sources);
  getSources.mockImplementation((_options, answer) => answer?.(new Error('no access')) as undefined);
  await expect(getDesktopScreenSources()).rejects.toMatchObject({
    code: 'DESKTOP_CAPTURER_GET_SOURCES_ERROR',
    message: expect.stringContaining('no access'),
  });
});
