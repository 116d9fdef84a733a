/**
 * The media of a class. This is the only place that brings the WebRTC client along: whoever loads
 * this file on demand keeps it out of the page's first script.
 */
import { OrvanaRTC } from '../../webrtc-client';
import { EduLogger } from '../logging/logger';
import type { MediaServiceConfig } from './contract';
import { MediaService } from './media-service';
import type { RtcFactory } from './rtc';
import { OrvanaWebRtcWrapper } from './web';

/** For `createMediaService` of the session's configuration. */
export function createMediaService({ appId, platform, rtcArea, codec }: MediaServiceConfig): MediaService {
  EduLogger.info(`[rtcProvider] appId: ${appId}, platform: ${platform}`);
  const webConfig = { mode: 'live', codec, role: 'host' } as ConstructorParameters<
    typeof OrvanaWebRtcWrapper
  >[0]['webConfig'];
  const service = new MediaService(
    new OrvanaWebRtcWrapper({ orvanaWebSdk: OrvanaRTC, webConfig, appId, area: rtcArea }),
  );
  followDevices(service, OrvanaRTC);
  return service;
}

/** What is plugged in and out, and a browser that refuses to play sound. */
function followDevices(service: MediaService, factory: RtcFactory): void {
  factory.onCameraChanged = (change) => service.fire('video-device-changed', change);
  factory.onMicrophoneChanged = (change) => service.fire('audio-device-changed', change);
  factory.onAudioAutoplayFailed = () => service.fire('audio-autoplay-failed');
}
