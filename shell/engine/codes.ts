/** What calls return. */
export const Result = { ok: 0, invalidArgument: -2, refused: -5, notInitialized: -7 } as const;

/** Of the own camera or microphone. */
export const CaptureState = { stopped: 0, encoding: 2, failed: 3 } as const;

export const ConnectionState = {
  DISCONNECTED: 1,
  DISCONNECTING: 1,
  CONNECTING: 2,
  CONNECTED: 3,
  RECONNECTING: 4,
  FAILED: 5,
} as const;

/** State and reason of somebody's picture or sound. */
export const REMOTE_STOPPED = [0, 5] as const;
export const REMOTE_STARTED = [2, 6] as const;

/** The engine's name for the local user. */
export const LOCAL_UID = 0;

/** Of levels and of the playback volume. */
export const FULL_LEVEL = 255;
