/** Texts, not numbers: listeners compare them with the names. */
export const ConnectionState = {
  DISCONNECTED: 'DISCONNECTED',
  CONNECTING: 'CONNECTING',
  CONNECTED: 'CONNECTED',
  RECONNECTING: 'RECONNECTING',
  /** Thrown out by the service; only a logout leads out of it. */
  ABORTED: 'ABORTED',
} as const;
export type ConnectionState = keyof typeof ConnectionState;

export const ConnectionChangeReason = {
  LOGIN: 'LOGIN',
  LOGIN_SUCCESS: 'LOGIN_SUCCESS',
  LOGIN_FAILURE: 'LOGIN_FAILURE',
  LOGIN_TIMEOUT: 'LOGIN_TIMEOUT',
  INTERRUPTED: 'INTERRUPTED',
  LOGOUT: 'LOGOUT',
  BANNED_BY_SERVER: 'BANNED_BY_SERVER',
  REMOTE_LOGIN: 'REMOTE_LOGIN',
} as const;
export type ConnectionChangeReason = keyof typeof ConnectionChangeReason;

export const PeerOnlineState = {
  ONLINE: 'ONLINE',
  /** Its connection is lost, but the service still waits for it to come back. */
  UNREACHABLE: 'UNREACHABLE',
  OFFLINE: 'OFFLINE',
} as const;
export type PeerOnlineState = keyof typeof PeerOnlineState;

export const PeerSubscriptionOption = { ONLINE_STATUS: 'ONLINE_STATUS' } as const;
export type PeerSubscriptionOption = keyof typeof PeerSubscriptionOption;
