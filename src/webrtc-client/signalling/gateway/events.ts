import type { NetworkQualityStats, Question, Uid } from '../../foundation';
import { sameNames } from '../../foundation/names';

/** 0 high, 1 low. */
export type RemoteStreamType = 0 | 1;

export type GatewayConnectionState =
  | 'DISCONNECTED'
  | 'CONNECTING'
  | 'CONNECTED'
  | 'RECONNECTING'
  | 'DISCONNECTING';

/** Why the channel ended, as the application is told. */
export type DisconnectedReason =
  | 'LEAVE'
  | 'NETWORK_ERROR'
  | 'SERVER_ERROR'
  | 'UID_BANNED'
  | 'IP_BANNED'
  | 'CHANNEL_BANNED';

/** Why the socket to the gateway ended, as the reports name it. */
export const DisconnectReason = sameNames(
  'NETWORK_ERROR',
  'SERVER_ERROR',
  'MULTI_IP',
  'TIMEOUT',
  'OFFLINE',
  'LEAVE',
);
export type DisconnectReason = keyof typeof DisconnectReason;

export type StateChange = [
  state: GatewayConnectionState,
  previous: GatewayConnectionState,
  reason?: DisconnectedReason,
];

/** What a `GatewaySignal` tells and asks its owner, beside the gateway's pushes. */
export const SignalEvent = {
  WS_CONNECTED: 'ws_connected',
  WS_RECONNECTING: 'ws_reconnecting',
  WS_CLOSED: 'ws_closed',
  ON_BINARY_DATA: 'on_binary_data',
  REQUEST_RECOVER: 'request_recover',
  REQUEST_JOIN_INFO: 'request_join_info',
  REQUEST_REJOIN_INFO: 'req_rejoin_info',
  IS_P2P_DISCONNECTED: 'is_p2p_dis',
  DISCONNECT_P2P: 'dis_p2p',
  NEED_RENEW_SESSION: 'need-sid',
  REPORT_JOIN_GATEWAY: 'report_join_gateway',
  REQUEST_TIMEOUT: 'request_timeout',
  REQUEST_SUCCESS: 'request_success',
} as const;

/** What a `GatewayClient` tells and asks its owner. */
export const GatewayEvent = {
  CONNECTION_STATE_CHANGE: 'connection-state-change',
  NETWORK_QUALITY: 'network-quality',
  STREAM_TYPE_CHANGE: 'stream-type-change',
  IS_P2P_DISCONNECTED: 'is-p2p-dis',
  DISCONNECT_P2P: 'dis-p2p',
  REQUEST_NEW_GATEWAY_LIST: 'req-gate-url',
  NEED_RENEW_SESSION: 'need-sid',
} as const;

export interface GatewayEvents {
  [GatewayEvent.CONNECTION_STATE_CHANGE]: StateChange;
  [GatewayEvent.NETWORK_QUALITY]: [quality: NetworkQualityStats];
  [GatewayEvent.STREAM_TYPE_CHANGE]: [uid: Uid, streamType: RemoteStreamType];
  [GatewayEvent.IS_P2P_DISCONNECTED]: Question<[], boolean>;
  [GatewayEvent.DISCONNECT_P2P]: [];
  [GatewayEvent.REQUEST_NEW_GATEWAY_LIST]: Question<[], string[]>;
  [GatewayEvent.NEED_RENEW_SESSION]: [];
}
