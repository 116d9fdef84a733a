import { sameNames } from './names';

/** What an `OrvanaRTCClient` tells the application. */
export const ClientEvent = {
  USER_JOINED: 'user-joined',
  USER_LEAVED: 'user-left',
  USER_PUBLISHED: 'user-published',
  USER_UNPUBLISHED: 'user-unpublished',
  USER_INFO_UPDATED: 'user-info-updated',
  CONNECTION_STATE_CHANGE: 'connection-state-change',
  NETWORK_QUALITY: 'network-quality',
  VOLUME_INDICATOR: 'volume-indicator',
  EXCEPTION: 'exception',
  STREAM_FALLBACK: 'stream-fallback',
  ON_TOKEN_PRIVILEGE_WILL_EXPIRE: 'token-privilege-will-expire',
  ON_TOKEN_PRIVILEGE_DID_EXPIRE: 'token-privilege-did-expire',
  MEDIA_RECONNECT_START: 'media-reconnect-start',
  MEDIA_RECONNECT_END: 'media-reconnect-end',
  STREAM_TYPE_CHANGED: 'stream-type-changed',
  CRYPT_ERROR: 'crypt-error',
  IS_USING_CLOUD_PROXY: 'is-using-cloud-proxy',
  LIVE_STREAMING_ERROR: 'live-streaming-error',
  LIVE_STREAMING_WARNING: 'live-streaming-warning',
  INJECT_STATUS_CHANGE: 'inject-status-change',
  MEDIA_RELAY_STATE: 'media-relay-state',
  MEDIA_RELAY_PROGRESS: 'media-relay-progress',
  ERROR: 'error',
} as const;

/** Between a track and whoever carries it. A track never calls its carrier, it asks. */
export const TrackInternalEvent = {
  NEED_RENEGOTIATE: '@need_renegotiate',
  NEED_REPLACE_TRACK: '@need_replace_track',
  NEED_CLOSE: '@need_close',
  NEED_ADD_TRACK: '@need_add_track',
  NEED_REMOVE_TRACK: '@need_remove_track',
  NEED_SESSION_ID: '@need_sid',
  SET_OPTIMIZATION_MODE: '@set_optimization_mode',
  GET_STATS: '@get_stats',
  GET_LOW_VIDEO_TRACK: '@get_low_video_track',
  NEED_RESET_REMOTE_SDP: '@need_reset_remote_sdp',
} as const;

export const LocalTrackEvent = {
  SOURCE_STATE_CHANGE: 'source-state-change',
  TRACK_ENDED: 'track-ended',
  BEAUTY_EFFECT_OVERLOAD: 'beauty-effect-overload',
} as const;

export const RemoteTrackEvent = { FIRST_FRAME_DECODED: 'first-frame-decoded' } as const;

/** Events of the nodes that feed and drain the audio graph. */
export const AudioSourceEvent = {
  AUDIO_SOURCE_STATE_CHANGE: 'audio_source_state_change',
  RECEIVE_TRACK_BUFFER: 'receive_track_buffer',
  ON_AUDIO_BUFFER: 'on_audio_buffer',
} as const;

/** State of a video player's element. */
export const MediaElementStatus = {
  NONE: 'none',
  INIT: 'init',
  CANPLAY: 'canplay',
  PLAYING: 'playing',
  PAUSED: 'paused',
  SUSPEND: 'suspend',
  STALLED: 'stalled',
  WAITING: 'waiting',
  ERROR: 'error',
  DESTROYED: 'destroyed',
  ABORT: 'abort',
  ENDED: 'ended',
  EMPTIED: 'emptied',
} as const;
export type MediaElementStatus = (typeof MediaElementStatus)[keyof typeof MediaElementStatus];

/** Marks on a track that its carrier reads. */
export const TrackHint = sameNames('SCREEN_TRACK', 'LOW_STREAM');
export type TrackHint = keyof typeof TrackHint;

export const DeviceManagerState = sameNames('IDLE', 'INITING', 'INITEND');
export type DeviceManagerState = keyof typeof DeviceManagerState;

export const DeviceManagerEvent = sameNames(
  'CAMERA_DEVICE_CHANGED',
  'RECORDING_DEVICE_CHANGED',
  'PLAYOUT_DEVICE_CHANGED',
  'STATE_CHANGE',
);

/** A media connection's words to the gateway client, which negotiates for it. */
export const ConnectionEvent = {
  CONNECTION_STATE_CHANGE: 'connection-state-change',
  NEED_ANSWER: 'need-answer',
  NEED_RENEGOTIATE: 'need-renegotiate',
  NEED_UNPUB: 'need-unpub',
  NEED_UNSUB: 'need-unsub',
  NEED_UPLOAD: 'need-upload',
  NEED_SIGNAL_RTT: 'need-signal-rtt',
  P2P_LOST: 'p2p-lost',
  GATEWAY_P2P_LOST: 'gateway-p2p-lost',
} as const;

/** Kinds of statistics that a media connection uploads; the texts go over the wire. */
export const StatsUploadKind = {
  PUBLISH_STATS: 'publish_stats',
  PUBLISH_RELATED_STATS: 'publish_related_stats',
  SUBSCRIBE_STATS: 'subscribe_stats',
  SUBSCRIBE_RELATED_STATS: 'subscribe_related_stats',
} as const;
export type StatsUploadKind = (typeof StatsUploadKind)[keyof typeof StatsUploadKind];
