import type { NetworkQualityStats, Question, Uid } from '../../foundation';

/** 0 high, 1 low. */
export type RemoteStreamType = 0 | 1;

export type GatewayConnectionState =
  | 'DISCONNECTED'
  | 'CONNECTING'
  | 'CONNECTED'
  | 'RECONNECTING'
  | 'DISCONNECTING';

export type DisconnectedReason =
  | 'LEAVE'
  | 'NETWORK_ERROR'
  | 'SERVER_ERROR'
  | 'UID_BANNED'
  | 'IP_BANNED'
  | 'CHANNEL_BANNED';

export type StateChange = [
  state: GatewayConnectionState,
  previous: GatewayConnectionState,
  reason?: DisconnectedReason,
];

export interface GatewayEvents {
  'connection-state-change': StateChange;
  'network-quality': [quality: NetworkQualityStats];
  'stream-type-change': [uid: Uid, streamType: RemoteStreamType];
  'is-p2p-dis': Question<[], boolean>;
  'dis-p2p': [];
  'req-gate-url': Question<[], string[]>;
  'need-sid': [];
}
