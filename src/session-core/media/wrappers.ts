import { OrvanaRTC } from '../../webrtc-client';
import { GenericError } from '../errors';
import type { MediaService, MediaServiceConfig } from './media-service';
import type { MediaWrapper } from './media-wrapper';
import type { ClientConfig, RtcFactory } from './rtc';
import { OrvanaWebRtcWrapper } from './web';

type Listener = Pick<MediaService, 'fire'>;

let desktop: typeof import('./desktop/host') | undefined;

/** The desktop wrapper comes only where it is needed: a web page never loads it. */
export async function loadDesktopWrapper(): Promise<void> {
  desktop ??= await import('./desktop/host');
}

/** The wrapper for the platform. What is plugged in and out is told to the service itself. */
export function createWrapper(config: MediaServiceConfig, service: Listener): MediaWrapper {
  const { platform, orvanaSdk = OrvanaRTC, appId, codec, rtcArea: area } = config;
  if (platform === 'desktop') {
    if (!desktop) throw new GenericError('wait for EduManager.useDesktopEngine() first');
    // An embedded-browser client tells of devices through its engine.
    if (!globalThis.orvanaBridge) followDevices(service, OrvanaRTC);
    return desktop.createDesktopWrapper(config, service);
  }
  const orvanaWebSdk = orvanaSdk as RtcFactory;
  const webConfig = { mode: 'live', codec, role: 'host' } as ClientConfig;
  followDevices(service, orvanaWebSdk);
  return new OrvanaWebRtcWrapper({ orvanaWebSdk, webConfig, appId, area });
}

type Callbacks = Pick<RtcFactory, 'onCameraChanged' | 'onMicrophoneChanged' | 'onAudioAutoplayFailed'>;
const NOBODY: Callbacks = {
  onCameraChanged: undefined,
  onMicrophoneChanged: undefined,
  onAudioAutoplayFailed: undefined,
};

const unfollowing = new WeakMap<Listener, () => void>();

function followDevices(service: Listener, factory: RtcFactory): void {
  const callbacks: Callbacks = {
    onCameraChanged: (change) => service.fire('video-device-changed', change),
    onMicrophoneChanged: (change) => service.fire('audio-device-changed', change),
    onAudioAutoplayFailed: () => service.fire('audio-autoplay-failed'),
  };
  Object.assign(factory, callbacks);
  unfollowing.set(service, () => {
    // A newer class may listen there by now.
    if (factory.onCameraChanged === callbacks.onCameraChanged) Object.assign(factory, NOBODY);
  });
}

/** The factory lives as long as the page, and must not hold on to a class that is over. */
export const unfollowDevices = (service: Listener): void => unfollowing.get(service)?.();
