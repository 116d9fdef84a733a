/** What the media service uses of the WebRTC client: types only, so that a test can stand in for it. */
import type {
  CameraVideoTrack,
  LocalAudioTrack,
  LocalTrack,
  LocalVideoTrack,
  MicrophoneAudioTrack,
  OrvanaRTCClient,
  OrvanaRTCFactory,
} from '../../webrtc-client';

export type { ClientConfig, MediaKind, RemoteUser as RtcUser } from '../../webrtc-client';

/**
 * Picked from the real client, so signatures stay in step with the library while a fake needs just
 * these members. Whoever calls another client method through this type must add its name here
 * first.
 */
export type RtcClient = Pick<
  OrvanaRTCClient,
  | 'on'
  | 'removeAllListeners'
  | 'join'
  | 'leave'
  | 'publish'
  | 'unpublish'
  | 'subscribe'
  | 'unsubscribe'
  | 'localTracks'
  | 'remoteUsers'
  | 'setEncryptionConfig'
  | 'setTurnServer'
  | 'enableAudioVolumeIndicator'
  | 'isMediaBlocked'
  | 'getRTCStats'
  | 'getLocalAudioStats'
  | 'getLocalVideoStats'
  | 'getRemoteAudioStats'
  | 'getRemoteVideoStats'
  | 'getRemoteNetworkQuality'
>;

/**
 * Names are checked against T, so a misspelt one doesn't compile. For the factory, createClient is
 * declared apart from the picked names because its result is narrowed to RtcClient.
 */
type Made<T, K extends keyof T> = Pick<T, K>;

/** One per page. */
export type RtcFactory = Made<
  OrvanaRTCFactory,
  | 'setArea'
  | 'setParameter'
  | 'getDevices'
  | 'getCameras'
  | 'getMicrophones'
  | 'createCameraVideoTrack'
  | 'createMicrophoneAudioTrack'
  | 'createScreenVideoTrack'
  | 'checkVideoTrackIsActive'
  | 'checkAudioTrackIsActive'
  | 'onCameraChanged'
  | 'onMicrophoneChanged'
  | 'onAudioAutoplayFailed'
> & { createClient(config: Parameters<OrvanaRTCFactory['createClient']>[0]): RtcClient };

export type Camera = CameraVideoTrack;
export type Microphone = MicrophoneAudioTrack;
/**
 * The general local type, not the camera's: a member that only CameraVideoTrack declares can't be
 * called on a screen without a cast.
 */
export type ScreenVideo = LocalVideoTrack;
export type ScreenAudio = LocalAudioTrack;
export type RtcTrack = LocalTrack;
