/** Capture and tracks of the WebRTC client: what the connections, the client and the factory use. */
export { getAudioContext } from './audio/audio-context';
export { onAudioAutoplayFailed } from './audio/autoplay';
export type { BeautyEffectOptions } from './beauty/beauty-video-processor';
export type { BufferSourceOptions } from './buffer-source/buffer-audio-source';
export type { BufferSourceAudioTrack } from './buffer-source/buffer-source-audio-track';
export type { BufferSourceConfig } from './buffer-source/open-buffer-source';
export {
  buildCameraConstraints,
  buildMicrophoneConstraints,
  type CameraOptions,
  type MicrophoneOptions,
} from './capture/constraints';
export {
  getDesktopScreenSources,
  type DesktopSource,
  type DesktopSourceType,
} from './capture/desktop-sources';
export { getUserMediaWithRetry } from './capture/get-user-media';
export { captureScreen, type ScreenAudioChoice } from './capture/screen-capture';
export { getDeviceManager, type DeviceChangeInfo } from './devices/device-manager';
export { onDemand } from './on-demand';
export type { UplinkLimit } from './tracks/bitrate-limit';
export { CameraVideoTrack } from './tracks/camera-video-track';
export { LocalAudioTrack } from './tracks/local-audio-track';
export { LocalTrack, type LocalTrackEvents } from './tracks/local-track';
export { LocalVideoTrack } from './tracks/local-video-track';
export { MicrophoneAudioTrack } from './tracks/microphone-audio-track';
export { MixingAudioTrack } from './tracks/mixing-audio-track';
export { RemoteAudioTrack } from './tracks/remote-audio-track';
export { RemoteVideoTrack } from './tracks/remote-video-track';
export { newTrackId } from './tracks/track';
export type { VideoPlayOptions } from './video/video-player';
