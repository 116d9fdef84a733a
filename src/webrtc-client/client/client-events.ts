/*
 * Types the events that a client emits: each name maps to the tuple of arguments its listeners
 * receive. The user type is a parameter with RemoteUser as default, and several payloads are
 * borrowed from the gateway and relay types, so a change there also changes what listeners are
 * given.
 */
import type { MediaKind, NetworkQualityStats, OrvanaRTCError, Uid } from '../foundation';
import type { RemoteStreamType, StateChange } from '../signalling/gateway';
import type { RelayErrorCode, RelayEvent, RelayState } from '../signalling/workers/relay/relay-client';
import type { RemoteUser } from './remote-user';

/**
 * The template spells out the combinations: for the kind "audio" it allows mute-audio,
 * unmute-audio, enable-local-audio and disable-local-audio.
 */
export type UserInfoUpdate =
  | `${'mute' | 'unmute'}-${MediaKind}`
  | `${'enable' | 'disable'}-local-${MediaKind}`;

/** Events of a client by their `ClientEvent`. */
export interface ClientEvents<User = RemoteUser> {
  'user-joined': [user: User];
  'user-left': [user: User, reason?: string];
  'user-published': [user: User, mediaType: MediaKind];
  'user-unpublished': [user: User, mediaType: MediaKind];
  'user-info-updated': [uid: Uid, message: UserInfoUpdate];
  'connection-state-change': StateChange;
  'network-quality': [quality: NetworkQualityStats];
  /** By rising level. */
  'volume-indicator': [volumes: { level: number; uid: Uid }[]];
  /**
   * Passed on from the statistics collector; the uid tells whose media the code is about.
   */
  exception: [exception: { code: number; msg: string; uid: Uid }];
  'stream-fallback': [uid: Uid, state: 'fallback' | 'recover'];
  'token-privilege-will-expire': [];
  'token-privilege-did-expire': [];
  'media-reconnect-start': [uid: Uid];
  'media-reconnect-end': [uid: Uid];
  'stream-type-changed': [uid: Uid, streamType: RemoteStreamType];
  'crypt-error': [];
  'is-using-cloud-proxy': [isUsing: boolean];
  'live-streaming-error': [url: string, error: OrvanaRTCError];
  'live-streaming-warning': [url: string, warning: OrvanaRTCError];
  /** 0: the stream is in the channel. 5: it was removed. 1, 2, 3 and 10: it has failed. */
  'inject-status-change': [status: number, uid: number, url: string];
  'media-relay-state': [state: RelayState, errorCode: RelayErrorCode];
  'media-relay-progress': [event: RelayEvent];
  /**
   * The reason is unknown in type, so a listener has to narrow it before use.
   */
  error: [error: { reason: unknown }];
}
