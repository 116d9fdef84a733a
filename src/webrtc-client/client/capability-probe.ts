/*
 * Tests the browser for the features that the library depends on and writes the answers into the
 * shared CapabilityFlags object. Some answers come from looking for a method, some from a real
 * trial call, others from the browser's name and version. The flags mean something only after
 * probeCapabilities has run, so it must come before code that branches on them.
 */
import {
  BrowserName,
  CapabilityFlags,
  getBrowserInfo,
  isChromeEngine,
  logger,
  OsName,
  type BrowserInfo,
} from '../foundation';

const SYSTEMS_THAT_SHARE_SOUND: (string | undefined)[] = [
  OsName.WIN_10,
  OsName.WIN_81,
  OsName.WIN_7,
  OsName.LINUX,
  OsName.MAC_OS,
  OsName.MAC_OS_X,
];

/** Old browsers have the method and then refuse the call. */
function speaksUnifiedPlan(): boolean {
  if (!globalThis.RTCRtpTransceiver || !('currentDirection' in RTCRtpTransceiver.prototype)) return false;
  const connection = new RTCPeerConnection();
  try {
    // Finding the method proves little, so it is called on a throwaway connection, which is closed
    // whether the call works or throws.
    connection.addTransceiver('audio');
    return true;
  } catch {
    return false;
  } finally {
    connection.close();
  }
}

const senderCan = (method: keyof RTCRtpSender): boolean =>
  Boolean(globalThis.RTCRtpSender) && method in RTCRtpSender.prototype;

function canSetSenderParameters({ name, version }: BrowserInfo): boolean {
  if (!senderCan('getParameters') || !senderCan('setParameters')) return false;
  const isNewFirefox = name === BrowserName.FIREFOX && Number(version) >= 64;
  return isChromeEngine() || name === BrowserName.SAFARI || isNewFirefox;
}

/** Finds out, once and before anything else, what this browser can do. */
export function probeCapabilities(): void {
  const browser = getBrowserInfo();
  const { name, os } = browser;
  // A version that isn't a number becomes NaN and fails every comparison below: Chrome's
  // version-bound flags turn out false, while webAudioMediaStreamDest turns out true even for
  // Safari.
  const version = Number(browser.version);
  const isChrome = name === BrowserName.CHROME;
  const isSafari = name === BrowserName.SAFARI;
  // The object is filled in place, so modules that imported it see the results. The satisfies
  // clause makes the compiler demand a value for each flag.
  Object.assign(CapabilityFlags, {
    getDisplayMedia: Boolean(navigator.mediaDevices && 'getDisplayMedia' in navigator.mediaDevices),
    getStreamFromExtension: isChrome && version > 34,
    supportUnifiedPlan: speaksUnifiedPlan(),
    supportMinBitrate: isChrome || name === BrowserName.EDGE,
    supportSetRtpSenderParameters: canSetSenderParameters(browser),
    supportDualStream: !isSafari && name !== BrowserName.WECHAT,
    webAudioMediaStreamDest: !(isSafari && version < 12),
    supportReplaceTrack: senderCan('replaceTrack'),
    supportWebGL: 'WebGLRenderingContext' in globalThis,
    supportRequestFrame: 'CanvasCaptureMediaStreamTrack' in globalThis,
    webAudioWithAEC: !isChromeEngine(),
    supportShareAudio: isChrome && version >= 74 && SYSTEMS_THAT_SHARE_SOUND.includes(os),
    supportDualStreamEncoding: isChrome && version === 87,
  } satisfies typeof CapabilityFlags);
  logger.info('browser compatibility', JSON.stringify(CapabilityFlags), JSON.stringify(browser));
}
