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

export const ConnectionStateNumber: Readonly<Record<ConnectionState, number>> = {
  DISCONNECTED: 1,
  CONNECTING: 2,
  CONNECTED: 3,
  RECONNECTING: 4,
  ABORTED: 5,
};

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

export const ConnectionChangeReasonNumber: Readonly<Record<ConnectionChangeReason, number>> = {
  LOGIN: 1,
  LOGIN_SUCCESS: 2,
  LOGIN_FAILURE: 3,
  LOGIN_TIMEOUT: 4,
  INTERRUPTED: 5,
  LOGOUT: 6,
  BANNED_BY_SERVER: 7,
  REMOTE_LOGIN: 8,
};

export const PeerOnlineState = {
  ONLINE: 'ONLINE',
  /** Its connection is lost, but the service still waits for it to come back. */
  UNREACHABLE: 'UNREACHABLE',
  OFFLINE: 'OFFLINE',
} as const;
export type PeerOnlineState = keyof typeof PeerOnlineState;

export const PeerSubscriptionOption = { ONLINE_STATUS: 'ONLINE_STATUS' } as const;
export type PeerSubscriptionOption = keyof typeof PeerSubscriptionOption;
