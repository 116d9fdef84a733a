import { BrowserName, errorText, getBrowserInfo, logger, OsName } from '../foundation';
import { getSupportedCodecsFromSdp, PublishPeerConnection, SubscribePeerConnection } from '../transport';
import { reported } from './reported';

/** Major version from which a browser will do. */
const OLDEST: Record<string, number> = {
  [BrowserName.CHROME]: 58,
  [BrowserName.FIREFOX]: 56,
  [BrowserName.OPERA]: 45,
  [BrowserName.SAFARI]: 11,
  [BrowserName.WECHAT]: 0,
  [BrowserName.QQ]: 0,
};
/** On iOS these are a shell around an engine that hides its devices. */
const NOT_ON_IOS: (string | undefined)[] = [BrowserName.CHROME, BrowserName.WECHAT, BrowserName.QQ];

function hasPlatform(): boolean {
  try {
    const devices = navigator.mediaDevices as MediaDevices | undefined;
    return 'RTCPeerConnection' in globalThis && 'WebSocket' in globalThis && !!devices?.getUserMedia;
  } catch (error) {
    logger.error('check system requirement failed: ', errorText(error));
    return false;
  }
}

function isKnownBrowser(): boolean {
  const { name = '', version, os } = getBrowserInfo();
  const oldest = OLDEST[name];
  if (oldest === undefined || Number(version) < oldest) return false;
  return !(os === OsName.IOS && NOT_ON_IOS.includes(name));
}

/** Whether this browser can run the client at all. */
export const checkSystemRequirements = (): boolean =>
  reported(null, 'CHECK_SYSTEM_REQUIREMENTS', [], () => {
    const [api, browser] = [hasPlatform(), isKnownBrowser()];
    logger.debug('checkSystemRequirements, api:', api, 'browser', browser);
    return api && browser;
  });

/** The codecs that the browser offers, for what it sends of `stream`, or for what it receives. */
export async function getSupportedCodec(stream?: MediaStream): Promise<{ video: string[]; audio: string[] }> {
  const connection = stream ? new PublishPeerConnection({}) : new SubscribePeerConnection({});
  try {
    if (stream && connection instanceof PublishPeerConnection) await connection.addStream(stream);
    return getSupportedCodecsFromSdp(await connection.createOfferSDP());
  } finally {
    connection.close();
  }
}
